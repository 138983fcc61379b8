#pragma once
#include "engine/core/Object.h"

namespace Quillfox {

// An easing function as the value of a variable.
class IEaseEvaluator : public rt::Interface {
 public:
  RT_INTERFACE(IEaseEvaluator)
  virtual float Evaluate(float from, float to, float t) const = 0;
  virtual float Evaluate(float t) const = 0;
};

}  // namespace Quillfox
