#include "services/zqv/NimboHotfixException.h"

namespace Kestrum::Nimbo {

NimboHotfixException::NimboHotfixException(const std::exception_ptr& ex)
    : Exception(rt::TypeNameOf(ex) + ": " + rt::MessageOf(ex), ex),
      _stackTrace("--- end of the game's own stack ---\n") {
  rt::WithError<rt::Exception>(ex, [&](const rt::Exception& error) { _stackTrace += error.GetStackTrace(); });
}

}  // namespace Kestrum::Nimbo
