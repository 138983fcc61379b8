#include "services-2d/download/default/DownloadDetailBase.h"

#include "engine/core/Describe.h"

namespace Kestrum::DownLoad::Default {

RT_CLASS(DownloadDetailBase, RT_BASES(DL::IDownloadDetail));

void DownloadDetailBase::SetCallbacks(rt::Action<float> onProgress, rt::Action<bool> onComplete) {
  _onProgress = std::move(onProgress);
  _onComplete = std::move(onComplete);
}

void DownloadDetailBase::Dispose() {
  rt::Ref<DownloadDetailBase> self(this);
  Stop();
  SetCallbacks(nullptr, nullptr);
}

void DownloadDetailBase::ReportProgress() {
  if (auto onProgress = _onProgress) rt::Guarded([&] { onProgress(GetProgress()); });
}

void DownloadDetailBase::Done(std::exception_ptr exception) {
  if (std::exchange(_isDone, true)) return;
  rt::Ref<DownloadDetailBase> self(this);
  _exception = exception;
  _complete.Raise();
  if (auto onComplete = _onComplete) rt::Guarded([&] { onComplete(!exception); });
}

std::exception_ptr MakeError(DL::ErrorType type, const std::string& message, std::exception_ptr inner) {
  return std::make_exception_ptr(DL::DownloadErrorException(type, message, std::move(inner)));
}

std::exception_ptr ToDownloadError(const std::exception_ptr& failure) {
  if (!failure || rt::IsError<DL::DownloadErrorException>(failure)) return failure;
  rt::LogException(failure);
  return MakeError(DL::ErrorType::InternalError, rt::MessageOf(failure), failure);
}

void ReportTraffic(int count) {
  if (auto statistics = DL::GetStatistics()) statistics->GetOnDataTraffic().Raise(count);
}

}  // namespace Kestrum::DownLoad::Default
