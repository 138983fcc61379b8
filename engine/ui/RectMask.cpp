#include "engine/ui/RectMask.h"

#include "engine/core/Describe.h"
#include "engine/ui/RectTransform.h"

namespace rt {

void RectMask::OnAdded() { RectTransform::Of(*GetSceneObject()); }
void RectMask::Enter() { RectTransform::Of(*GetSceneObject()).elements.mask = this; }
void RectMask::Leave() {
  RectMask*& place = RectTransform::Of(*GetSceneObject()).elements.mask;
  if (place == this) place = nullptr;
}

RT_CLASS(RectMask, RT_BASES(Component), RT_FIELD(followsRotation));

}  // namespace rt
