#pragma once
#include "engine/scene/Behaviour.h"
#include "engine/ui/events/EventData.h"

namespace rt {

// Turns input into events on objects. Input modules on its object decide how, raycasters say what a pointer hits:
//
//   auto system = New<SceneObject>("EventSystem");
//   system->AddComponent<EventSystem>();  system->AddComponent<StandaloneInputModule>();
//   canvas->GetSceneObject()->AddComponent<GraphicRaycaster>();
//
// Each frame, before other behaviours, all modules are updated, the first that wants to be is active, and it does the
// work.
class EventSystem : public Behaviour {
  RT_OBJECT(EventSystem)
 public:
  // The one that works: the first active one. None where there is none.
  static Ref<EventSystem> GetCurrent();
  // Makes it the first.
  static void SetCurrent(const Ref<EventSystem>& system);

  Ref<SceneObject> firstSelectedObject;  // selected when a module starts and nothing else is
  bool sendNavigationEvents = true;
  int pixelDragThreshold = 10;  // how far a pressed pointer moves until it drags

  const Ref<SceneObject>& GetSelectedObject() const { return _selected; }
  // The old one hears that it is deselected, then the new one that it is selected. Ignored inside those calls.
  void SetSelectedObject(const Ref<SceneObject>& object, Ref<BaseEventData> eventData = nullptr);

  const Ref<PointerInputModule>& GetCurrentInputModule() const { return _module; }
  // The app has the attention of its user.
  bool IsFocused() const;

  // Everything under the pointer that any raycaster finds, from the front to the back.
  void RaycastAll(const Ref<PointerEventData>& eventData, std::vector<RaycastResult>& results);
  // The pointer was over something in the last frame. Without an id: the mouse.
  bool IsPointerOverObject() const;
  bool IsPointerOverObject(int pointerId) const;

 protected:
  void Enter() override;
  void Leave() override;
  void OnFrame() override;

 private:
  void ChangeModule(const Ref<PointerInputModule>& module);

  Ref<SceneObject> _selected;
  bool _isSelecting = false;
  Ref<PointerInputModule> _module;
};

}  // namespace rt
