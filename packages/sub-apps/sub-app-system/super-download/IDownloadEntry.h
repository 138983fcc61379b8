#pragma once
#include "engine/core/OrderedMap.h"
#include "engine/tasks/CancelToken.h"
#include "foundation/ks-brio/IDestroyable.h"
#include "services/zqv/IYieldableAndAwaitable.h"
#include "sub-apps/sub-app-system/super-download/DownloadOptions.h"

namespace Kestrum::Nimbo::SubAppSys::SuperDownload {

using AnalyticsInfo = rt::OrderedMap<std::string, rt::Box>;

// What an entry tells its owner when the queue interrupts it, and when it goes on. The flags can be combined.
enum class InterruptPolicy : int32_t {
  None = 0,
  CallEventOnRestart = 1,   // it starts again: its start callback runs again
  CallEventOnInterrupt = 2  // it ends at once, with an error
};
RT_ENUM(InterruptPolicy, None, CallEventOnRestart, CallEventOnInterrupt)
inline InterruptPolicy operator|(InterruptPolicy a, InterruptPolicy b) { return InterruptPolicy(int(a) | int(b)); }
inline bool Has(InterruptPolicy flags, InterruptPolicy flag) { return int(flags) & int(flag); }

// One download in the queue.
//
//   queue->AddDownload(options, false)->SetRefObject(this)->SetCallbackDone({this, &Shelf::OnDownloaded});
class IDownloadEntry : public virtual Brio::IDestroyable, public virtual ZQV::IYieldableAndAwaitable {
 public:
  RT_INTERFACE(IDownloadEntry)
  using Entry = rt::Ref<IDownloadEntry>;
  using Callback = rt::Action<Entry>;

  virtual float GetProgress() const = 0;  // 0 to 1
  virtual bool IsDownloading() const = 0;
  // What ended the last attempt.
  virtual std::exception_ptr GetException() const = 0;
  virtual const rt::Ref<DownloadOptions>& GetOptions() const = 0;
  virtual SuperDownload::InterruptPolicy GetInterruptPolicy() const = 0;
  virtual void SetInterruptPolicy(SuperDownload::InterruptPolicy policy) = 0;

  virtual void StartDownload(bool forceDownload) = 0;
  virtual void CancelDownload() = 0;
  virtual void SetAnalyticsInfo(const AnalyticsInfo& info) = 0;

  // These remove all callbacks, or those of one owner.
  virtual void ClearCallbacks() = 0;
  virtual void ClearCallbacks(const rt::Ref<Brio::IDestroyable>& refObj) = 0;
  // The callbacks set after these go dead with the owner and the token.
  virtual Entry SetRefObject(const rt::Ref<Brio::IDestroyable>& refObj) = 0;
  virtual Entry SetCancellationToken(const rt::CancelToken& token) = 0;
  virtual Entry SetCallbackStarted(Callback callback) = 0;
  virtual Entry SetCallbackProgress(Callback callback) = 0;
  virtual Entry SetCallbackDone(Callback callback) = 0;
};

}  // namespace Kestrum::Nimbo::SubAppSys::SuperDownload
