#pragma once
#include "sub-apps/server-data/ISubAppDataService.h"
#include "sub-apps/server-data/loading/DataLoadingSteps.h"

namespace App::Main {

// The app's data service. It starts with what was kept on disk or came with the app, and asks the server in steps:
// after a failure the next request goes on from the step that failed.
class BundleSubAppDataServiceV2 : public rt::Object, public ISubAppDataService {
  RT_OBJECT(BundleSubAppDataServiceV2)
  BundleSubAppDataServiceV2();
  bool HasData() override { return _serverData && !_serverData->SubApps.empty(); }
  bool HasServerData() override { return _hasServerData; }
  bool IsPresetData() override { return _isPresetData; }
  void Request() override;
  rt::Task<bool> RequestAsync() override { return RequestAsync(rt::CancelToken()); }
  // NotSupportedException while another request is going on.
  rt::Task<bool> RequestAsync(rt::CancelToken token) override;
  rt::Ref<SubAppModel> GetData(const std::string& appId) override;
  void Terminate() override;

 private:
  void LoadLocalData();
  bool IsOutdated(const BundleSubAppDataModel& data) const;
  void UpdateCheckers();
  rt::Task<> RequestAndLog();
  rt::Task<bool> RunSteps(rt::CancelToken token);

  const rt::Ref<ZQV::ILogger> _logger;
  rt::Ref<BundleSubAppDataModel> _serverData;
  std::vector<rt::Ref<IDataLoadingStep>> _steps;  // none once the service is terminated with the server's data
  size_t _curStepIndex = 0;
  bool _isRequesting = false;
  bool _hasNews = false;  // the server has answered
  bool _hasServerData = false;
  bool _isPresetData = false;
};

}  // namespace App::Main
