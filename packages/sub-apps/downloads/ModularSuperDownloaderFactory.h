#pragma once
#include "sub-apps/downloads/ModularSubAppDownloader.h"

namespace App::Main {

// Turns a request into a running download with the modules that it needs.
class ModularSuperDownloaderFactory : public rt::Object,
                                      public ::Kestrum::Nimbo::SubAppSys::SuperDownload::IDownloaderFactory {
  RT_OBJECT(ModularSuperDownloaderFactory)
  using ISubAppSuperDownloader = ::Kestrum::Nimbo::SubAppSys::SuperDownload::ISubAppSuperDownloader;
  using DownloadOptions = ::Kestrum::Nimbo::SubAppSys::SuperDownload::DownloadOptions;
  using AnalyticsInfo = ::Kestrum::Nimbo::SubAppSys::SuperDownload::AnalyticsInfo;
  using Options = rt::Ref<DownloadOptions>;

  using IDownloaderFactory::CreateDownloader;
  rt::Ref<ISubAppSuperDownloader> CreateDownloader(const Options& options, const AnalyticsInfo& analytics) override;
};

}  // namespace App::Main
