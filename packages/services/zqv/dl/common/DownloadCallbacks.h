#pragma once
#include "services/zqv/dl/DL.h"

namespace ZQV::Impl::DL {

// What a caller wants to hear of one download, for as long as the owner lives.
class DownloadCallbacks {
 public:
  void Set(rt::Ref<::Kestrum::Brio::IDestroyable> owner, rt::Action<float> onProgress, rt::Action<bool> onDone);
  // Passes the progress to its callback. Without a living owner the callbacks are dropped instead.
  void ReportProgress(float progress);
  // The last thing that is told.
  void ReportDone(bool success);
  void Drop();
  bool HasLivingOwner() const { return ::Kestrum::Brio::IsValid(_owner); }
  bool HasDeadOwner() const { return !_owner.IsNull() && !HasLivingOwner(); }

 private:
  rt::Ref<::Kestrum::Brio::IDestroyable> _owner;
  rt::Action<float> _onProgress;
  rt::Action<bool> _onDone;
};

// The events of the manager that is installed, if any.
void TriggerProgress(const rt::Ref<::ZQV::DL::IDownloadDetail>& detail);
void TriggerDone(const rt::Ref<::ZQV::DL::IDownloadDetail>& detail);
// Tells the statistics that are installed, if any, of bytes that have arrived.
void ReportTraffic(int count);

}  // namespace ZQV::Impl::DL
