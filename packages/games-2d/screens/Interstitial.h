#pragma once
#include "engine/graphics/Texture2D.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Routine.h"

// Goes from one scene to the next by way of the scene "_Interstitial", where the host may show an advert.
namespace Kestrum::Modules::Interstitial {

// What the scene between finds. There is one change at a time: a second one takes the place of the first.
class SceneInfo {
 public:
  RT_RECORD(SceneInfo)
  static inline std::string nextScenekey;  // its address
  static inline rt::LoadSceneMode loadMode = {};
  static inline bool activateOnLoad = false;
  static rt::Action<> endCallback;     // the next scene is loaded
  static rt::Action<> unLoadCallBack;  // the old one is gone, and the caller can unload what it used
  static rt::Ref<rt::Texture2D> screenTexture2D;
  // The address of what the scene between shows in place of a capture of the screen. An empty one shows nothing.
  static inline std::optional<std::string> interstitialBgKey;

  static void LoadSceneAsync(const std::string& key, rt::LoadSceneMode mode, bool activates, rt::Action<> onEnd,
                             rt::Action<> onUnload);
  // Puts the screen into screenTexture2D, at the end of the frame.
  static rt::Routine GetCapture();
};

}  // namespace Kestrum::Modules::Interstitial
