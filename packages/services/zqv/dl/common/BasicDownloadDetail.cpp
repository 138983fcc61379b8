/*
 * Works out a download's status from its flags, and lets a caller who comes after the end still
 * hear the outcome.
 */
#include "services/zqv/dl/common/BasicDownloadDetail.h"

#include "engine/core/Describe.h"

namespace ZQV::Impl::DL {

RT_CLASS(BasicDownloadDetail, RT_BASES(ZQV::DL::IDownloadDetail));

::ZQV::DL::DownloadStatus BasicDownloadDetail::GetStatus() const {
  using Status = ::ZQV::DL::DownloadStatus;
  // Goes first because a stopped download is also done and carries an exception, so it would
  // otherwise count as Failed.
  if (_stopped) return Status::Stopped;
  if (!_isDone) return Status::Running;
  return _exception ? Status::Failed : Status::Success;
}

void BasicDownloadDetail::SetCallbacks(rt::Ref<::Kestrum::Brio::IDestroyable> owner, rt::Action<float> onProgress,
                                       rt::Action<bool> onDone) {
  if (!_isDone) return _callbacks.Set(std::move(owner), std::move(onProgress), std::move(onDone));
  // After the end nothing is stored: onDone runs within this call.
  if (onDone) onDone(!_exception);
}

}  // namespace ZQV::Impl::DL
