#pragma once
#include "engine/core/Event.h"
#include "services-2d/request/Request.h"

namespace Kestrum::Net::Default {

// An answer that whoever made the request fills in, on the main thread. Every outcome replaces the one before and calls
// all listeners again.
template <class T>
class Response : public rt::Object, public Request::IResponse<T> {
  RT_LOCAL_OBJECT(Response, Request::IResponse<T>)
  void SetResult(T result, int code) { End(std::move(result), nullptr, code); }
  void SetResult(std::exception_ptr exception, int code) { End(T(), std::move(exception), code); }

  int GetCode() const override { return _code; }
  T GetResult() const override { return _result; }
  std::exception_ptr GetException() const override { return _exception; }
  void AddComplete(rt::Action<> handler) override { _complete.Add(std::move(handler)); }
  void RemoveComplete(const rt::Action<>& handler) override { _complete.Remove(handler); }
  bool IsDone() const override { return _isDone; }

 private:
  void End(T result, std::exception_ptr exception, int code) {
    rt::Ref<Response> self(this);  // A listener may let go of it.
    _result = std::move(result);
    _exception = std::move(exception);
    _code = code;
    _isDone = true;
    _complete.Raise();
  }

  rt::Event<> _complete;
  bool _isDone = false;
  int _code = 0;
  T _result{};
  std::exception_ptr _exception;
};

}  // namespace Kestrum::Net::Default
