#include "engine/ui/StackLayout.h"

#include "engine/scene/content/AuthoredProperty.h"

namespace rt {
namespace {

float Get(Vector2 vector, Axis axis) { return axis == Axis::Horizontal ? vector.x : vector.y; }

// Puts the child's lower edge so far from its parent's.
void Place(RectTransform& child, Axis axis, float start, float size) {
  auto with = [axis](Vector2 vector, float value) {
    (axis == Axis::Horizontal ? vector.x : vector.y) = value;
    return vector;
  };
  child.SetAnchors(with(child.GetAnchorMin(), 0), with(child.GetAnchorMax(), 0));
  child.SetSizeDelta(with(child.GetSizeDelta(), size));
  child.SetAnchoredPosition(with(child.GetAnchoredPosition(), start + size * Get(child.GetPivot(), axis)));
}

}  // namespace

LayoutSize StackLayout::Ask(const RectTransform& child, Axis axis) const {
  // Who fills the room across it would never become narrower again, and who fits itself has not done so yet.
  const bool keepsSize = (axis == _axis || !_fillsAcross) && !child.GetComponent<LayoutController>();
  return Layout::GetSize(child, axis, keepsSize ? Get(child.GetSize(), axis) : 0);
}

LayoutSize StackLayout::GetLayoutSize(Axis axis) {
  LayoutSize sum{0, 0, 0};
  std::vector<RectTransform*> children = GetArranged();
  for (RectTransform* child : children) {
    LayoutSize size = Ask(*child, axis);
    for (float LayoutSize::*value : {&LayoutSize::min, &LayoutSize::preferred, &LayoutSize::flexible}) {
      sum.*value = axis == _axis ? sum.*value + size.*value : std::max(sum.*value, size.*value);
    }
  }
  float around = axis == Axis::Horizontal ? _padding.x + _padding.z : _padding.y + _padding.w;
  if (axis == _axis && !children.empty()) around += _spacing * float(children.size() - 1);
  sum.min += around;
  sum.preferred += around;
  return sum;
}

void StackLayout::Arrange(Axis axis) {
  std::vector<RectTransform*> children = GetArranged();
  if (axis == _axis)
    ArrangeAlong(children);
  else
    ArrangeAcross(children, axis);
}

void StackLayout::ArrangeAlong(const std::vector<RectTransform*>& children) {
  LayoutSize all = GetLayoutSize(_axis);
  float room = Get(GetRect().GetSize(), _axis);
  // Between the least sizes (0) and the preferred ones (1), and what each flexible part gets.
  float ease = all.preferred > all.min ? Clamp01((room - all.min) / (all.preferred - all.min)) : 1;
  float left = std::max(room - all.preferred, 0.0f);
  float share = all.flexible > 0 ? left / all.flexible : 0;
  if (all.flexible > 0) left = 0;
  bool isRow = _axis == Axis::Horizontal;
  float place = isRow ? _padding.x + left * _alignment.x : room - _padding.w - left * (1 - _alignment.y);
  for (RectTransform* child : children) {
    LayoutSize asked = Ask(*child, _axis);
    float size = asked.min + (asked.preferred - asked.min) * ease + asked.flexible * share;
    Place(*child, _axis, isRow ? place : place - size, size);
    place += isRow ? size + _spacing : -size - _spacing;
  }
}

void StackLayout::ArrangeAcross(const std::vector<RectTransform*>& children, Axis axis) {
  float low = axis == Axis::Horizontal ? _padding.x : _padding.y,
        high = axis == Axis::Horizontal ? _padding.z : _padding.w;
  float room = Get(GetRect().GetSize(), axis) - low - high;
  for (RectTransform* child : children) {
    LayoutSize asked = Ask(*child, axis);
    bool fills = _fillsAcross || asked.flexible > 0;
    float size = fills ? std::max(room, asked.min) : std::clamp(room, asked.min, asked.preferred);
    Place(*child, axis, low + (room - size) * Get(_alignment, axis), size);
  }
}

RT_CLASS(StackLayout, RT_BASES(LayoutController, ILayoutElement), RT_STORED(axis), RT_AUTHORED(spacing, Spacing),
         RT_STORED(padding), RT_STORED(alignment), RT_STORED(fillsAcross));

}  // namespace rt
