#pragma once
#include <string>
#include <vector>

#include "engine/core/Object.h"

namespace Quillfox {

// The time of one tick, in seconds. The first evaluation of a run gets one that is all zero.
class TimeSession {
 public:
  TimeSession() = default;
  TimeSession(float globalTimeScale, float localTimeScale, float delta, float unscaledDelta)
      : _globalTimeScale(globalTimeScale),
        _localTimeScale(localTimeScale),
        _delta(delta),
        _unscaledDelta(unscaledDelta) {}

  float GetGlobalTimeScale() const { return _globalTimeScale; }
  float GetLocalTimeScale() const { return _localTimeScale; }
  float GetDeltaTime() const { return _delta; }
  float GetUnscaledDeltaTime() const { return _unscaledDelta; }
  // Tells whether real time has passed.
  bool IsValid() const { return _unscaledDelta > 0; }

  bool operator==(const TimeSession&) const = default;
  int32_t GetHashCode() const;

 private:
  float _globalTimeScale = 0;
  float _localTimeScale = 0;
  float _delta = 0;
  float _unscaledDelta = 0;
};

// A named clock that units can go by. A new one stands still.
class TimeWatch : public rt::Object {
  RT_OBJECT(TimeWatch)
  explicit TimeWatch(std::string watchName) : _name(std::move(watchName)) {}
  const std::string& GetName() const { return _name; }
  void SetName(std::string value) { _name = std::move(value); }
  TimeSession CreateTimeSession() const;

  float timeScale = 0;

 private:
  std::string _name;
};

class TimeGroup : public rt::Object {
  RT_OBJECT(TimeGroup)
  explicit TimeGroup(std::string groupName) : _name(std::move(groupName)) {}
  const std::string& GetName() const { return _name; }
  void SetName(std::string value) { _name = std::move(value); }
  rt::Ref<TimeWatch> GetWatch(const std::string& watchName, bool createIfNull);

 private:
  std::string _name;
  std::vector<rt::Ref<TimeWatch>> _watches;
};

// All time groups. Names of groups and watches are compared without regard to case; no clean-up removes a group.
class TimeCtrl {
 public:
  // Throws ArgumentNullException for an empty name.
  static rt::Ref<TimeGroup> GetGroup(const std::string& groupName, bool createIfNull);
  static void ClearGroup(const std::string& groupName);
  static rt::Ref<TimeWatch> GetWatch(const std::string& groupName, const std::string& watchName, bool createIfNull);
};

class ITimeSettings : public rt::Interface {
  RT_INTERFACE(ITimeSettings)
  virtual rt::Ref<TimeWatch> GetWatch() const = 0;
};

}  // namespace Quillfox
