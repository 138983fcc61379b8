#include "app-3d/hotfix-core/HotfixAssemblyBehaviour.h"
#include "engine/core/Describe.h"
#include "games/pond/Pond.h"

// The name that suits every app id: this game also plays under others.
namespace Hotfix {

class AppBehaviour : public Core::HotfixAssemblyBehaviour {
  RT_OBJECT(AppBehaviour)
 protected:
  rt::Ref<Core::ICoreFacade> CreateAppFacade() override { return nullptr; }
  void InitAppScenes(SceneTypes& automatic, SceneTypes&) override {
    automatic["pond"] = &Hotfix_pond::Pond::StaticType();
  }
  rt::Task<> OnStartup(std::string, rt::Box) override { return rt::Task<>::Completed(); }
  void OnCleanup() override {}
};

RT_CLASS(AppBehaviour, RT_BASES(Core::HotfixAssemblyBehaviour));

}  // namespace Hotfix
