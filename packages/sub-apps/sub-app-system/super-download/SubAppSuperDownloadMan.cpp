#include "sub-apps/sub-app-system/super-download/SubAppSuperDownloadMan.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "sub-apps/sub-app-system/super-download/ISubAppDownloadDetail.h"

namespace Kestrum::Nimbo::SubAppSys::SuperDownload {

static rt::Ref<ISubAppSuperDownloadProvider> current;
static rt::Ref<IDownloaderFactory> factory;

const rt::Ref<ISubAppSuperDownloadProvider>& SubAppSuperDownloadMan::GetCurrent() { return current; }
void SubAppSuperDownloadMan::SetCurrent(rt::Ref<ISubAppSuperDownloadProvider> value) { current = std::move(value); }
const rt::Ref<IDownloaderFactory>& SubAppSuperDownloadMan::GetFactory() { return factory; }
void SubAppSuperDownloadMan::SetFactory(rt::Ref<IDownloaderFactory> value) { factory = std::move(value); }

void SubAppSuperDownloadMan::ClearEverything() {
  if (auto queue = current) queue->CancelAll();
  current = nullptr;
  factory = nullptr;
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &SubAppSuperDownloadMan::ClearEverything);

RT_CLASS(ISubAppSuperDownloader, RT_BASES(rt::IDisposable, ZQV::IYieldableAndAwaitable));
RT_CLASS(IDownloaderFactory);
RT_CLASS(ISubAppSuperDownloadProvider);
RT_CLASS(IDownloadEntry, RT_BASES(Brio::IDestroyable, ZQV::IYieldableAndAwaitable));
RT_CLASS(IDownloadableMiddleware);
RT_CLASS(IDownloadStageHandler);
RT_CLASS(FuncDownloadableMiddleware, RT_BASES(IDownloadableMiddleware));
RT_CLASS(AsyncFuncDownloadableMiddleware, RT_BASES(IDownloadableMiddleware));
RT_CLASS(ActionStageHandler, RT_BASES(IDownloadStageHandler));

}  // namespace Kestrum::Nimbo::SubAppSys::SuperDownload

namespace Kestrum::Nimbo::SubAppSys {
RT_CLASS(ISubAppDownloadDetail, RT_BASES(rt::IDisposable, ZQV::IYieldableAndAwaitable));
}
