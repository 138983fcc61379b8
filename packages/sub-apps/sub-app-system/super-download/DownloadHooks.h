#pragma once
#include "engine/tasks/Task.h"
#include "sub-apps/sub-app-system/super-download/IDownloadEntry.h"

namespace Kestrum::Nimbo::SubAppSys::SuperDownload {

enum class SubAppSuperDownloadStage : int32_t { OnStart = 0, OnProgress = 1, OnDone = 2 };
RT_ENUM(SubAppSuperDownloadStage, OnStart, OnProgress, OnDone)

// Decides whether an entry may be downloaded now. The error that it gives refuses the entry and becomes the entry's
// own.
class IDownloadableMiddleware : public rt::Interface {
 public:
  RT_INTERFACE(IDownloadableMiddleware)
  using Entry = rt::Ref<IDownloadEntry>;
  // Tells which of the two is asked. The other one is refused.
  virtual bool IsAsyncOperation() const { return false; }
  virtual std::exception_ptr Downloadable(const Entry&) { throw rt::NotSupportedException(); }
  virtual rt::Task<std::exception_ptr> DownloadableAsync(Entry, rt::CancelToken) { throw rt::NotSupportedException(); }
};

// Is called at one stage of every entry. The error that it gives ends the entry; at its end there is nothing to end.
class IDownloadStageHandler : public rt::Interface {
 public:
  RT_INTERFACE(IDownloadStageHandler)
  virtual SubAppSuperDownloadStage GetStage() const = 0;
  virtual std::exception_ptr OnStage(const rt::Ref<IDownloadEntry>& entry) = 0;
};

// The same made of functions. None, or one whose owner is gone, lets everything pass.
class FuncDownloadableMiddleware : public rt::Object, public IDownloadableMiddleware {
  RT_OBJECT(FuncDownloadableMiddleware)
  using Func = rt::Delegate<std::exception_ptr(Entry)>;
  explicit FuncDownloadableMiddleware(Func func) : _func(std::move(func)) {}
  std::exception_ptr Downloadable(const Entry& entry) override { return _func.IsSilent() ? nullptr : _func(entry); }

 private:
  const Func _func;
};

class AsyncFuncDownloadableMiddleware : public rt::Object, public IDownloadableMiddleware {
  RT_OBJECT(AsyncFuncDownloadableMiddleware)
  using Func = rt::Delegate<rt::Task<std::exception_ptr>(Entry, rt::CancelToken)>;
  explicit AsyncFuncDownloadableMiddleware(Func func) : _func(std::move(func)) {}
  bool IsAsyncOperation() const override { return true; }
  rt::Task<std::exception_ptr> DownloadableAsync(Entry entry, rt::CancelToken token) override {
    return _func.IsSilent() ? rt::Task<std::exception_ptr>::FromResult(nullptr) : _func(entry, token);
  }

 private:
  const Func _func;
};

class ActionStageHandler : public rt::Object, public IDownloadStageHandler {
  RT_OBJECT(ActionStageHandler)
  using Func = rt::Delegate<std::exception_ptr(rt::Ref<IDownloadEntry>)>;
  ActionStageHandler(SubAppSuperDownloadStage stage, Func func) : _stage(stage), _func(std::move(func)) {}
  SubAppSuperDownloadStage GetStage() const override { return _stage; }
  std::exception_ptr OnStage(const rt::Ref<IDownloadEntry>& entry) override {
    return _func.IsSilent() ? nullptr : _func(entry);
  }

 private:
  const SubAppSuperDownloadStage _stage;
  const Func _func;
};

}  // namespace Kestrum::Nimbo::SubAppSys::SuperDownload
