#pragma once
#include <map>

#include "engine/core/Disposable.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/request/Request.h"
#include "sub-apps/cocos-applets/ServerResponse.h"

namespace Kestrum::Nimbo::CocosApplets {

// Asks the business server which applets have updates, which it remembers, and where an applet's archives are. A
// request that fails is repeated after 5 seconds, and once more after 10.
class CocosAppletDataService : public rt::Object, public rt::IDisposable {
  RT_OBJECT(CocosAppletDataService)
  // These are the servers' sub-domains. A build for others sets them before start-up.
  static inline std::string TestHost = "packages-test";
  static inline std::string ProductionHost = "packages";
  static std::string GetServerUrl();

  CocosAppletDataService();
  // Ends all repeating and waiting.
  void Dispose() override;

  // Asks about those of the applets that are installed, and returns at once. Failures are logged.
  void CheckUpdateInfo(const std::vector<std::string>& ids);
  // Returns what the server has said of the applet, be it newer than the installed one or not.
  std::optional<AppletUpdatePackageInfoResponse> GetUpdateInfo(const std::string& id) const;
  bool CheckNeedsUpdate(const std::string& id) const { return _updates.contains(id); }
  void RemoveUpdateInfo(const std::string& id) { _updates.erase(id); }

  rt::Task<AppletDownloadPackageInfoResponse> GetDownloadInfo(std::string numberId, rt::CancelToken token,
                                                              int32_t retryCount, int32_t level);

 private:
  using Json = rt::Ref<Brio::KSJsonObject>;
  using Send = rt::Delegate<rt::Task<::ZQV::Request::JsonResponse>()>;
  rt::Task<Json> Ask(std::string operationKey, std::string failure, Send send, rt::CancelToken token);
  rt::Task<> RequestUpdates(std::vector<std::string> ids);

  const rt::Ref<::ZQV::ILogger> _logger = ::ZQV::Log::GetLogger("CocosAppletDataService");
  rt::Ref<rt::CancelSource> _tokenSrc;
  const rt::CancelToken _globalToken;
  std::map<std::string, AppletUpdatePackageInfoResponse> _updates;
};

}  // namespace Kestrum::Nimbo::CocosApplets
