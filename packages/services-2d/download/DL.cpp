/*
 * Forwards the static calls of DL to four installed services and starts them at the first use.
 * CheckInit guards the file and queue downloads, and HasSimple adds the test for the simple
 * manager, which may be absent. Where a guard fails, callers get 0 or nothing instead of an
 * exception. The coroutine forms hand out the download through a reference parameter and return an
 * enumerator that waits for it. DownloadDetailExtensions turns the raw result of a finished
 * download into bytes, a text, a texture or a clip.
 */
#include "services-2d/download/DL.h"

#include "engine/audio/AudioClip.h"
#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/graphics/Texture2D.h"
#include "services-2d/util/Bootstrapper.h"
#include "services/zqv/dl/common/DownloadResult.h"

namespace Kestrum::DownLoad {

RT_CLASS(DL::ComplexDownloadOptions, RT_BASES(ZQV::Impl::DL::DownloadOptions));
RT_CLASS(DL::IDownloadDetail, RT_BASES(App::Util::IYieldableAndAwaitable, rt::IDisposable));
RT_CLASS(DL::IDownloadDetailResult, RT_BASES(DL::IDownloadDetail));
RT_CLASS(DL::IDownloadQueue, RT_BASES(DL::IDownloadDetail));
RT_CLASS(DL::IDownloadManagerComplex);
RT_CLASS(DL::IDownloadManagerSimple);
RT_CLASS(DL::IDownloadManagerQueue);
RT_CLASS(DL::IDownloadStatistics);

namespace DownloadResult = ::ZQV::Impl::DL::DownloadResult;
using ::Kestrum::App::Util::InitUtil;
using ::Kestrum::App::Util::Yield;

namespace {

bool _initialized = false;
// Set by the first call of CheckInit and kept apart from _initialized, so that a start still under
// way already counts as a use.
bool _wasUsed = false;
rt::Ref<DL::IDownloadStatistics> _statistics;
rt::Ref<DL::IDownloadManagerComplex> _complexDownloader;
rt::Ref<DL::IDownloadManagerSimple> _simpleDownloader;
rt::Ref<DL::IDownloadManagerQueue> _queueDownloader;

bool CheckInit() {
  // This must come before the start. The start runs the bootstrapper, which calls SetInstance, and
  // Started would otherwise enter CheckInit again from there.
  _wasUsed = true;
  if (InitUtil::CheckInit(_initialized, "DL")) {
    // The simple manager is left out of these checks because the service can run without one;
    // HasSimple asks for it at each call.
    InitUtil::CheckNull(_statistics, "DL", "_statistics");
    InitUtil::CheckNull(_complexDownloader, "DL", "_complexDownloader");
    InitUtil::CheckNull(_queueDownloader, "DL", "_queueDownloader");
  }
  return _initialized;
}

// The very first use starts the service, which would otherwise replace what is installed now.
template <class T>
rt::Ref<T>& Started(rt::Ref<T>& service) {
  // For example, when SetInstance is the first call of all, the default services are installed
  // here and the caller's one then replaces its counterpart. Without this, a later start would
  // overwrite the caller's.
  if (!_wasUsed) CheckInit();
  return service;
}

bool HasSimple() { return CheckInit() && _simpleDownloader; }

// The flags have to go back together with the services. Were _wasUsed still true, Started would
// skip the start, and a service set early would be replaced by it later.
const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  _initialized = _wasUsed = false;
  _statistics = nullptr;
  _complexDownloader = nullptr;
  _simpleDownloader = nullptr;
  _queueDownloader = nullptr;
});
// Callers may change these two settings. The values repeat the initial ones in DL.h and have to be
// kept equal to them.
const rt::StateReset gameReset([] {
  DL::defaultRequestTimeout = 30;
  DL::downloadBufferSize = 100'000;
});

}  // namespace

DL::DownloadErrorException::DownloadErrorException(ErrorType errorType, const std::string& message,
                                                   std::exception_ptr innerException)
    : rt::Exception("[" + rt::EnumName(errorType) + "] " + message, std::move(innerException)), _errorType(errorType) {}

int64_t DL::GetSize(const std::string& url) { return HasSimple() ? _simpleDownloader->GetSize(url) : 0; }

rt::Task<int64_t> DL::GetSizeAsync(const std::string& url) {
  // Without a simple manager the task itself is null, whereas GetAudioAsync and GetUrlAsync return
  // a real task that yields null.
  return HasSimple() ? _simpleDownloader->GetSizeAsync(url) : nullptr;
}

std::optional<DL::Bytes> DL::GetBytes(const std::string& url) {
  return HasSimple() ? _simpleDownloader->DownloadBytes(url) : std::nullopt;
}

std::optional<std::string> DL::GetString(const std::string& url) {
  auto bytes = GetBytes(url);
  // The bytes are copied unchanged, with no decoding. An empty download gives an empty text, which
  // differs from the none of a failed one.
  return bytes ? std::optional(std::string(bytes->begin(), bytes->end())) : std::nullopt;
}

rt::Ref<rt::Texture2D> DL::GetTexture(const std::string& url) {
  auto bytes = GetBytes(url);
  return bytes ? DownloadResult::MakeTexture(*bytes, url) : nullptr;
}

