#include "app-3d/hotfix-core/HotfixAssemblyBehaviour.h"
#include "engine/core/Describe.h"
#include "games/kitchen/Kitchen.h"
#include "games/kitchen/WorldStarter.h"
#include "scripting/quilox/lib/instructions/audio/ChannelMediator.h"

namespace Hotfix_kitchen {

using ::Kestrum::Nimbo::SimWorld::SimWorldMan;
using ::Quillfox::Lib::Audio::ChannelMediator;

class AppBehaviour : public Hotfix::Core::HotfixAssemblyBehaviour {
  RT_OBJECT(AppBehaviour)
 protected:
  rt::Ref<Hotfix::Core::ICoreFacade> CreateAppFacade() override { return nullptr; }
  void InitAppScenes(SceneTypes& automatic, SceneTypes&) override { automatic["kitchen"] = &Kitchen::StaticType(); }
  rt::Task<> OnStartup(std::string appId, rt::Box) override {
    ZQV::Aud::GetChannel("toybox.sound");
    ChannelMediator::RegisterChannel("sound", "toybox.sound");
    SimWorldMan::RunSetupProcedure(rt::New<WorldStarter>(appId));
    return rt::Task<>::Completed();
  }
  void OnCleanup() override {
    SimWorldMan::TearDown();
    ChannelMediator::UnregisterChannel("sound");
  }
};

RT_CLASS(AppBehaviour, RT_BASES(Hotfix::Core::HotfixAssemblyBehaviour));

}  // namespace Hotfix_kitchen
