#include "world/simworld/stage/InstanceIdConverter.h"

#include <fmt/format.h>

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"

RT_CLASS(Kestrum::Nimbo::SimWorld::InstanceIdConverter);

namespace Kestrum::Nimbo::SimWorld {

std::string InstanceIdConverter::ConvertTo(const uint32_t& value) const { return fmt::format("{:x}", value); }

uint32_t InstanceIdConverter::ConvertFrom(std::string_view text) const {
  uint32_t id = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    char lower = static_cast<char>(text[i] | 0x20);
    bool isDigit = text[i] >= '0' && text[i] <= '9';
    if (!isDigit && !(lower >= 'a' && lower <= 'f'))
      throw rt::ArgumentException(
          fmt::format("Invalid character in instance ID span: {} at index {}.", text.substr(i, 1), i));
    id = id << 4 | (isDigit ? text[i] - '0' : lower - 'a' + 10);
  }
  return id;
}

}  // namespace Kestrum::Nimbo::SimWorld
