#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/Disposable.h"
#include "engine/core/Enum.h"
#include "engine/core/Event.h"
#include "engine/tasks/Task.h"
#include "foundation/ks-brio/SimpleEvent.h"
#include "services/zqv/IYieldableAndAwaitable.h"
#include "services/zqv/dl/common/DownloadOptions.h"

namespace rt {
class AudioClip;
class Texture2D;
}  // namespace rt

namespace ZQV {

// Downloads: files to disk, small ones into memory, several in a row.
//
//   auto options = rt::New<DL::ComplexDownloadOptions>("md5", md5, true, DL::defaultThreadCount);
//   auto file = DL::DownloadFile(url, path, options);
//   co_await file;
//   if (file->GetException()) ...                    a DL::DownloadErrorException in nearly every case
//
// A download that fails never throws: its Exception, its Status and the callbacks tell. What was received stays on
// disk, and the next download of the same file goes on from there. A complete file is replaced only by a complete one.
class DL {
 public:
  using Bytes = std::vector<uint8_t>;

  enum class ErrorType : int32_t {
    Cancelled = 0,
    Timeout = 1,
    HttpError = 2,
    NetworkError = 3,
    StorageIOError = 4,
    ChecksumMismatch = 5,
    InternalError = 6,
    OptionNotSupported = 7,
    DataEmpty = 8,
    TrafficLimitReached = 9,
    ContentIncomplete = 10,
    FileNumberMismatch = 11,
    Confused = 12,
    TooSlow = 13
  };
  RT_NESTED_ENUM(ErrorType, Cancelled, Timeout, HttpError, NetworkError, StorageIOError, ChecksumMismatch,
                 InternalError, OptionNotSupported, DataEmpty, TrafficLimitReached, ContentIncomplete,
                 FileNumberMismatch, Confused, TooSlow)

  enum class DownloadStatus : int32_t { Ready = 0, Running = 1, Success = 2, Failed = 3, Stopped = 4 };
  RT_NESTED_ENUM(DownloadStatus, Ready, Running, Success, Failed, Stopped)

  // Flags.
  enum class CleanMode : int32_t { Running = 1, Success = 2, Failed = 4, Stopped = 8, DoneAndStopped = 14, All = 15 };
  RT_NESTED_ENUM(CleanMode, Running, Success, Failed, Stopped, DoneAndStopped, All)

  // Its message is "[Timeout] ..." with the type in front.
  class DownloadErrorException : public rt::Exception {
   public:
    DownloadErrorException(ErrorType errorType, const std::string& message,
                           std::exception_ptr innerException = nullptr);
    std::string_view GetTypeName() const override { return "DownloadErrorException"; }
    ErrorType GetErrorType() const { return _errorType; }

   private:
    ErrorType _errorType;
  };

  // What a download learned from the server.
  struct ComplexDownloadOutputInfo {
    std::string ETag;  // what tells one version of the file from another
    int64_t ContentLength = 0;
  };

  class ComplexDownloadOptions : public Impl::DL::DownloadOptions {
    RT_OBJECT(ComplexDownloadOptions)
    using DownloadOptions::DownloadOptions;

    // Only callers read this. Downloads themselves go by DL::defaultRequestTimeout.
    float RequestTimeout = defaultRequestTimeout;
    // Else a slow download fails as TooSlow, so that another server can be asked. Say so where there is none.
    bool MayBeSlow = false;
    ComplexDownloadOutputInfo OutputInfo;
  };

  using QueueItem = Impl::DL::QueueItemOf<ComplexDownloadOptions>;

  // A running or finished download. Disposing it stops it.
  class IDownloadDetail : public virtual IYieldableAndAwaitable, public virtual rt::IDisposable {
   public:
    RT_INTERFACE(IDownloadDetail)
    // The address, until somebody sets another key.
    virtual std::string GetKey() const = 0;
    virtual void SetKey(const std::string& value) = 0;
    virtual std::string GetUrl() const = 0;
    virtual std::string GetDestinationPath() const = 0;
    virtual rt::Ref<ComplexDownloadOptions> GetOptions() const = 0;
    virtual DownloadStatus GetStatus() const = 0;
    // Returns the progress from 0 to 1; it is 0 again after a failure.
    virtual float GetProgress() const = 0;
    virtual std::exception_ptr GetException() const = 0;
    virtual int GetHttpCode() const = 0;
    virtual void Stop() = 0;
    // Sets callbacks that last until the owner is destroyed. `onDone` gets true on success, and is called at once when
    // the download is done already.
    virtual void SetCallbacks(rt::Ref<::Kestrum::Brio::IDestroyable> owner, rt::Action<float> onProgress,
                              rt::Action<bool> onDone) = 0;
  };

