#include "app-3d/hotfix-core/HotfixAssemblyBehaviour.h"
#include "engine/core/Describe.h"
#include "games/hall/Hall.h"
#include "scripting/quilox/lib/instructions/audio/ChannelMediator.h"
#include "services/zqv/aud/Aud.h"

namespace Hotfix_hall {

class AppBehaviour : public Hotfix::Core::HotfixAssemblyBehaviour {
  RT_OBJECT(AppBehaviour)
 protected:
  rt::Ref<Hotfix::Core::ICoreFacade> CreateAppFacade() override { return nullptr; }
  void InitAppScenes(SceneTypes& automatic, SceneTypes&) override { automatic["hall"] = &Hall::StaticType(); }
  // Authored scripts call the channel of our sounds "sound". They do not make a channel that is missing.
  rt::Task<> OnStartup(std::string, rt::Box) override {
    ZQV::Aud::GetChannel("toybox.sound");
    Quillfox::Lib::Audio::ChannelMediator::RegisterChannel("sound", "toybox.sound");
    return rt::Task<>::Completed();
  }
  void OnCleanup() override { Quillfox::Lib::Audio::ChannelMediator::UnregisterChannel("sound"); }
};

RT_CLASS(AppBehaviour, RT_BASES(Hotfix::Core::HotfixAssemblyBehaviour));

}  // namespace Hotfix_hall
