#include "games-2d/screens/Interstitial.h"

#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/device/Application.h"
#include "engine/graphics/Material.h"
#include "engine/lua/LuaExport.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/Copy.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Waits.h"
#include "engine/ui/Graphic.h"
#include "foundation/union/DidavUrezi.h"
#include "games-2d/framework/tools/CaptureTools.h"
#include "games-2d/sub-app-layer/SubAppInfo.h"
#include "games-2d/sub-app-layer/download/SubAppDownloadManager.h"
#include "services-2d/assets/AddressablesManager.h"
#include "services-2d/base/CoroutineTool.h"
#include "services-2d/host-bridge/NativeProtocol.h"

namespace Kestrum::Modules::Interstitial {

RT_CLASS(SceneInfo, RT_STATIC_FIELD(nextScenekey), RT_STATIC_FIELD(loadMode), RT_STATIC_FIELD(activateOnLoad),
         RT_STATIC_FIELD(screenTexture2D), RT_STATIC_FIELD(interstitialBgKey), RT_METHOD(LoadSceneAsync),
         RT_METHOD(GetCapture));

}  // namespace Kestrum::Modules::Interstitial
RT_LUA(Kestrum::Modules::Interstitial::SceneInfo, RT_STATIC_FIELD(endCallback), RT_STATIC_FIELD(unLoadCallBack));

namespace Kestrum::Modules::Interstitial {

rt::Action<> SceneInfo::endCallback;
rt::Action<> SceneInfo::unLoadCallBack;
rt::Ref<rt::Texture2D> SceneInfo::screenTexture2D;

namespace {

using Addressable::AddressablesManager;
using Native::NativeProtocol;
using SubAppSys::SubAppDownloadManager;
using Zaziv::DidavUrezi;

constexpr const char* kBetween = "_Interstitial";
constexpr float kUnloadWait = 0.5f, kAdvertWait = 1;
// An advert that has not come after so many seconds does not come any more.
constexpr double kLongestWait = 10;

int changes = 0;  // how many changes of scenes have begun

const rt::StateReset reset([] {
  SceneInfo::nextScenekey.clear();
  SceneInfo::loadMode = {};
  SceneInfo::activateOnLoad = false;
  SceneInfo::endCallback = SceneInfo::unLoadCallBack = nullptr;
  SceneInfo::screenTexture2D = nullptr;
  SceneInfo::interstitialBgKey.reset();
});

// The downloads rest while the host shows an advert. The scene between is gone by the time that the advert ends, so the
// pause belongs to nobody's object: it ends when the app comes back from the advert, or when none has come.
struct DownloadPause {
  static void Begin() {
    if (!SubAppDownloadManager::IsPausedEnable || !NativeProtocol::IsInterstitialLoad()) return;
    ++number;
    EndWithoutAdvert(number).Forget();
    if (std::exchange(isOn, true)) return;
    rt::Application::onPause.Add(&OnPause);
    SubAppDownloadManager::GetInstance()->SetIsPaused(true);
  }

  static void End() {
    if (!std::exchange(isOn, false)) return;
    rt::Application::onPause.Remove(&OnPause);
    if (SubAppDownloadManager::HasInstance()) SubAppDownloadManager::GetInstance()->SetIsPaused(false);
  }

  static void OnPause(bool paused) {
    if (!paused) End();
  }

  static rt::Task<> EndWithoutAdvert(int pause) {
    const rt::CancelToken gameExit = DidavUrezi::GetGameExitToken();
    try {
      co_await rt::Delay(kLongestWait, rt::Clock::Real, gameExit);
    } catch (const rt::OperationCanceledException&) {
    }
    if (pause == number && (gameExit.IsCancelled() || !rt::Application::IsPaused())) End();
  }

