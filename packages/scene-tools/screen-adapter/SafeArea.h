#pragma once
#include "engine/core/Event.h"
#include "engine/scene/Behaviour.h"
#include "engine/ui/CanvasScaler.h"
#include "engine/ui/SafeArea.h"

// Works out the part of the screen that no notch covers. Its memory of the last answers is shared by all containers.
class SafeAreaUtility {
 public:
  // Returns it in pixels from the lower left corner. Where the device tells of none, very wide and upright screens get
  // side margins as wide as the notch that the host tells of, or else of `distanceToEdge`, in pixels of a screen of
  // 1366 x 768; `isDefaultMode` forces these in the editor.
  static rt::Rect GetSafeArea(float distanceToEdge, bool isDefaultMode);
  // Converts from pixels to the canvas's units.
  static rt::Rect ScaleSafeArea(rt::Rect safeArea, const rt::Ref<rt::CanvasScaler>& canvasScaler);
  // Returns the pixels to a unit that the scaler gives on the present screen.
  static float CalculateSale(const rt::Ref<rt::CanvasScaler>& canvasScaler);
  static bool Approximately(rt::Rect a, rt::Rect b) { return rt::IsNear(a, b); }
  static void ClearCache();

 private:
  static rt::Rect GetSafeAreaCustom(float notchSize);
  // Returns 0 where there is none. It asks once for each size and orientation of the screen.
  static float AskHostForNotch();
};

// What both containers share. They need a canvas scaler above them that matches width or height: without any they do
// nothing, and with another kind they log an error.
class SafeAreaContainerBase : public rt::Behaviour {
  RT_OBJECT(SafeAreaContainerBase)
  static constexpr float DISTANCE_TO_EDGE = 66;
  // Which edges keep out of the unsafe parts.
  enum class FitMode { All, Width, Height };
  RT_NESTED_ENUM(FitMode, All, Width, Height)
  // What the editor shows: the engine's safe area, or the fixed side margins.
  enum class EditorTestMode { Engine安全区域, 框架默认 };
  RT_NESTED_ENUM(EditorTestMode, Engine安全区域, 框架默认)

  FitMode fitMode = FitMode::All;
  EditorTestMode _testMode = EditorTestMode::Engine安全区域;
  // Raised after each fit.
  rt::Event<> OnSafeAreaChange;

 protected:
  void OnDestroyed() override;

  // Finds the scaler, and tells whether the container can be fitted with it.
  bool CanFit();
  rt::Rect GetScreenArea() const;
  // Gives the area the whole of a screen of that size in the direction that is not fitted.
  rt::Rect ApplyFitMode(rt::Rect area, rt::Vector2 screenSize) const;
  // Puts the rectangle there, from its parent's lower left corner, in whole units.
  void PlaceAt(rt::Rect area);
  void RaiseChange();

  rt::Ref<rt::CanvasScaler> _canvasScaler;
  rt::Rect _lastSafeArea;
};

// Makes its rectangle the safe area, and follows it in every frame.
class SafeAreaContainer : public SafeAreaContainerBase {
  RT_OBJECT(SafeAreaContainer)
  bool _initAwake = true;  // fits when it is created, and not only before its first frame

  void MakeSafeArea();

 protected:
  void OnCreated() override;
  void OnStarted() override;
  void OnFrame() override { MakeSafeArea(); }

 private:
  void Initialize();

  float _lastScale = 0;
};

// Cuts its authored rectangle, a child of the whole canvas, down to what is safe of it.
class SafeAreaAdaptiveContainer : public SafeAreaContainerBase {
  RT_OBJECT(SafeAreaAdaptiveContainer)
  bool autoResize = true;  // fits in every frame

  // Returns whether the container has started; until then it fits to nothing.
  bool GetIsContainerReady() const { return _isContainerReady; }
  // Fits to an area in the canvas's units, as if the canvas had that aspect and its present height, or else its width.
  void MakeSafeArea(rt::Rect safeArea, float aspect, bool isFixedHeight);
  // Returns the safe area in the canvas's units.
  rt::Rect GetScaledSafeArea() const;

 protected:
  void OnStarted() override;
  void OnFrame() override;

 private:
  void MakeSafeArea();
  void CalculateOriginalSize();
  void Resize(rt::Rect safeArea, float aspect, bool isFixedHeight);
  // Lets it stretch with its parent from where it is now.
  void SetAnchors(rt::Vector2 min, rt::Vector2 max);

  rt::Ref<rt::RectTransform> _rectTransform;
  rt::Rect _lastRectTransformRect;
  // The authored anchors, and the margins from them, positive inwards: at the left and the bottom, and at the right and
  // the top.
  rt::Vector2 _anchorMin, _anchorMax, _originalMin, _originalTopRight;
  bool _isContainerReady = false;
};
