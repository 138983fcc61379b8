// The mistakes of a first game that no build can see.
#include "app-3d/hotfix-core/HotfixAssemblyBehaviour.h"
#include "app-3d/hotfix-core/mvc/HotfixScene.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/scene/Behaviour.h"
#include "engine/ui/events/Handlers.h"

namespace Hotfix_clumsy {

class Stumbler : public rt::Behaviour, public rt::IPointerClickHandler {
  RT_OBJECT(Stumbler)
  void OnPointerClick(const rt::Ref<rt::PointerEventData>&) override {}

 protected:
  void OnStarted() override { rt::LogWarning("it wobbles"), throw rt::InvalidOperationException("it falls"); }
  void OnFrame() override { rt::SceneObject::Find("/Nope")->SetActive(false); }
};

class Yard : public Hotfix::Core::HotfixScene {
  RT_OBJECT(Yard)
  ZQV::Scene::Tag GetSceneTag() const override { return ZQV::Scene::Tag::Module; }
  std::string SceneName() const override { return "clumsy"; }

 protected:
  void OnInit() override {}
  void OnAwake() override { throw rt::InvalidOperationException("not awake yet"); }
};

class AppBehaviour : public Hotfix::Core::HotfixAssemblyBehaviour {
  RT_OBJECT(AppBehaviour)
 protected:
  rt::Ref<Hotfix::Core::ICoreFacade> CreateAppFacade() override { return nullptr; }
  void InitAppScenes(SceneTypes& automatic, SceneTypes&) override { automatic["clumsy"] = &Yard::StaticType(); }
  rt::Task<> OnStartup(std::string, rt::Box) override { return rt::Task<>::Completed(); }
  void OnCleanup() override {}
};

RT_CLASS(Stumbler, RT_BASES(rt::Behaviour));
RT_CLASS(Yard, RT_BASES(Hotfix::Core::HotfixScene));
RT_CLASS(AppBehaviour, RT_BASES(Hotfix::Core::HotfixAssemblyBehaviour));

}  // namespace Hotfix_clumsy