  // A download into memory.
  class IDownloadDetailResult : public virtual IDownloadDetail {
   public:
    RT_INTERFACE(IDownloadDetailResult)
    // Bytes, a text, a texture or an audio clip; none after a failure. DownloadDetailExtensions read it.
    virtual const rt::Box& GetResultRaw() const = 0;
  };

  class IDownloadQueue : public virtual IDownloadDetail {
   public:
    RT_INTERFACE(IDownloadQueue)
    virtual const std::vector<QueueItem>& GetItems() const = 0;
    // -1 before the start and after a stop.
    virtual int GetCurrentIndex() const = 0;
    virtual rt::Ref<IDownloadDetail> GetCurrentDetail() const = 0;
  };

  using DetailEvent = ::Kestrum::Brio::SimpleEventOf<rt::Ref<IDownloadDetail>>;

  // Every download triggers these events while it runs and when it ends.
  class IDownloadManager : public rt::Interface {
   public:
    RT_INTERFACE(IDownloadManager)
    virtual const rt::Ref<DetailEvent>& GetOnProgress() const = 0;
    virtual const rt::Ref<DetailEvent>& GetOnDone() const = 0;
    virtual const std::vector<rt::Ref<IDownloadDetail>>& GetAll() const = 0;
    virtual rt::Ref<IDownloadDetail> GetByKey(const std::string& key) const = 0;
    virtual void Clean(CleanMode mode) = 0;
  };

  class IDownloadProviderComplex : public rt::Interface {
   public:
    RT_INTERFACE(IDownloadProviderComplex)
    virtual rt::Ref<IDownloadDetail> DownloadComplex(const std::string& url, const std::string& destPath,
                                                     rt::Ref<ComplexDownloadOptions> options) = 0;
  };

  class IDownloadProviderSimple : public rt::Interface {
   public:
    RT_INTERFACE(IDownloadProviderSimple)
    virtual int64_t GetSize(const std::string& url) = 0;
    virtual rt::Task<int64_t> GetSizeAsync(std::string url) = 0;
    virtual std::optional<Bytes> DownloadBytes(const std::string& url) = 0;
    virtual rt::Task<rt::Ref<IDownloadDetailResult>> DownloadBytesAsync(std::string url) = 0;
    virtual rt::Ref<IDownloadDetailResult> DownloadBytesDetail(const std::string& url) = 0;
    virtual void DownloadBytesCallback(const std::string& url,
                                       rt::Action<const rt::Ref<IDownloadDetailResult>&> callback) = 0;
    // Clips are decoded whole: whether one is wanted as a stream makes no difference yet.
    virtual rt::Ref<IDownloadDetailResult> DownloadAudioClip(const std::string& url, bool streaming) = 0;
    virtual rt::Task<rt::Ref<IDownloadDetailResult>> DownloadAudioClipAsync(std::string url, bool streaming) = 0;
  };

  class IDownloadProviderQueue : public rt::Interface {
   public:
    RT_INTERFACE(IDownloadProviderQueue)
    virtual rt::Ref<IDownloadQueue> Queue(std::vector<QueueItem> items, const std::string& defaultDir,
                                          rt::Ref<ComplexDownloadOptions> defaultOptions) = 0;
  };

  class IDownloadStatistics : public rt::Interface {
   public:
    RT_INTERFACE(IDownloadStatistics)
    // The number of bytes that have just arrived. On the main thread.
    virtual rt::Event<int>& GetOnDataTraffic() = 0;
  };

  // Seconds without any data after which a download gives up.
  static inline float defaultRequestTimeout = 30.0f;
  // This is the size, in bytes, of the pieces in which files are read, joined and hashed.
  static inline int downloadBufferSize = 81920;
  // What callers put into their options.
  static inline int defaultThreadCount = 3;

