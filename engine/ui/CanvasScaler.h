#pragma once
#include "engine/core/Enum.h"
#include "engine/math/Vector.h"
#include "engine/scene/Component.h"

namespace rt {

enum class ScaleMode { ConstantPixelSize, ScaleWithScreenSize };
RT_ENUM(ScaleMode, ConstantPixelSize, ScaleWithScreenSize)
enum class ScreenMatchMode { MatchWidthOrHeight, Expand, Shrink };
RT_ENUM(ScreenMatchMode, MatchWidthOrHeight, Expand, Shrink)

// Gives the canvas on its object the scale at which a design for one screen fits the present one.
class CanvasScaler : public Component {
  RT_OBJECT(CanvasScaler)
 public:
  ScaleMode GetScaleMode() const { return _scaleMode; }
  void SetScaleMode(ScaleMode mode) { Change(_scaleMode, mode); }
  float GetScaleFactor() const { return _scaleFactor; }  // for the constant size
  void SetScaleFactor(float factor) { Change(_scaleFactor, factor); }
  // The screen of the design, and what decides when the present one has another shape: its width (0), its height (1) or
  // something between; or the whole design stays in view, or it covers all of the screen.
  Vector2 GetReferenceResolution() const { return _referenceResolution; }
  void SetReferenceResolution(Vector2 size) { Change(_referenceResolution, size); }
  ScreenMatchMode GetScreenMatchMode() const { return _screenMatchMode; }
  void SetScreenMatchMode(ScreenMatchMode mode) { Change(_screenMatchMode, mode); }
  float GetMatchWidthOrHeight() const { return _matchWidthOrHeight; }
  void SetMatchWidthOrHeight(float match) { Change(_matchWidthOrHeight, match); }
  float GetReferencePixelsPerUnit() const { return _referencePixelsPerUnit; }
  void SetReferencePixelsPerUnit(float pixels) { Change(_referencePixelsPerUnit, pixels); }

  // Returns the pixels to a unit that it gives on a screen of that size.
  float CalculateScale(Vector2 screen) const;

  static void ApplyAll();

 protected:
  void Enter() override;
  void Leave() override;

 private:
  template <class T>
  void Change(T& setting, T value) {
    setting = value;
    Apply();
  }
  void Apply();

  ScaleMode _scaleMode = ScaleMode::ConstantPixelSize;
  float _scaleFactor = 1;
  Vector2 _referenceResolution{800, 600};
  ScreenMatchMode _screenMatchMode = ScreenMatchMode::MatchWidthOrHeight;
  float _matchWidthOrHeight = 0;
  float _referencePixelsPerUnit = 100;
};

}  // namespace rt
