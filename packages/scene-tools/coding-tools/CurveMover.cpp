#include "scene-tools/coding-tools/CurveMover.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/scene/content/Authored.h"
#include "engine/tasks/Time.h"

RT_CLASS(Kestrum::CodingTools::CurveMover, RT_BASES(rt::Behaviour), RT_FIELD(target), RT_FIELD(midPoint),
         RT_FIELD(duration), RT_FIELD(localSpace),
         // So that a copy flies on from where its original is, and stays where it is put once that has arrived.
         RT_FIELD(origin).Hidden().With(rt::Serialized), RT_FIELD(timeNow).Hidden().With(rt::Serialized),
         RT_FIELD(_hasArrived).Hidden().With(rt::Serialized));

namespace Kestrum::CodingTools {

rt::Ref<CurveMover> CurveMover::Move(const rt::Ref<rt::SceneObject>& go, rt::Vector3 target, rt::Vector3 direction,
                                     float duration, rt::Action<> onComplete, float multiplier, const EaseSetting& ease,
                                     bool overwrite, bool localSpace) {
  auto mover = go->GetComponent<CurveMover>();
  if (mover && !mover->_hasArrived && !overwrite) return mover;
  if (!mover) mover = go->AddComponent<CurveMover>();
  if (std::exchange(mover->_hasArrived, false)) mover->ease = {};
  mover->ResetTime();
  mover->duration = duration;
  mover->SetEase(ease);
  mover->localSpace = localSpace;
  mover->origin = localSpace ? go->GetTransform()->GetLocalPosition() : go->GetTransform()->GetPosition();
  mover->SetTarget(target, direction, multiplier);
  mover->onComplete = std::move(onComplete);
  return mover;
}

void CurveMover::SetTarget(rt::Vector3 point, rt::Vector3 direction, float multiplier) {
  target = point;
  UpdateMidPoint(direction, multiplier);
}

void CurveMover::UpdateMidPoint(rt::Vector3 direction, float multiplier) {
  const rt::Vector3 way = target - origin;
  const rt::Vector3 aside = Cross(Cross(way, direction), way).Normalized();
  midPoint = origin + way * 0.5f + aside * (way.Magnitude() * multiplier);
}

void CurveMover::SetEase(const EaseSetting& setting) {
  if (std::holds_alternative<rt::Ref<Brio::IEaseEvaluator>>(setting))
    rt::LogError("A curve mover supports only the eases of the tweens and animation curves.", this);
  else if (!std::holds_alternative<std::monostate>(setting))
    ease = setting;
}

void CurveMover::OnFrame() {
  if (_hasArrived) return DestroyImmediate();  // the callback has made this copy
  timeNow += rt::Time::GetDeltaTime();
  _hasArrived = !(timeNow < duration);
  const float t = EvaluateEase(ease, 0, 1, _hasArrived ? 1 : timeNow / duration);
  const rt::Vector3 place = origin * ((1 - t) * (1 - t)) + midPoint * (2 * (1 - t) * t) + target * (t * t);
  localSpace ? GetTransform()->SetLocalPosition(place) : GetTransform()->SetPosition(place);
  if (!_hasArrived) return;
  rt::Ref self(this);
  if (rt::Action<> done = std::exchange(onComplete, {})) rt::Guarded(done, this);
  if (self && _hasArrived) DestroyImmediate();
}

}  // namespace Kestrum::CodingTools
