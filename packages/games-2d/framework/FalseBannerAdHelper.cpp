#include "games-2d/framework/FalseBannerAdHelper.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/device/Screen.h"
#include "engine/ui/UIImage.h"
#include "services-2d/event-listener/CustomEventListener.h"

namespace Kestrum::Framework::Utilities {

RT_CLASS(FalseBannerAdHelper, RT_PROPERTY(HasBanner));

using ::Kestrum::Modules::EventListener::CustomEventListener;
static constexpr const char* kEvent = "BANNER_SHOW_FALSE";

void FalseBannerAdHelper::AddFalseBannerListener() {
  if (!isDebug) return;
  rt::Log("AddFalseBannerListener 22");
  CustomEventListener::AddEventListener(kEvent, {rt::WeakRef(this), &FalseBannerAdHelper::OnBannerShow}, false);
}

void FalseBannerAdHelper::OnBannerShow(const std::optional<std::string>& text) {
  rt::Log("AddFalseBannerListener cb " + text.value_or(""));
  _hasBanner = text != "0";
  if (_hasBanner)
    AddFalseBanner();
  else
    RemoveFalseBanner();
}

void FalseBannerAdHelper::RemoveFalseBannerListener() {
  if (isDebug) CustomEventListener::RemoveEventListener(kEvent, nullptr, false);
}

void FalseBannerAdHelper::AddFalseBanner() {
  if (!isDebug) return;
  RemoveFalseBanner();
  const rt::Ref<rt::SceneObject> parent = rt::SceneObject::Find("/Canvas/UIRoot");
  if (!parent) return rt::Log("AddFalseBanner error: parent null");

  constexpr int kWidth = 640, kHeight = 85;
  textureBanner = rt::New<rt::Texture2D>(kWidth, kHeight);
  textureBanner->SetPixels(std::vector<rt::Color32>(kWidth * kHeight, rt::Color32{255, 0, 0, 255}));
  auto sprite = rt::New<rt::Sprite>(textureBanner, rt::Rect{0, 0, kWidth, kHeight}, rt::Vector2{0.5f, 1});
  sprite->SetName("FalseBanner");

  objBanner = rt::New<rt::SceneObject>("banner");
  objBanner->GetTransform()->SetParent(parent->GetTransform(), false);
  auto image = objBanner->AddComponent<rt::UIImage>();
  image->SetSprite(sprite);
  image->SetColor({1, 1, 1, 0.5f});
  rt::RectTransform& rect = rt::RectTransform::Of(*objBanner);
  rect.SetPivot({0.5f, 1});
  rect.SetSizeDelta({kWidth, kHeight});
  // The canvas is 600 high at 1.78 to 1, and higher on narrower screens.
  const rt::Screen& screen = rt::Screen::Get();
  const float narrowness = 1 / (float(screen.width) / float(screen.height) * 0.56179774f);
  rect.SetLocalPosition({0, narrowness > 1 ? narrowness * 300 : 300, 0});
  _hasBanner = true;
}

void FalseBannerAdHelper::RemoveFalseBanner() {
  rt::Destroy(std::exchange(objBanner, nullptr));
  rt::Destroy(std::exchange(textureBanner, nullptr));
  _hasBanner = false;
}

}  // namespace Kestrum::Framework::Utilities
