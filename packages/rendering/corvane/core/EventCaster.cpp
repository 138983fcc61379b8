#include "rendering/corvane/core/EventCaster.h"

#include "engine/core/Describe.h"
#include "engine/core/ModuleRelease.h"
#include "rendering/corvane/core/Core.h"

namespace Corvane {

RT_CLASS(EventCaster::IReceiver);

void EventCaster::Register(rt::Ref<IReceiver> receiver) {
  if (m_Messages.contains(receiver)) return;
  std::vector<int> messages = receiver->GetListenMessages();
  if (messages.empty()) return;
  for (int message : messages) m_Recevicers[message].push_back(receiver);
  m_Messages.emplace(std::move(receiver), std::move(messages));
}

void EventCaster::Unregister(rt::Ref<IReceiver> receiver) {
  auto registration = m_Messages.extract(receiver);
  if (!registration) return;
  for (int message : registration.mapped()) {
    Receivers& receivers = m_Recevicers[message];
    std::erase(receivers, receiver);
    if (receivers.empty()) m_Recevicers.erase(message);
  }
}

void EventCaster::UnregisterAll(const rt::Module& module) {
  std::vector<rt::Ref<IReceiver>> leaving;
  for (const auto& [receiver, messages] : m_Messages) {
    if (rt::IsOf(module)(receiver)) leaving.push_back(receiver);
  }
  for (const auto& receiver : leaving) Unregister(receiver);
}

void EventCaster::Dispatch(int message, Data data) {
  std::optional<Receivers> receivers = GetTempReceivers(message);
  if (!receivers) return;
  for (const auto& receiver : *receivers) receiver->ExecuteMessage(message, data);
  Core::List::Release(std::move(*receivers));
}

void EventCaster::Dispatch(std::string_view message, Data data) { Dispatch(Core::GetID(message), data); }

std::optional<EventCaster::Receivers> EventCaster::GetTempReceivers(int message) const {
  auto found = m_Recevicers.find(message);
  if (found == m_Recevicers.end()) return std::nullopt;
  Receivers copy = Core::List::Get<rt::Ref<IReceiver>>();
  copy = found->second;
  return copy;
}

}  // namespace Corvane
