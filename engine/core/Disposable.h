#pragma once
#include "engine/core/Object.h"

namespace rt {

// Something with an explicit end. Ending it again does no harm.
class IDisposable : public Interface {
 public:
  RT_INTERFACE(IDisposable)
  virtual void Dispose() = 0;
};

}  // namespace rt
