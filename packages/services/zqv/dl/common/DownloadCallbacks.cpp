/*
 * Carries news of a download to its one caller and to the installed manager and statistics.
 * Progress may be told many times, while the end clears the stored callbacks, so a later report
 * finds nothing to call.
 */
#include "services/zqv/dl/common/DownloadCallbacks.h"

namespace ZQV::Impl::DL {

namespace {

template <class T>
void Call(const rt::Action<T>& callback, T value) {
  if (!callback) return;
  rt::Guarded([&] { callback(value); });
}

}  // namespace

void DownloadCallbacks::Set(rt::Ref<::Kestrum::Brio::IDestroyable> owner, rt::Action<float> onProgress,
                            rt::Action<bool> onDone) {
  _owner = std::move(owner);
  _onProgress = std::move(onProgress);
  _onDone = std::move(onDone);
}

void DownloadCallbacks::ReportProgress(float progress) {
  if (HasLivingOwner())
    Call(_onProgress, progress);
  else
    Drop();
}

// Does not look at the owner, unlike ReportProgress: whoever calls it has to check that first.
void DownloadCallbacks::ReportDone(bool success) {
  // Copied because Drop clears the field. Dropping before the call keeps callbacks that onDone
  // itself may set.
  rt::Action<bool> onDone = _onDone;
  Drop();
  Call(onDone, success);
}

void DownloadCallbacks::Drop() { Set(nullptr, nullptr, nullptr); }

void TriggerProgress(const rt::Ref<::ZQV::DL::IDownloadDetail>& detail) {
  if (auto manager = ::ZQV::DL::GetManager()) manager->GetOnProgress()->Trigger(detail);
}

void TriggerDone(const rt::Ref<::ZQV::DL::IDownloadDetail>& detail) {
  if (auto manager = ::ZQV::DL::GetManager()) manager->GetOnDone()->Trigger(detail);
}

void ReportTraffic(int count) {
  if (auto statistics = ::ZQV::DL::GetStatistics()) statistics->GetOnDataTraffic().Raise(count);
}

}  // namespace ZQV::Impl::DL
