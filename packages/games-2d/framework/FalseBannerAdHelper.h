#pragma once
#include <optional>

#include "engine/graphics/Texture2D.h"
#include "engine/scene/SceneObject.h"

namespace Kestrum::Framework::Utilities {

// Shows developers where the host's banner would lie: a red area at the top of the canvas. Outside debug mode it only
// removes.
class FalseBannerAdHelper : public rt::Object {
  RT_OBJECT(FalseBannerAdHelper)
  explicit FalseBannerAdHelper(bool debug) : isDebug(debug) {}

  bool GetHasBanner() const { return _hasBanner; }
  void SetHasBanner(bool value) { _hasBanner = value; }

  // From now on the host's event "BANNER_SHOW_FALSE" shows the area, and with the text "0" removes it.
  void AddFalseBannerListener();
  // Ends the listening of every helper.
  void RemoveFalseBannerListener();
  void AddFalseBanner();
  void RemoveFalseBanner();

 private:
  void OnBannerShow(const std::optional<std::string>& text);

  const bool isDebug;
  bool _hasBanner = false;
  rt::Ref<rt::SceneObject> objBanner;
  rt::Ref<rt::Texture2D> textureBanner;
};

}  // namespace Kestrum::Framework::Utilities
