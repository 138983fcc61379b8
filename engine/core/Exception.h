#pragma once
#include <exception>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace rt {

class Object;

// The root of all failures. It knows its type's name, what caused it and where it was made; ToString() is what logs
// and crash reports show. Errors travel between tasks and threads as std::exception_ptr.
class Exception : public std::exception {
 public:
  explicit Exception(std::string message = {}, std::exception_ptr inner = nullptr);
  Exception(const Exception&) = default;
  Exception& operator=(const Exception&) = default;

  virtual std::string_view GetTypeName() const { return "Exception"; }
  const std::string& GetMessage() const { return _message; }
  const std::exception_ptr& GetInner() const { return _inner; }
  // One line per frame, the innermost first.
  std::string GetStackTrace() const;
  // "TypeName: message", the inner errors, then the trace.
  std::string ToString() const;
  const char* what() const noexcept override { return _message.c_str(); }

 private:
  std::string _message;
  std::exception_ptr _inner;
  void* _frames[24];
  int _frameCount;
};

// Declares an error type that adds nothing but its name.
#define RT_EXCEPTION(Name, Base)                                          \
  class Name : public Base {                                              \
   public:                                                                \
    using Base::Base;                                                     \
    std::string_view GetTypeName() const override { return #Name; }       \
  }

// A wrong argument. The name is that of the parameter, without it in the message.
class ArgumentException : public Exception {
 public:
  explicit ArgumentException(std::string message = {}, std::string paramName = {}, std::exception_ptr inner = nullptr)
      : Exception(std::move(message), std::move(inner)), _paramName(std::move(paramName)) {}
  std::string_view GetTypeName() const override { return "ArgumentException"; }
  const std::string& GetParamName() const { return _paramName; }

 private:
  std::string _paramName;
};

class ArgumentNullException : public ArgumentException {
 public:
  explicit ArgumentNullException(std::string paramName = {}, std::string message = "Value cannot be null.")
      : ArgumentException(std::move(message), std::move(paramName)) {}
  std::string_view GetTypeName() const override { return "ArgumentNullException"; }
};

class ArgumentOutOfRangeException : public ArgumentException {
 public:
  explicit ArgumentOutOfRangeException(std::string paramName = {}, std::string message = "Value is out of range.")
      : ArgumentException(std::move(message), std::move(paramName)) {}
  std::string_view GetTypeName() const override { return "ArgumentOutOfRangeException"; }
};

class NullReferenceException : public Exception {
 public:
  explicit NullReferenceException(std::string message = "Object reference not set to an instance of an object")
      : Exception(std::move(message)) {}
  std::string_view GetTypeName() const override { return "NullReferenceException"; }
};

RT_EXCEPTION(InvalidOperationException, Exception);
RT_EXCEPTION(ObjectDisposedException, InvalidOperationException);
RT_EXCEPTION(NotSupportedException, Exception);
RT_EXCEPTION(NotImplementedException, Exception);
RT_EXCEPTION(InvalidCastException, Exception);
RT_EXCEPTION(IndexOutOfRangeException, Exception);
RT_EXCEPTION(KeyNotFoundException, Exception);
RT_EXCEPTION(ArithmeticException, Exception);
RT_EXCEPTION(DivideByZeroException, ArithmeticException);
RT_EXCEPTION(OverflowException, ArithmeticException);
RT_EXCEPTION(FormatException, Exception);
RT_EXCEPTION(InvalidDataException, Exception);
RT_EXCEPTION(TimeoutException, Exception);
RT_EXCEPTION(StackOverflowException, Exception);
RT_EXCEPTION(AmbiguousMatchException, Exception);
RT_EXCEPTION(MissingMemberException, Exception);
RT_EXCEPTION(UnauthorizedAccessException, Exception);
RT_EXCEPTION(IOException, Exception);
RT_EXCEPTION(FileNotFoundException, IOException);
RT_EXCEPTION(DirectoryNotFoundException, IOException);
RT_EXCEPTION(EndOfStreamException, IOException);
RT_EXCEPTION(FileLoadException, IOException);
RT_EXCEPTION(SocketException, Exception);

// A call was cancelled: not a failure, and told apart from one.
class CancelToken;  // engine/tasks/CancelToken.h
class OperationCanceledException : public Exception {
 public:
  explicit OperationCanceledException(std::string message = "The operation was canceled.",
                                      std::exception_ptr inner = nullptr)
      : Exception(std::move(message), std::move(inner)) {}
  explicit OperationCanceledException(const CancelToken& token);
  std::string_view GetTypeName() const override { return "OperationCanceledException"; }
  // What cancelled it; a token that is never cancelled where that is not known.
  const CancelToken& GetToken() const;

 private:
  std::shared_ptr<const CancelToken> _token;
};

// Several failures in one: each handler was called, and these are the errors of those that failed.
class AggregateException : public Exception {
 public:
  explicit AggregateException(std::vector<std::exception_ptr> errors);
  std::string_view GetTypeName() const override { return "AggregateException"; }
  const std::vector<std::exception_ptr>& GetInners() const { return _inners; }

 private:
  std::vector<std::exception_ptr> _inners;
};

// A function's or type's name as it is written, from the compiler's form of it.
std::string Demangle(const char* name);

// The full text of any stored error, also of one from outside the hierarchy.
std::string ToText(const std::exception_ptr& error);
// Its message alone, and its type's name.
std::string MessageOf(const std::exception_ptr& error);
std::string TypeNameOf(const std::exception_ptr& error);

// Writes the error to the engine's log, as every dispatch loop does with what a handler throws.
void LogException(const std::exception_ptr& error, Object* context = nullptr);

// Makes a call that must not stop what comes after it: what it throws is logged. The call returns nothing, so that no
// task is dropped unseen; GuardedAsync awaits one.
template <class F>
  requires std::is_void_v<std::invoke_result_t<F&>>
void Guarded(F&& call, Object* context = nullptr) {
  try {
    call();
  } catch (...) {
    LogException(std::current_exception(), context);
  }
}

// Calls `use` with the stored error when it is an E, and tells whether it was.
template <class E, class F>
bool WithError(const std::exception_ptr& error, F&& use) {
  if (!error) return false;
  try {
    std::rethrow_exception(error);
  } catch (const E& e) {
    use(e);
    return true;
  } catch (...) {
    return false;
  }
}
template <class E>
bool IsError(const std::exception_ptr& error) {
  return WithError<E>(error, [](const E&) {});
}

}  // namespace rt
