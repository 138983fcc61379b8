#pragma once
#include <vector>

#include "engine/core/Box.h"

namespace ZQV {

// Understands one way to describe an easing: a curve, a number in a library's table.
class IEaseEvaluator : public rt::Interface {
 public:
  RT_INTERFACE(IEaseEvaluator)
  virtual bool CanEvaluate(const rt::Box& ease) const = 0;
  virtual float Evaluate(const rt::Box& ease, float from, float to, float t) const = 0;
};

// The services take easings of any kind; these evaluators know what they mean.
class EaseEvaluatorManager {
 public:
  static const std::vector<rt::Ref<IEaseEvaluator>>& GetEaseEvaluators();
  static void Add(rt::Ref<IEaseEvaluator> eval);
  static void ClearEverything();

  // The value at t, kept within 0 to 1, by the first evaluator that can tell; on a straight line when none can.
  static float Evaluate(const rt::Box& ease, float from, float to, float t);
};

}  // namespace ZQV
