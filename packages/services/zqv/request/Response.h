#pragma once
#include "services/zqv/Pending.h"
#include "services/zqv/request/Request.h"

namespace ZQV {

// An answer that whoever made the request fills in. The first outcome counts, from whatever thread it comes.
template <class T>
class Response : public Pending<Request::IResponse<T>> {
 public:
  RT_LOCAL_OBJECT(Response, Request::IResponse<T>)
  Response() = default;
  // Makes a response that is cancelled with the token.
  explicit Response(const rt::CancelToken& token) {
    if (!token.CanBeCancelled()) return;
    _registration = token.Register({rt::WeakRef(this), &Response::Cancel});
    if (IsDone()) _registration.Unregister();
  }
  ~Response() override { _registration.Unregister(); }

  void SetResult(T result, int code) { End(std::move(result), code, "", nullptr); }
  void SetResult(std::exception_ptr exception, int code, std::string codeText = {}) {
    End(T(), code, std::move(codeText), std::move(exception));
  }
  void Cancel() override { SetResult(std::make_exception_ptr(rt::OperationCanceledException()), 999); }

  int GetCode() const override { return IsDone() ? _code : 0; }
  std::string GetCodeString() const override { return IsDone() ? _codeString : std::string(); }
  T GetResult() const override { return IsDone() ? _result : T(); }
  std::exception_ptr GetException() const override { return IsDone() ? _exception : nullptr; }

  using Pending<Request::IResponse<T>>::IsDone;

 private:
  void End(T result, int code, std::string codeText, std::exception_ptr exception) {
    const rt::Ref<Response> self(this);  // a listener may let go of it
    Pending<Request::IResponse<T>>::End([&] {
      _result = std::move(result);
      _code = code;
      _codeString = std::move(codeText);
      _exception = std::move(exception);
    });
    _registration.Unregister();
  }

  int _code = 0;
  std::string _codeString;
  T _result{};
  std::exception_ptr _exception;
  rt::CancelRegistration _registration;
};

}  // namespace ZQV
