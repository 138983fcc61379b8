#include "world/simworld/camera/SimWorldInputModule.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/ui/events/EventSystem.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(IFallbackInputHandler);
RT_CLASS(SimWorldInputModule, RT_BASES(rt::StandaloneInputModule));

void SimWorldInputModule::RegisterFallbackIputHandler(const rt::Ref<IFallbackInputHandler>& handler) {
  if (handler.IsNull()) throw rt::ArgumentNullException("handler");
  if (std::ranges::count(_fallbackInputHandlers, handler)) throw rt::Exception("duplicated handler");
  _fallbackInputHandlers.push_back(handler);
}

void SimWorldInputModule::RemoveFallbackIputHandler(const rt::Ref<IFallbackInputHandler>& handler) {
  std::erase(_fallbackInputHandlers, handler);
}

rt::Ref<rt::SceneObject> SimWorldInputModule::GetCurrentFocusedSceneObject() const {
  const Data mouse = GetLastPointerEventData(kMouseLeftId);
  return mouse ? mouse->pointerCurrentRaycast.object : nullptr;
}

void SimWorldInputModule::InvokeFallbackInputHandler(void (IFallbackInputHandler::*event)(const Data&),
                                                     const Data& data) {
  if (data->pointerId != _fallbackEventContext.handlingId) return;
  rt::Guarded(
      [&] {
        for (const auto& handler : std::vector(_fallbackInputHandlers))
          if (handler) (handler.Get()->*event)(data);
      },
      this);
}

bool SimWorldInputModule::IsFollowing() const {
  // The release of a pointer that was lost with the user's attention may never come.
  const int id = _fallbackEventContext.handlingId;
  return id >= kMouseLeftId ? rt::Input::GetMouseButton(id - kMouseLeftId)
                            : std::ranges::count(rt::Input::GetTouches(), id, &rt::Touch::fingerId) > 0;
}

void SimWorldInputModule::OnPressUntaken(const Data& data) {
  if (data->pointerId != _fallbackEventContext.handlingId && IsFollowing()) return;
  _fallbackEventContext = {.handlingId = data->pointerId, .mouseDown = true};
  InvokeFallbackInputHandler(&IFallbackInputHandler::OnPointerDown, data);
}

void SimWorldInputModule::OnReleaseUntaken(const Data& data) {
  InvokeFallbackInputHandler(&IFallbackInputHandler::OnPointerUp, data);
}

void SimWorldInputModule::EndFallbackDrag(const Data& data) {
  if (std::exchange(_fallbackEventContext.dragging, false))
    InvokeFallbackInputHandler(&IFallbackInputHandler::EndDrag, data);
}

void SimWorldInputModule::ProcessRelease(const Data& data) {
  StandaloneInputModule::ProcessRelease(data);
  if (data->pointerId != _fallbackEventContext.handlingId) return;
  EndFallbackDrag(data);
  _fallbackEventContext = {};
}

void SimWorldInputModule::ProcessDrag(const Data& data) {
  StandaloneInputModule::ProcessDrag(data);
  FallbackEventContext& context = _fallbackEventContext;
  if (data->pointerId != context.handlingId || !data->IsPointerMoving() || rt::Input::IsCursorLocked()) return;
  const auto threshold = float(GetEventSystem()->pixelDragThreshold);
  if (!data->pointerDrag && !context.dragging && context.mouseDown &&
      ShouldStartDrag(data->pressPosition, data->position, threshold, data->useDragThreshold)) {
    context.dragging = true;
    InvokeFallbackInputHandler(&IFallbackInputHandler::BeginDrag, data);
  }
  if (!data->dragging && context.dragging) InvokeFallbackInputHandler(&IFallbackInputHandler::OnDrag, data);
}

void SimWorldInputModule::DeactivateModule() {
  // The releases will not be seen, and whoever is touched would wait for them.
  for (const auto& [id, data] : std::map(GetPointers())) {
    if (!data->eligibleForClick && !data->dragging) continue;
    data->eligibleForClick = false;
    data->pointerCurrentRaycast = {};
    ProcessRelease(data);
  }
  StandaloneInputModule::DeactivateModule();
}

void SimWorldInputModule::UpdateModule() {
  if (!GetEventSystem()->IsFocused())
    if (const Data followed = GetLastPointerEventData(_fallbackEventContext.handlingId)) EndFallbackDrag(followed);
  StandaloneInputModule::UpdateModule();
}

}  // namespace Kestrum::Nimbo::SimWorld