  // These wait: only for small files. -1 and none for what cannot be had.
  static int64_t GetSize(const std::string& url);
  static std::optional<Bytes> GetBytes(const std::string& url);
  static std::optional<std::string> GetString(const std::string& url);
  static rt::Ref<rt::Texture2D> GetTexture(const std::string& url);

  // Where the service cannot start, these and those below give none.
  static rt::Task<int64_t> GetSizeAsync(const std::string& url);
  // Ends with the download also when that has failed.
  static rt::Task<rt::Ref<IDownloadDetailResult>> GetUrlAsync(const std::string& url);
  static void GetUrlCallback(const std::string& url, rt::Action<const rt::Ref<IDownloadDetailResult>&> callback);
  static rt::Ref<IDownloadDetailResult> GetUrlDetail(const std::string& url);
  // A failed download gives no clip; the callback gets the download itself.
  static rt::Task<rt::Ref<rt::AudioClip>> GetAudioAsync(std::string url, bool streaming = false);
  static void GetAudioCallback(const std::string& url, rt::Action<const rt::Ref<IDownloadDetailResult>&> callback);

  // Whoever asks for a file that is being downloaded to the same place gets that download, with its options.
  static rt::Ref<IDownloadDetail> DownloadFile(const std::string& url, const std::string& destPath,
                                               rt::Ref<ComplexDownloadOptions> options = nullptr);

  // These download the items one after the other into one directory.
  static rt::Ref<IDownloadQueue> QueueFiles(std::vector<QueueItem> items, const std::string& defaultDirectory,
                                            rt::Ref<ComplexDownloadOptions> defaultOptions = nullptr);
  static rt::Task<rt::Ref<IDownloadQueue>> QueueFilesAsync(std::vector<QueueItem> items, std::string defaultDirectory,
                                                           rt::Ref<ComplexDownloadOptions> defaultOptions = nullptr);
  static void QueueFilesCallback(std::vector<QueueItem> items, const std::string& defaultDirectory,
                                 rt::Action<const rt::Ref<IDownloadQueue>&> callback,
                                 rt::Ref<ComplexDownloadOptions> defaultOptions = nullptr);

  // The services behind it. Those that are installed before the first use stay.
  static const rt::Ref<IDownloadManager>& GetManager();
  static const rt::Ref<IDownloadStatistics>& GetStatistics();
  static void SetDownloadStatistics(rt::Ref<IDownloadStatistics> statistics);
  static void SetDownloadProviderComplex(rt::Ref<IDownloadProviderComplex> provider);
  static void SetDownloadProviderSimple(rt::Ref<IDownloadProviderSimple> provider);
  static void SetDownloadProviderQueue(rt::Ref<IDownloadProviderQueue> provider);
  static void SetDownloadManager(rt::Ref<IDownloadManager> manager);
  static void TrySetDownloadStatistics(rt::Ref<IDownloadStatistics> statistics);
  static void TrySetDownloadProviderComplex(rt::Ref<IDownloadProviderComplex> provider);
  static void TrySetDownloadProviderSimple(rt::Ref<IDownloadProviderSimple> provider);
  static void TrySetDownloadProviderQueue(rt::Ref<IDownloadProviderQueue> provider);
  static void TrySetDownloadManager(rt::Ref<IDownloadManager> manager);

  static bool CheckInit();
  // The three settings keep their values.
  static void ClearEverything();
};

// Read what a finished download into memory has brought; none when there is nothing. NotSupportedException for a
// content of another kind.
class DownloadDetailExtensions {
 public:
  static std::optional<DL::Bytes> ResultBytes(const rt::Ref<DL::IDownloadDetailResult>& detail);
  static std::optional<std::string> ResultString(const rt::Ref<DL::IDownloadDetailResult>& detail);
  static rt::Ref<rt::Texture2D> ResultTexture(const rt::Ref<DL::IDownloadDetailResult>& detail,
                                              bool nonReadable = false);
  static rt::Ref<rt::AudioClip> ResultAudio(const rt::Ref<DL::IDownloadDetailResult>& detail);
};

}  // namespace ZQV
