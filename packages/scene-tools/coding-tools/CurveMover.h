#pragma once
#include "engine/scene/Behaviour.h"
#include "scene-tools/coding-tools/EaseSetting.h"

namespace Kestrum::CodingTools {

// Moves its object to a target along an arc, and then removes itself. The arc's control point lies beside the middle of
// the way, towards a direction, at `multiplier` times the way's length; the object gets half as far out. It is not for
// scenes: `Move` adds it and says where it begins.
//
//   CurveMover::Move(apple, basket->GetPosition(), 0.6f, {this, &Orchard::Count});
class CurveMover : public rt::Behaviour {
  RT_OBJECT(CurveMover)
  // These return the object's mover. One that is under way is left as it is, unless it is to be overwritten. A move
  // without duration arrives in its first frame. The callback may begin the next move.
  static rt::Ref<CurveMover> Move(const rt::Ref<rt::SceneObject>& go, rt::Vector3 target, float duration,
                                  rt::Action<> onComplete = {}, float multiplier = 1, const EaseSetting& ease = {},
                                  bool autoDestory = true, bool localSpace = false) {
    return Move(go, target, rt::Vector3::Up(), duration, std::move(onComplete), multiplier, ease, autoDestory,
                localSpace);
  }
  static rt::Ref<CurveMover> Move(const rt::Ref<rt::SceneObject>& go, rt::Vector3 target, rt::Vector3 direction,
                                  float duration, rt::Action<> onComplete, float multiplier, const EaseSetting& ease,
                                  bool overwrite, bool localSpace);

  // Keeps the control point where it is.
  void SetTarget(rt::Vector3 point) { target = point; }
  void SetTarget(rt::Vector3 point, rt::Vector3 direction, float multiplier);
  void UpdateMidPoint(float multiplier) { UpdateMidPoint(rt::Vector3::Up(), multiplier); }
  void UpdateMidPoint(rt::Vector3 direction, float multiplier);
  // An empty setting changes nothing, and an evaluator is refused with an error in the log.
  void SetEase(const EaseSetting& setting);
  void ResetTime() { timeNow = 0; }

  rt::Vector3 target, midPoint;
  float duration = 0;
  rt::Action<> onComplete;
  bool localSpace = false;

 protected:
  void OnFrame() override;

 private:
  rt::Vector3 origin;
  float timeNow = 0;
  EaseSetting ease;
  bool _hasArrived = false;
};

}  // namespace Kestrum::CodingTools