  static inline bool isOn = false;
  static inline int number = 0;
};
const rt::StateReset resetPause(rt::Until::ProcessEnds, [] {
  rt::Application::onPause.Remove(&DownloadPause::OnPause);
  DownloadPause::isOn = false;
});

// The callbacks may be functions of a game's scripts.
void ForgetChange() {
  SceneInfo::endCallback = SceneInfo::unLoadCallBack = nullptr;
  rt::Destroy(std::exchange(SceneInfo::screenTexture2D, nullptr));
}

rt::Task<> Change(int change) {
  // A scene between that is still on its way serves this change, too.
  static rt::WeakRef<rt::SceneOperation> coming;
  if (const auto earlier = coming.Lock(); earlier && !earlier->IsDone()) co_return;
  const rt::CancelToken gameExit = DidavUrezi::GetGameExitToken();
  if (!SceneInfo::interstitialBgKey)
    co_await Framework::Base::Tools::CoroutineTool::GetInstance()->StartRoutine(SceneInfo::GetCapture())->GetTask();
  // A later change has taken the place of this one.
  if (change != changes) co_return;
  if (gameExit.IsCancelled()) co_return ForgetChange();
  const auto loading = rt::SceneManager::LoadSceneAsync(kBetween);
  coming = loading;
  rt::CancelRegistration end = gameExit.Register({loading, &rt::SceneOperation::Cancel});
  co_await loading;
  end.Unregister();
  if (!loading->GetError()) co_return;
  ForgetChange();
  if (!gameExit.IsCancelled()) std::rethrow_exception(loading->GetError());
}

rt::Task<> LoadNext() {
  const rt::CancelToken gameExit = DidavUrezi::GetGameExitToken();
  const rt::Action<> end = SceneInfo::endCallback;
  const std::string scene = SceneInfo::nextScenekey;
  const int change = changes;
  if (co_await SubAppSys::SubAppInfo::LoadScene(scene, SceneInfo::loadMode, SceneInfo::activateOnLoad)) {
    // It still lies over a scene that was added.
    if (const auto between = rt::SceneManager::GetSceneByName(kBetween)) rt::SceneManager::UnloadSceneAsync(between);
    if (end) end();
  } else if (change == changes && !gameExit.IsCancelled()) {
    // The child would stay between the scenes.
    SubAppSys::SubAppInfo::FailSwitch(
        std::make_exception_ptr(rt::InvalidOperationException("cannot enter the scene " + scene)));
  }
}

}  // namespace

void SceneInfo::LoadSceneAsync(const std::string& key, rt::LoadSceneMode mode, bool activates, rt::Action<> onEnd,
                               rt::Action<> onUnload) {
  nextScenekey = key;
  loadMode = mode;
  activateOnLoad = activates;
  endCallback = std::move(onEnd);
  unLoadCallBack = std::move(onUnload);
  Change(++changes).Forget();
}

rt::Routine SceneInfo::GetCapture() { return Framework::Tools::CaptureScreen(&screenTexture2D); }

// Stands in the scene "_Interstitial", beside a graphic that it shows the capture on.
class InterstitialManager : public rt::Behaviour {
  RT_OBJECT(InterstitialManager)
  void ShowBG() {
    const std::string key = SceneInfo::interstitialBgKey.value_or("");
    if (key.empty()) return ShowCapture();
    const auto background =
        rt::Cast<rt::SceneObject>(AddressablesManager::LoadAsset(key, rt::SceneObject::StaticType()));
    if (background) rt::Copy(background);
  }

  void ShowCapture() {
    const auto image = GetComponent<rt::Graphic>();
    if (!SceneInfo::screenTexture2D || !image) return;
    image->SetColor(rt::Color::White());
    _captureTexture = std::exchange(SceneInfo::screenTexture2D, nullptr);
    _captureMaterial = image->GetDrawnMaterial()->Clone();
    _captureMaterial->SetMainTexture(_captureTexture);
    image->SetMaterial(_captureMaterial);
  }

  rt::Routine OnUnloadCallBack() {
    if (!SceneInfo::unLoadCallBack) co_return;
    co_yield rt::New<rt::WaitForRealSeconds>(kUnloadWait);
    // Its error must not keep the child here.
    if (const auto unload = SceneInfo::unLoadCallBack) rt::Guarded([&] { unload(); });
  }

  static rt::Routine ShowInterstitial() {
    co_yield rt::New<rt::WaitForRealSeconds>(kAdvertWait);
    NativeProtocol::ShowNativeAd(false);
  }

 private:
  void OnStarted() override {
    _change = changes;
    ShowBG();
    DownloadPause::Begin();
    StartRoutine(Run());
  }

  void OnDestroyed() override {
    // The next change may have begun already.
    if (_change == changes) ForgetChange();
    rt::Destroy(_captureMaterial);
    rt::Destroy(_captureTexture);
  }

  rt::Routine Run() {
    co_yield OnUnloadCallBack();
    co_yield ShowInterstitial();
    LoadNext().Forget();
  }

  int _change = 0;  // which one this is
  rt::Ref<rt::Material> _captureMaterial;
  rt::Ref<rt::Texture2D> _captureTexture;
};
RT_CLASS(InterstitialManager, RT_BASES(rt::Behaviour));

}  // namespace Kestrum::Modules::Interstitial
