/*
 * Numbers objects from one atomic counter, and names the component base without its header's users
 * including SCompBase.
 */
#include "sub-apps/frwk/objects/SECSLimiter.h"

#include "sub-apps/frwk/world/SCompBase.h"

namespace Ferrowick {

int32_t SECSLimiter::GetInstanceID() {
  static std::atomic<int32_t> instanceID = 0;
  return instanceID++;
}

const rt::Type& SECSLimiter::GetCompType() { return SCompBase::StaticType(); }

}  // namespace Ferrowick
