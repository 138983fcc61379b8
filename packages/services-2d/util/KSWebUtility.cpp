/*
 * Form-encodes texts and byte ranges, the range version going through the text one.
 */
#include "services-2d/util/KSWebUtility.h"

#include "engine/core/Exception.h"
#include "engine/core/text/Text.h"

namespace Kestrum::App::Util {

std::string KSWebUtility::UrlEncode(std::string_view text) {
  // Spaces pass the first step unescaped and turn into "+" last; a literal plus is "%2B" by then,
  // so both stay distinct.
  return rt::Replace(rt::Replace(rt::EscapeUrl(text, " !()*"), "~", "%7E"), " ", "+");
}

rt::Bytes KSWebUtility::UrlEncodeToBytes(rt::ByteView bytes, int offset, int count) {
  if (offset < 0 || count < 0 || size_t(offset) + count > bytes.size())
    throw rt::IndexOutOfRangeException("the range reaches outside the bytes");
  const std::string encoded = UrlEncode(std::string(bytes.begin() + offset, bytes.begin() + offset + count));
  return {encoded.begin(), encoded.end()};
}

}  // namespace Kestrum::App::Util
