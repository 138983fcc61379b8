#pragma once
#include "app-3d/hotfix-core/mvc/WindowView.h"
#include "engine/core/Enum.h"

namespace Hotfix::Core {

enum class ViewType : int32_t { HUD = 0, Full = 1, Normal = 2, Popup = 3 };
RT_ENUM(ViewType, HUD, Full, Normal, Popup)

// From the back to the front. The UI root has a container of that name for each.
enum class ViewLayer : int32_t {
  HUDLayer = 0,
  FullLayer = 1,
  WindowLayer = 2,
  PopupLayer = 3,
  GuideLayer = 4,
  ToastLayer = 5,
  SystemLayer = 6,
  LoadingLayer = 7
};
RT_ENUM(ViewLayer, HUDLayer, FullLayer, WindowLayer, PopupLayer, GuideLayer, ToastLayer, SystemLayer, LoadingLayer)

enum class UIAttachMode : int32_t {
  Replace = 0,  // the window on top of the layer goes
  HeapUp = 1    // windows pile up, and the back key closes them from the top
};
RT_ENUM(UIAttachMode, Replace, HeapUp)

enum class UICloseMode : int32_t {
  PopAll = 0,
  PopSelf = 1,
  Hide = 2,
  Move = 3,  // this one and the next leave the object as it is
  Recycle = 4
};
RT_ENUM(UICloseMode, PopAll, PopSelf, Hide, Move, Recycle)

// What lies behind a window: dark or clear, and whether a tap there closes the window or does nothing.
enum class UIMaskType : int32_t {
  None = 0,
  GrayModal = 1,
  GrayShut = 2,
  TransparentModal = 3,
  TransparentShut = 4,
  OnlyShow = GrayModal,
  TouchClose = GrayShut,
  // Finished games use these two names as they are, although they read the other way round.
  TouchCloseAlpha = TransparentModal,  // a tap does nothing
  NoMaskNoTouch = TransparentShut      // a tap closes the window
};
RT_ENUM(UIMaskType, None, GrayModal, GrayShut, TransparentModal, TransparentShut)

// Where a kind of window goes, and how it gets along with the others.
struct UISchema {
  ViewType viewType = ViewType::HUD;
  ViewLayer attachLayer = ViewLayer::HUDLayer;
  UIAttachMode attachMode = UIAttachMode::Replace;
  UICloseMode closeMode = UICloseMode::PopAll;
  bool operator==(const UISchema&) const = default;

  static const UISchema HUD, Menu, Full, Normal, Popup, Guide, Toast, Loading;
};
inline constexpr UISchema UISchema::HUD{ViewType::HUD, ViewLayer::HUDLayer, UIAttachMode::HeapUp, UICloseMode::PopSelf};
inline constexpr UISchema UISchema::Menu{ViewType::Full, ViewLayer::FullLayer, UIAttachMode::HeapUp, UICloseMode::Hide};
inline constexpr UISchema UISchema::Full{ViewType::Full, ViewLayer::FullLayer, UIAttachMode::HeapUp,
                                         UICloseMode::PopSelf};
inline constexpr UISchema UISchema::Normal{ViewType::Normal, ViewLayer::WindowLayer, UIAttachMode::HeapUp,
                                           UICloseMode::PopSelf};
inline constexpr UISchema UISchema::Popup{ViewType::Popup, ViewLayer::PopupLayer, UIAttachMode::HeapUp,
                                          UICloseMode::PopSelf};
inline constexpr UISchema UISchema::Guide{ViewType::Popup, ViewLayer::GuideLayer, UIAttachMode::HeapUp,
                                          UICloseMode::Hide};
inline constexpr UISchema UISchema::Toast{ViewType::Popup, ViewLayer::ToastLayer, UIAttachMode::HeapUp,
                                          UICloseMode::Hide};
inline constexpr UISchema UISchema::Loading{ViewType::Popup, ViewLayer::LoadingLayer, UIAttachMode::HeapUp,
                                            UICloseMode::Hide};

// One kind of window. The game makes it once and shows it as often as it likes.
class UIProfile : public rt::Object {
  RT_OBJECT(UIProfile)
 public:
  UIProfile() = default;
  UIProfile(std::string assetName, UISchema schema, const rt::Type& viewClass, UIMaskType maskType = UIMaskType::None)
      : assetName(std::move(assetName)), schema(schema), viewClass(&viewClass), uiMaskType(maskType) {}

  std::string assetName;  // the address of its template
  UISchema schema;
  const rt::Type* viewClass = nullptr;  // a WindowView; each has one window at a time
  UIMaskType uiMaskType = UIMaskType::None;
  bool IsAniCloseing = false;   // it plays its closing animation
  bool CanAndroidBack = true;   // the back key may close it
  bool IsClosePopView = false;  // a pop-up that closes when a window with a mask opens

  // These are set while the window exists.
  rt::Ref<WindowView> view;
  rt::Ref<App::Main::ViewBinder> binder;
  rt::Ref<rt::SceneObject> uiObj;
  rt::Ref<rt::SceneObject> maskObj;

  void Forget();  // all but the mask
};

}  // namespace Hotfix::Core
