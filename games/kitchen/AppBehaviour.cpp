/*
 * Starts the kitchen app and takes it down again. Startup opens the sound channel, gives it the
 * name "sound" and runs the setup of the simulated world before it reports that it is done. The
 * scene itself adds just the HUD, the music and the way home on the back key. Cleanup removes the
 * world first and the channel's name after it, the reverse of startup.
 */
#include "app-3d/hotfix-core/AppCore.h"
#include "app-3d/hotfix-core/HotfixAssemblyBehaviour.h"
#include "app-3d/hotfix-core/mvc/HotfixScene.h"
#include "app-3d/hotfix-core/ui/UIProfile.h"
#include "engine/core/Describe.h"
#include "games/kitchen/WorldStarter.h"
#include "games/toybox/HomeWindow.h"
#include "games/toybox/Sounds.h"
#include "scene-tools/back-key/EscapeHandler.h"
#include "scripting/quilox/lib/instructions/audio/ChannelMediator.h"

namespace Hotfix_kitchen {

using namespace Hotfix::Core;
using ::Kestrum::Nimbo::SimWorld::SimWorldMan;
using ::Quillfox::Lib::Audio::ChannelMediator;

class Kitchen : public HotfixScene {
  RT_OBJECT(Kitchen)
  Kitchen() : _hud(rt::New<UIProfile>("windows/hud.template", UISchema::HUD, Toybox::HomeWindow::StaticType())) {}
  ZQV::Scene::Tag GetSceneTag() const override { return ZQV::Scene::Tag::Module; }
  std::string SceneName() const override { return "kitchen"; }

 private:
  void OnInit() override {}

  void OnAwake() override {
    App::Main::EscapeHandler::RegisterHandler(&Toybox::GoHome, GetToken());
    AppCore::GetUI()->Show(_hud);
    Toybox::PlayMusic("sounds/morning.wav", GetToken());
  }

  const rt::Ref<UIProfile> _hud;
};
RT_CLASS(Kitchen, RT_BASES(HotfixScene));

class AppBehaviour : public HotfixAssemblyBehaviour {
  RT_OBJECT(AppBehaviour)
 protected:
  rt::Ref<ICoreFacade> CreateAppFacade() override { return nullptr; }
  void InitAppScenes(SceneTypes& automatic, SceneTypes&) override { automatic["kitchen"] = &Kitchen::StaticType(); }
  rt::Task<> OnStartup(std::string appId, rt::Box) override {
    // Called for its effect, as the result isn't used: the channel has to be there before a name
    // is registered for it.
    ZQV::Aud::GetChannel("toybox.sound");
    ChannelMediator::RegisterChannel("sound", "toybox.sound");
    // The starter gets the app id because it keeps the saved world in a folder of that name.
    SimWorldMan::RunSetupProcedure(rt::New<WorldStarter>(appId));
    return rt::Task<>::Completed();
  }
  void OnCleanup() override {
    SimWorldMan::TearDown();
    ChannelMediator::UnregisterChannel("sound");
  }
};

RT_CLASS(AppBehaviour, RT_BASES(HotfixAssemblyBehaviour));

}  // namespace Hotfix_kitchen
