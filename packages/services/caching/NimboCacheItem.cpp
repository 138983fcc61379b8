#include "services/caching/NimboCacheItem.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/files/File.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Threads.h"
#include "foundation/core3d/CoreToken.h"
#include "foundation/core3d/extensions/CancellationTokenSourceExtensions.h"
#include "services/caching/NimboCachePool.h"
#include "services/caching/internal/CacheFiles.h"
#include "services/zqv/fidi/FiDi.h"

namespace Kestrum::Nimbo::Caching {

using ::Kestrum::Zaziv::Core3D::CoreToken;
using ::Kestrum::Zaziv::Core3D::SafeDispose;
using ::ZQV::FiDi;

NimboCacheItem::NimboCacheItem(const rt::Ref<NimboCachePool>& pool, std::string url, std::string filePath)
    : _url(std::move(url)), _filePath(std::move(filePath)), _pool(pool) {}

void NimboCacheItem::Restore(rt::TimeSpan expireDuration, const std::string& externalChecksum) {
  if (rt::File::Exists(_filePath)) {
    std::optional<MetaData> data;
    rt::Guarded([&] { data = ReadMetaData(_filePath + ".meta", "fileName:" + _filePath); });
    if (data) {
      _checksum = data->checksum.value_or("");
      _externalChecksum = data->externalChecksum.value_or("");
      _expireDuration = data->expire;
      if (rt::DateTime::UtcNow() - rt::File::GetLastAccessTime(_filePath) > _expireDuration)
        DeleteCache();
      else
        UpdateChecksum(externalChecksum);
    }
    NoteUse();
  }
  if (!rt::File::Exists(_filePath) && !rt::IsBlank(externalChecksum)) _externalChecksum = externalChecksum;
  if (expireDuration != rt::TimeSpan()) SetExpireDuration(expireDuration);
}

bool NimboCacheItem::IsCached() const { return FiDi::FileExists(GetFilePath()); }

void NimboCacheItem::SetExpireDuration(rt::TimeSpan value) {
  if (std::exchange(_expireDuration, value) != value) UpdateMetaData();
}

void NimboCacheItem::UpdateMetaData() {
  rt::OrderedMap<std::string, rt::Box> values{
      {"url", _url}, {"checksum", TextOrNull(_checksum)}, {"expire", _expireDuration}, {"version", 0}};
  if (!_externalChecksum.empty()) values["externalChecksum"] = _externalChecksum;
  WriteMetaData(_filePath + ".meta", values);
}

void NimboCacheItem::UpdateChecksum(const std::string& checksum) {
  if (_destroyed || rt::IsBlank(checksum)) return;
  // A caller who names the source's own checksum means this very copy.
  if (rt::EqualsIgnoringCase(checksum, _externalChecksum.empty() ? _checksum : _externalChecksum)) return;
  _externalChecksum = checksum;
  DropOutdated();
}

void NimboCacheItem::DropOutdated() {
  StopCache();
  DeleteCache();
  // A copy that could not be deleted keeps its old record, so that its next item tries again.
  if (!rt::File::Exists(_filePath)) UpdateMetaData();
}

void NimboCacheItem::DeleteCache() {
  if (_destroyed) return;
  try {
    rt::File::Delete(_filePath);
    rt::File::Delete(_filePath + ".meta");
  } catch (const rt::IOException& error) {
    LogInfo("Delete Cache Failed with IOException: " + _filePath + " -- " + error.GetMessage());
  }
}

rt::Ref<NimboCacheOperation> NimboCacheItem::StartCache(rt::CancelToken token) {
  ThrowIfDestroyed();
  if (_cacheOperation && !_tokenSrc->IsCancelled()) {
    const auto running = _cacheOperation;
    AddCaller(token);
    return running;
  }
  const auto operation = rt::New<NimboCacheOperation>();
  if (IsCached()) {
    operation->SetIsDone(nullptr);
    return operation;
  }
  ForgetCallers();
  SafeDispose(std::exchange(_tokenSrc, CoreToken::Create()));
  _cacheOperation = operation;
  const rt::CancelToken fetch = _tokenSrc->GetToken();
  AddCaller(token);
  StartCacheTask(fetch).Forget();
  return operation;
}

void NimboCacheItem::AddCaller(const rt::CancelToken& token) {
  _callers.push_back(token);
  _callersEnds.push_back(token.Register({rt::WeakRef(this), &NimboCacheItem::OnCallerLeft}));
}
void NimboCacheItem::OnCallerLeft() {
  if (_tokenSrc && std::ranges::all_of(_callers, &rt::CancelToken::IsCancelled)) _tokenSrc->Cancel();
}
void NimboCacheItem::ForgetCallers() {
  for (rt::CancelRegistration& end : std::exchange(_callersEnds, {})) end.Unregister();
  _callers.clear();
}

rt::Task<> NimboCacheItem::StartCacheTask(rt::CancelToken token) {
  const rt::Ref self(this);
  const auto operation = _cacheOperation;
  const auto queue = Queue;
  std::exception_ptr error;
  try {
    if (queue) co_await queue->Wait(self, token);
    co_await BeginCacheOperation(token);
  } catch (...) {
    error = std::current_exception();
  }
  if (_cacheOperation == operation) {
    _cacheOperation = nullptr;
    ForgetCallers();
    std::exchange(_tokenSrc, nullptr)->Dispose();
  }
  // Before those who wait go on: they may start this item's next fetch.
  if (queue) rt::Guarded([&] { queue->Complete(self); });
  operation->SetIsDone(error);
}

void NimboCacheItem::StopCache() {
  _cacheOperation = nullptr;
  ForgetCallers();
  SafeDispose(std::exchange(_tokenSrc, nullptr));
}

// Few file systems do it by themselves. The time never goes back: the phone's clock may stand in 1970 for a day.
void NimboCacheItem::NoteUse() const {
  const rt::DateTime now = rt::DateTime::UtcNow();
  if (rt::File::Exists(_filePath) && rt::File::GetLastAccessTime(_filePath) < now)
    rt::File::SetLastAccessTime(_filePath, now);
}

rt::Ref<rt::Stream> NimboCacheItem::TryOpen() const {
  try {
    const auto stream = FiDi::Open(GetFilePath(), false);
    NoteUse();
    return stream;
  } catch (...) {
    if (!IsSharingViolation(std::current_exception())) throw;
    return nullptr;
  }
}

rt::Task<rt::Ref<rt::Stream>> NimboCacheItem::OpenRead(bool autoCache, rt::CancelToken token) {
  for (int attempt = 0; attempt < 100; ++attempt) {
    ThrowIfDestroyed();
    if (IsCached()) {
      if (auto stream = TryOpen()) co_return stream;
      co_await rt::Delay(0.1, rt::Clock::Unscaled, token);
      continue;
    }
    if (!autoCache) throw rt::InvalidOperationException("文件并未缓存");
    const auto operation = StartCache(token);
    co_await operation;
    if (operation->GetException()) std::rethrow_exception(operation->GetException());
    token.ThrowIfCancelled();
  }
  throw rt::IOException("无法加载缓存文件，目标文件可能被占用了");
}

rt::Task<std::vector<uint8_t>> NimboCacheItem::ReadAllBytes(bool autoCache, rt::CancelToken token) {
  const auto stream = co_await OpenRead(autoCache, token);
  const auto reading = rt::RunOnWorker([stream] { return stream->ReadToEnd(); }, token);
  co_await reading.End();
  stream->Close();
  co_return co_await reading;
}

rt::Task<std::string> NimboCacheItem::ReadAllText(bool autoCache, rt::CancelToken token) {
  co_return rt::DecodeText(co_await ReadAllBytes(autoCache, token));
}

void NimboCacheItem::Dispose() {
  if (std::exchange(_destroyed, true)) return;
  const rt::Ref self(this);
  if (const auto pool = _pool.Lock()) pool->CloseFile(*this);
  StopCache();
}

void NimboCacheItem::ThrowIfDestroyed() const {
  if (_destroyed) throw rt::ObjectDisposedException(_url);
}

RT_CLASS(INimboCacheQueue);
RT_CLASS(NimboCacheOperation, RT_BASES(ZQV::IYieldableAndAwaitable));
RT_CLASS(NimboCacheItem, RT_BASES(rt::IDisposable));

}  // namespace Kestrum::Nimbo::Caching
