/*
 * Forwards the static download calls to five replaceable services held in this file's variables. A
 * download call first runs CheckInit, which starts the module when needed, and gives an empty
 * result when that fails. The callback and coroutine variants build on the same providers and
 * differ in how the end is reported. ClearEverything drops the services, and two state resets
 * bring back the first-use flag and the settings.
 */
#include "services/zqv/dl/DL.h"

#include "engine/audio/AudioClip.h"
#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/graphics/Texture2D.h"
#include "services/zqv/InitUtil.h"
#include "services/zqv/dl/common/DownloadResult.h"

namespace ZQV {

RT_CLASS(Impl::DL::DownloadOptions);
RT_CLASS(DL::ComplexDownloadOptions, RT_BASES(Impl::DL::DownloadOptions));
RT_CLASS(DL::IDownloadDetail, RT_BASES(IYieldableAndAwaitable, rt::IDisposable));
RT_CLASS(DL::IDownloadDetailResult, RT_BASES(DL::IDownloadDetail));
RT_CLASS(DL::IDownloadQueue, RT_BASES(DL::IDownloadDetail));
RT_CLASS(DL::IDownloadManager);
RT_CLASS(DL::IDownloadProviderComplex);
RT_CLASS(DL::IDownloadProviderSimple);
RT_CLASS(DL::IDownloadProviderQueue);
RT_CLASS(DL::IDownloadStatistics);

namespace DownloadResult = Impl::DL::DownloadResult;

namespace {

bool _initialized = false;
// Outlasts ClearEverything, unlike _initialized. After a reset GetManager therefore gives null
// instead of starting the service again, while DownloadFile does start it.
bool _wasUsed = false;
rt::Ref<DL::IDownloadStatistics> _statistics;
rt::Ref<DL::IDownloadProviderComplex> _complexDownloader;
rt::Ref<DL::IDownloadProviderSimple> _simpleDownloader;
rt::Ref<DL::IDownloadProviderQueue> _queueDownloader;
rt::Ref<DL::IDownloadManager> _manager;

// Only the very first use starts the service: downloads that are ending after a reset ask for it too.
template <class T>
const rt::Ref<T>& Started(const rt::Ref<T>& service) {
  // The service is taken by reference because CheckInit may fill that very variable; a copy made
  // before would still be null.
  if (!_wasUsed) DL::CheckInit();
  return service;
}

// Copies byte for byte, with no check of the encoding.
std::string ToText(const DL::Bytes& bytes) { return {bytes.begin(), bytes.end()}; }

}  // namespace

// Puts the type in front: Timeout with "no data" reads "[Timeout] no data".
DL::DownloadErrorException::DownloadErrorException(ErrorType errorType, const std::string& message,
                                                   std::exception_ptr innerException)
    : rt::Exception("[" + rt::EnumName(errorType) + "] " + message, std::move(innerException)), _errorType(errorType) {}

int64_t DL::GetSize(const std::string& url) { return CheckInit() ? _simpleDownloader->GetSize(url) : 0; }

std::optional<DL::Bytes> DL::GetBytes(const std::string& url) {
  return CheckInit() ? _simpleDownloader->DownloadBytes(url) : std::nullopt;
}

// Empty bytes give an empty text and missing bytes give none, so the two cases stay apart.
std::optional<std::string> DL::GetString(const std::string& url) {
  auto bytes = GetBytes(url);
  return bytes ? std::optional(ToText(*bytes)) : std::nullopt;
}

rt::Ref<rt::Texture2D> DL::GetTexture(const std::string& url) {
  auto bytes = GetBytes(url);
  return bytes ? DownloadResult::MakeTexture(*bytes, url) : nullptr;
}

// When the service does not start, the task itself is null; it is not a task that ends with 0.
rt::Task<int64_t> DL::GetSizeAsync(const std::string& url) {
  return CheckInit() ? _simpleDownloader->GetSizeAsync(url) : nullptr;
}

rt::Task<rt::Ref<DL::IDownloadDetailResult>> DL::GetUrlAsync(const std::string& url) {
  return CheckInit() ? _simpleDownloader->DownloadBytesAsync(url) : nullptr;
}

// When the service does not start, the callback runs with null before this returns. Otherwise the
// provider calls it, and also receives it when it is empty.
void DL::GetUrlCallback(const std::string& url, rt::Action<const rt::Ref<IDownloadDetailResult>&> callback) {
  if (CheckInit())
    _simpleDownloader->DownloadBytesCallback(url, std::move(callback));
  else if (callback)
    callback(nullptr);
}

rt::Ref<DL::IDownloadDetailResult> DL::GetUrlDetail(const std::string& url) {
  return CheckInit() ? _simpleDownloader->DownloadBytesDetail(url) : nullptr;
}

// The address is taken by value, since a reference might be gone by the time the coroutine goes
// on.
rt::Task<rt::Ref<rt::AudioClip>> DL::GetAudioAsync(std::string url, bool streaming) {
  if (!CheckInit()) co_return nullptr;
  auto detail = co_await _simpleDownloader->DownloadAudioClipAsync(std::move(url), streaming);
  // The exception is looked at first, so the result of a failed download is never read as a clip.
  co_return detail->GetException() ? nullptr : DownloadDetailExtensions::ResultAudio(detail);
}

// The download starts even without a callback. With one, a failed download is handed over as well,
// so the receiver has to look at its exception.
void DL::GetAudioCallback(const std::string& url, rt::Action<const rt::Ref<IDownloadDetailResult>&> callback) {
  auto detail = CheckInit() ? _simpleDownloader->DownloadAudioClip(url, false) : nullptr;
  if (!callback) return;
  if (!detail) return callback(nullptr);
  // The lambda holds the detail and so keeps it alive until the callback has run.
  GeneralAwaiter(detail).OnCompleted([callback, detail] { callback(detail); });
}

rt::Ref<DL::IDownloadDetail> DL::DownloadFile(const std::string& url, const std::string& destPath,
                                              rt::Ref<ComplexDownloadOptions> options) {
  if (!CheckInit()) return nullptr;
  // The provider always gets options, also when the caller gave none.
  if (!options) options = rt::New<ComplexDownloadOptions>();
  return _complexDownloader->DownloadComplex(url, destPath, std::move(options));
}

rt::Ref<DL::IDownloadQueue> DL::QueueFiles(std::vector<QueueItem> items, const std::string& defaultDirectory,
                                           rt::Ref<ComplexDownloadOptions> defaultOptions) {
  if (!CheckInit()) return nullptr;
  // Unlike in DownloadFile, missing options are passed on as null.
  return _queueDownloader->Queue(std::move(items), defaultDirectory, std::move(defaultOptions));
}

rt::Task<rt::Ref<DL::IDownloadQueue>> DL::QueueFilesAsync(std::vector<QueueItem> items, std::string defaultDirectory,
                                                          rt::Ref<ComplexDownloadOptions> defaultOptions) {
  auto queue = QueueFiles(std::move(items), defaultDirectory, std::move(defaultOptions));
  co_await queue;
  // Waiting yields no value of its own, so the queue is returned for its status and items.
  co_return queue;
}

void DL::QueueFilesCallback(std::vector<QueueItem> items, const std::string& defaultDirectory,
                            rt::Action<const rt::Ref<IDownloadQueue>&> callback,
                            rt::Ref<ComplexDownloadOptions> defaultOptions) {
  // The files are queued before the callback is looked at, so they are downloaded without one too.
  auto queue = QueueFiles(std::move(items), defaultDirectory, std::move(defaultOptions));
  if (!callback) return;
  GeneralAwaiter(queue).OnCompleted([callback, queue] { callback(queue); });
}

const rt::Ref<DL::IDownloadManager>& DL::GetManager() { return Started(_manager); }
const rt::Ref<DL::IDownloadStatistics>& DL::GetStatistics() { return Started(_statistics); }

// The Set methods replace a service at any time, and null empties the slot.
void DL::SetDownloadStatistics(rt::Ref<IDownloadStatistics> statistics) { _statistics = std::move(statistics); }
void DL::SetDownloadProviderComplex(rt::Ref<IDownloadProviderComplex> provider) {
  _complexDownloader = std::move(provider);
}
void DL::SetDownloadProviderSimple(rt::Ref<IDownloadProviderSimple> provider) {
  _simpleDownloader = std::move(provider);
}
void DL::SetDownloadProviderQueue(rt::Ref<IDownloadProviderQueue> provider) { _queueDownloader = std::move(provider); }
void DL::SetDownloadManager(rt::Ref<IDownloadManager> manager) { _manager = std::move(manager); }

// The TrySet methods fill an empty slot only. That is how a service installed before the start
// survives the defaults.
void DL::TrySetDownloadStatistics(rt::Ref<IDownloadStatistics> statistics) {
  InitUtil::SetIfAbsent(_statistics, std::move(statistics));
}
void DL::TrySetDownloadProviderComplex(rt::Ref<IDownloadProviderComplex> provider) {
  InitUtil::SetIfAbsent(_complexDownloader, std::move(provider));
}
void DL::TrySetDownloadProviderSimple(rt::Ref<IDownloadProviderSimple> provider) {
  InitUtil::SetIfAbsent(_simpleDownloader, std::move(provider));
}
void DL::TrySetDownloadProviderQueue(rt::Ref<IDownloadProviderQueue> provider) {
  InitUtil::SetIfAbsent(_queueDownloader, std::move(provider));
}
void DL::TrySetDownloadManager(rt::Ref<IDownloadManager> manager) {
  InitUtil::SetIfAbsent(_manager, std::move(manager));
}

bool DL::CheckInit() {
  // Set before anything starts: a getter called during the start then returns at once instead of
  // coming back in here.
  _wasUsed = true;
  if (InitUtil::CheckInit(_initialized, "DL")) {
    InitUtil::CheckNull(_statistics, "DL", "_statistics");
    InitUtil::CheckNull(_complexDownloader, "DL", "_complexDownloader");
    InitUtil::CheckNull(_simpleDownloader, "DL", "_simpleDownloader");
    InitUtil::CheckNull(_queueDownloader, "DL", "_queueDownloader");
    InitUtil::CheckNull(_manager, "DL", "Manager");
  }
  // The answer is the start flag alone; the null checks above do not change it.
  return _initialized;
}

void DL::ClearEverything() {
  // Lets the next download call start the service again.
  _initialized = false;
  _statistics = nullptr;
  _complexDownloader = nullptr;
  _simpleDownloader = nullptr;
  _queueDownloader = nullptr;
  // The slot is emptied before Clean, so whoever asks for the manager while downloads are being
  // stopped finds null, not one that is half cleaned. All is 15, which is Running 1, Success 2,
  // Failed 4 and Stopped 8 together.
  if (auto manager = std::exchange(_manager, nullptr)) manager->Clean(CleanMode::All);
}

// Like the three below, needs a detail that is not null; the conversion itself is left to
// DownloadResult.
std::optional<DL::Bytes> DownloadDetailExtensions::ResultBytes(const rt::Ref<DL::IDownloadDetailResult>& detail) {
  return DownloadResult::ToBytes(detail->GetResultRaw());
}

std::optional<std::string> DownloadDetailExtensions::ResultString(const rt::Ref<DL::IDownloadDetailResult>& detail) {
  return DownloadResult::ToString(detail->GetResultRaw());
}

rt::Ref<rt::Texture2D> DownloadDetailExtensions::ResultTexture(const rt::Ref<DL::IDownloadDetailResult>& detail,
                                                               bool nonReadable) {
  return DownloadResult::ToTexture(detail->GetResultRaw(), detail->GetUrl(), nonReadable);
}

rt::Ref<rt::AudioClip> DownloadDetailExtensions::ResultAudio(const rt::Ref<DL::IDownloadDetailResult>& detail) {
  return DownloadResult::ToAudio(detail->GetResultRaw());
}

// Ties references, so the same call serves to read the three settings and to write them.
static auto Settings() { return std::tie(DL::defaultRequestTimeout, DL::downloadBufferSize, DL::defaultThreadCount); }
// Being a tuple of values, this copies the settings at startup: 30 seconds, 81920 bytes and 3
// threads.
static const std::tuple<float, int, int> usualSettings = Settings();
static const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  DL::ClearEverything();
  // Cleared last, because a getter called during the clean-up would otherwise start the service
  // anew.
  _wasUsed = false;
});
// Assigning through the references undoes whatever was changed in the settings.
static const rt::StateReset gameReset([] { Settings() = usualSettings; });

}  // namespace ZQV
