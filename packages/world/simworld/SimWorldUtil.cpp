/*
 * Converts instance ids to lower-case hexadecimal text and back, and sets the layer of an object
 * tree down to a chosen depth.
 */
#include "world/simworld/SimWorldUtil.h"

#include <fmt/format.h>

#include <array>

#include "engine/core/Exception.h"
#include "engine/core/text/Text.h"
#include "engine/scene/SceneObject.h"
#include "world/simworld/settings/PhysicsSettings.h"

namespace Kestrum::Nimbo::SimWorld {

// Fills the buffer from its end, lowest digit first, so the result is a view of the buffer's tail:
// 0x1a3 in 8 characters takes up positions 5 to 7. The loop body runs once even for 0, which gives
// "0".
std::string_view SimWorldUtil::InstanceIdToSpan(uint32_t instanceId, std::span<char> buffer) {
  static std::array<char, 8> shared;
  if (buffer.empty()) buffer = shared;
  if (buffer.size() < shared.size()) throw rt::ArgumentException("span length is less than 8");
  size_t start = buffer.size();
  do {
    buffer[--start] = "0123456789abcdef"[instanceId & 15];
    instanceId >>= 4;
  } while (instanceId != 0);
  return {buffer.data() + start, buffer.size() - start};
}

uint32_t SimWorldUtil::SpanToInstanceId(std::string_view span) {
  uint32_t id = 0;
  for (size_t i = 0; i < span.size(); ++i) {
    const char c = span[i];
    // Setting bit 32 folds 'A' to 'F' onto 'a' to 'f'. Digits are tested on the unchanged
    // character, because the same bit would turn control characters 16 to 25 into '0' to '9'.
    const char letter = static_cast<char>(c | 32);
    if (c >= '0' && c <= '9') {
      id = id << 4 | static_cast<uint32_t>(c - '0');
    } else if (letter >= 'a' && letter <= 'f') {
      id = id << 4 | static_cast<uint32_t>(letter - 'a' + 10);
    } else {
      const char* at = span.data() + i;
      std::string character;
      rt::AppendCharacter(character, rt::NextCharacter(at, span.data() + span.size()));
      throw rt::ArgumentException(fmt::format("Invalid character in instance ID span: {} at index {}.", character, i));
    }
  }
  return id;
}

void SimWorldUtil::TransformSetLayer(const rt::Ref<rt::Transform>& transform, int layer, int depth) {
  if (!transform) return;
  // The recursion below only passes on depths of 0 or more, so the settings are read for the
  // topmost call alone.
  if (depth < 0) depth = PhysicsSettings::GetCurrent()->depthOfSetLayer;
  transform->GetSceneObject()->SetLayer(layer);
  if (depth < 1) return;
  for (const rt::Ref<rt::Transform>& child : transform->GetChildren()) TransformSetLayer(child, layer, depth - 1);
}

}  // namespace Kestrum::Nimbo::SimWorld
