#include "engine/device/KeyNames.h"

#include "engine/core/Exception.h"
#include "engine/core/text/Text.h"

namespace rt {

KeyCode KeyFromName(std::string_view name) {
  std::string word = Replace(Replace(ToLower(name), " ", ""), "ctrl", "control");
  if (word == "enter") return KeyCode::Return;
  for (const EnumValue& key : TypeOf<KeyCode>().GetValues()) {
    std::string known = ToLower(key.name);
    bool isTyped = word.size() == 1 && word[0] == key.value;
    if (isTyped || word == known || word + "arrow" == known) return KeyCode(key.value);
  }
  throw ArgumentException("no key has the name \"" + std::string(name) + "\"", "name");
}

}  // namespace rt
