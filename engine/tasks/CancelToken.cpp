/*
 * Carries a cancellation from a source to the callbacks registered on its tokens, either directly
 * or after a set time. Each source guards its callbacks with its own lock, and one shared list
 * holds the sources that have a time set, which CancelTimedSources works through. Callbacks are
 * called and released outside these locks, because they may come back into the same source.
 */
#include "engine/tasks/CancelToken.h"

#include "engine/core/Describe.h"
#include "engine/core/TakeOut.h"
#include "engine/tasks/Time.h"

namespace rt {
namespace {

struct TimedCancel {
  double due;
  Ref<CancelSource> source;
  bool IsDue(double now) const { return due <= now + Time::kTolerance; }
};
struct TimedCancels {
  std::mutex lock;
  std::vector<TimedCancel> list;

  // A source's old time is given back, since releasing the last reference to it must not happen under the lock.
  std::vector<TimedCancel> Take(auto matches) {
    std::lock_guard guard(lock);
    return TakeOut(list, matches);
  }
  std::vector<Ref<CancelSource>> GetDue(double now) {
    std::vector<Ref<CancelSource>> sources;
    std::lock_guard guard(lock);
    for (const TimedCancel& timed : list) {
      if (timed.IsDue(now)) sources.push_back(timed.source);
    }
    return sources;
  }
};
TimedCancels& Timed() {
  // Never deleted, so it can still be used while statics are destroyed at exit.
  static TimedCancels* timed = new TimedCancels;
  return *timed;
}

}  // namespace

OperationCanceledException::OperationCanceledException(const CancelToken& token)
    : Exception("The operation was canceled."), _token(std::make_shared<CancelToken>(token)) {}

const CancelToken& OperationCanceledException::GetToken() const {
  static const CancelToken none;
  return _token ? *_token : none;
}

void CancelRegistration::Unregister() {
  // The link is weak: once the source is gone there is nothing left to take back.
  if (Ref<CancelSource> source = _source.Lock()) source->Unregister(_id);
}

CancelToken CancelToken::Cancelled() {
  Ref<CancelSource> source = New<CancelSource>();
  source->Cancel();
  return source->GetToken();
}

void CancelToken::ThrowIfCancelled() const {
  if (IsCancelled()) throw OperationCanceledException(*this);
}

CancelRegistration CancelToken::Register(Action<> callback) const {
  return _source.IsNull() ? CancelRegistration() : _source->Register(std::move(callback));
}

CancelSource::~CancelSource() {
  for (CancelRegistration& link : _links) link.Unregister();
}

Ref<CancelSource> CancelSource::Linked(std::vector<CancelToken> tokens) {
  Ref<CancelSource> source = New<CancelSource>();
  for (const CancelToken& token : tokens) {
    // Held weakly, so the tokens do not keep the new source alive. If a token is cancelled
    // already, the callback runs here and the source is returned cancelled.
    source->_links.push_back(token.Register({WeakRef(source), &CancelSource::CancelLinked}));
  }
  return source;
}

void CancelSource::CancelLinked() {
  // Cancel throws on a disposed source, and that error would reach whoever cancelled the linked
  // token.
  if (!_disposed) Cancel();
}

CancelToken CancelSource::GetToken() {
  ThrowIfDisposed();
  return CancelToken(Ref(this));
}

void CancelSource::Cancel() {
  ThrowIfDisposed();
  // A callback may drop the last reference.
  Ref<CancelSource> self(this);
  {
    std::lock_guard guard(_lock);
    // Set under the lock that Register holds while it checks. A callback is thus either in the
    // list before the loop below starts or sees the flag and runs at once.
    if (_cancelled.exchange(true, std::memory_order_acq_rel)) return;
  }
  std::vector<std::exception_ptr> errors;
  while (true) {
    // One at a time: a callback may take back another.
    Action<> call;
    {
      std::lock_guard guard(_lock);
      if (_callbacks.empty()) break;
      call = std::move(_callbacks.front().call);
      _callbacks.erase(_callbacks.begin());
    }
    try {
      call();
    } catch (...) {
      errors.push_back(std::current_exception());
    }
  }
  if (!errors.empty()) throw AggregateException(std::move(errors));
}

void CancelSource::CancelAfter(double seconds) {
  ThrowIfDisposed();
  Ref<CancelSource> self(this);
  // The old time goes first in every case, so a source has at most one from this call on, and a
  // negative number needs no more than this.
  auto previous = Timed().Take([&](const TimedCancel& timed) { return timed.source == self; });
  if (seconds < 0 || IsCancelled()) return;
  std::lock_guard guard(Timed().lock);
  Timed().list.push_back({Time::GetAwakeTime() + seconds, std::move(self)});
}

void CancelSource::Dispose() {
  if (_disposed.exchange(true)) return;
  Ref<CancelSource> self(this);
  auto previous = Timed().Take([&](const TimedCancel& timed) { return timed.source == self; });
  // Swapped out under the lock but destroyed after it, as releasing what a callback holds may run
  // other code.
  std::vector<Callback> callbacks;
  {
    std::lock_guard guard(_lock);
    callbacks.swap(_callbacks);
  }
  for (CancelRegistration& link : std::exchange(_links, {})) link.Unregister();
}

CancelRegistration CancelSource::Register(Action<> callback) {
  {
    std::lock_guard guard(_lock);
    if (!_cancelled) {
      // Disposed without having been cancelled: the callback is dropped, and the empty
      // registration does nothing when taken back.
      if (_disposed) return {};
      _callbacks.push_back({_nextId, std::move(callback)});
      return CancelRegistration(Ref(this), _nextId++);
    }
  }
  // Reached only when already cancelled, and by then the lock has been released.
  callback();
  return {};
}

void CancelSource::Unregister(int64_t id) {
  // Declared before the guard so that it is destroyed after it, once the lock is free.
  Action<> released;
  std::lock_guard guard(_lock);
  auto found =
      std::find_if(_callbacks.begin(), _callbacks.end(), [&](Callback& callback) { return callback.id == id; });
  if (found == _callbacks.end()) return;
  released = std::move(found->call);
  _callbacks.erase(found);
}

void CancelSource::ThrowIfDisposed() const {
  if (_disposed) throw ObjectDisposedException("The CancelSource has been disposed.");
}

void detail::CancelTimedSources() {
  double now = Time::GetAwakeTime();
  // One at a time: a callback may dispose another source or give it more time. Those that it adds wait a frame.
  for (const Ref<CancelSource>& source : Timed().GetDue(now)) {
    auto isMeant = [&](const TimedCancel& timed) { return timed.source == source && timed.IsDue(now); };
    // Taking the entry out before the cancel makes each set time count once. An empty result means
    // that an earlier callback has removed or postponed it.
    if (!Timed().Take(isMeant).empty()) Guarded([&] { source->Cancel(); });
  }
}

RT_CLASS(CancelSource);

}  // namespace rt
