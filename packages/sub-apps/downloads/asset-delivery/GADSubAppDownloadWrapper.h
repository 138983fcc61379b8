#pragma once
#include "sub-apps/downloads/modules/SubAppMainPartDownloader.h"

namespace App::Main {

// Takes a main part's place where the app's store has the sub-app too: it is asked when the content server cannot be
// reached or does not know the sub-app, or right away when that is wanted.
class GADSubAppDownloadWrapper : public rt::Object, public ISubAppDownloadModule {
  RT_OBJECT(GADSubAppDownloadWrapper)
  GADSubAppDownloadWrapper(rt::Ref<SubAppMainPartDownloader> mainPartDownloader, bool forceGAD);

  std::string GetName() const override { return "GADWrapper"; }
  float GetTotalProgressShare() const override { return _mainPartDownloader->GetTotalProgressShare(); }
  int32_t GetFileDownloaded() const override { return _fileDownloaded; }
  int64_t GetSizeTotal() const override { return _sizeTotal; }
  bool GetNoServerData() const override { return !_isFromStore && _mainPartDownloader->GetNoServerData(); }
  std::string GetStage() const override { return _stage; }
  rt::Task<bool> CheckDelivered(rt::CancelToken token) override;
  void AddAnalyticsInfo(AnalyticsInfo&) const override {}
  rt::Task<> StartDownload(rt::CancelToken token, Progress progress) override;

  // The store was asked.
  bool GetActivated() const { return _activated; }
  float GetProgress() const { return _progress; }

 private:
  rt::Task<> DownloadByGAD(rt::CancelToken token, Progress progress, std::string lastError);
  rt::Task<> DownloadMainPart(rt::CancelToken token, Progress progress);
  rt::Task<> DownloadInOrder(rt::CancelToken token, Progress progress);

  const rt::Ref<SubAppMainPartDownloader> _mainPartDownloader;
  const std::string _subAppId;
  const bool _forceGADDownload;
  std::string _stage;
  bool _activated = false;
  bool _isFromStore = false;  // the store has delivered it, and answers for it
  float _progress = 0;
  int32_t _fileDownloaded = 0;
  int64_t _sizeTotal = 0;
};

}  // namespace App::Main
