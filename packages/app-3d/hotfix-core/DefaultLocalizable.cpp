#include "app-3d/hotfix-core/DefaultLocalizable.h"

#include "app-3d/hotfix-core/AppCore.h"
#include "engine/core/Describe.h"

namespace Hotfix::Core {

RT_CLASS(DefaultLocalizable, RT_BASES(App::Main::ILocalizable));

std::string DefaultLocalizable::GetText(const std::string& id, const std::string& language) {
  return AppCore::GetText(id, language);
}

}  // namespace Hotfix::Core
