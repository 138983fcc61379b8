#pragma once
#include "engine/tasks/TaskSource.h"
#include "engine/text/DateTime.h"
#include "engine/unpacking/ArchiveUnpacker.h"
#include "foundation/union/NativeMessage.h"
#include "services/zqv/Pending.h"
#include "sub-apps/cocos-applets/CocosAppletsMan.h"
#include "sub-apps/sub-app-system/super-download/SubAppSuperDownloadMan.h"

namespace Kestrum::Nimbo::CocosApplets {

// A failure after which the whole download may be tried again.
class CocosAppletDownloadException : public rt::Exception {
 public:
  using Exception::Exception;
  std::string_view GetTypeName() const override { return "CocosAppletDownloadException"; }
};

// Asks the queue of downloads for an applet.
class CocosAppletDownloadOptions : public SubAppSys::SuperDownload::DownloadOptions {
  RT_OBJECT(CocosAppletDownloadOptions)
  CocosAppletDownloadOptions(std::string appId, std::string numberId, SubAppSys::SubAppDownloadMode downloadMode,
                             Text tag = {});
  std::string NumberId;                 // the server's number for the applet
  bool UnzipUsingOpenProtocol = false;  // the host app unpacks, in place of our worker threads
};

// Installs or updates one applet, once: asks the server for its archives, fetches those that it lacks, unpacks them
// and writes the manifest. Where that fails and the store has the applet, it takes the store's pack. Done without an
// exception, the applet is complete on disk.
class CocosAppletDownloader : public ::ZQV::Pending<SubAppSys::SuperDownload::ISubAppSuperDownloader> {
  RT_OBJECT(CocosAppletDownloader)
  static constexpr const char* EVENT_NAME = "NIMBO_CCADL";
  static constexpr const char* MAIN_KEY = "main";
  // These are the shares of the progress that fetching takes.
  static constexpr float DOWNLOAD_PERCENT = 0.75f, DOWNLOAD_PERCENT_OPEN_PROTOCOL = 0.9f;
  // This setting, where it is there, decides who unpacks. It is set when our own unpacking cannot write.
  static constexpr const char* UNZIP_KEY = "CocosAppletUnzipOpenProtocol";
  // So many seconds the host app gets for one archive.
  static constexpr double kHostUnzipTimeout = 300;

  CocosAppletDownloader(std::string id, std::string numberId, bool unzipOpenProtocol);

  void StartDownload(const rt::CancelToken& token);
  // Ends the download with a cancellation. Unpacking that has begun runs on, and the next download waits for it.
  void Stop();
  void Dispose() override { Stop(); }
  // Nobody waits for it any more: a failure is not worth a report.
  void Interrupt() override { _isInterrupted = true; }
  void AddMoreInfo(const std::string& key, const rt::Box& value) override { _moreInfo[key] = value; }
  void Report(float value);

  float GetProgress() const { return _progress; }
  std::exception_ptr GetException() const override { return _exception; }
  rt::Event<float>& OnProgress() override { return _onProgress; }

 private:
  using Applet = rt::Ref<CocosAppletData>;
  struct Archive {
    std::string key;  // MAIN_KEY or a language
    AppletDownloadFileBasicInfoResponse info;
    int32_t version = 0;  // of the main archive
    std::string path;     // where it is fetched to
  };
  // What all attempts share.
  struct DownloadContext {
    int32_t networkRetryTimes = 2;
    std::optional<AppletDownloadPackageInfoResponse> downloadInfo;
    int32_t downloadRetryCount = 0;
    std::vector<Archive> downloadedFiles;  // those that are on disk
    std::string lang = "N/A";              // of the first language archive that was fetched
    std::string stage = "unknown";
    bool CanRetry() const { return downloadInfo ? downloadInfo->canRetry > 0 : networkRetryTimes > 0; }
  };
  struct FileDownloadContext {
    int64_t totalSize = 0;
    int64_t currentSize = 0;
  };

  rt::Task<> Run(rt::CancelToken token);
  rt::Task<> Download(rt::CancelToken token);
  rt::Task<> DownloadFromServer(rt::CancelToken token);
  rt::Task<> DownloadAction(rt::CancelToken token);
  rt::Task<> AskServer(rt::CancelToken token);
  std::vector<Archive> ChooseArchives(const CocosAppletManifest& manifest,
                                      const std::optional<AppletUpdatePackageInfoResponse>& update);
  rt::Task<int64_t> Fetch(std::vector<Archive> archives, rt::CancelToken token);
  rt::Task<> DownloadUrl(Archive archive, FileDownloadContext sizes, rt::CancelToken token);
  void ReportBytes(double bytes, int64_t total);
  rt::Task<> Install(Applet applet, rt::CancelToken token);
  CocosAppletManifest MakeManifest(CocosAppletManifest installed, const std::vector<Archive>& archives) const;
  rt::Task<> DownloadByGAD(rt::CancelToken token, std::optional<std::string> lastError);
  void Success(int64_t size);
  void Error(const std::exception_ptr& error);
  void SendRecord(int64_t size) const;
  void CleanUp();

  // In Unpacking.cpp.
  static std::optional<bool> ReadUnzipSetting();
  rt::Task<> Unzip(Applet applet, rt::CancelToken token);
  static rt::Task<> UnzipMultiThread(std::vector<rt::Ref<rt::ArchiveUnpacker>> unpackers);
  rt::Task<> UnzipOpenProtocol(std::vector<Archive> archives, std::string folder, rt::CancelToken token);
  rt::Task<> AskHostToUnzip(std::string archive, std::string folder);
  static rt::Task<> DeleteArchives(std::vector<Archive> archives);
  void ListenToHost(bool listen);
  void OnUnzipEnd(const Zaziv::NativeMessage& message);
  void OnUnzipError(const Zaziv::NativeMessage& message);

  const std::string _packageId;
  const std::string _numberId;
  const bool _unzipOpenProtocol;
  const float _downloadPercent;
  const rt::Ref<::ZQV::ILogger> _logger = ::ZQV::Log::GetLogger("CocosAppletDownloader");
  DownloadContext _context;
  bool _isRunning = false, _isInterrupted = false;
  bool _canUseGAD = false, _usedGAD = false;
  rt::Ref<rt::CancelSource> _tokenSrc;
  rt::DateTime _startTime;
  int32_t _archivesUnpackedByHost = 0;
  rt::TaskSource<> _hostUnzip{nullptr};
  rt::OrderedMap<std::string, rt::Box> _moreInfo;
  float _progress = 0;
  std::exception_ptr _exception;
  rt::Event<float> _onProgress;
};

}  // namespace Kestrum::Nimbo::CocosApplets
