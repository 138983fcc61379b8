#pragma once
#include "engine/core/Object.h"

namespace Kestrum::Brio {

// Maps a progress t between two values. t usually runs from 0 to 1, but is not clamped.
class IEaseEvaluator : public rt::Interface {
 public:
  RT_INTERFACE(IEaseEvaluator)
  virtual float Evaluate(float from, float to, float t) const = 0;
};

}  // namespace Kestrum::Brio
