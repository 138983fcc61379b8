/*
 * Fits the scale of root canvases to the screen. Scalers stand in a shared list from Enter to
 * Leave. ApplyAll goes through that list, while the setters in the header apply their own scaler
 * at once. Applying hands the reference pixels to the canvas, and then, unless the canvas is in
 * the world, the scale that CalculateScale finds for its pixel size.
 */
#include "engine/ui/CanvasScaler.h"

#include "engine/scene/content/AuthoredProperty.h"
#include "engine/ui/Canvas.h"

namespace rt {

static std::vector<CanvasScaler*> scalers;

void CanvasScaler::ApplyAll() {
  for (CanvasScaler* scaler : scalers) scaler->Apply();
}

void CanvasScaler::Enter() {
  scalers.push_back(this);
  Apply();
}
void CanvasScaler::Leave() { std::erase(scalers, this); }

void CanvasScaler::Apply() {
  if (!GetSceneObject() || !IsActiveAndEnabled()) return;
  Ref<Canvas> canvas = GetComponent<Canvas>();
  if (!canvas || !canvas->IsActiveAndEnabled() || !canvas->GetIsRoot()) return;
  canvas->SetReferencePixelsPerUnit(_referencePixelsPerUnit);
  if (canvas->GetEffectiveMode() == CanvasMode::World) return;
  const float scale = CalculateScale(canvas->GetPixelRect().Size());
  // A constant factor of zero or less leaves the canvas at the scale it had.
  if (scale > 0 && scale != canvas->GetScaleFactor()) canvas->SetScaleFactor(scale);
}

float CanvasScaler::CalculateScale(Vector2 screen) const {
  if (_scaleMode == ScaleMode::ConstantPixelSize) return _scaleFactor;
  if (screen.x <= 0 || screen.y <= 0 || _referenceResolution.x <= 0 || _referenceResolution.y <= 0) return 1;
  // For a design of 800 by 600 on a screen of 1600 by 600 the ratios are 2 and 1: Expand gives 1,
  // Shrink 2, and a match of 0.5 gives 2 to the power of 0.5, about 1.41.
  Vector2 ratio{screen.x / _referenceResolution.x, screen.y / _referenceResolution.y};
  switch (_screenMatchMode) {
    case ScreenMatchMode::Expand:
      return std::min(ratio.x, ratio.y);
    case ScreenMatchMode::Shrink:
      return std::max(ratio.x, ratio.y);
    case ScreenMatchMode::MatchWidthOrHeight:
      break;
  }
  // Between the logarithms: half way, twice as wide and half as high give the design's own scale.
  return std::pow(2.0f, Lerp(float(std::log2(double(ratio.x))), float(std::log2(double(ratio.y))), _matchWidthOrHeight));
}

RT_CLASS(CanvasScaler, RT_BASES(Component), RT_AUTHORED(scaleMode, ScaleMode), RT_STORED(scaleFactor),
         RT_AUTHORED(referenceResolution, ReferenceResolution), RT_AUTHORED(screenMatchMode, ScreenMatchMode),
         RT_AUTHORED(matchWidthOrHeight, MatchWidthOrHeight), RT_STORED(referencePixelsPerUnit));

}  // namespace rt
