#include "engine/ui/LayoutElement.h"

#include "engine/scene/content/AuthoredProperty.h"

namespace rt {

LayoutSize LayoutElement::GetLayoutSize(Axis axis) {
  if (axis == Axis::Horizontal) return {_minWidth, _preferredWidth, _flexibleWidth};
  return {_minHeight, _preferredHeight, _flexibleHeight};
}

RT_CLASS(LayoutElement, RT_BASES(Component, ILayoutElement), RT_AUTHORED(minWidth, MinWidth),
         RT_AUTHORED(minHeight, MinHeight), RT_AUTHORED(preferredWidth, PreferredWidth),
         RT_AUTHORED(preferredHeight, PreferredHeight), RT_AUTHORED(flexibleWidth, FlexibleWidth),
         RT_AUTHORED(flexibleHeight, FlexibleHeight), RT_STORED(ignoreLayout));

}  // namespace rt
