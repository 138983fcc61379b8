/*
 * Keeps each entered group in the slot of its RectTransform, through which IsInteractable walks
 * upwards and a canvas finds alpha and hits.
 */
#include "engine/ui/CanvasGroup.h"

#include "engine/core/Describe.h"
#include "engine/ui/RectTransform.h"

namespace rt {

bool CanvasGroup::IsInteractable(const SceneObject& object) {
  for (Ref<Transform> up = object.GetTransform(); up; up = up->GetParent()) {
    const CanvasGroup* group = up->AsRect() ? up->AsRect()->elements.group : nullptr;
    if (!group) continue;
    if (!group->interactable) return false;
    // Comes after the group's own flag, so a group that ignores its parents can still say no.
    if (group->ignoreParentGroups) break;
  }
  return true;
}

void CanvasGroup::OnAdded() { RectTransform::Of(*GetSceneObject()); }
void CanvasGroup::Enter() { RectTransform::Of(*GetSceneObject()).elements.group = this; }
void CanvasGroup::Leave() {
  CanvasGroup*& place = RectTransform::Of(*GetSceneObject()).elements.group;
  // Another group may have taken the slot since, and it has to stay.
  if (place == this) place = nullptr;
}

RT_CLASS(CanvasGroup, RT_BASES(Component), RT_FIELD(alpha), RT_FIELD(interactable), RT_FIELD(blocksRaycasts),
         RT_FIELD(ignoreParentGroups));

}  // namespace rt
