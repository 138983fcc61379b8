#pragma once
#include <exception>

#include "engine/core/Object.h"
#include "engine/core/ThreadSafeEvent.h"

namespace ZQV::Defaults {

// One way to copy a file out of the package. A step that is done and names a next one leaves the work to it.
class ILoaderStep : public rt::Interface {
 public:
  RT_INTERFACE(ILoaderStep)
  virtual rt::ThreadSafeEvent<const rt::Ref<ILoaderStep>&>& OnComplete() = 0;
  virtual bool IsDone() const = 0;
  // What it failed with. Known, like the next step, once it is done.
  virtual std::exception_ptr GetException() const = 0;
  // Finishes on this thread.
  virtual void ForceCompleteSync() = 0;
  virtual rt::Ref<ILoaderStep> GetNextStep() const = 0;
};

}  // namespace ZQV::Defaults
