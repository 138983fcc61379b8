#pragma once
#include <mutex>
#include <vector>

#include "engine/core/Delegate.h"
#include "engine/core/Exception.h"

namespace rt {

class CancelSource;

// A callback on a token, to be taken back.
class CancelRegistration {
 public:
  CancelRegistration() = default;
  void Unregister();

 private:
  friend class CancelSource;
  CancelRegistration(WeakRef<CancelSource> source, int64_t id) : _source(std::move(source)), _id(id) {}
  WeakRef<CancelSource> _source;
  int64_t _id = 0;
};

// Tells work that it is no longer wanted. A token made by default is never cancelled; two are equal when they come
// from the same source.
class CancelToken {
 public:
  CancelToken() = default;
  explicit CancelToken(Ref<CancelSource> source) : _source(std::move(source)) {}
  // One that is cancelled from the start.
  static CancelToken Cancelled();

  bool IsCancelled() const;
  bool CanBeCancelled() const { return !_source.IsNull(); }
  // Throws OperationCanceledException, which knows this token.
  void ThrowIfCancelled() const;
  // Calls back when it is cancelled, on the thread that cancels; at once when it already is.
  CancelRegistration Register(Action<> callback) const;

  bool operator==(const CancelToken&) const = default;

 private:
  Ref<CancelSource> _source;
};

// Cancels the tokens it gives out. May be used from any thread.
//
//   Ref<CancelSource> source = New<CancelSource>();
//   LoadAsync(source->GetToken()).Forget();  ...  source->Cancel();  source->Dispose();
class CancelSource : public Object {
  RT_OBJECT(CancelSource)
  CancelSource() = default;
  ~CancelSource() override;
  // Cancelled as soon as one of the tokens is. Dispose it when it is done with: the tokens remember it until then.
  static Ref<CancelSource> Linked(std::vector<CancelToken> tokens);

  // Throws ObjectDisposedException after Dispose(), as do the calls below.
  CancelToken GetToken();
  bool IsCancelled() const { return _cancelled.load(std::memory_order_acquire); }
  // Calls every callback, in the order of registration, then throws the errors of those that failed as one
  // AggregateException. Only the first call does anything.
  void Cancel();
  // Cancels on the main thread once that much awake time has passed. A later call sets another time; one with a
  // negative number takes it back.
  void CancelAfter(double seconds);
  // Releases the callbacks and the time set. Tokens stay as they are.
  void Dispose();

 private:
  friend class CancelToken;
  friend class CancelRegistration;
  struct Callback {
    int64_t id;
    Action<> call;
  };
  CancelRegistration Register(Action<> callback);
  void Unregister(int64_t id);
  void CancelLinked();
  void ThrowIfDisposed() const;

  std::atomic<bool> _cancelled{false};
  std::atomic<bool> _disposed{false};
  mutable std::mutex _lock;
  std::vector<Callback> _callbacks;
  std::vector<CancelRegistration> _links;
  int64_t _nextId = 1;
};

inline bool CancelToken::IsCancelled() const { return !_source.IsNull() && _source.Get()->IsCancelled(); }

namespace detail {
// Cancels the sources whose time has come. The main loop calls it.
void CancelTimedSources();
}  // namespace detail

}  // namespace rt
