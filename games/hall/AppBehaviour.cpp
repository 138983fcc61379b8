#include "app-3d/hotfix-core/HotfixAssemblyBehaviour.h"
#include "engine/core/Describe.h"
#include "games/hall/Hall.h"

namespace Hotfix_hall {

class AppBehaviour : public Hotfix::Core::HotfixAssemblyBehaviour {
  RT_OBJECT(AppBehaviour)
 protected:
  rt::Ref<Hotfix::Core::ICoreFacade> CreateAppFacade() override { return nullptr; }
  void InitAppScenes(SceneTypes& automatic, SceneTypes&) override { automatic["hall"] = &Hall::StaticType(); }
  rt::Task<> OnStartup(std::string, rt::Box) override { return rt::Task<>::Completed(); }
  void OnCleanup() override {}
};

}  // namespace Hotfix_hall

RT_CLASS(Hotfix_hall::AppBehaviour, RT_BASES(Hotfix::Core::HotfixAssemblyBehaviour));
