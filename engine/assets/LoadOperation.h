#pragma once
#include "engine/tasks/AsyncOperation.h"

namespace rt {

// Something that is being loaded in the background, and can be had at once by whoever cannot wait.
class LoadOperation : public AsyncOperation {
  RT_OBJECT(LoadOperation)
  // Why there will be no result; null as long as nothing went wrong.
  const std::exception_ptr& GetError() const { return _error; }
  // Finishes it on the spot, on the main thread. Its listeners have been called when this returns.
  virtual void WaitForCompletion() = 0;

 protected:
  // Ends it without a result.
  void Fail(std::exception_ptr error) {
    _error = std::move(error);
    Complete();
  }

 private:
  std::exception_ptr _error;
};

}  // namespace rt
