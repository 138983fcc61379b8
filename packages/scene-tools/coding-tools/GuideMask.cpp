#include "scene-tools/coding-tools/GuideMask.h"

#include "engine/assets/Resources.h"
#include "engine/core/Describe.h"
#include "engine/scene/content/Copy.h"
#include "engine/tasks/Waits.h"
#include "engine/tween/Tweens.h"
#include "engine/ui/Canvas.h"
#include "scene-tools/gestures/GesturesExtension.h"

namespace Kestrum::CodingTools {

RT_CLASS(GuideMask, RT_BASES(rt::Behaviour));

namespace {

rt::Ref<GuideMask> current;  // it ends with its scene

void Call(const rt::Action<>& callback) {
  if (callback) rt::Guarded(callback);
}

}  // namespace

rt::Ref<GuideMask> GuideMask::GetIns() {
  if (current) return current;
  rt::Resources::Load<rt::Shader>("Guide/Spot");  // the template's material knows it by name
  return current = rt::Copy(rt::Resources::Load<rt::SceneObject>("Guide/GuideMask"))->GetComponent<GuideMask>();
}

void GuideMask::OnDestroyed() {
  if (current.Get() == this) current = nullptr;
  _focusComplete = _clickComplete = _spreadComplete = {};
}

void GuideMask::Init() {
  ++_moves;
  _guideArea = GetTransform()->Find("GuideArea");
  _clickArea = GetTransform()->Find("ClickArea");
  _clickArea->GetSceneObject()->SetActive(false);
  StopAllRoutines();
  rt::Tweens::Kill(_guideArea->GetTransform());
}

GuideMask* GuideMask::Focus(rt::Vector2 screenPosition, rt::Action<> clickComplete) {
  Init();
  _guideArea->SetLocalScale(rt::Vector3::One() * MASK_AREA_MAX);
  StartRoutine(Focusing(screenPosition, std::move(clickComplete)));
  return this;
}

rt::Routine GuideMask::Focusing(rt::Vector2 screenPosition, rt::Action<> clickComplete) {
  co_yield rt::New<rt::WaitForEndOfFrame>();
  const rt::Vector2 spot = GetComponent<rt::Canvas>()->PixelAdjustPoint(screenPosition);
  _guideArea->SetPosition({spot.x, spot.y, 0});
  _clickComplete = clickComplete;
  _clickArea->SetPosition(_guideArea->GetPosition());
  _clickArea->SetLocalScale(rt::Vector3::One() * _clickAreaScale);
  Nimbo::Gestures::GesturesExtension::OnDown(_clickArea, rt::Action<>(rt::WeakRef(this), &GuideMask::Down));
  ScaleArea(_guidAreaScale, _focusDuration, {rt::WeakRef(this), &GuideMask::Focused});
}

void GuideMask::ScaleArea(float scale, float seconds, rt::Action<> done) {
  rt::Tweens::Scale(_guideArea, rt::Vector3::One() * scale, seconds)
      ->SetUnscaled()
      ->SetLink(GetSceneObject())
      ->OnComplete(std::move(done));
}

void GuideMask::Focused() {
  const int moves = _moves;
  Call(_focusComplete);
  if (moves == _moves && _clickArea) _clickArea->GetSceneObject()->SetActive(true);
}

void GuideMask::Down() {
  if (_times < 1 || --_times > 0) return;
  _times = 1;  // a further Focus on this overlay would otherwise take no press, and block the screen for good
  const int moves = _moves;
  Call(_clickComplete);
  if (moves == _moves && !IsDestroyed()) Spread();
}

void GuideMask::Spread() {
  if (IsDestroyed()) return;
  Init();
  ScaleArea(MASK_AREA_MAX, _spreadDuration, {rt::WeakRef(this), &GuideMask::End});
}

void GuideMask::End() {
  // A guide that the callback asks for is a new one.
  if (current.Get() == this) current = nullptr;
  Call(_spreadComplete);
  rt::Destroy(GetSceneObject());
}

}  // namespace Kestrum::CodingTools
