#pragma once
#include "engine/graphics/Sprite.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Layout.h"

namespace rt {

// How a sprite fills the rectangle: stretched; with its borders as they are; or only in part.
enum class ImageType { Simple, Sliced, Filled };
RT_ENUM(ImageType, Simple, Sliced, Filled)
enum class FillMethod { Horizontal, Vertical, Radial };
RT_ENUM(FillMethod, Horizontal, Vertical, Radial)

// Shows a sprite; without one, a plain rectangle. (Image is a decoded picture.)
class UIImage : public Graphic, public ILayoutElement {
  RT_OBJECT(UIImage)
 public:
  const Ref<Sprite>& GetSprite() const { return _sprite; }
  void SetSprite(const Ref<Sprite>& sprite);
  ImageType GetImageType() const { return _imageType; }
  void SetImageType(ImageType type) { Change(_imageType, type); }
  // From 0 to 1, for Filled.
  float GetFillAmount() const { return _fillAmount; }
  void SetFillAmount(float amount) { Change(_fillAmount, Clamp01(amount)); }
  FillMethod GetFillMethod() const { return _fillMethod; }
  void SetFillMethod(FillMethod method) { Change(_fillMethod, method); }
  // From the right, from the top, and counter-clockwise. Radial begins at the top.
  void SetFillReversed(bool reversed) { Change(_fillReversed, reversed); }

  // Pixels to units, as the canvas has it.
  Vector2 GetNativeSize() const;
  void SetNativeSize();
  LayoutSize GetLayoutSize(Axis axis) override;

 protected:
  void Build(UIGeometry& geometry, const Rect& rect, float pixelsPerUnit) override;

 private:
  float GetUnitsPerPixel() const;
  void BuildSliced(std::vector<UIVertex>& corners, const Rect& rect, const Rect& uv) const;
  void BuildRadial(std::vector<UIVertex>& corners, const Rect& rect, const Rect& uv) const;

  Ref<Sprite> _sprite;
  ImageType _imageType = ImageType::Simple;
  float _fillAmount = 1;
  FillMethod _fillMethod = FillMethod::Radial;
  bool _fillReversed = false;
};

}  // namespace rt
