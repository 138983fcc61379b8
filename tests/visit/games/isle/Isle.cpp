/*
 * Hooks one game into many sources of calls: two casts, a native callback, the frame loop, a scene
 * interval and an endless task. Start files the Beach scene, adds the handlers, sets Sail going
 * and only then waits for a song to load. The handlers are thus in place during the wait. Beach
 * adds its own interval and tween once it awakens.
 */
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/scene/SceneObject.h"
#include "engine/tasks/Delay.h"
#include "engine/tween/Tweens.h"
#include "foundation/core3d/CoreTimer.h"
#include "foundation/core3d/natives/NativeCallbackInterface.h"
#include "services/zqv/cast/Cast.h"
#include "services/zqv/res/Res.h"
#include "sub-apps/frwk/launching/FRWKSceneLauncher.h"
#include "sub-apps/frwk/time/FRWKTime.h"
#include "sub-apps/frwk/world/SScene.h"
#include "sub-apps/script-engine/DomainManager.h"

// A game that listens everywhere and cleans nothing up.
namespace Hotfix_isle {

class Beach : public Ferrowick::SScene {
  RT_OBJECT(Beach)

 private:
  void Awaken() override {
    // An interval of 0.05 seconds asks for about 20 waves a second.
    GetTime()->AddInterval(this, {this, &Beach::OnWave}, 0.05f);
    auto boat = rt::New<rt::SceneObject>("boat");
    rt::Tweens::Scale(boat->GetTransform(), {2, 2, 2}, 100);
  }
  void OnWave(int) {}
};

class AppBehaviour : public rt::Object {
  RT_OBJECT(AppBehaviour)

 private:
  rt::Task<> Start(std::string appId, rt::Box) {
    Ferrowick::FRWKSceneLauncher::AddLaunchInfo(Kestrum::Nimbo::ScriptEngine::DomainManager::GetHotfixDomain(appId),
                                                "beach", &Beach::StaticType());
    // Two casts are used: this one belongs to appId, the next is the default one.
    ZQV::Cast::Get(appId)->Add("GameStart", {this, &AppBehaviour::OnGameStart});
    ZQV::Cast::GetDefault()->Add("wind", {this, &AppBehaviour::OnWind});
    Kestrum::Zaziv::Core3D::NativeCallbackInterface::AddHandler("CommonCallback", "Wind",
                                                                {this, &AppBehaviour::OnHost});
    // OnWind serves the default cast as well as the frame loop, so anything put into it runs for
    // both.
    Kestrum::Zaziv::Core3D::CoreTimer::AddFrameLoop({this, &AppBehaviour::OnWind}, {});
    // Sail doesn't return, so awaiting it here would keep Start from reaching the song.
    Sail().Forget();
    auto song = co_await ZQV::Res::GetOrNewManager("isle", appId)->LoadAsync<rt::EngineObject>("song.txt");
    rt::Log(song->IsLoaded() ? "the isle has its song" : "the isle has no song");
  }
  void OnGameStart() { rt::Log("the isle is seen"); }
  void OnWind() {}
  void OnHost(const Kestrum::Zaziv::NativeMessage&) {}
  rt::Task<> Sail() {
    // The wait in each turn hands control back; without it the loop would hold its thread for
    // good.
    for (;;) co_await rt::Delay(0.1, rt::Clock::Scaled);
  }
  void Destory() { rt::Log("the isle sinks"); }
};

RT_CLASS(Beach, RT_BASES(Ferrowick::SScene));
RT_CLASS(AppBehaviour, RT_METHOD(Start).Hidden(), RT_METHOD(Destory).Hidden());

}  // namespace Hotfix_isle
