/*
 * Ends a component's lists: clearing empties each filled field, and ending does so once and for
 * good.
 */
#include "scene-tools/mono-events/EventOwner.h"

#include "engine/core/Log.h"

namespace Tovu::E3D::Events {

void EventLists::ClearEvents() {
  // All fields are empty before the first listener is released.
  std::vector<rt::Ref<rt::Object>> dropped;
  for (rt::Ref<rt::Object>* field : std::exchange(_filled, {})) dropped.push_back(std::move(*field));
}

void EventLists::EndEvents() {
  // The flag is set before the lists go, so a dying listener that asks for a list here is refused.
  if (!std::exchange(m_IsDestroyed, true)) ClearEvents();
}

std::string EventLists::DescribeRefusal(std::string_view eventName) const {
  return fmt::format("[{}] SceneObject 已被销毁，无法获取 {} 事件", GetOwner().GetType().GetName(), eventName);
}

void EventLists::LogRefusal(std::string_view eventName) const { rt::LogError(DescribeRefusal(eventName)); }

}  // namespace Tovu::E3D::Events
