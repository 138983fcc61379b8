#include "world/simworld/stage/InstanceIdConverter.h"

#include "engine/core/Describe.h"
#include "world/simworld/SimWorldUtil.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(InstanceIdConverter);

std::string InstanceIdConverter::ConvertTo(const uint32_t& value) const {
  // A buffer of its own: the save worker calls this too.
  char buffer[8];
  return std::string(SimWorldUtil::InstanceIdToSpan(value, buffer));
}

uint32_t InstanceIdConverter::ConvertFrom(std::string_view text) const { return SimWorldUtil::SpanToInstanceId(text); }

}  // namespace Kestrum::Nimbo::SimWorld
