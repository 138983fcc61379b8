#pragma once
#include "engine/core/ThreadSafeEvent.h"
#include "services/zqv/request/Request.h"

namespace ZQV {

// An answer that whoever made the request fills in. The first outcome counts, from whatever thread it comes.
template <class T>
class Response : public rt::Object, public Request::IResponse<T> {
 public:
  RT_LOCAL_OBJECT(Response, Request::IResponse<T>)
  Response() = default;
  // Makes a response that is cancelled with the token.
  explicit Response(const rt::CancelToken& token) {
    if (!token.CanBeCancelled()) return;
    _registration = token.Register({rt::WeakRef(this), &Response::Cancel});
    if (_isDone) _registration.Unregister();
  }
  ~Response() override { _registration.Unregister(); }

  void SetResult(T result, int code) { End(std::move(result), code, "", nullptr); }
  void SetResult(std::exception_ptr exception, int code, std::string codeText = {}) {
    End(T(), code, std::move(codeText), std::move(exception));
  }
  void Cancel() override { SetResult(std::make_exception_ptr(rt::OperationCanceledException()), 999); }

  int GetCode() const override { return _isDone ? _code : 0; }
  std::string GetCodeString() const override { return _isDone ? _codeString : std::string(); }
  T GetResult() const override { return _isDone ? _result : T(); }
  std::exception_ptr GetException() const override { return _isDone ? _exception : nullptr; }

  void AddComplete(rt::Action<> handler) override {
    if (!_isDone) _complete.Add(std::move(handler));
  }
  void RemoveComplete(const rt::Action<>& handler) override { _complete.Remove(handler); }
  bool IsDone() const override { return _isDone; }

 private:
  void End(T result, int code, std::string codeText, std::exception_ptr exception) {
    if (_ending.exchange(true)) return;
    _result = std::move(result);
    _code = code;
    _codeString = std::move(codeText);
    _exception = std::move(exception);
    // From here on everybody may read them.
    _isDone = true;
    rt::Ref<Response> self(this);  // A listener may let go of it.
    _complete.Raise();
    _complete.Clear();
    _registration.Unregister();
  }

  std::atomic<bool> _ending{false};
  std::atomic<bool> _isDone{false};
  int _code = 0;
  std::string _codeString;
  T _result{};
  std::exception_ptr _exception;
  rt::ThreadSafeEvent<> _complete;
  rt::CancelRegistration _registration;
};

}  // namespace ZQV
