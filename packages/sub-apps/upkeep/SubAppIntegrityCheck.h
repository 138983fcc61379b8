#pragma once
#include "engine/core/Enum.h"
#include "engine/text/DateTime.h"
#include "services/zqv/log/Log.h"
#include "sub-apps/sub-app-system/integrity-checking/SubAppIntegrityChecker.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace App::Main {

class SubAppIntegrityCheckException : public rt::Exception {
 public:
  enum class Reason : int32_t { NoNetwork = 0, SubAppDontExist = 1, DownloadFailed = 2, Uncaught = 3 };
  RT_NESTED_ENUM(Reason, NoNetwork, SubAppDontExist, DownloadFailed, Uncaught)
  explicit SubAppIntegrityCheckException(Reason reason, std::exception_ptr inner = nullptr)
      : Exception(rt::EnumName(reason), std::move(inner)), ReasonValue(reason) {}
  std::string_view GetTypeName() const override { return "SubAppIntegrityCheckException"; }
  const Reason ReasonValue;
};

// The server's list of a sub-app's files and their MD5 sums, by segment.
struct SubAppIntegrityManifest {
  using Files = rt::OrderedMap<std::string, std::string>;
  rt::OrderedMap<std::string, Files> bundles;

  // Reads JSON, packed or plain. Throws for anything else, and for a path that leads out of the sub-app's folder.
  static rt::Task<SubAppIntegrityManifest> GetManifest(std::vector<uint8_t> bytes, rt::Ref<::ZQV::ILogger> logger);
};

// Compares an installed sub-app's files with the server's list for its version, and fetches those that are missing or
// differ. A file is replaced only by a complete one. The check runs from the moment it is made.
class SubAppIntegrityCheckProcess : public rt::Object,
                                    public ::Kestrum::Nimbo::SubAppSys::IntegiryChecking::ICheckProcess {
  RT_OBJECT(SubAppIntegrityCheckProcess)
  // The file server's address, with "/" at its end. A build for others sets it before start-up.
  static inline std::string BaseUrl = "https://hotfix.kestrum.example/";

  explicit SubAppIntegrityCheckProcess(std::string appId);
  const std::string& GetAppId() const override { return _appId; }
  float GetProgress() const override { return _progress; }
  bool IsDone() const override { return _isDone; }
  int32_t GetNumFileRepaired() const override { return _numFileRepaired; }
  // A check that was stopped has an OperationCanceledException; a failed one, a SubAppIntegrityCheckException.
  std::exception_ptr GetException() const override { return _exception; }
  void Stop() override;

 private:
  using Data = rt::Ref<::Kestrum::Nimbo::SubAppSys::SubAppManagementData>;
  rt::Task<> Run();
  rt::Task<> Check();
  rt::Task<SubAppIntegrityManifest> DownloadManifest(Data data);
  rt::Task<> CheckBundle(Data data, std::string group, SubAppIntegrityManifest::Files files);
  rt::Task<std::string> GetFileHash(std::string path);
  rt::Task<> RepairFile(Data data, std::string file, std::string target, std::string md5);
  void OnDone() const;
  std::string GetErrorInfo() const;
  static std::string GetCountry();

  const std::string _appId;
  const rt::Ref<::ZQV::ILogger> _logger = ::ZQV::Log::GetLogger("IntegrityCheck");
  rt::Ref<rt::CancelSource> _tokenSrc;
  rt::CancelToken _token;
  std::string _baseUrl;
  rt::DateTime _startTime;
  int32_t _totalFileCount = 0, _curIndex = 0, _numFileRepaired = 0;
  float _progress = 0;
  bool _isDone = false;
  std::exception_ptr _exception;
};

// With cheats on, it also adds a button that checks the running sub-app.
class SubAppIntegrityCheckProvider : public rt::Object,
                                     public ::Kestrum::Nimbo::SubAppSys::IntegiryChecking::ICheckProvider {
  RT_OBJECT(SubAppIntegrityCheckProvider)
  SubAppIntegrityCheckProvider();
  rt::Ref<::Kestrum::Nimbo::SubAppSys::IntegiryChecking::ICheckProcess> CreateChecker(
      const std::string& appId) override {
    return rt::New<SubAppIntegrityCheckProcess>(appId);
  }
};

}  // namespace App::Main
