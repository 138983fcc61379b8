#pragma once
#include "engine/tasks/Task.h"
#include "services/zqv/fidi/LoaderStep.h"

namespace ZQV::Defaults {

// Copies the file through the package reader, on a worker thread. The last step there is.
class PackageReaderCacheStep : public LoaderStep {
  RT_LOCAL_OBJECT(PackageReaderCacheStep, LoaderStep)
  using LoaderStep::LoaderStep;
  static rt::Ref<PackageReaderCacheStep> Start(rt::CancelToken token, std::string relativePath, std::string cachePath);
  void ForceCompleteSync() override;

 private:
  rt::Task<> WaitTaskComplete();
  void OnStepComplete();

  rt::Task<> _multiThreadTask;
};

}  // namespace ZQV::Defaults
