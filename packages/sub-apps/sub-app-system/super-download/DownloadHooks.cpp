#include "sub-apps/sub-app-system/super-download/DownloadHooks.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"

namespace Kestrum::Nimbo::SubAppSys::SuperDownload {

using Answer = rt::Task<std::exception_ptr>;

std::exception_ptr FuncDownloadableMiddleware::Downloadable(const Entry& entry) {
  return _func.IsSilent() ? nullptr : _func(entry);
}
Answer FuncDownloadableMiddleware::DownloadableAsync(Entry, rt::CancelToken) { throw rt::NotSupportedException(); }

std::exception_ptr AsyncFuncDownloadableMiddleware::Downloadable(const Entry&) { throw rt::NotSupportedException(); }
Answer AsyncFuncDownloadableMiddleware::DownloadableAsync(Entry entry, rt::CancelToken token) {
  return _func.IsSilent() ? Answer::FromResult(nullptr) : _func(entry, token);
}

std::exception_ptr ActionStageHandler::OnStage(const rt::Ref<IDownloadEntry>& entry) {
  return _func.IsSilent() ? nullptr : _func(entry);
}

RT_CLASS(IDownloadEntry, RT_BASES(Brio::IDestroyable, ZQV::IYieldableAndAwaitable));
RT_CLASS(IDownloadableMiddleware);
RT_CLASS(IDownloadStageHandler);
RT_CLASS(FuncDownloadableMiddleware, RT_BASES(IDownloadableMiddleware));
RT_CLASS(AsyncFuncDownloadableMiddleware, RT_BASES(IDownloadableMiddleware));
RT_CLASS(ActionStageHandler, RT_BASES(IDownloadStageHandler));

}  // namespace Kestrum::Nimbo::SubAppSys::SuperDownload
