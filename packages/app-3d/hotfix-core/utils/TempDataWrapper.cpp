#include "app-3d/hotfix-core/utils/TempDataWrapper.h"

#include "engine/core/Describe.h"

RT_CLASS(Hotfix::Core::TempDataWrapper);

namespace Hotfix::Core {

void TempDataWrapper::Clear() {
  TempData::Clear([prefix = _prefix](const std::string& key) { return key.starts_with(prefix); });
}

}  // namespace Hotfix::Core
