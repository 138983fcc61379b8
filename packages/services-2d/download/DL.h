#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/core/Disposable.h"
#include "engine/core/Enum.h"
#include "engine/core/Event.h"
#include "services-2d/util/IYieldableAndAwaitable.h"
#include "services/zqv/dl/common/DownloadOptions.h"

namespace rt {
class AudioClip;
class Texture2D;
}  // namespace rt

namespace Kestrum::DownLoad {

// The downloads of the 2D games. They have settings and services of their own, beside those of ZQV::DL.
//
//   auto file = DL::DownloadFile(url, path, rt::New<DL::ComplexDownloadOptions>("md5", md5));
//   co_await file;
//   if (file->GetException()) ...                    a DL::DownloadErrorException
//
// A download that fails never throws. What was received stays on disk, and the next download of the same file goes on
// from there. A complete file is replaced only by a complete one.
class DL {
 public:
  using Bytes = std::vector<uint8_t>;
  using Yielder = rt::Ref<rt::Enumerator>;

  enum class ErrorType : int32_t {
    UnKown = -1,
    Cancelled = 0,
    Timeout = 1,
    HttpError = 2,
    NetworkError = 3,
    StorageIOError = 4,
    ChecksumMismatch = 5,
    InternalError = 6,
    OptionNotSupported = 7,
    DataEmpty = 8,
    WeakNetwork = 9
  };
  RT_NESTED_ENUM(ErrorType, UnKown, Cancelled, Timeout, HttpError, NetworkError, StorageIOError, ChecksumMismatch,
                 InternalError, OptionNotSupported, DataEmpty, WeakNetwork)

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

  class ComplexDownloadOptions : public ::ZQV::Impl::DL::DownloadOptions {
    RT_OBJECT(ComplexDownloadOptions)
    using DownloadOptions::DownloadOptions;

    // Only callers read this. Downloads themselves go by DL::defaultRequestTimeout.
    float RequestTimeout = defaultRequestTimeout;
  };

  using QueueItem = ::ZQV::Impl::DL::QueueItemOf<ComplexDownloadOptions>;

  // A running or finished download. Disposing it stops it and drops its callbacks.
  class IDownloadDetail : public virtual ::Kestrum::App::Util::IYieldableAndAwaitable, public virtual rt::IDisposable {
   public:
    RT_INTERFACE(IDownloadDetail)
    // Returns the progress from 0 to 1.
    virtual float GetProgress() const = 0;
    virtual std::exception_ptr GetException() const = 0;
    virtual int GetHttpCode() const = 0;
    // Fails a running download as Cancelled. One that is done keeps its outcome.
    virtual void Stop() = 0;
    // `onComplete` gets true on success. It is not called for an end that has come already.
    virtual void SetCallbacks(rt::Action<float> onProgress, rt::Action<bool> onComplete) = 0;
  };

  // A download into memory.
  class IDownloadDetailResult : public virtual IDownloadDetail {
   public:
    RT_INTERFACE(IDownloadDetailResult)
    // Returns bytes, a text, a texture or an audio clip, which DownloadDetailExtensions read.
    virtual const rt::Box& GetResultRaw() const = 0;
  };

  class IDownloadQueue : public virtual IDownloadDetail {
   public:
    RT_INTERFACE(IDownloadQueue)
    virtual const std::vector<QueueItem>& GetItems() const = 0;
    // Returns -1 before the start and after a stop.
    virtual int GetCurrentIndex() const = 0;
    virtual rt::Ref<IDownloadDetail> GetCurrentDetail() const = 0;
  };

  class IDownloadManagerComplex : public rt::Interface {
   public:
    RT_INTERFACE(IDownloadManagerComplex)
    virtual rt::Ref<IDownloadDetail> DownloadComplex(const std::string& url, const std::string& destPath,
                                                     rt::Ref<ComplexDownloadOptions> options) = 0;
  };

  class IDownloadManagerSimple : public rt::Interface {
   public:
    RT_INTERFACE(IDownloadManagerSimple)
    virtual int64_t GetSize(const std::string& url) = 0;
    virtual rt::Task<int64_t> GetSizeAsync(std::string url) = 0;
    virtual std::optional<Bytes> DownloadBytes(const std::string& url) = 0;
    virtual rt::Task<rt::Ref<IDownloadDetailResult>> DownloadBytesAsync(std::string url) = 0;
    virtual rt::Ref<IDownloadDetailResult> DownloadBytesDetail(const std::string& url) = 0;
    virtual Yielder DownloadBytesCoroutine(const std::string& url, rt::Ref<IDownloadDetailResult>& detail) = 0;
    virtual rt::Ref<IDownloadDetailResult> DownloadAudioClip(const std::string& url) = 0;
  };

