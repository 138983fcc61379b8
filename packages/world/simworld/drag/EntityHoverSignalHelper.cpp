#include "world/simworld/drag/EntityHoverSignalHelper.h"

#include <array>

#include "world/simworld/SimWorldUtil.h"

namespace Kestrum::Nimbo::SimWorld {

Quillfox::ZeroAllocTopicString EntityHoverSignalHelper::Build(std::string_view eventName, std::optional<uint32_t> id,
                                                              std::optional<uint32_t> other) {
  std::array<char, 8> idText, otherText;
  auto write = [](std::optional<uint32_t> id, std::array<char, 8>& text) {
    return id ? SimWorldUtil::InstanceIdToSpan(*id, text) : std::string_view();
  };
  return EntitySignalHelper::BuildTopicWithArg(write(id, idText), eventName, write(other, otherText));
}

}  // namespace Kestrum::Nimbo::SimWorld
