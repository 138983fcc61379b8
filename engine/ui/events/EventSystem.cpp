#include "engine/ui/events/EventSystem.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/device/Application.h"
#include "engine/render/SortingLayers.h"
#include "engine/scene/Camera.h"
#include "engine/ui/events/BaseRaycaster.h"
#include "engine/ui/events/PointerInputModule.h"
#include "engine/ui/events/SendEvent.h"

namespace rt {
namespace {

std::vector<EventSystem*> systems;

// What is in front comes first.
struct Candidate {
  explicit Candidate(RaycastResult found) : result(std::move(found)) {
    Ref<Camera> camera = result.module->GetEventCamera();
    key = {camera ? -camera->GetDepth() : -std::numeric_limits<float>::infinity(),
           float(-SortingLayers::GetOrder(result.sortingLayer)), float(-result.sortingOrder)};
  }
  bool operator<(const Candidate& other) const {
    const RaycastResult &a = result, &b = other.result;
    if (key != other.key) return key < other.key;
    // Depths can only be compared within one canvas.
    if (a.module == b.module && a.depth != b.depth) return a.depth > b.depth;
    return std::pair(a.distance, a.index) < std::pair(b.distance, b.index);
  }
  std::array<float, 3> key;
  RaycastResult result;
};

}  // namespace

Ref<EventSystem> EventSystem::GetCurrent() { return systems.empty() ? nullptr : systems.front(); }
void EventSystem::SetCurrent(const Ref<EventSystem>& system) {
  auto place = std::find(systems.begin(), systems.end(), system.Get());
  if (place != systems.end()) std::rotate(systems.begin(), place, place + 1);
}

void EventSystem::Enter() {
  Behaviour::Enter();
  systems.push_back(this);
}
void EventSystem::Leave() {
  Behaviour::Leave();
  ChangeModule(nullptr);
  std::erase(systems, this);
}

bool EventSystem::IsFocused() const { return Application::IsFocused(); }

void EventSystem::SetSelectedObject(const Ref<SceneObject>& object, Ref<BaseEventData> eventData) {
  if (_isSelecting) return LogError("An object cannot be selected while another one is being selected.", this);
  Ref<SceneObject> next = object ? object : nullptr;
  if (next == _selected) return;
  if (!eventData) eventData = New<BaseEventData>(this);
  _isSelecting = true;
  SendEvent(_selected, &IDeselectHandler::OnDeselect, eventData);
  _selected = next;
  SendEvent(_selected, &ISelectHandler::OnSelect, eventData);
  _isSelecting = false;
}

void EventSystem::RaycastAll(const Ref<PointerEventData>& eventData, std::vector<RaycastResult>& results) {
  results.clear();
  for (BaseRaycaster* raycaster : std::vector(BaseRaycaster::GetActive())) {
    if (raycaster->IsActiveAndEnabled()) raycaster->Raycast(eventData, results);
  }
  std::vector<Candidate> sorted;
  for (RaycastResult& result : results) sorted.emplace_back(std::move(result));
  std::sort(sorted.begin(), sorted.end());
  for (size_t i = 0; i < sorted.size(); ++i) results[i] = std::move(sorted[i].result);
}

bool EventSystem::IsPointerOverObject() const { return IsPointerOverObject(PointerInputModule::kMouseLeftId); }
bool EventSystem::IsPointerOverObject(int pointerId) const {
  return _module && _module->IsPointerOverObject(pointerId);
}

void EventSystem::ChangeModule(const Ref<BaseInputModule>& module) {
  if (module == _module) return;
  if (_module) _module->DeactivateModule();
  _module = module;
  if (_module) _module->ActivateModule();
}

void EventSystem::OnFrame() {
  if (systems.front() != this) return;
  std::vector<Ref<BaseInputModule>> modules = GetEventHandlers<BaseInputModule>(GetSceneObject());
  for (auto& module : modules) module->UpdateModule();
  auto wanted =
      std::find_if(modules.begin(), modules.end(), [](auto& module) { return module->ShouldActivateModule(); });
  if (wanted != modules.end()) {
    ChangeModule(*wanted);
  } else if (std::find(modules.begin(), modules.end(), _module) == modules.end()) {
    ChangeModule(modules.empty() ? nullptr : modules.front());
  }
  if (_module) _module->Process();
}

}  // namespace rt

RT_CLASS(rt::EventSystem, RT_BASES(rt::Behaviour), RT_MARK(rt::ExecutionOrder, "-1000"), RT_FIELD(firstSelectedObject),
         RT_FIELD(sendNavigationEvents), RT_FIELD(pixelDragThreshold), RT_GETTER(SelectedObject).As("selectedObject"),
         RT_GETTER(CurrentInputModule).As("currentInputModule"));
