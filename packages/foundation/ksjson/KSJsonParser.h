#pragma once
#include "foundation/ksjson/KSJsonHandlers.h"
#include "foundation/ksjson/KSJsonObject.h"

namespace Kestrum::Brio {

// Reads JSON leniently: commas may be missing or repeated, whatever follows the first value is ignored, escapes that
// JSON does not know are dropped and a text that is not closed ends with the document. Numbers without a point are
// 64-bit integers where they fit, the others doubles.
class KSJsonParser {
 public:
  enum class TOKEN {
    NONE,
    CURLY_OPEN,
    CURLY_CLOSE,
    SQUARED_OPEN,
    SQUARED_CLOSE,
    COLON,
    COMMA,
    STRING,
    NUMBER,
    TRUE,
    FALSE,
    NULL_
  };
  // With white space these end a word.
  static constexpr std::string_view WORD_BREAK = "{}[],:\"";

  static inline std::vector<rt::Ref<IKSJsonValueConverter>> ValueConverters;
  static inline std::vector<rt::Ref<IKSJsonDeserializeHandler>> DeserializeHandlers;

  // The first value of the text: as a KSJsonObject, or in plain values. None where an object or array breaks off.
  static rt::Box Parse(std::string_view jsonString, bool noWrapper, const rt::Ref<KSJsonOptions>& options);
  static rt::Ref<KSJsonObject> ParseWrapped(std::string_view jsonString, const rt::Ref<KSJsonOptions>& options);
};

}  // namespace Kestrum::Brio