  class IDownloadManagerQueue : public rt::Interface {
   public:
    RT_INTERFACE(IDownloadManagerQueue)
    virtual rt::Ref<IDownloadQueue> Queue(std::vector<QueueItem> items, const std::string& defaultDir,
                                          rt::Ref<ComplexDownloadOptions> defaultOptions) = 0;
  };

  class IDownloadStatistics : public rt::Interface {
   public:
    RT_INTERFACE(IDownloadStatistics)
    // Returns the event that is told, on the main thread, how many bytes have just arrived.
    virtual rt::Event<int>& GetOnDataTraffic() = 0;
  };

  // Downloads that start from now on give up after so many seconds without any data.
  static inline float defaultRequestTimeout = 30.0f;
  // Changes nothing: the network decides in how large pieces bytes come.
  static inline int downloadBufferSize = 100'000;

  // These give 0 or none until somebody has installed a simple manager.
  static int64_t GetSize(const std::string& url);
  static rt::Task<int64_t> GetSizeAsync(const std::string& url);
  static std::optional<Bytes> GetBytes(const std::string& url);
  static std::optional<std::string> GetString(const std::string& url);
  static rt::Ref<rt::Texture2D> GetTexture(const std::string& url);
  static rt::Task<rt::Ref<rt::AudioClip>> GetAudioAsync(std::string url);
  static Yielder GetAudioCoroutine(const std::string& url, rt::Ref<IDownloadDetailResult>& detail);
  static rt::Task<rt::Ref<IDownloadDetailResult>> GetUrlAsync(std::string url);
  static Yielder GetUrlCoroutine(const std::string& url, rt::Ref<IDownloadDetailResult>& detail);
  static rt::Ref<IDownloadDetailResult> GetUrlDetail(const std::string& url);

  // Starts a download of its own at every call; those for one destination take turns. This and the queues give none
  // where the service cannot start.
  static rt::Ref<IDownloadDetail> DownloadFile(const std::string& url, const std::string& destPath,
                                               rt::Ref<ComplexDownloadOptions> options = nullptr);

  // These download the items one after the other into one directory.
  static rt::Ref<IDownloadQueue> QueueFiles(std::vector<QueueItem> items, const std::string& defaultDirectory,
                                            rt::Ref<ComplexDownloadOptions> defaultOptions = nullptr);
  static rt::Task<rt::Ref<IDownloadQueue>> QueueFilesAsync(std::vector<QueueItem> items, std::string defaultDirectory,
                                                           rt::Ref<ComplexDownloadOptions> defaultOptions = nullptr);
  static Yielder QueueFilesCoroutine(std::vector<QueueItem> items, const std::string& defaultDirectory,
                                     rt::Ref<IDownloadQueue>& queue,
                                     rt::Ref<ComplexDownloadOptions> defaultOptions = nullptr);

  static rt::Ref<IDownloadStatistics> GetStatistics();
  // Each replaces the service that is installed.
  static void SetInstance(rt::Ref<IDownloadStatistics> statistics);
  static void SetInstance(rt::Ref<IDownloadManagerComplex> complexDownloader);
  static void SetInstance(rt::Ref<IDownloadManagerSimple> simpleDownloader);
  static void SetInstance(rt::Ref<IDownloadManagerQueue> queueDownloader);
};

// Read what a finished download into memory has brought; none when there is nothing. They throw a NotSupportedException
// for a content of another kind.
class DownloadDetailExtensions {
 public:
  using Result = rt::Ref<DL::IDownloadDetailResult>;
  static std::optional<DL::Bytes> ResultBytes(const Result& detail);
  static std::optional<std::string> ResultString(const Result& detail);
  static rt::Ref<rt::Texture2D> ResultTexture(const Result& detail, bool nonReadable = false);
  static rt::Ref<rt::AudioClip> ResultAudio(const Result& detail);
};

}  // namespace Kestrum::DownLoad
