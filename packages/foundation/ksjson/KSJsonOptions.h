#pragma once
#include "engine/core/Enum.h"
#include "engine/core/Object.h"

namespace Kestrum::Brio {

// On a field or property: it is neither written nor read.
constexpr rt::Tag KSJsonIgnore{"KSJsonIgnore"};
// On a field or property: reading takes the first key that equals its name apart from upper and lower case.
constexpr rt::Tag KSJsonIgnoreCase{"KSJsonIgnoreCase"};

// How one call reads or writes. A parsed value keeps its options for later conversions.
class KSJsonOptions : public rt::Object {
  RT_OBJECT(KSJsonOptions)
  enum class DateTimeFormat { Unix = 0, UnixMilliseconds = 1, RFC1123 = 2, Sortable = 3, Universal = 4 };
  RT_NESTED_ENUM(DateTimeFormat, Unix, UnixMilliseconds, RFC1123, Sortable, Universal)

  DateTimeFormat datetimeFormat = DateTimeFormat::Unix;
  // A pattern that takes the place of datetimeFormat, unless empty.
  std::string customDatetimeFromatString;
  // Leaves characters beyond printable ASCII as they are.
  bool disableUnicodeString = false;
  // Members that are neither written nor read.
  std::vector<std::string> ignoredNames;
  bool formatJson = false;
  int formatJsonIndentSize = 4;
  // Leaves out what holds its type's default value; for texts, lists and references that is an empty one.
  bool dontSerializeDefaultValues = false;
  // Has no effect.
  bool ignoreCase = false;
  // Pays no heed to marks on members, nor to keys in lower case.
  bool fastMode = false;
  // Resets the members that a text does not mention.
  bool forceSetDefaultValue = false;
};

}  // namespace Kestrum::Brio
