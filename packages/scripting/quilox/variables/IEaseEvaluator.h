#pragma once
#include "engine/core/Object.h"
#include "engine/math/Vector.h"

namespace Quillfox {

// An easing function as the value of a variable.
class IEaseEvaluator : public rt::Interface {
 public:
  RT_INTERFACE(IEaseEvaluator)
  virtual float Evaluate(float from, float to, float t) const = 0;
  virtual float Evaluate(float t) const = 0;
  // Returns what the first form gives for each component.
  virtual rt::Vector3 Evaluate(rt::Vector3 from, rt::Vector3 to, float t) const {
    return {Evaluate(from.x, to.x, t), Evaluate(from.y, to.y, t), Evaluate(from.z, to.z, t)};
  }
};

}  // namespace Quillfox
