#pragma once
#include "engine/core/Enum.h"
#include "engine/core/Event.h"
#include "engine/ui/CanvasScaler.h"
#include "games-2d/screens/ScreenAdapters.h"

namespace Kestrum::Modules::ScreenAdapter {

// Works out the part of the screen that nothing covers, in pixels from the lower left corner.
class SafeAreaUtility {
 public:
  // Returns the engine's. In the default mode it is the framework's own: margins on the left and the right of very wide
  // and of upright screens, in pixels of the design.
  static rt::Rect GetSafeArea(float distanceToEdge, bool isDefaultMode = false);
  // Converts from pixels to the canvas's units.
  static rt::Rect ScaleSafeArea(rt::Rect safeArea, const rt::Ref<rt::CanvasScaler>& canvasScaler);
  // Returns the pixels to a unit that the scaler gives on the present screen when it matches width or height.
  static float CalculateSale(const rt::Ref<rt::CanvasScaler>& canvasScaler);
};

// How a SafeAreaContainer gets its place.
class ISafeAreaContainer : public rt::Interface {
 public:
  RT_INTERFACE(ISafeAreaContainer)
  virtual void MakeSafeArea(float width, float height) = 0;
};

// Makes its rectangle the safe area, on a canvas whose CanvasScaler matches width or height: with "Expand" it does
// nothing. In games of the Vyr line it fills the canvas instead.
class SafeAreaContainer : public BaseScreenAdapter {
  RT_OBJECT(SafeAreaContainer)
  static constexpr float DISTANCE_TO_EDGE = 66;
  // Which edges keep out of the unsafe parts.
  enum class FitMode { All, Width, Height };
  RT_NESTED_ENUM(FitMode, All, Width, Height)
  // Whose safe area counts: the engine's, or the framework's own.
  enum class EditorTestMode { Engine安全区域, 框架默认 };
  RT_NESTED_ENUM(EditorTestMode, Engine安全区域, 框架默认)

  FitMode fitMode = FitMode::All;  // is read once, with the first fit
  EditorTestMode testMode = EditorTestMode::框架默认;
  // Raised after each fit, but not in games of the Vyr line.
  rt::Event<> OnSafeAreaChange;

  void OnHandleSafeAreaChange();

 protected:
  void OnAwake() override { Initialize(); }
  void CheckScale(float width, float height) override;

 private:
  void Initialize();

  rt::Ref<ISafeAreaContainer> _safeAreaContainer;
};

}  // namespace Kestrum::Modules::ScreenAdapter
