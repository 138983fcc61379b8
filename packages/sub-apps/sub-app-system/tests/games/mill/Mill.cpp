#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/scene/SceneObject.h"
#include "engine/tasks/Delay.h"
#include "engine/tween/Tweens.h"
#include "services/zqv/cast/Cast.h"
#include "sub-apps/frwk/launching/FRWKSceneLauncher.h"
#include "sub-apps/frwk/time/FRWKTime.h"
#include "sub-apps/frwk/world/SScene.h"
#include "sub-apps/script-engine/DomainManager.h"

// A game that leaves things everywhere: what it forgets has to go with it.
namespace Hotfix_mill {

// Takes a moment until it can be seen.
class Wheel : public Ferrowick::SScene {
  RT_OBJECT(Wheel)
  Wheel() { _autoReady = false; }

 private:
  void Awaken() override {
    GetTime()->AddTimeout(this, {this, &Wheel::OnTurned}, 0.2f);
    GetTime()->AddInterval(this, {this, &Wheel::OnTurn}, 0.05f);
    rt::Ref<rt::SceneObject> blade = rt::New<rt::SceneObject>("blade");
    rt::Tweens::Scale(blade->GetTransform(), {2, 2, 2}, 100);
  }
  void OnTurned() { Ready("mill"); }
  void OnTurn(int) {}
};

class AppBehaviour : public rt::Object {
  RT_OBJECT(AppBehaviour)

 private:
  rt::Task<> Start(std::string appId, rt::Box options) {
    int level = options.Get<rt::Ref<Kestrum::Brio::KSJsonDictionary>>()->at("level")->AsInt();
    rt::Log("mill starts as " + appId + " at level " + std::to_string(level));
    Ferrowick::FRWKSceneLauncher::AddLaunchInfo(Kestrum::Nimbo::ScriptEngine::DomainManager::GetHotfixDomain(appId),
                                                "wheel", &Wheel::StaticType());
    ZQV::Cast::Get(appId)->Add("SubAppSystem.PrepareUnload", {this, &AppBehaviour::OnPrepareUnload});
    ZQV::Cast::GetDefault()->Add("wind", {this, &AppBehaviour::OnWind});
    Grind().Forget();
    co_await rt::NextFrame();
  }
  void OnPrepareUnload() { rt::Log("mill hears of its end"); }
  void OnWind() { rt::Log("mill hears the wind"); }
  rt::Task<> Grind() {
    for (;;) co_await rt::Delay(0.1, rt::Clock::Scaled);
  }
  void Destory() { rt::Log("mill ends"); }
};

RT_CLASS(Wheel, RT_BASES(Ferrowick::SScene));
RT_CLASS(AppBehaviour, RT_METHOD(Start).Hidden(), RT_METHOD(Destory).Hidden());

}  // namespace Hotfix_mill
