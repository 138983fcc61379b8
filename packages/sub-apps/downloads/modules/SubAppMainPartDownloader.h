#pragma once
#include "sub-apps/downloads/modules/SubAppFilesDownloadModuleCommon.h"

namespace App::Main {

// Fetches what a sub-app cannot do without: its base content, its code and one language, with all segments if wanted.
class SubAppMainPartDownloader : public SubAppFilesDownloadModuleCommon {
  RT_OBJECT(SubAppMainPartDownloader)
  SubAppMainPartDownloader(std::string appId, bool includeAllSegments, std::string lang)
      : SubAppFilesDownloadModuleCommon(std::move(appId), std::move(lang)), IncludeAllSegments(includeAllSegments) {}

  const bool IncludeAllSegments;

  std::string GetName() const override { return "MainPart"; }
  float GetTotalProgressShare() const override { return 0.7f; }
  bool CheckPlayable(const Data& data) const override;

 protected:
  rt::Task<bool> CheckNoServerData(rt::CancelToken token) override;
  rt::Task<Resources> GetDownloadFiles(rt::CancelToken token) override;
  rt::Task<> RemoveIntegrityFiles(rt::CancelToken token) override;
  rt::Task<> WriteIntegrityFiles(rt::CancelToken token) override;
  void SaveCacheInfo() override;

 private:
  rt::Task<> DownloadStructFile();

  std::string _baseHash;  // of the installed base content, while other parts are replaced
};

}  // namespace App::Main
