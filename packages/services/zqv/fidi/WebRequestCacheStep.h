#pragma once
#include "engine/net/WebRequest.h"
#include "services/zqv/fidi/LoaderStep.h"

namespace ZQV::Defaults {

// Lets the engine's web request fetch the file by its address inside the package. When that fails, the package reader
// is the next step.
class WebRequestCacheStep : public LoaderStep {
  RT_LOCAL_OBJECT(WebRequestCacheStep, LoaderStep)
  WebRequestCacheStep(rt::CancelToken token, std::string relativePath, std::string cachePath);
  // Throws a FileNotFoundException when the package has no such file.
  void Begin();
  void ForceCompleteSync() override;

 private:
  rt::Task<> WaitWebRequestComplete();
  void OnStepComplete();
  void FallBack(std::exception_ptr exception);
  void LogRequestFailure();

  rt::Ref<rt::WebRequest> _webRequest;
};

}  // namespace ZQV::Defaults
