#include "foundation/union/MessengerHub.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/TakeOut.h"
#include "engine/core/text/Format.h"

namespace Kestrum::Zaziv {

void MessengerHub::Subscribe(const std::string& category, const std::string& eventName, Callback callback) {
  if (!callback) return;
  auto& callbacks = m_Handlers[category][eventName];
  std::erase(callbacks, callback);
  callbacks.push_back(std::move(callback));
}

void MessengerHub::Unsubscribe(const std::string& category, const std::string& eventName, const Callback& callback) {
  auto events = m_Handlers.find(category);
  if (!callback || events == m_Handlers.end()) return;
  std::vector<Callback> gone;
  if (auto found = events->second.find(eventName); found != events->second.end()) {
    gone = rt::TakeOut(found->second, [&](const Callback& other) { return other == callback; });
    if (found->second.empty()) events->second.erase(found);
  }
  if (events->second.empty()) m_Handlers.erase(events);
}

void MessengerHub::Unsubscribes(const std::string& category) { rt::TakeOutKey(m_Handlers, category); }

void MessengerHub::Unsubscribes(const std::string& category, const std::string& eventName) {
  if (auto events = m_Handlers.find(category); events != m_Handlers.end()) rt::TakeOutKey(events->second, eventName);
}

void MessengerHub::Clear() { std::exchange(m_Handlers, {}); }

void MessengerHub::Broadcast(const std::string& category, const std::string& eventName, const rt::Box& args) {
  auto events = m_Handlers.find(category);
  if (events == m_Handlers.end()) return;
  auto found = events->second.find(eventName);
  if (found == events->second.end()) return;
  // A copy: callbacks may subscribe and unsubscribe.
  for (const Callback& callback : std::vector<Callback>(found->second)) {
    rt::Guarded([&] { callback(args); });
  }
}

void MessengerHub::OnHubMessage(const rt::Box& value) {
  const Message* message = value.TryGet<Message>();
  if (!message) return;
  rt::Log(rt::Format("OnHubMessage: {0} {1} {2}", message->category, message->eventName, message->args));
  Broadcast(message->category, message->eventName, message->args);
}

}  // namespace Kestrum::Zaziv

RT_CLASS(Kestrum::Zaziv::MessengerHub::Message, RT_FIELD(category), RT_FIELD(eventName), RT_FIELD(args));
RT_CLASS(Kestrum::Zaziv::MessengerHub, RT_BASES(rt::Component), RT_METHOD(OnHubMessage));
