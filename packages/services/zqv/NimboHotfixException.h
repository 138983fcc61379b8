#pragma once
#include "engine/core/Exception.h"

namespace Kestrum::Nimbo {

// An error raised in a game's code, passed on by the platform.
class NimboHotfixException : public rt::Exception {
 public:
  explicit NimboHotfixException(const std::exception_ptr& ex);
  std::string_view GetTypeName() const override { return "NimboHotfixException"; }
  const std::exception_ptr& GetOriginException() const { return GetInner(); }
  // The end of the game's own stack, then where the original error was made.
  const std::string& GetStackTrace() const { return _stackTrace; }

 private:
  std::string _stackTrace;
};

}  // namespace Kestrum::Nimbo
