#pragma once
#include "engine/tasks/CancelToken.h"
#include "services/zqv/fidi/ILoaderStep.h"
#include "services/zqv/fidi/SingleEnd.h"

namespace ZQV::Defaults {

// What the steps share: the two paths, and an end that comes once.
class LoaderStep : public rt::Object, public ILoaderStep {
  RT_LOCAL_OBJECT(LoaderStep, rt::Object, ILoaderStep)
  // Throws an ArgumentNullException for a path that is missing.
  LoaderStep(rt::CancelToken token, std::string relativePath, std::string cachePath);

  rt::ThreadSafeEvent<const rt::Ref<ILoaderStep>&>& OnComplete() override { return _onComplete; }
  bool IsDone() const override { return _end.IsPublished(); }
  std::exception_ptr GetException() const override { return _exception; }
  rt::Ref<ILoaderStep> GetNextStep() const override { return _nextStep; }

 protected:
  // Publishes the step's end and tells its listeners. Call it only after a successful claim.
  void Publish(std::exception_ptr exception, rt::Ref<ILoaderStep> nextStep = nullptr);

  const rt::CancelToken _token;
  const std::string _fromPath;  // relative to the package's streaming files
  const std::string _toPath;
  SingleEnd _end;

 private:
  rt::ThreadSafeEvent<const rt::Ref<ILoaderStep>&> _onComplete;
  std::exception_ptr _exception;
  rt::Ref<ILoaderStep> _nextStep;
};

}  // namespace ZQV::Defaults
