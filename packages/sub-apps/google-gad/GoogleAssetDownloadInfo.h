#pragma once
#include "engine/core/Box.h"
#include "engine/core/Disposable.h"
#include "engine/core/Enum.h"
#include "engine/core/Event.h"
#include "engine/core/OrderedMap.h"
#include "sub-apps/google-gad/GoogleAssetDeliveryModule.h"

namespace Tovu::E3D::GoogleGAD {

class GADErrorException : public rt::Exception {
 public:
  enum class ErrorType : int32_t { WaitForWifi = 0, Other = 1024 };
  GADErrorException(ErrorType type, const std::string& message) : Exception(message), ErrorTypeValue(type) {}
  std::string_view GetTypeName() const override { return "GADErrorException"; }
  const ErrorType ErrorTypeValue;
};

// One download of one pack: orders it from the host app, asks every second how far it is, and at the end moves its
// files to where its module wants them. Done without an exception, the pack is installed.
class GoogleAssetDownloadInfo : public rt::Object, public rt::IDisposable {
  RT_OBJECT(GoogleAssetDownloadInfo)
  // Seconds without any progress after which it fails.
  static constexpr float TIMEOUT_SECONDS = 60;
  // The values of GetDownloadState() that mean something here. The host app may report others.
  enum State : int32_t {
    NotStarted = -2,
    NotSupported = -1,
    Started = 0,
    Pending = 1,
    Downloading = 3,
    Ended = 4,
    Completed = 5,
    WaitsForWifi = 7
  };

  // Throws an ArgumentException when no module handles the id.
  explicit GoogleAssetDownloadInfo(std::string id);
  // Returns a download that has failed with this error.
  static rt::Ref<GoogleAssetDownloadInfo> GetError(const std::string& id, std::exception_ptr exception);

  void Start(const rt::CancelToken& token);
  // The store keeps what it has fetched. Files that are being moved into place still get there.
  void Stop();
  void Dispose() override { Stop(); }
  // Ends the download with this error. A code of 0 leaves the one that the host app has reported.
  void Error(std::exception_ptr exception, int32_t errorCode);
  // Adds a value to what the analytics are told of this download.
  void AddMoreInfo(const std::string& key, const rt::Box& value) { _moreInfo[key] = value; }

  const std::string& GetId() const { return _id; }
  int32_t GetDownloadState() const { return _state; }
  int64_t GetTotalSize() const { return _totalSize; }
  float GetProgress() const { return _progress; }  // 0 to 1
  std::exception_ptr GetException() const { return _exception; }
  bool IsDone() const { return _state > NotStarted && !_isDownloading; }
  // Is raised once, when the download is done.
  rt::Event<> OnComplete;

 private:
  // Counts seconds down while something is waited for.
  class WaitTimer {
   public:
    explicit WaitTimer(std::string name) : _name(std::move(name)) {}
    void StartWaiting(float seconds);
    void StopWaiting();
    void ResetTimer();
    void Advance(float seconds) { _timer -= _isWaiting ? seconds : 0; }
    bool IsTimeout() const { return _isWaiting && _timer <= 0; }

   private:
    std::string _name;
    bool _isWaiting = false;
    float _baseTime = 0;
    float _timer = 0;
  };

  rt::Task<> Run(rt::CancelToken token);
  rt::Task<> Poll(rt::CancelToken token);
  void ReadHostState();
  rt::Task<> Finish(rt::CancelToken token);
  void OnTimerStep();
  void CallCancelDownload() const;
  void End(std::exception_ptr exception, bool pauseTransfer);
  void SendRecord() const;

  const std::string _id;
  const std::string _iid;  // the store's form of the id
  rt::Ref<IGoogleAssetDeliveryModule> _module;
  std::string _targetDirectory;
  int32_t _state = NotStarted;
  bool _isRunning = false;      // from Start() until the polling has wound up
  bool _isDownloading = false;  // from the order to the host app until the outcome is known
  rt::Ref<rt::CancelSource> _downloadTokenSrc, _timeoutTokenSrc;
  WaitTimer _baseTimer{"timeout"}, _wait4wifiInfo{"wait4wifi"};
  float _downloadTime = 0;
  int64_t _totalSize = 0;
  float _progress = 0;
  std::exception_ptr _exception;
  int32_t _errorCode = 0;
  rt::OrderedMap<std::string, rt::Box> _moreInfo;
};

}  // namespace Tovu::E3D::GoogleGAD
