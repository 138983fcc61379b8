#pragma once
#include "engine/core/Disposable.h"

namespace Ferrowick {

// Whatever lives in the scene runtime and ends by Dispose(). It stays readable afterwards.
class ISObject : public virtual rt::IDisposable {
 public:
  RT_INTERFACE(ISObject)
  virtual bool GetDestroyed() const = 0;
};

}  // namespace Ferrowick
