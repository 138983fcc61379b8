/*
 * Clears from the shared temporary data the keys that start with this wrapper's prefix.
 */
#include "app-3d/hotfix-core/utils/TempDataWrapper.h"

#include "engine/core/Describe.h"

namespace Hotfix::Core {

RT_CLASS(TempDataWrapper);

void TempDataWrapper::Clear() {
  TempData::Clear([prefix = _prefix](const std::string& key) { return key.starts_with(prefix); });
}

}  // namespace Hotfix::Core
