#pragma once
#include "engine/crypto/Bytes.h"

namespace Kestrum::App::Util {

// Form encoding: letters, digits and ! ( ) * - . _ stay, a space becomes "+", and any other byte "%" and two digits.
class KSWebUtility {
 public:
  // Takes the text in whatever encoding its bytes have; texts of the system are UTF-8.
  static std::string UrlEncode(std::string_view text);
  // Throws IndexOutOfRangeException for a range that reaches outside the bytes.
  static rt::Bytes UrlEncodeToBytes(rt::ByteView bytes, int offset, int count);
};

}  // namespace Kestrum::App::Util
