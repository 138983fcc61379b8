#include "world/simworld/stage/InMemoryDatabase.h"

#include <fmt/format.h>

#include "engine/core/Exception.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(InMemoryDatabase);

void InMemoryDatabase::CheckTypes(const std::string& name, const Entry& entry, const rt::Type& key,
                                  const rt::Type& value) {
  if (entry.key == &key && entry.value == &value) return;
  auto nameOf = [](const rt::Type& key, const rt::Type& value) {
    auto item = [](const rt::Type& type) {
      return (type.GetKind() == rt::Kind::Ref ? type.GetContainer().element() : type).GetFullName();
    };
    return fmt::format("Dictionary<{}, {}>", item(key), item(value));
  };
  throw rt::InvalidCastException(
      fmt::format("table {} is type: {} but not {}", name, nameOf(*entry.key, *entry.value), nameOf(key, value)));
}

}  // namespace Kestrum::Nimbo::SimWorld
