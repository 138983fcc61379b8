#pragma once
#include "engine/scene/Component.h"

namespace rt {

// Settings for all elements on its object and below it.
class CanvasGroup : public Component {
  RT_OBJECT(CanvasGroup)
 public:
  float alpha = 1;
  bool interactable = true;    // buttons react
  bool blocksRaycasts = true;  // pointers can hit the elements
  bool ignoreParentGroups = false;

  // What all groups on the object and above it say together.
  static bool IsInteractable(const SceneObject& object);

 protected:
  void OnAdded() override;
  void Enter() override;
  void Leave() override;
};

}  // namespace rt
