#pragma once
#include "services/zqv/log/Log.h"
#include "sub-apps/server-data/BundleSubAppDataModel.h"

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

// Those from the list of all sub-apps to a BundleSubAppDataModel. What has not changed since `localCache` is not asked
// for again.
std::vector<rt::Ref<IDataLoadingStep>> MakeDataLoadingSteps(rt::Ref<BundleSubAppDataModel> localCache);

}  // namespace App::Main
