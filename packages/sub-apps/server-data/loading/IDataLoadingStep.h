#pragma once
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Task.h"
#include "services/zqv/log/Log.h"

namespace App::Main {

// A step on the way to the server's data.
class IDataLoadingStep : public rt::Interface {
 public:
  RT_INTERFACE(IDataLoadingStep)
  // Gets what the step before has made. False when it did not finish: it is run again later.
  virtual rt::Task<bool> Run(rt::Ref<rt::Object> lastStepStateObject, rt::Ref<ZQV::ILogger> logger,
                             rt::CancelToken token) = 0;
  virtual rt::Ref<rt::Object> GetSuccessStateObject() = 0;
};

}  // namespace App::Main
