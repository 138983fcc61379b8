#pragma once
#include "engine/ui/Layout.h"

namespace rt {

// Places its children in a row or, from the top, in a column. They get the sizes that they ask for, and share what room
// is left over as their flexible sizes say; where there is too little, all come nearer to their least sizes. A child
// without a component that asks for a size keeps its own.
class StackLayout : public LayoutController, public ILayoutElement {
  RT_OBJECT(StackLayout)
 public:
  Axis GetAxis() const { return _axis; }
  void SetAxis(Axis axis) { Change(_axis, axis); }
  float GetSpacing() const { return _spacing; }
  void SetSpacing(float spacing) { Change(_spacing, spacing); }
  // On the left, below, on the right and above.
  Vector4 GetPadding() const { return _padding; }
  void SetPadding(Vector4 padding) { Change(_padding, padding); }
  // Where the children stand when there is more room than they take, as a share of it from the lower left.
  Vector2 GetAlignment() const { return _alignment; }
  void SetAlignment(Vector2 alignment) { Change(_alignment, alignment); }
  // Across the row they are as large as the room is.
  bool GetFillsAcross() const { return _fillsAcross; }
  void SetFillsAcross(bool fills) { Change(_fillsAcross, fills); }

  void Arrange(Axis axis) override;
  LayoutSize GetLayoutSize(Axis axis) override;

 private:
  template <class T>
  void Change(T& setting, T value) {
    setting = value;
    MarkChanged();
  }
  LayoutSize Ask(const RectTransform& child, Axis axis) const;
  void ArrangeAlong(const std::vector<RectTransform*>& children);
  void ArrangeAcross(const std::vector<RectTransform*>& children, Axis axis);

  Axis _axis = Axis::Vertical;
  float _spacing = 0;
  Vector4 _padding;
  Vector2 _alignment{0, 1};
  bool _fillsAcross = true;
};

}  // namespace rt
