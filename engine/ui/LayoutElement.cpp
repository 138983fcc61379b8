#include "engine/ui/LayoutElement.h"

#include "engine/core/Describe.h"

namespace rt {

LayoutSize LayoutElement::GetLayoutSize(Axis axis) {
  if (axis == Axis::Horizontal) return {_minWidth, _preferredWidth, _flexibleWidth};
  return {_minHeight, _preferredHeight, _flexibleHeight};
}
void LayoutElement::MarkChanged() {
  if (GetTransform() && GetTransform()->AsRect()) Layout::MarkForRebuild(GetTransform()->AsRect());
}

RT_CLASS(LayoutElement, RT_BASES(Component, ILayoutElement),
         RT_FIELD(_minWidth).As("minWidth").Hidden().With(Serialized),
         RT_FIELD(_minHeight).As("minHeight").Hidden().With(Serialized),
         RT_FIELD(_preferredWidth).As("preferredWidth").Hidden().With(Serialized),
         RT_FIELD(_preferredHeight).As("preferredHeight").Hidden().With(Serialized),
         RT_FIELD(_flexibleWidth).As("flexibleWidth").Hidden().With(Serialized),
         RT_FIELD(_flexibleHeight).As("flexibleHeight").Hidden().With(Serialized),
         RT_FIELD(_ignoreLayout).As("ignoreLayout").Hidden().With(Serialized), RT_PROPERTY(MinWidth).As("minWidth"),
         RT_PROPERTY(MinHeight).As("minHeight"), RT_PROPERTY(PreferredWidth).As("preferredWidth"),
         RT_PROPERTY(PreferredHeight).As("preferredHeight"), RT_PROPERTY(FlexibleWidth).As("flexibleWidth"),
         RT_PROPERTY(FlexibleHeight).As("flexibleHeight"));

}  // namespace rt
