#pragma once
#include <string_view>

#include "engine/core/Object.h"

namespace Kestrum::Zaziv::Sampler {

// One timing scope. It measures nothing in this system: Milliseconds is always 0.
class Clocker : public rt::Object {
  RT_OBJECT(Clocker)
  explicit Clocker(std::string_view = {}) {}
  int Milliseconds = 0;
  void Reset(std::string_view) {}
  void Restart() {}
  void Dispose() {}
};

// The marks that start-up and many services set around their steps. They record nothing and cost next to nothing; they
// stay so that a build that measures finds its points.
class TimeSampler {
 public:
  static void Initialize(std::string_view) {}
  static void SaveImmediate() {}
  static void Log(std::string_view) {}
  static void Begin(std::string_view, std::string_view = {}, std::string_view = {}) {}
  static void End(std::string_view, std::string_view = {}) {}
  // A scope around a step, disposed at its end.
  static rt::Ref<Clocker> Get(std::string_view description);
  static void Recycle(rt::Ref<Clocker> clocker);
  static void ClearEverything();
};

}  // namespace Kestrum::Zaziv::Sampler
