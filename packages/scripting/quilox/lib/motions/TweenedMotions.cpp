/*
 * Moves things by placing paused engine tweens by hand: one types a text, the others lead a
 * property of a transform along waypoints. At a new run InitValues asks the derived class for a
 * tween, and SetTween puts it in the place of the last one. Each step then turns the normalised
 * time into eased seconds and sends the tween there.
 */
#include "scripting/quilox/lib/motions/TweenedMotions.h"

#include "engine/ui/Text.h"
#include "scripting/quilox/lib/motions/internal/MotionValues.h"
#include "scripting/quilox/lib/motions/internal/Placement.h"

namespace Quillfox::Lib {

RT_CLASS(IN_TweenedMotion, RT_BASES(IN_TimedComposite));
RT_CLASS(IN_MotionTxtMeshText, RT_BASES(IN_TweenedMotion), RT_FIELD(currentTxtMesh), RT_FIELD(outText));
RT_CLASS(IN_MotionTransformPathBase, RT_BASES(IN_TweenedMotion), RT_FIELD(transform), RT_FIELD(space),
         RT_FIELD(useTransform), RT_FIELD(pathsNodePre).With(IgnoreCodeGenerationAttribute),
         RT_FIELD(pathsNodesList).With(IgnoreCodeGenerationAttribute), RT_FIELD(pathType));
RT_CLASS(IN_MotionTransformMovePath, RT_BASES(IN_MotionTransformPathBase));
RT_CLASS(IN_MotionTransformRotatePath, RT_BASES(IN_MotionTransformPathBase));
RT_CLASS(IN_MotionTransformScalePath, RT_BASES(IN_MotionTransformPathBase));

// The new tween is paused so that only DoGoto moves it. The member is replaced before the old
// tween is killed, so nothing that Kill sets off can find the dead one there. Null just drops the
// last tween.
void IN_TweenedMotion::SetTween(rt::Ref<rt::Tween> tween) {
  if (tween) tween->Pause();
  if (rt::Ref<rt::Tween> last = std::exchange(_tween, std::move(tween))) last->Kill();
}

// A run that is led back takes the way on which it has come.
void IN_TweenedMotion::InitValues() {
  if (!_tween || _timeCore.IsNewRun()) SetTween(MakeTween(_tween));
}

void IN_TweenedMotion::DoGoto(float normalizedTime) {
  // With a duration of 2 and a linear ease, 0.25 gives 0.5 seconds.
  float time = Eased(*Require(ease, "ease"), 0, GetDuration(), normalizedTime);
  // The local reference keeps the tween alive if its setter leads to the disposal of this motion.
  if (rt::Ref<rt::Tween> tween = _tween) tween->GoTo(time);
}

rt::Ref<rt::Tween> IN_MotionTxtMeshText::MakeTween(rt::Ref<rt::Tween> last) {
  auto label = ComponentIn<rt::Text>(currentTxtMesh);
  if (!label) return nullptr;
  // Must come before the new tween is made, which would otherwise set out from the text typed
  // last.
  if (last && last->GetTarget() == label && !updateInitValueEverytime) last->GoTo(0);
  auto show = [label](std::string text) {
    if (label) label->SetText(text);
  };
  return rt::Tweens::Text([label] { return label->GetText(); }, show, outText->GetValue().value_or(""), GetDuration())
      ->SetTarget(label)
      ->SetLink(label->GetSceneObject());
}

void IN_MotionTransformPathBase::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  if (useTransform)
    InitializeAs("pathsNodePre", pathsNodePre, ctx, onlyEssentials);
  else
    InitializeAs("pathsNodesList", pathsNodesList, ctx, onlyEssentials);
}

// Reads the waypoints once for each tween, in the order of the children. Children that move later
// do not bend a path already made.
std::vector<rt::Vector3> IN_MotionTransformPathBase::ReadWaypoints() const {
  if (!useTransform) return Require(pathsNodesList, "pathsNodesList")->ToVector();
  std::vector<rt::Vector3> waypoints;
  rt::Ref<rt::Transform> parent = Require(pathsNodePre, "pathsNodePre");
  for (const auto& child : parent->GetChildren()) waypoints.push_back(GetProperty().GetTransformValue(*child, space));
  return waypoints;
}

rt::Ref<rt::Tween> IN_MotionTransformPathBase::MakeTween(rt::Ref<rt::Tween>) {
  std::vector<rt::Vector3> waypoints = ReadWaypoints();
  if (waypoints.empty()) return nullptr;
  // All are checked before the first one is written to the transform below.
  for (rt::Vector3 waypoint : waypoints) RequireFinite(waypoint);
  rt::Ref<rt::Transform> moved = Require(transform, "transform");
  // Not what the transform tells of it: that can be other angles of the same rotation.
  auto get = [first = waypoints.front()] { return first; };
  // Captures copies and not the motion, so a later change of `space` does not touch this tween.
  auto set = [moved, property = GetProperty(), in = space](rt::Vector3 value) {
    if (moved) property.SetTransformValue(*moved, in, value);
  };
  set(waypoints.front());
  // Linear, because DoGoto has already eased the time; another ease here would bend it twice.
  return rt::Tweens::Path(get, set, std::move(waypoints), GetDuration(), pathType)
      ->SetTarget(moved)
      ->SetEase(rt::Ease::Linear);
}

auto IN_MotionTransformMovePath::GetProperty() const -> Property { return {&GetPosition, &SetPosition}; }

auto IN_MotionTransformRotatePath::GetProperty() const -> Property { return {&GetAngles, &SetAngles}; }

auto IN_MotionTransformScalePath::GetProperty() const -> Property { return {&GetScale, &SetScale}; }

}  // namespace Quillfox::Lib
