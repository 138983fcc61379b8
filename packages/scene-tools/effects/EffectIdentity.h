#pragma once
#include "engine/scene/Behaviour.h"

namespace App::Main {

// Sits on the root of an effect's template: the address that the effect is known by, its named placements, and the
// timers by which it ends itself. The timers count scaled seconds and stop when the object is deactivated.
class EffectIdentity : public rt::Behaviour {
  RT_OBJECT(EffectIdentity)
  struct TransformInfo {
    RT_RECORD(TransformInfo)
    std::string key;
    rt::Vector3 localPosition, eulerAngles, localScale = rt::Vector3::One();
    void Reset() { *this = {key}; }
  };

  // Listeners that are called in their order, without a guard.
  class Handlers {
   public:
    using Handler = rt::Action<rt::Ref<rt::SceneObject>>;
    void Add(Handler handler) { _handlers.push_back(std::move(handler)); }
    void Remove(const Handler& handler);
    void Invoke(const rt::Ref<rt::SceneObject>& object) const;

   private:
    std::vector<Handler> _handlers;
  };

  std::string address;
  // Destroys, or else deactivates, the object so long after its first start. A negative time means never.
  bool autoDestroy = false, autoDisable = false;
  float delayTime = 0;
  // The same after each activation.
  bool autoDestroyActive = false, autoDisableActive = false;
  float delayTimeActive = 0;
  // These are kept for authors; nothing reads them.
  bool useGravityRatio = false, useStartSpeedRatio = false;
  int gravityRatio = 100, startSpeedRatio = 100;
  std::vector<TransformInfo> transforms;

  // The timers raise these around what they do. A listener that throws ends the timer.
  Handlers OnWillDisable, OnDisableOver, OnWillDestroy, OnDestroyOver;

  // A holder that loads the effect by itself activates it only after this time.
  bool GetActiveDelayed() const { return _activeDelayed; }
  float GetTimeForActive() const { return _timeForActive; }

  // Returns the first placement of that key; none for a blank or unknown one.
  std::optional<TransformInfo> GetTransformInfo(std::string_view key) const;
  // Returns the same, and puts the object there.
  std::optional<TransformInfo> UseTransformInfo(std::string_view key);

 protected:
  void OnStarted() override { StartTimer(autoDestroy, autoDisable, delayTime); }
  void OnEnabled() override;
  void OnDisabled() override;

 private:
  rt::Routine StartTimer(bool destroys, bool disables, float seconds);
  rt::Routine EndAfter(float seconds, bool destroys);

  bool _activeDelayed = false;
  float _timeForActive = 0;
  rt::Routine _activationTimer;
};

}  // namespace App::Main
