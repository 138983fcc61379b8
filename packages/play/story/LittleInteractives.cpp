/*
 * Runs the small tasks that a child does over an idle film: tapping, dragging a prop onto a
 * target, and rubbing. Dragging and rubbing first check what their author set, and a task that
 * lacks a part is completed at once, so that the story does not wait for it. The others start a
 * tip, which a routine in their common base repeats. A finished task passes through Complete,
 * which silences the tip before the story is told to go on.
 */
#include "play/story/LittleInteractives.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/device/Input.h"
#include "engine/physics/Collider.h"
#include "engine/render/MeshRenderer.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Authored.h"
#include "engine/scene/content/Copy.h"
#include "engine/tasks/Waits.h"
#include "engine/tween/Tweens.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/events/PhysicsRaycaster.h"
#include "play/story/StoryAudio.h"
#include "play/story/StoryCommon.h"
#include "play/story/StoryModel.h"
#include "scene-tools/gestures/GesturesExtension.h"

namespace Kestrum::Nimbo::Story {

using Gestures::DragEvent3D;
using Gestures::GesturesExtension;

namespace {

constexpr float kTimeInterval = 3.5f, kLengthOfNoTip = 1.5f;
constexpr int kUILayer = 5;
constexpr float kLarger = 1.2f;

// Whether a ray can meet the object.
bool IsSolid(const rt::Ref<rt::SceneObject>& object) { return object && object->GetComponent<rt::Collider>(); }

// A graphic is enough by itself; a prop with only a collider also needs a PhysicsRaycaster
// somewhere in the scenes.
bool CanBeTouched(const rt::Ref<rt::SceneObject>& object) {
  if (object->GetComponentInChildren<rt::Graphic>(true)) return true;
  return object->GetComponentInChildren<rt::Collider>(true) &&
         !rt::SceneManager::FindComponents<rt::PhysicsRaycaster>(true).empty();
}

void Sound(const rt::Ref<rt::AudioClip>& clip) {
  if (clip) StoryAudio::PlaySound(clip, ::ZQV::Aud::PlayPolicy::MultipleIgnoreSameKey);
}

}  // namespace

void LittleInteractivBase::Complete() { StoryEvent::LittleInteractiveComplete(); }

void TippedInteractive::Complete() {
  // Cleared first, so that hiding and showing the object after its end cannot start the tips
  // again.
  _pause.reset();
  StopAllRoutines();
  StoryAudio::DestroyAudio(TipVoiceKey);
  LittleInteractivBase::Complete();
}

void TippedInteractive::Refuse(const std::string& missing) {
  rt::LogError("This interaction cannot be played and counts as done: it needs " + missing + ".", this);
  Complete();
}

void TippedInteractive::StartTips(float pause) {
  _pause = pause;
  // OnEnabled has already run once without a pause and done nothing, so it is called again here. A
  // hidden object is left alone: its tips begin when it is next shown.
  if (GetSceneObject()->GetActiveInHierarchy()) OnEnabled();
}

void TippedInteractive::OnEnabled() {
  // A tip that still runs is not doubled; one that has stopped starts over, with the first wait.
  if (_pause && !(_tips && _tips->IsRunning())) _tips = StartRoutine(RepeatTip(*_pause));
}

rt::Routine TippedInteractive::RepeatTip(float pause) {
  co_yield rt::WaitSeconds(kTimeInterval);
  for (;;) {
    float length = kLengthOfNoTip;
    if (!TipVoiceKey.empty()) {
      const auto tip = StoryAudio::PlayVoice(TipVoiceKey);
      // A voice that could not be played counts as 0 seconds, so only the pause remains.
      length = tip ? tip->GetLength() : 0;
    }
    OnTip();
    // The pause counts from the end of the voice: with a pause of 3.5, a voice of 2 seconds is
    // repeated every 5.5 seconds, and a task without a voice gets OnTip every 1.5 + 3.5 = 5.
    co_yield rt::WaitSeconds(length + pause);
  }
}

void ClickInteractive::OnStarted() {
  GesturesExtension::OnClick(GetSceneObject(), rt::Action<>(rt::WeakRef(this), &ClickInteractive::Click));
  // A copy has come with its original's.
  if (ClickEffect && !_hint) StoryCommon::SetLayer(_hint = rt::Copy(ClickEffect, GetTransform()), kUILayer);
  StartTips(kTimeInterval);
}

void ClickInteractive::Click() {
  Sound(ClickSound);
  // Disabled before the end is told, so that a second tap cannot complete the task twice.
  GetComponent<Gestures::ClickEvent>()->SetEnabled(false);
  Complete();
}

void DragInteractive::OnStarted() {
  if (!Camera) return Refuse("a Camera");
  if (!Prop || !CanBeTouched(Prop)) return Refuse("a Prop with a collider, and a PhysicsRaycaster on the camera");
  if (!IsSolid(Hit)) return Refuse("a Hit with a collider");
  const auto canvas = Prop->GetComponentInParent<rt::Canvas>();
  if (canvas && canvas->GetEffectiveMode() == rt::CanvasMode::Overlay) return Refuse("a Prop that the Camera sees");
  // The target is only hidden; its collider must stay, as Release tests against it.
  if (const auto renderer = Hit->GetComponent<rt::MeshRenderer>()) renderer->SetEnabled(false);
  const auto rect = GetComponent<rt::RectTransform>();
  if (!rect) return AllowDrag();
  const float y = rect->GetAnchoredPosition().y;
  // Starts 680 units right of its resting place at x = 0 and keeps its height. Dragging is allowed
  // only after the slide, so a prop that moves along cannot be taken midway.
  rect->SetAnchoredPosition({680, y});
  rt::Tweens::AnchoredMove(rect, {0, y}, 0.5f)->OnComplete({rt::WeakRef(this), &DragInteractive::AllowDrag});
  Sound(MoveSound);
}

void DragInteractive::AllowDrag() {
  // A prop that lies elsewhere in the scene outlasts this copy, and may have served an earlier one.
  const auto whileHere = [self = rt::WeakRef(this)](void (DragInteractive::*step)()) {
    return [self, step](const rt::Ref<DragEvent3D>&) {
      if (const auto drag = self.Lock()) (drag.Get()->*step)();
    };
  };
  // Enabled explicitly, because Release leaves the drag event of a prop that has reached its
  // target switched off, and a later copy may use the same prop.
  GesturesExtension::OnDrag3D(Prop, Camera, whileHere(&DragInteractive::Grab), {}, whileHere(&DragInteractive::Release))
      ->SetEnabled(true);
  StartTips(kTimeInterval);
}

void DragInteractive::OnTip() {
  const auto prop = Prop->GetTransform();
  if (_isHeld || rt::Tweens::IsTweening(prop)) return;
  // An even number of legs ends at the size it began with: six of 0.15 seconds make three pulses
  // in 0.9 seconds.
  rt::Tweens::Scale(prop, prop->GetLocalScale() * kLarger, 0.15f)->SetLoops(6, rt::LoopType::BackAndForth);
}

// The story may end it while the child still holds a prop that outlasts it.
void DragInteractive::OnDestroyed() {
  if (!_isHeld || !Prop) return;
  rt::Tweens::Kill(Prop->GetTransform());
  Prop->GetTransform()->SetLocalScale(_size);
}

void DragInteractive::Grab() {
  Sound(ClickSound);
  _isHeld = true;
  const auto prop = Prop->GetTransform();
  rt::Tweens::Kill(prop, true);  // it may bounce for the tip, or be only popping up
  _origin = prop->GetPosition();
  // Must be read after the tween was brought to its end. A prop of size 1 caught at 1.1 would
  // otherwise be enlarged to 1.32, and keep 1.1 when let go.
  _size = prop->GetLocalScale();
  rt::Tweens::Scale(prop, _size * kLarger, 0.15f);
}

void DragInteractive::Release() {
  _isHeld = false;
  const auto prop = Prop->GetTransform();
  rt::Tweens::Kill(prop);
  // Off until the prop is back, since a grab on the way would record a midway point as its origin.
  // After a hit it stays off.
  Prop->GetComponent<DragEvent3D>()->SetEnabled(false);
  if (StoryCommon::IsRayHit(Hit, Camera, prop->GetPosition())) {
    prop->SetLocalScale(_size);
    return Complete();
  }
  rt::Tweens::Scale(prop, _size, 0.3f);
  rt::Tweens::Move(prop, _origin, 0.3f)->OnComplete({rt::WeakRef(this), &DragInteractive::OnReturned});
}

void DragInteractive::OnReturned() { Prop->GetComponent<DragEvent3D>()->SetEnabled(true); }

void TouchInteractive::OnStarted() {
  // Counts as complete until the checks have passed, so that OnFrame does nothing for a refused
  // task.
  _isComplete = true;
  if (!Camera && (FollowEffect || IsAreaLimit)) return Refuse("a Camera");
  if (IsAreaLimit && !IsSolid(Area)) return Refuse("an Area with a collider");
  _isComplete = false;
  // The plane faces along the camera's view through the effect's first position, so the effect
  // follows the finger without changing its depth.
  if (FollowEffect) _plane = rt::Plane::Through(Camera->GetTransform()->GetForward(), FollowEffect->GetPosition());
  StartTips(5);
}

void TouchInteractive::OnFrame() {
  if (_isComplete) return;
  const rt::Vector2 position = rt::Input::GetMousePosition();
  const bool isHeld = rt::Input::GetMouseButton(0);
  // A finger that was down before the interaction began has not come all the way from the screen's corner.
  if (rt::Input::GetMouseButtonDown(0) || (isHeld && !_state)) {
    _state = true;
    if (FingerTip) FingerTip->SetActive(false);
    // A new stroke starts measuring here, so the way between two touches is not counted.
    _lastPosition = position;
  } else if (isHeld) {
    Rub(position);
  } else if (std::exchange(_state, false)) {
    Lift();
  }
}

// An effect that lies elsewhere in the scene would go on without it.
void TouchInteractive::OnDisabled() {
  if (_effectPlaying) SetEffectPlaying(false);
}

void TouchInteractive::Lift() {
  // What is still to go carries over from stroke to stroke. From 300, a stroke of 200 leaves 100
  // and the task goes on; a further 150 leaves -50, and lifting the finger completes it. Exactly 0
  // is not yet enough.
  _isComplete = Disctance < 0;
  if (_isComplete) return Complete();
  if (FingerTip) FingerTip->SetActive(true);
  SetEffectPlaying(false);
}

void TouchInteractive::Rub(rt::Vector2 position) {
  if (IsAreaLimit && !StoryCommon::IsRayHit(Area, Camera, position)) return SetEffectPlaying(false);
  if (FollowEffect) {
    const rt::Ray ray = Camera->ScreenPointToRay({position.x, position.y, 0});
    float distance = 0;
    _plane.Raycast(ray, distance);
    FollowEffect->SetPosition(ray.GetPoint(distance));
  }
  SetEffectPlaying(true);
  // The exchange hands over the previous position while storing the new one, so each frame takes
  // off only its own step.
  Disctance -= rt::Distance(position, std::exchange(_lastPosition, position));
}

void TouchInteractive::SetEffectPlaying(bool playing) {
  // Rub asks for the effect every frame, and one that already plays must not be started anew. A
  // stop is always passed on.
  if (std::exchange(_effectPlaying, playing) && playing) return;
  if (!FollowEffect) return;
  if (playing)
    StoryCommon::PlayEffect(FollowEffect->GetSceneObject());
  else
    StoryCommon::StopEffect(FollowEffect->GetSceneObject());
}

RT_CLASS(LittleInteractivBase, RT_BASES(rt::Behaviour));
RT_CLASS(TippedInteractive, RT_BASES(LittleInteractivBase), RT_FIELD(TipVoiceKey));
// The hint is serialized so that a copy of this object knows the one it brought along, and
// OnStarted adds no second.
RT_CLASS(ClickInteractive, RT_BASES(TippedInteractive), RT_FIELD(ClickEffect), RT_FIELD(ClickSound),
         RT_FIELD(_hint).Hidden().With(rt::Serialized));
RT_CLASS(DragInteractive, RT_BASES(TippedInteractive), RT_FIELD(Camera), RT_FIELD(Prop), RT_FIELD(Hit),
         RT_FIELD(MoveSound), RT_FIELD(ClickSound));
RT_CLASS(TouchInteractive, RT_BASES(TippedInteractive), RT_FIELD(FollowEffect), RT_FIELD(FingerTip), RT_FIELD(Camera),
         RT_FIELD(Disctance), RT_FIELD(IsAreaLimit), RT_FIELD(Area));

}  // namespace Kestrum::Nimbo::Story
