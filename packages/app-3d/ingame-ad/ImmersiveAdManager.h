#pragma once
#include "app-3d/ingame-ad/ImmersiveAdPool.h"

namespace Kestrum::Engine::IngameAd {

// Keeps adverts ready that games put into their scenes, as a board or on a canvas. It works on one distribution channel
// alone, and the host app's configuration can switch it off. Games without this header use the caster "Daemon".
//
// An advert takes some seconds to load, and nothing tells when one is there. So ask again until there is one:
//
//   rt::Task<> Wall::ShowAdvert(rt::CancelToken token) {
//     ImmersiveAdManager::Init("unit-7");
//     auto advert = ImmersiveAdManager::GetImmersiveAd();
//     for (; !advert; advert = ImmersiveAdManager::GetImmersiveAd()) co_await rt::Delay(1, rt::Clock::Unscaled, token);
//     advert->GetTransform()->SetParent(wall, false);
//     ImmersiveAdManager::ShowAd(advert);                  it stays until the scene is left
//   }
class ImmersiveAdManager {
 public:
  static constexpr const char* IMMERSIVE_AD_CONFIG = "matrix_AdConfig_In_Game";
  static constexpr const char* IMMERSIVE_AD_CAN_SHOW = "Immersive_Ad_CanShow";  // a query
  static constexpr const char* IMMERSIVE_AD_GET = "Immersive_Ad_Get";           // a query
  static constexpr const char* IMMERSIVE_AD_SHOW = "Immersive_Ad_Show";
  static constexpr const char* IMMERSIVE_AD_DESTROY = "Immersive_Ad_Destroy";
  static constexpr const char* NIMBO_IN_GAME_AD_INFO = "NIMBO_IN_GAME_AD_INFO";

  // Only the first call of an app's run does anything.
  static void Init(const std::string& unitID, rt::InGameAdKind immersiveInGameAdType = rt::InGameAdKind::Display3D,
                   int32_t poolSize = 1);
  // Ends with the app's run, like the caster and the scene switches that it has entered itself into.
  static void ClearEverything();
  static bool IsCanShowAd();
  static void SetIsCanShowAd(bool value);

  // Returns an advert that waits to be shown, or none, and has the next one loaded.
  static rt::Ref<rt::InGameAd> GetImmersiveAd();
  static void PreloadNextAd(bool ignoreFull = false);
  static void ShowAd(const rt::Box& advert);
  // Gives an advert back. One that was shown is destroyed; one that was not waits for the next game that asks.
  static void DestroyAd(const rt::Box& advert);
  static void ChangeScenePreload();
  static void ChangeSceneUnload();
  // Shows an advert at the world's origin, the way a game would.
  static void TestLoadAdvertising();
};

// The debug file "immersiveAd.json" of the main sub-app.
struct ImmersiveAdConfig {
  RT_RECORD(ImmersiveAdConfig)
  std::vector<std::string> testDevices;
};

// Runs actions in a later frame.
class MainThreadDispatcher : public rt::Behaviour {
  RT_OBJECT(MainThreadDispatcher)
  static rt::Ref<MainThreadDispatcher> GetInstance();
  void ExecuteOnMainThread(rt::Action<> action);
};

}  // namespace Kestrum::Engine::IngameAd
