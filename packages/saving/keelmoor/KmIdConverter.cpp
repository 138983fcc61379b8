/*
 * Keeps a table that maps the type of a dictionary key to the converter between such keys and
 * record ids. It is filled with converters for strings and ints on first use; Set and Get work on
 * it under a lock, and a module that is released has its entries removed. Apart from the table,
 * two functions turn any text into an id without dots or slashes, and back.
 */
#include "saving/keelmoor/KmIdConverter.h"

#include <fmt/format.h>

#include <charconv>
#include <mutex>
#include <optional>
#include <unordered_map>

#include "engine/core/Exception.h"
#include "engine/core/ModuleRelease.h"
#include "engine/core/StateReset.h"

namespace Keelmoor {
namespace {

class KmIdConverterString : public IKmIdConverter<std::string> {
  RT_LOCAL_OBJECT(KmIdConverterString)
  std::string ConvertTo(const std::string& value) const override { return value; }
  std::string ConvertFrom(std::string_view str) const override { return std::string(str); }
};

class KmIdConverterInt : public IKmIdConverter<int> {
  RT_LOCAL_OBJECT(KmIdConverterInt)
  std::string ConvertTo(const int& value) const override { return std::to_string(value); }
  int ConvertFrom(std::string_view str) const override {
    int value = 0;
    // Parsing stops at the first character that doesn't fit, so the end is compared too: "12a" is
    // refused, as are "", "+5" and numbers beyond the int range. "007" passes as 7, which converts
    // back to "7".
    auto [end, error] = std::from_chars(str.data(), str.data() + str.size(), value);
    if (error == std::errc() && end == str.data() + str.size()) return value;
    throw rt::FormatException("\"" + std::string(str) + "\" is no decimal 32-bit number.");
  }
};

using Converters = std::unordered_map<const rt::Type*, rt::Ref<rt::Object>>;
std::mutex lock;
std::optional<Converters> converters;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { converters.reset(); });

// Is called with the lock held, as it may fill the table.
Converters& GetConverters() {
  if (!converters) {
    converters = Converters{{&rt::TypeOf<std::string>(), rt::New<KmIdConverterString>()},
                            {&rt::TypeOf<int>(), rt::New<KmIdConverterInt>()}};
  }
  return *converters;
}

const rt::ModuleRelease release([](const rt::Module& module) {
  Converters gone;  // They end when the lock is free again.
  std::lock_guard guard(lock);
  // An entry goes when either its key type or its converter belongs to the module. They are
  // gathered first, because erasing inside this loop would invalidate its iterator.
  for (const auto& [key, converter] : GetConverters())
    if (&key->GetModule() == &module || rt::IsOf(module)(converter)) gone.emplace(key, converter);
  for (const auto& [key, converter] : gone) converters->erase(key);
});

// Returns the character whose escape the text begins with, or 0.
char EscapedAt(std::string_view text) {
  return text.starts_with("%2E") ? '.' : text.starts_with("%2F") ? '/' : text.starts_with("%25") ? '%' : 0;
}

}  // namespace

std::string EscapeKmId(std::string_view text) {
  std::string id;
  // A percent sign is escaped only where it would read as an escape: "50%" stays, "a.b" becomes
  // "a%2Eb", and "%2E" becomes "%252E".
  for (; !text.empty(); text.remove_prefix(1))
    id += text[0] == '.' ? "%2E" : text[0] == '/' ? "%2F" : EscapedAt(text) ? "%25" : text.substr(0, 1);
  return id;
}

std::string UnescapeKmId(std::string_view id) {
  std::string text;
  while (!id.empty()) {
    // Each escape is resolved once, from left to right, so "%252E" gives "%2E" and not a dot.
    char escaped = EscapedAt(id);
    text += escaped ? escaped : id[0];
    id.remove_prefix(escaped ? 3 : 1);
  }
  return text;
}

void KmIdConverter::Set(const rt::Type& key, rt::Ref<rt::Object> converter) {
  std::lock_guard guard(lock);
  // Replaces a converter that is there, also a built-in one; null removes it.
  if (converter)
    GetConverters()[&key] = std::move(converter);
  else
    GetConverters().erase(&key);
}

void KmIdConverter::ThrowUnsupportedKey(const rt::Type& key) {
  throw rt::NotSupportedException(
      fmt::format("不支持的字典Key类型:{}，请先在KmIdConverter中注册此种类型的Converter", key.GetFullName()));
}

rt::Ref<rt::Object> KmIdConverter::Get(const rt::Type& key) {
  std::lock_guard guard(lock);
  // This call also fills the table, so it must come before the direct use of converters below.
  auto found = GetConverters().find(&key);
  return found == converters->end() ? nullptr : found->second;
}

}  // namespace Keelmoor
