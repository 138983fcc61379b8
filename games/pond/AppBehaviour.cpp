#include "app-3d/hotfix-core/HotfixAssemblyBehaviour.h"
#include "engine/core/Describe.h"
#include "games/pond/Pond.h"

namespace Hotfix_pond {

class AppBehaviour : public Hotfix::Core::HotfixAssemblyBehaviour {
  RT_OBJECT(AppBehaviour)
 protected:
  rt::Ref<Hotfix::Core::ICoreFacade> CreateAppFacade() override { return nullptr; }
  void InitAppScenes(SceneTypes& automatic, SceneTypes&) override { automatic["pond"] = &Pond::StaticType(); }
  rt::Task<> OnStartup(std::string, rt::Box) override { return rt::Task<>::Completed(); }
  void OnCleanup() override {}
};

RT_CLASS(AppBehaviour, RT_BASES(Hotfix::Core::HotfixAssemblyBehaviour));

}  // namespace Hotfix_pond
