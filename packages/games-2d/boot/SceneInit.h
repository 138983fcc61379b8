#pragma once
#include "engine/core/Enum.h"
#include "engine/scene/Behaviour.h"
#include "engine/tween/TweenSequence.h"
#include "games-2d/framework/FalseBannerAdHelper.h"
#include "games-2d/framework/Global.h"

namespace Kestrum::Framework::App {

enum class SceneType : int32_t {
  None,
  WelcomeScene,
  SelectScene,
  LoadingScene,
  EncourageScene,
  EndScene,
  IllustratedScene
};
RT_ENUM(SceneType, None, WelcomeScene, SelectScene, LoadingScene, EncourageScene, EndScene, IllustratedScene)

// Stands in the scenes of 2D games. While its scene is there the host shows its banner, except in the game's first
// scene. In an app of one game they also tell the host when a child enters and leaves that first scene.
class SceneInit : public rt::Behaviour, public ShownBanner {
  RT_OBJECT(SceneInit)
  static inline bool isAddAd = false;           // the banner was asked for
  static inline bool isNeedAdOnLowRam = false;  // devices with little memory get no banner
  static inline bool isFirstTimeEnter = true;   // the first scene was not entered in this run

  SceneType sceneType = SceneType::None;
  bool isGameplayScene = false;
  bool isIgnoreAd = false;
  rt::Ref<rt::SceneObject> fpsPb;  // the template of the display that developers see
  rt::Ref<rt::TweenSequence> showNativeAdSqe;
  bool isNeedIntoGame = true;
  rt::Ref<Utilities::FalseBannerAdHelper> falseBannerHelper;
  bool isShowNativeAd = true;

  void LoadAd();
  void RemoveAd();
  void ShowFps();
  void AddWelcomeUI();

 protected:
  void OnCreated() override;
  void OnStarted() override;
  void OnDestroyed() override;

 private:
  // Tells whether the active scene is the first one of the game that the app's settings name.
  static bool IsEntryScene();
  static bool IsAddInterstitialAndAd();
  static void OnBannerShowState(const std::optional<std::string>& state);
};

}  // namespace Kestrum::Framework::App
