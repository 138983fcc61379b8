#pragma once
#include <span>

#include "world/simworld/Fwd.h"

namespace Kestrum::Nimbo::SimWorld {

class SimWorldUtil {
 public:
  // Stands in a topic for a name that is missing.
  static constexpr std::string_view SIGNAL_NO_NAME = "__no_name__";
  // The first segment of all topics of the world.
  static constexpr std::string_view SIGNAL_PREFIX = "SimWorld";
  static constexpr std::string_view CREATE_ASSET_PREFIX = "SimWorld/";

  // Writes an entity's id in hexadecimal, without leading zeros, to the end of the buffer and returns that part.
  // Without a buffer, which has room for 8 characters, the text is good until the next such call.
  static std::string_view InstanceIdToSpan(uint32_t instanceId, std::span<char> buffer = {});
  // Throws ArgumentException for anything but hexadecimal digits. An empty text is 0.
  static uint32_t SpanToInstanceId(std::string_view span);
  static std::string_view GetSignalArgument(std::string_view text) { return text.empty() ? SIGNAL_NO_NAME : text; }

  // Depth 0 is the object alone, 1 its children too, and so on; a negative one stands for that of the physics settings.
  static void TransformSetLayer(const rt::Ref<rt::Transform>& transform, int layer, int depth);
};

}  // namespace Kestrum::Nimbo::SimWorld
