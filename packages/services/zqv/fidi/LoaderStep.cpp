/*
 * Checks the paths that the copy steps share and publishes a step's end.
 */
#include "services/zqv/fidi/LoaderStep.h"

#include "engine/core/Describe.h"

namespace ZQV::Defaults {

RT_CLASS(ILoaderStep);

LoaderStep::LoaderStep(rt::CancelToken token, std::string relativePath, std::string cachePath)
    : _token(std::move(token)), _fromPath(std::move(relativePath)), _toPath(std::move(cachePath)) {
  if (_fromPath.empty()) throw rt::ArgumentNullException("relativePath");
  if (_toPath.empty()) throw rt::ArgumentNullException("cachePath");
}

void LoaderStep::Publish(std::exception_ptr exception, rt::Ref<ILoaderStep> nextStep) {
  _exception = std::move(exception);
  _nextStep = std::move(nextStep);
  // The outcome is stored before this, so whoever sees IsDone() can read it without a lock.
  // Listeners come last and find the step done.
  _end.Publish();
  _onComplete.Raise(rt::Ref<ILoaderStep>(this));
}

}  // namespace ZQV::Defaults
