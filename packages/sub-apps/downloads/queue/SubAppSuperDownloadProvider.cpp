/*
 * Runs the download queue: it finds or creates an entry for a request, decides which entries hold
 * the limited slots, and moves interrupted ones back to the waiting list. A start passes through
 * StartDownload, which obtains a slot and then lets the entry run its own engine; an entry that
 * ends comes back through CancelDownload, which frees the slot and starts the next one.
 * Middlewares may refuse a start and stage handlers may fail an entry. Entry callbacks can call
 * back into the queue at any stop, so the lists are looked at again after each one.
 */
#include "sub-apps/downloads/queue/SubAppSuperDownloadProvider.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/ModuleRelease.h"
#include "engine/core/text/Format.h"
#include "services/zqv/dl/DownloadErrors.h"
#include "sub-apps/downloads/queue/SubAppSuperDownloadEntry.h"

namespace App::Main {

using namespace ::Kestrum::Nimbo::SubAppSys;
using ::ZQV::DL;

namespace {

// Bounds the loop in TakeSlot. Callbacks of interrupted entries can start other downloads and fill
// the slots again, which could otherwise keep it going.
constexpr int mostGivingWay = 99;

// When a module is released, hooks whose classes belong to it leave the queue, as their code must
// not be called afterwards. A current provider of another class is passed over.
const rt::ModuleRelease release([](const rt::Module& module) {
  using ::Kestrum::Nimbo::SubAppSys::SuperDownload::SubAppSuperDownloadMan;
  if (const auto queue = rt::Cast<SubAppSuperDownloadProvider>(SubAppSuperDownloadMan::GetCurrent()))
    queue->RemoveHooksOf(module);
});

std::string FullNameOf(rt::Object& object) { return std::string(object.GetType().GetFullName()); }

template <class T>
void AddOnce(std::vector<rt::Ref<T>>& set, const rt::Ref<T>& item, const char* name) {
  // Null throws and a duplicate is ignored. Hooks run in the order in which they were added.
  if (!item) throw rt::ArgumentNullException(name);
  if (std::ranges::find(set, item) == set.end()) set.push_back(item);
}

}  // namespace

SubAppSuperDownloadProvider::SubAppSuperDownloadProvider() {
  // Shared by all providers and copied by entries in their constructor, so it has to be set before
  // the first entry is made.
  if (!Logger) Logger = ::ZQV::Log::GetLogger("SubAppSuperDownloadProvider", ::ZQV::LogLevel::Info);
}

rt::Ref<SubAppSuperDownloadEntry> SubAppSuperDownloadProvider::Own(const Entry& entry) {
  // The queue drives entries through methods that the interface lacks, so an entry of another
  // class is rejected with an exception.
  if (auto own = rt::Cast<SubAppSuperDownloadEntry>(entry)) return own;
  throw rt::NotSupportedException("不支持的IDownloadEntry:" + FullNameOf(entry->AsObject()));
}

bool SubAppSuperDownloadProvider::HasPriority(const Entry& entry) const {
  return _priorityTag && !_priorityTag->empty() && entry->GetOptions()->Tag == _priorityTag;
}

// Tells whether a request may push running downloads aside. DownloadFirst always may. Otherwise
// the request must carry the priority tag while a manual download without it is running: with
// priority tag "a" and a manual "b" running, a request tagged "a" is urgent, one tagged "c" is
// not.
bool SubAppSuperDownloadProvider::IsUrgent(const Options& options) const {
  if (options->DownloadStrategy == SuperDownloadStrategy::DownloadFirst) return true;
  if (!_priorityTag || _priorityTag->empty() || options->Tag != _priorityTag) return false;
  return std::ranges::any_of(_queue.GetDownloadings(), [this](const Entry& entry) {
    return entry->GetOptions()->DownloadMode == SubAppDownloadMode::Manual && !HasPriority(entry);
  });
}

SubAppSuperDownloadProvider::Entry SubAppSuperDownloadProvider::AddDownload(const Options& options, bool overwrite) {
  // Logs the options when the call is over, also when it ends with an exception. Null options are
  // skipped here and rejected by the other overload.
  struct Print {
    const Options& options;
    ~Print() {
      if (options) rt::Log(options->ToString());
    }
  } print{options};
  return AddDownload(options, {}, overwrite);
}

SubAppSuperDownloadProvider::Entry SubAppSuperDownloadProvider::AddDownload(const Options& options,
                                                                            const AnalyticsInfo& analytics,
                                                                            bool overwrite) {
  if (!options) throw rt::ArgumentNullException("downloadOption");
  bool forceDownload = IsUrgent(options);
  Entry entry = GetEntry(options);
  if (!entry) {
    entry = rt::New<SubAppSuperDownloadEntry>(this, options);
    if (!analytics.empty()) entry->SetAnalyticsInfo(analytics);
    Logger->Info("创建新Entry: " + entry->AsObject().ToString());
    _queue.Enqueue(entry);
  } else if (!_isPaused) {
    if (!analytics.empty()) entry->SetAnalyticsInfo(analytics);
    const Options& known = entry->GetOptions();
    if (overwrite || known->Tag != options->Tag || known->DownloadMode != options->DownloadMode) Renew(entry, options);
    Logger->Info("返回已有Entry: " + entry->AsObject().ToString());
  }
  if (_isPaused)
    Logger->Info(rt::Format("下载队列已经被暂停,当前队列等待个数：{0}", int32_t(_queue.GetAll().size())));
  else
    StartDownload(entry, forceDownload);
  return entry;
}

void SubAppSuperDownloadProvider::Renew(const Entry& entry, const Options& options) {
  const Options& known = entry->GetOptions();
  known->Tag = options->Tag;
  // The mode can only rise from automatic to manual. A manual download that is requested again
  // automatically stays manual and keeps its right to displace automatic ones.
  if (known->DownloadMode == SubAppDownloadMode::Automatic) known->DownloadMode = options->DownloadMode;
  known->DownloadStrategy = options->DownloadStrategy;
  // A waiting entry is taken out and put in again after its options have changed, so that the
  // queue places it anew. A running one is left alone.
  if (_queue.IsWaiting(entry)) {
    _queue.Dequeue(entry);
    _queue.Enqueue(entry);
  }
  Logger->Info("更新Entry的DownloadMode: " + entry->AsObject().ToString());
}

void SubAppSuperDownloadProvider::StartDownload(const Entry& entry, bool forceDownload) {
  if (!entry) throw rt::ArgumentNullException("entry");
  Logger->Info(rt::Format("正在准备下载 forceDownload: {0}", forceDownload));
  auto own = Own(entry);
  if (own->GetDestroyed()) return;
  // The entry's own flag and the queue's list have to agree here. DownloadEngineStop clears the
  // flag before Interrupt moves the entry, so a callback that restarts the entry in between ends
  // up with this exception.
  if (entry->IsDownloading() != _queue.IsDownloading(entry))
    throw DL::DownloadErrorException(DL::ErrorType::InternalError, "entry的IsDownloading状态和队列状态不匹配!");
  std::string text = own->ToString();
  if (entry->IsDownloading()) return Logger->Info("当前Entry正在下载: " + text);
  // Queued before a slot is sought, because the check after TakeSlot takes a missing place in the
  // waiting list as a sign that a callback has started or cancelled the entry.
  _queue.Enqueue(entry);
  bool hasSlot = TakeSlot(entry, forceDownload);
  // The callback of an entry that gave way may have started or cancelled this one.
  if (!_queue.IsWaiting(entry)) return StartNext();
  if (!hasSlot) {
    return Logger->Info("已超过同时最大下载量，开始排队: " + text);
  }
  Logger->Info("开始下载Entry: " + text);
  // Moved before the engine starts, since the attempt may end within that call, for example with a
  // predefined exception, and then removes the entry from the queue.
  _queue.MoveToDownloadQueue(entry);
  own->DownloadEngineStart().Forget();
  // An entry that gave way may have had others cancelled.
  StartNext();
}

// A free slot is taken as it is. Without one, a manual download displaces a running automatic one
// even if it is not forced. A forced start interrupts others until a slot is free, first those
// without the priority tag and then the front of the list.
bool SubAppSuperDownloadProvider::TakeSlot(const Entry& entry, bool forceDownload) {
  if (_queue.CanDownload()) return true;
  const auto& running = _queue.GetDownloadings();
  auto automatic = std::ranges::find(running, SubAppDownloadMode::Automatic,
                                     [](const Entry& other) { return other->GetOptions()->DownloadMode; });
  if (automatic != running.end() && entry->GetOptions()->DownloadMode == SubAppDownloadMode::Manual) {
    GiveWay(*automatic);
    return true;
  }
  if (!forceDownload) return false;
  // The list is live and callbacks may change it, so each round searches it afresh.
  for (int i = 0; i < mostGivingWay && !_queue.CanDownload(); ++i) {
    auto other = std::ranges::find_if(running, [this](const Entry& e) { return !HasPriority(e); });
    GiveWay(other == running.end() ? running.front() : *other);
  }
  return true;
}

// The entry is passed by value because Interrupt removes it from the running list, into which the
// caller's reference points.
void SubAppSuperDownloadProvider::GiveWay(Entry entry) {
  Logger->Info("停止下载Entry: " + Own(entry)->ToString());
  Interrupt(entry, false);
}

void SubAppSuperDownloadProvider::Interrupt(const Entry& entry, bool jumpInLine) {
  if (!entry->IsDownloading()) return;  // it has just ended, and is about to leave
  // While this is above zero StartNext does nothing. Otherwise a callback that cancels some entry
  // would let a waiting one take the slot being cleared. It is a counter and not a flag, since a
  // callback may cause another interruption inside this one.
  ++_interruptions;
  rt::Guarded([&] { Own(entry)->DownloadEngineStop(false); });
  --_interruptions;
  // Its callback may have given it up.
  if (!_queue.IsDownloading(entry)) return;
  _queue.Dequeue(entry);
  // PauseAll asks for a place ahead in the waiting list, so that paused downloads resume early; an
  // entry that gave way does not.
  _queue.Enqueue(entry, jumpInLine);
}

// Serves both a cancellation by the user and an entry that has just finished. In the second case
// the stop finds it done and only releases its transfer.
void SubAppSuperDownloadProvider::CancelDownload(const Entry& entry) {
  if (!entry) return;
  auto own = Own(entry);
  Logger->Info("停止下载Entry: " + own->ToString());
  Remove(own);
  StartNext();
}

void SubAppSuperDownloadProvider::Remove(const rt::Ref<SubAppSuperDownloadEntry>& entry) {
  // Leaves the waiting list before the stop. The done callback may cancel another entry, and the
  // StartNext that follows must not pick the one being removed.
  if (_queue.IsWaiting(entry)) _queue.MoveToDownloadQueue(entry);
  entry->DownloadEngineStop(true);
  _queue.Dequeue(entry);
}

// Starts one entry, but StartDownload calls this again at its end, so the free slots fill up one
// after another until none is left or nothing waits. Manual entries with the priority tag go
// first, then the front of the list.
void SubAppSuperDownloadProvider::StartNext() {
  if (_isPaused || _interruptions > 0) return;
  const auto& waiting = _queue.GetWaitings();
  if (waiting.empty() || !_queue.CanDownload()) return;
  auto next = std::ranges::find_if(waiting, [this](const Entry& entry) {
    return entry->GetOptions()->DownloadMode == SubAppDownloadMode::Manual && HasPriority(entry);
  });
  // The copy is needed because StartDownload takes the entry out of the list that the reference
  // points into.
  StartDownload(Entry(next == waiting.end() ? waiting.front() : *next), false);
}

void SubAppSuperDownloadProvider::SetIsPaused(bool paused) {
  if (paused == _isPaused) return;
  // Set before the callbacks run, so that a nested StartNext sees the new state and a callback can
  // switch it back.
  _isPaused = paused;
  paused ? PauseAll() : ResumeAll();
}

void SubAppSuperDownloadProvider::PauseAll() {
  // Walks a copy, since Interrupt changes the running list. Both conditions are checked for each
  // entry because a callback may have resumed the queue or removed the entry.
  for (const Entry& entry : SuperDownloadQueue::Entries(_queue.GetDownloadings()))
    if (_isPaused && _queue.IsDownloading(entry)) Interrupt(entry, true);
  if (!_isPaused) return ResumeAll();  // by a callback
  Logger->Info(rt::Format("下载暂停,当前队列等待个数：{0}", int32_t(_queue.GetAll().size())));
}

void SubAppSuperDownloadProvider::ResumeAll() {
  // A reference to the live list, so the loop below sees it shrink as entries start. It also stops
  // when a callback pauses the queue again.
  const auto& waiting = _queue.GetWaitings();
  Logger->Info(waiting.empty() ? "暂停恢复" : "暂停恢复, 正在重启下载");
  while (!_isPaused && !waiting.empty() && _queue.CanDownload()) StartDownload(Entry(waiting.front()), false);
}

void SubAppSuperDownloadProvider::CancelAll() {
  for (const Entry& entry : _queue.GetAll()) {
    auto own = Own(entry);
    Logger->Info("停止并移除下载Entry: " + own->ToString());
    // CancelDownload would call StartNext after each removal and start entries that are about to
    // be cancelled as well.
    Remove(own);
  }
}

void SubAppSuperDownloadProvider::AddStageHandler(const rt::Ref<IDownloadStageHandler>& handler) {
  AddOnce(_stageHandlers, handler, "stageHandler");
}
void SubAppSuperDownloadProvider::RemoveStageHandler(const rt::Ref<IDownloadStageHandler>& handler) {
  std::erase(_stageHandlers, handler);
}
void SubAppSuperDownloadProvider::AddDownloadableMiddleware(const rt::Ref<IDownloadableMiddleware>& middleware) {
  AddOnce(_downloadableMiddlewares, middleware, "middleware");
}
void SubAppSuperDownloadProvider::RemoveDownloadableMiddleware(const rt::Ref<IDownloadableMiddleware>& middleware) {
  std::erase(_downloadableMiddlewares, middleware);
}

void SubAppSuperDownloadProvider::RemoveHooksOf(const rt::Module& module) {
  rt::TakeOut(_stageHandlers, rt::IsOf(module));
  rt::TakeOut(_downloadableMiddlewares, rt::IsOf(module));
}

rt::Task<std::exception_ptr> SubAppSuperDownloadProvider::Downloadable(Entry entry, rt::CancelToken token) {
  if (_cts && !_cts->IsCancelled()) _cts->Cancel();
  rt::Ref<rt::CancelSource> check = _cts = rt::New<rt::CancelSource>();
  rt::Ref<rt::CancelSource> linked = rt::CancelSource::Linked({check->GetToken(), token});
  std::exception_ptr result;
  try {
    // Iterates over a copy, because hooks may be added or removed while a middleware is awaited.
    // The first refusal ends the round, so later middlewares are not asked.
    for (const auto& middleware : std::vector(_downloadableMiddlewares)) {
      if (middleware->IsAsyncOperation()) {
        result = co_await middleware->DownloadableAsync(entry, linked->GetToken());
        check->GetToken().ThrowIfCancelled();
      } else {
        result = middleware->Downloadable(entry);
      }
      Logger->Info(rt::Format("正在确认是否可下载: sync, {0}, ex: {1}", FullNameOf(middleware->AsObject()),
                              result ? rt::ToText(result) : ""));
      if (result) break;
    }
  } catch (const rt::OperationCanceledException&) {
    result = ::ZQV::MakeDownloadError(DL::ErrorType::Cancelled, "请求被取消");
  } catch (...) {
    // A middleware that throws refuses the download: its exception becomes the result, just like
    // one that was returned.
    result = std::current_exception();
  }
  linked->Dispose();
  co_return result;
}

std::exception_ptr SubAppSuperDownloadProvider::TriggerStageHandler(Stage stage, const Entry& entry) {
  if (!entry) return nullptr;
  // A copy again, as a handler may add or remove handlers. The first error is returned and the
  // remaining handlers of the stage are skipped.
  for (const auto& handler : std::vector(_stageHandlers)) {
    if (!handler || handler->GetStage() != stage) continue;
    Logger->Info(rt::Format("开始触发事件：{0}, Handler: {1}", rt::EnumName(stage), FullNameOf(handler->AsObject())));
    if (std::exception_ptr error = handler->OnStage(entry)) return error;
  }
  return nullptr;
}

void SubAppSuperDownloadProvider::ClearRefObj(const rt::Ref<::Kestrum::Brio::IDestroyable>& refObj) {
  for (const Entry& entry : _queue.GetAll()) entry->ClearCallbacks(refObj);
}

RT_CLASS(SubAppSuperDownloadProvider, RT_BASES(Kestrum::Nimbo::SubAppSys::SuperDownload::ISubAppSuperDownloadProvider));

}  // namespace App::Main
