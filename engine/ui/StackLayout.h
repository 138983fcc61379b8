#pragma once
#include "engine/ui/Layout.h"

namespace rt {

// Places its children in a row or, from the top, in a column. They get the sizes that they ask for, and share what room
// is left over as their flexible sizes say; where there is too little, all come nearer to their least sizes. A child
// without a component that asks for a size keeps its own.
class StackLayout : public LayoutController, public ILayoutElement {
  RT_OBJECT(StackLayout)
 public:
  void SetAxis(Axis axis) { Layout::Change(*this, _axis, axis); }
  float GetSpacing() const { return _spacing; }
  void SetSpacing(float spacing) { Layout::Change(*this, _spacing, spacing); }
  // On the left, below, on the right and above.
  void SetPadding(Vector4 padding) { Layout::Change(*this, _padding, padding); }
  // Where the children stand when there is more room than they take, as a share of it from the lower left.
  void SetAlignment(Vector2 alignment) { Layout::Change(*this, _alignment, alignment); }

  void Arrange(Axis axis) override;
  LayoutSize GetLayoutSize(Axis axis) override;

 private:
  LayoutSize Ask(const RectTransform& child, Axis axis) const;
  void ArrangeAlong(const std::vector<RectTransform*>& children);
  void ArrangeAcross(const std::vector<RectTransform*>& children, Axis axis);

  Axis _axis = Axis::Vertical;
  float _spacing = 0;
  Vector4 _padding;
  Vector2 _alignment{0, 1};
  bool _fillsAcross = true;  // Across the row the children are as large as the room is.
};

}  // namespace rt
