#include "games-2d/events/UIEventTrigger.h"

#include "engine/core/DescribeCalls.h"
#include "engine/core/Log.h"
#include "engine/device/Input.h"
#include "engine/scene/content/Authored.h"
#include "engine/ui/events/BaseRaycaster.h"
#include "engine/ui/events/EventSystem.h"

// The handlers with their events.
#define KESTRUM_KINDS(KIND)                                                                    \
  KIND(OnPointerEnter, onEnter, Pointer, PointerEnter)                                         \
  KIND(OnPointerExit, onExit, Pointer, PointerExit)                                            \
  KIND(OnPointerClick, onClick, Pointer, PointerClick)                                         \
  KIND(OnInitializePotentialDrag, onInitializePotentialDrag, Pointer, InitializePotentialDrag) \
  KIND(OnBeginDrag, onBeginDrag, Pointer, BeginDrag)                                           \
  KIND(OnDrag, onDrag, Pointer, Drag)                                                          \
  KIND(OnEndDrag, onEndDrag, Pointer, EndDrag)                                                 \
  KIND(OnDrop, onDrop, Pointer, Drop)                                                          \
  KIND(OnScroll, onScroll, Pointer, Scroll)                                                    \
  KIND(OnUpdateSelected, onUpdateSelected, Base, UpdateSelected)                               \
  KIND(OnSelect, onSelect, Base, Select)                                                       \
  KIND(OnDeselect, onDeselect, Base, Deselect)                                                 \
  KIND(OnMove, onMove, Axis, Move)                                                             \
  KIND(OnSubmit, onSubmit, Base, Submit)                                                       \
  KIND(OnCancel, onCancel, Base, Cancel)

#define DESCRIBE_KIND(On, event, Data, Kind) , RT_METHOD(On)

namespace Kestrum::Framework::Events {

RT_CLASS(UIEventTrigger,
         RT_BASES(rt::Component, rt::IPointerEnterHandler, rt::IPointerExitHandler, rt::IPointerDownHandler,
                  rt::IPointerUpHandler, rt::IPointerClickHandler, rt::IInitializePotentialDragHandler,
                  rt::IBeginDragHandler, rt::IDragHandler, rt::IEndDragHandler, rt::IDropHandler, rt::IScrollHandler,
                  rt::IUpdateSelectedHandler, rt::ISelectHandler, rt::IDeselectHandler, rt::IMoveHandler,
                  rt::ISubmitHandler, rt::ICancelHandler),
         RT_FIELD(m_passEventType).Hidden().With(rt::Serialized), RT_FIELD(touchLock).With(rt::NotSerialized),
         RT_PROPERTY(PassType), RT_METHOD(Get), RT_METHOD(OnPointerDown),
         RT_METHOD(OnPointerUp) KESTRUM_KINDS(DESCRIBE_KIND));
#undef DESCRIBE_KIND

namespace {

// Returns what lies where the event happens, from the front to the back. Each finger has its place; all else happens at
// the mouse.
std::vector<rt::RaycastResult> FindUnderPointer(const rt::Ref<rt::BaseEventData>& data) {
  std::vector<rt::RaycastResult> hits;
  const rt::Ref<rt::EventSystem> system = rt::EventSystem::GetCurrent();
  if (!system) return hits;
  auto pointer = rt::New<rt::PointerEventData>(system);
  const auto cause = rt::Cast<rt::PointerEventData>(data);
  pointer->position = cause ? cause->position : rt::Input::GetMousePosition();
  system->RaycastAll(pointer, hits);
  return hits;
}

}  // namespace

#define DEFINE_KIND(On, event, Data, Kind) \
  void UIEventTrigger::On(const Data& data) { Handle(event, data, &rt::I##Kind##Handler::On); }
KESTRUM_KINDS(DEFINE_KIND)
#undef DEFINE_KIND

void UIEventTrigger::OnPointerDown(const Pointer& data) {
  if (touchLock && isOnTouch) return;
  touchLock = true;
  Handle(onDown, data, &rt::IPointerDownHandler::OnPointerDown);
}

void UIEventTrigger::OnPointerUp(const Pointer& data) {
  touchLock = false;
  Handle(onUp, data, &rt::IPointerUpHandler::OnPointerUp);
}

// The listeners may hold the trigger.
void UIEventTrigger::OnDestroyed() {
  onDown.Clear();
  onUp.Clear();
#define CLEAR_KIND(On, event, Data, Kind) event.Clear();
  KESTRUM_KINDS(CLEAR_KIND)
#undef CLEAR_KIND
}

rt::Ref<UIEventTrigger> UIEventTrigger::Get(const rt::Ref<rt::SceneObject>& go) {
  return go ? go->GetOrAddComponent<UIEventTrigger>() : nullptr;
}

rt::Ref<rt::SceneObject> UIEventTrigger::FindAtPoint(const Base& data) const {
  for (const rt::RaycastResult& hit : FindUnderPointer(data)) {
    if (hit.object == GetSceneObject()) continue;
    const auto trigger = hit.object->GetComponent<UIEventTrigger>();
    if (!trigger || trigger->m_passEventType != PassEventType::Point) return hit.object;
    rt::LogWarning("点击可能发生死锁， 忽略事件发送: 穿透事件 Point" + hit.object->GetName());
  }
  return nullptr;
}

rt::Ref<rt::SceneObject> UIEventTrigger::FindBehind(const Base& data) const {
  const std::vector<rt::RaycastResult> hits = FindUnderPointer(data);
  auto hit = std::ranges::find(hits, GetSceneObject(), &rt::RaycastResult::object);
  if (hit == hits.end()) return nullptr;
  hit = std::find_if(hit + 1, hits.end(), [&](const rt::RaycastResult& next) {
    return next.object != GetSceneObject() && next.object->GetComponent<UIEventTrigger>();
  });
  return hit == hits.end() ? nullptr : hit->object;
}

}  // namespace Kestrum::Framework::Events