// The url is taken by value because the coroutine may go on after the caller's string is gone.
rt::Task<rt::Ref<rt::AudioClip>> DL::GetAudioAsync(std::string url) {
  if (!HasSimple()) co_return nullptr;
  auto detail = _simpleDownloader->DownloadAudioClip(url);
  co_await detail;
  // A failed download does not throw at the await, so its exception is asked for here. The caller
  // sees only null and not the reason.
  co_return detail->GetException() ? nullptr : DownloadDetailExtensions::ResultAudio(detail);
}

DL::Yielder DL::GetAudioCoroutine(const std::string& url, rt::Ref<IDownloadDetailResult>& detail) {
  // Set before the enumerator is returned, so the caller can follow the progress while waiting.
  // The result is there only once the enumerator has ended.
  detail = HasSimple() ? _simpleDownloader->DownloadAudioClip(url) : nullptr;
  return detail ? Yield(detail) : nullptr;
}

rt::Task<rt::Ref<DL::IDownloadDetailResult>> DL::GetUrlAsync(std::string url) {
  if (!HasSimple()) co_return nullptr;
  co_return co_await _simpleDownloader->DownloadBytesAsync(std::move(url));
}

DL::Yielder DL::GetUrlCoroutine(const std::string& url, rt::Ref<IDownloadDetailResult>& detail) {
  // Cleared first, so that a caller without a simple manager does not keep the detail of an
  // earlier download.
  detail = nullptr;
  return HasSimple() ? _simpleDownloader->DownloadBytesCoroutine(url, detail) : nullptr;
}

rt::Ref<DL::IDownloadDetailResult> DL::GetUrlDetail(const std::string& url) {
  return HasSimple() ? _simpleDownloader->DownloadBytesDetail(url) : nullptr;
}

rt::Ref<DL::IDownloadDetail> DL::DownloadFile(const std::string& url, const std::string& destPath,
                                              rt::Ref<ComplexDownloadOptions> options) {
  // The options may be null: ComplexDownloadDetail then makes default ones for itself.
  return CheckInit() ? _complexDownloader->DownloadComplex(url, destPath, std::move(options)) : nullptr;
}

rt::Ref<DL::IDownloadQueue> DL::QueueFiles(std::vector<QueueItem> items, const std::string& defaultDirectory,
                                           rt::Ref<ComplexDownloadOptions> defaultOptions) {
  return CheckInit() ? _queueDownloader->Queue(std::move(items), defaultDirectory, std::move(defaultOptions)) : nullptr;
}

rt::Task<rt::Ref<DL::IDownloadQueue>> DL::QueueFilesAsync(std::vector<QueueItem> items, std::string defaultDirectory,
                                                          rt::Ref<ComplexDownloadOptions> defaultOptions) {
  auto queue = QueueFiles(std::move(items), defaultDirectory, std::move(defaultOptions));
  // The queue is running already, and this only waits for its end. The queue is returned after a
  // failure too, so callers have to look at its GetException.
  if (queue) co_await queue;
  co_return queue;
}

DL::Yielder DL::QueueFilesCoroutine(std::vector<QueueItem> items, const std::string& defaultDirectory,
                                    rt::Ref<IDownloadQueue>& queue, rt::Ref<ComplexDownloadOptions> defaultOptions) {
  queue = QueueFiles(std::move(items), defaultDirectory, std::move(defaultOptions));
  return queue ? Yield(queue) : nullptr;
}

// ComplexDownloadDetail::Start also calls this, just to have the service started before it needs a
// verifier.
rt::Ref<DL::IDownloadStatistics> DL::GetStatistics() { return Started(_statistics); }

void DL::SetInstance(rt::Ref<IDownloadStatistics> statistics) { Started(_statistics) = statistics; }
void DL::SetInstance(rt::Ref<IDownloadManagerComplex> complexDownloader) {
  Started(_complexDownloader) = complexDownloader;
}
void DL::SetInstance(rt::Ref<IDownloadManagerSimple> simpleDownloader) {
  Started(_simpleDownloader) = simpleDownloader;
}
void DL::SetInstance(rt::Ref<IDownloadManagerQueue> queueDownloader) { Started(_queueDownloader) = queueDownloader; }

// These four look into the box of the detail, so the detail must not be null. They are meant for a
// download that has ended.
std::optional<DL::Bytes> DownloadDetailExtensions::ResultBytes(const Result& detail) {
  return DownloadResult::ToBytes(detail->GetResultRaw());
}
std::optional<std::string> DownloadDetailExtensions::ResultString(const Result& detail) {
  return DownloadResult::ToString(detail->GetResultRaw());
}
rt::Ref<rt::Texture2D> DownloadDetailExtensions::ResultTexture(const Result& detail, bool nonReadable) {
  return DownloadResult::ToTexture(detail->GetResultRaw(), "", nonReadable);
}
rt::Ref<rt::AudioClip> DownloadDetailExtensions::ResultAudio(const Result& detail) {
  return DownloadResult::ToAudio(detail->GetResultRaw());
}

}  // namespace Kestrum::DownLoad
