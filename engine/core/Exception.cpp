/*
 * Records where an error was made and turns errors into text. The constructor stores only raw
 * addresses, which GetStackTrace makes readable when asked. ToString calls ToText for the inner
 * error, so a chain of causes unfolds by recursion. Stored errors are opened by rethrowing them
 * and catching by type.
 */
#include "engine/core/Exception.h"

#include <cxxabi.h>
#include <execinfo.h>

#include "engine/core/StackTrace.h"

namespace rt {

// At most 24 addresses are kept. Copies take over the frames, so they still show where the
// original was made.
Exception::Exception(std::string message, std::exception_ptr inner)
    : _message(std::move(message)), _inner(std::move(inner)), _frameCount(backtrace(_frames, 24)) {}

// An error may outlive the game that threw it. Its code must therefore lie in the platform, also when nobody here
// throws that kind.
template <class... E>
static std::vector<std::exception_ptr> MakeAll() {
  return {std::make_exception_ptr(E())...};
}
// Taking the address is enough to instantiate the function with the code of the listed types; it
// need not be called.
[[gnu::used]] static const auto keepInPlatform =
    &MakeAll<Exception, ArgumentException, ArgumentNullException, ArgumentOutOfRangeException, NullReferenceException,
             InvalidOperationException, ObjectDisposedException, NotSupportedException, NotImplementedException,
             InvalidCastException, IndexOutOfRangeException, KeyNotFoundException, ArithmeticException,
             DivideByZeroException, OverflowException, FormatException, InvalidDataException, TimeoutException,
             StackOverflowException, AmbiguousMatchException, MissingMemberException, UnauthorizedAccessException,
             IOException, FileNotFoundException, DirectoryNotFoundException, EndOfStreamException, FileLoadException,
             SocketException, OperationCanceledException>;

// Some names, as those of functions with a `requires`, are newer than what the library can read. Their beginning says
// enough: "_ZN2rt7GuardedI..." is rt::Guarded.
static std::string ReadBeginning(std::string_view name) {
  std::string text;
  if (name.starts_with("_Z")) name.remove_prefix(std::min(name.find_first_not_of("_ZNK"), name.size()));
  while (!name.empty() && std::isdigit(uint8_t(name[0]))) {
    size_t length = 0;
    // The cap keeps a long run of digits from overflowing; the next line cuts the length to what
    // is left.
    for (; !name.empty() && std::isdigit(uint8_t(name[0])); name.remove_prefix(1))
      length = std::min(length * 10 + size_t(name[0] - '0'), size_t(1000));
    length = std::min(length, name.size());
    text += (text.empty() ? "" : "::") + std::string(name.substr(0, length));
    name.remove_prefix(length);
  }
  return text;
}

std::string Demangle(const char* name) {
  int status = 0;
  char* text = abi::__cxa_demangle(name, nullptr, nullptr, &status);
  std::string result = text && status == 0 ? text : ReadBeginning(name);
  std::free(text);
  return result.empty() ? name : result;
}

std::string Exception::GetStackTrace() const {
  // The first frame is this class's own constructor.
  return DescribeFrames(std::span(_frames, _frameCount).subspan(std::min(_frameCount, 1)), StackTraceMode::Full);
}

std::string Exception::ToString() const {
  std::string text(GetTypeName());
  // ErrorText::Of counts on this exact start: it skips the type name, two characters and the
  // message to find the end of the head.
  if (!_message.empty()) text += ": " + _message;
  if (_inner) text += "\n ---> " + ToText(_inner) + "\n   --- end of inner error ---";
  if (std::string trace = GetStackTrace(); !trace.empty()) text += '\n' + trace;
  return text;
}

static std::string JoinMessages(const std::vector<std::exception_ptr>& errors) {
  std::string text = "One or more errors occurred.";
  for (const std::exception_ptr& error : errors) text += " (" + MessageOf(error) + ")";
  return text;
}

// The base reads the errors before _inners takes them over. Only the first is shown with its
// trace; the others give just their messages.
AggregateException::AggregateException(std::vector<std::exception_ptr> errors)
    : Exception(JoinMessages(errors), errors.empty() ? nullptr : errors[0]), _inners(std::move(errors)) {}

std::string ToText(const std::exception_ptr& error) {
  if (!error) return {};
  try {
    // Exception must be caught before std::exception, its base, or the inner errors and the trace
    // would be lost.
    std::rethrow_exception(error);
  } catch (const Exception& e) {
    return e.ToString();
  } catch (const std::exception& e) {
    return Demangle(typeid(e).name()) + ": " + e.what();
  } catch (...) {
    return "Exception: unknown error";
  }
}

std::string MessageOf(const std::exception_ptr& error) {
  std::string text;
  // Null and errors not derived from std::exception leave the text empty.
  WithError<std::exception>(error, [&](const std::exception& e) { text = e.what(); });
  return text;
}

std::string TypeNameOf(const std::exception_ptr& error) {
  if (!error) return {};
  try {
    std::rethrow_exception(error);
  } catch (const Exception& e) {
    return std::string(e.GetTypeName());
  } catch (const std::exception& e) {
    return Demangle(typeid(e).name());
  } catch (...) {
    return "Exception";
  }
}

namespace detail {
void ThrowKeyNotFound() { throw KeyNotFoundException("The given key was not present in the dictionary."); }
}  // namespace detail

}  // namespace rt
