#include "engine/ui/events/EventSystem.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/device/Application.h"
#include "engine/render/Camera.h"
#include "engine/render/SortingLayers.h"
#include "engine/ui/events/BaseRaycaster.h"
#include "engine/ui/events/PointerInputModule.h"
#include "engine/ui/events/SendEvent.h"

namespace rt {
namespace {

std::vector<EventSystem*> systems;

struct Candidate {
  explicit Candidate(RaycastResult found) : drawOrder(found.module->GetDrawOrder()), result(std::move(found)) {
    Ref<Camera> camera = result.module->GetEventCamera();
    key = {camera ? -camera->GetDepth() : -std::numeric_limits<float>::infinity(),
           -SortingLayers::GetOrder(result.sortingLayer), -int64_t(result.sortingOrder)};
  }
  bool SharesDepthsWith(const Candidate& other) const {
    return key == other.key && (drawOrder < 0 ? result.module == other.result.module : drawOrder == other.drawOrder);
  }
  std::tuple<float, int, int64_t> key;
  int drawOrder;
  RaycastResult result;
};

// What is in front comes first.
void Sort(std::vector<Candidate>& all) {
  std::ranges::sort(all, {}, [](const Candidate& c) {
    // In steps, as cameras have it: things on one plane differ by the rounding of their raycasters.
    const float distance = std::round(c.result.distance * 1024);
    return std::tuple(c.key, distance, -c.drawOrder, c.result.index);
  });
  // Within a canvas the depth counts, not the distance. One comparison of both would be no order, so the elements of
  // each canvas trade the places that they have got.
  for (size_t i = 0; i < all.size(); ++i) {
    for (size_t j = i + 1; j < all.size(); ++j) {
      if (all[j].result.depth > all[i].result.depth && all[i].SharesDepthsWith(all[j])) std::swap(all[i], all[j]);
    }
  }
}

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
  std::erase(systems, this);
  ChangeModule(nullptr);  // last: whoever hears of the end of a press may switch the system on again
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
  const std::vector<BaseRaycaster*>& active = BaseRaycaster::GetActive();
  for (const auto& raycaster : std::vector<Ref<BaseRaycaster>>(active.begin(), active.end())) {
    if (raycaster && raycaster->IsActiveAndEnabled()) raycaster->Raycast(eventData, results);
  }
  std::erase_if(results, [](const RaycastResult& result) { return !result.IsHit(); });
  std::vector<Candidate> sorted;
  for (RaycastResult& result : results) sorted.emplace_back(std::move(result));
  Sort(sorted);
  for (size_t i = 0; i < sorted.size(); ++i) results[i] = std::move(sorted[i].result);
}

bool EventSystem::IsPointerOverObject() const { return IsPointerOverObject(PointerInputModule::kMouseLeftId); }
bool EventSystem::IsPointerOverObject(int pointerId) const {
  return _module && _module->IsPointerOverObject(pointerId);
}

void EventSystem::ChangeModule(const Ref<PointerInputModule>& module) {
  if (module == _module) return;
  if (_module) _module->DeactivateModule();
  _module = module;
  if (_module) _module->ActivateModule();
}

void EventSystem::OnFrame() {
  // What it has begun would wait for ever while another one works.
  if (systems.front() != this) return ChangeModule(nullptr);
  std::vector<Ref<PointerInputModule>> modules = GetEventHandlers<PointerInputModule>(GetSceneObject());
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

RT_CLASS(EventSystem, RT_BASES(Behaviour), RT_MARK(ExecutionOrder, "-1000"), RT_FIELD(firstSelectedObject),
         RT_FIELD(sendNavigationEvents), RT_FIELD(pixelDragThreshold), RT_GETTER(SelectedObject).As("selectedObject"),
         RT_GETTER(CurrentInputModule).As("currentInputModule"));

}  // namespace rt
