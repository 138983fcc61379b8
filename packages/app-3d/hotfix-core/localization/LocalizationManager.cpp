#include "app-3d/hotfix-core/localization/LocalizationManager.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"

namespace App::Main {

RT_CLASS(ILocalizable, RT_BASES(rt::IDisposable));

namespace {
rt::Ref<ILocalizable> _current;
}

const rt::Ref<ILocalizable>& LocalizationManager::GetCurrent() { return _current; }
void LocalizationManager::Init(rt::Ref<ILocalizable> localizable) { _current = std::move(localizable); }
void LocalizationManager::ClearUp() {
  if (rt::Ref<ILocalizable> last = std::exchange(_current, nullptr)) last->Dispose();
}
std::string LocalizationManager::GetText(const std::string& id, const std::string& language) {
  return _current ? _current->GetText(id, language) : "";
}

static const rt::StateReset reset(&LocalizationManager::ClearUp);

}  // namespace App::Main
