/*
 * Throws the exception for a dictionary key type without a converter, naming the type in its
 * message.
 */
#include "saving/keelmoor/collections/ObservableDictionary.h"

#include <fmt/format.h>

namespace Keelmoor::Internal {

void ThrowUnsupportedKey(const rt::Type& key) {
  throw rt::NotSupportedException(
      fmt::format("不支持的字典Key类型:{}，请先在KmIdConverter中注册此种类型的Converter", key.GetFullName()));
}

}  // namespace Keelmoor::Internal
