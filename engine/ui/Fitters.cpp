/*
 * Two controllers that size their own rectangle, called by the layout once for each axis. One
 * takes the size that the elements on its object ask for, the other derives a side from the
 * opposite one or both from the parent. The second is a layout element too, so that a layout above
 * it learns of the derived side.
 */
#include "engine/ui/Fitters.h"

#include "engine/scene/content/AuthoredProperty.h"

namespace rt {

void ContentSizeFitter::Arrange(Axis axis) {
  FitMode fit = axis == Axis::Horizontal ? _horizontalFit : _verticalFit;
  if (fit == FitMode::Unconstrained) return;
  LayoutSize size = Layout::GetSize(GetRect(), axis);
  GetRect().SetSize(axis, fit == FitMode::MinSize ? size.min : size.preferred);
}

LayoutSize AspectRatioFitter::GetLayoutSize(Axis axis) {
  const Vector2 size = GetRect().GetSize();
  float side = -1;
  if (_aspectMode == AspectMode::WidthControlsHeight && axis == Axis::Vertical) side = size.x / _aspectRatio;
  // The side that stays at -1 is left to other elements, since Layout::GetSize passes over
  // negative values.
  if (_aspectMode == AspectMode::HeightControlsWidth && axis == Axis::Horizontal) side = size.y * _aspectRatio;
  return {side, side};
}
void AspectRatioFitter::Arrange(Axis axis) {
  RectTransform& rect = GetRect();
  switch (_aspectMode) {
    case AspectMode::None:
      return;
    case AspectMode::WidthControlsHeight:
      if (axis == Axis::Vertical) rect.SetSize(axis, GetLayoutSize(axis).min);
      return;
    case AspectMode::HeightControlsWidth: {
      const float before = rect.GetSize().x;
      // Done on both axes, because the height may change only in the vertical pass, after the
      // width was derived from it.
      rect.SetSize(Axis::Horizontal, GetLayoutSize(Axis::Horizontal).min);
      // A layout above it has given it another height, by which a row has then to place it anew.
      if (axis == Axis::Vertical && rect.GetSize().x != before) Layout::MarkForRebuild(*this);
      return;
    }
    case AspectMode::FitInParent:
    case AspectMode::EnvelopeParent:
      break;
  }
  Vector2 room = rect.GetParentRect() ? rect.GetParentRect()->GetSize() : Vector2();
  // With a ratio of 1 in a parent of 200 by 100 it is not wide: FitInParent keeps the height and
  // gives 100 by 100, EnvelopeParent keeps the width and gives 200 by 200.
  bool isWide = room.x < room.y * _aspectRatio;  // wider than the parent
  bool keepsWidth = isWide == (_aspectMode == AspectMode::FitInParent);
  rect.SetAnchors({0, 0}, {1, 1});
  if (!_keepsOffset) rect.SetAnchoredPosition({});
  rect.SetSize(Axis::Horizontal, keepsWidth ? room.x : room.y * _aspectRatio);
  rect.SetSize(Axis::Vertical, keepsWidth ? room.x / _aspectRatio : room.y);
}

RT_CLASS(ContentSizeFitter, RT_BASES(LayoutController), RT_STORED(horizontalFit), RT_STORED(verticalFit));
RT_CLASS(AspectRatioFitter, RT_BASES(LayoutController, ILayoutElement), RT_STORED(aspectMode),
         RT_AUTHORED(aspectRatio, AspectRatio), RT_STORED(keepsOffset));

}  // namespace rt
