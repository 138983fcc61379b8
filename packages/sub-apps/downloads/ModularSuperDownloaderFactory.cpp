#include "sub-apps/downloads/ModularSuperDownloaderFactory.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Format.h"
#include "engine/text/Version.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/log/Log.h"
#include "sub-apps/cocos-applets/CocosAppletDownloader.h"
#include "sub-apps/downloads/asset-delivery/GADSubAppDownloadWrapper.h"
#include "sub-apps/downloads/modules/SubAppSegmentsDownloader.h"
#include "sub-apps/google-gad/GoogleAssetDelivery.h"
#include "sub-apps/server-data/SegmentsDownloadUtil.h"
#include "sub-apps/server-data/SubAppDataService.h"

namespace App::Main {

using ::Kestrum::Nimbo::CocosApplets::CocosAppletDownloader;
using ::Kestrum::Nimbo::CocosApplets::CocosAppletDownloadOptions;
using ::Kestrum::Nimbo::SubAppSys::SegmentsDownloadPolicy;
using ::Kestrum::Nimbo::SubAppSys::SuperDownload::DownloadOptions;
using ::Tovu::E3D::GoogleGAD::GoogleAssetDelivery;
using ::ZQV::Log;

namespace {

// The store's pack must not be older than what the server has.
bool IsPackNewEnough(const std::string& appId) {
  // The module looks for itself once the data is there.
  if (!SubAppDataService::Current->HasData()) return true;
  auto model = SubAppDataService::Current->GetData(appId);
  std::string wanted = model ? model->VersionCode : "0.0.0";
  std::string offered = GoogleAssetDelivery::GetAssetInfo(appId)->Version;
  if (rt::Version::Parse(offered) >= rt::Version::Parse(wanted)) return true;
  Log::Info(rt::Format("GAD资源版本号{0}小于目标版本号{1}不同，不进行GAD下载", offered, wanted));
  return false;
}

rt::Ref<ISubAppDownloadModule> MakeMainPart(ModularSubAppDownloader& downloader, const DownloadOptions& options) {
  const std::string& appId = options.GetAppId();
  auto mainPart =
      rt::New<SubAppMainPartDownloader>(appId, options.GetSegmentsDownloadPolicy() == SegmentsDownloadPolicy::All,
                                        options.GetOverrideLang().value_or(""));
  if (!GoogleAssetDelivery::CanDownload(appId)) return mainPart;
  bool forceGAD = !SubAppDataService::Current->HasData();
  if (!forceGAD && !IsPackNewEnough(appId)) return mainPart;
  if (!forceGAD) Log::Info("本次下载子包" + appId + "的主体将在下载失败以后尝试使用GAD下载");
  downloader.forceGAD = forceGAD;
  return rt::New<GADSubAppDownloadWrapper>(mainPart, forceGAD);
}

bool NeedsExtraSegments(const DownloadOptions& options) {
  const std::string& appId = options.GetAppId();
  SegmentsDownloadPolicy policy = options.GetSegmentsDownloadPolicy();
  if (policy == SegmentsDownloadPolicy::None || policy == SegmentsDownloadPolicy::All) return false;
  if (GoogleAssetDelivery::IsInstallDownload(appId)) return false;
  if (!SubAppDataService::Current->HasData() && GoogleAssetDelivery::CanDownload(appId)) return false;
  // Before the server's data have come, the module waits for them and looks for the tag itself.
  auto model = SubAppDataService::Current->GetData(appId);
  return !model || model->HasTag(SegmentsDownloadUtil::TAG_SPECIAL_SEGMENTS);
}

void AddModules(ModularSubAppDownloader& downloader, const DownloadOptions& options) {
  const std::string& appId = options.GetAppId();
  std::string lang = options.GetOverrideLang().value_or("");
  const auto& segments = options.GetSegments();
  if (!options.GetOnlySegments() && !GoogleAssetDelivery::IsInstallDownload(appId))
    downloader.AddModule(MakeMainPart(downloader, options));
  if (segments && !segments->empty()) downloader.AddModule(rt::New<SubAppSegmentsDownloader>(appId, *segments, lang));
  if (NeedsExtraSegments(options))
    downloader.AddModule(rt::New<SubAppExtraSegmentsDownloader>(appId, options.GetSegmentsDownloadPolicy(), lang));
}

}  // namespace

rt::Ref<ModularSuperDownloaderFactory::ISubAppSuperDownloader> ModularSuperDownloaderFactory::CreateDownloader(
    const Options& options, const AnalyticsInfo& analytics) {
  if (!options) throw rt::ArgumentNullException("options");
  auto addInfo = [&](const rt::Ref<ISubAppSuperDownloader>& downloader) {
    for (const auto& [key, value] : analytics) downloader->AddMoreInfo(key, value);
  };
  if (auto applet = rt::Cast<CocosAppletDownloadOptions>(options)) {
    auto downloader =
        rt::New<CocosAppletDownloader>(applet->GetAppId(), applet->NumberId, applet->UnzipUsingOpenProtocol);
    addInfo(downloader);
    downloader->StartDownload({});
    return downloader;
  }
  auto downloader =
      rt::New<ModularSubAppDownloader>(options->GetAppId(), options->GetOverrideLang().value_or(""), options);
  for (Options next = options; next && !::Kestrum::Zaziv::DidavUrezi::IsPreview; next = next->CorrelateOptions) {
    AddModules(*downloader, *next);
    if (next->CorrelateOptions) Log::Info("正在添加关联子包下载,ID: " + next->CorrelateOptions->GetAppId());
  }
  addInfo(downloader);
  downloader->StartDownload({});
  return downloader;
}

RT_CLASS(ModularSuperDownloaderFactory, RT_BASES(Kestrum::Nimbo::SubAppSys::SuperDownload::IDownloaderFactory));

}  // namespace App::Main
