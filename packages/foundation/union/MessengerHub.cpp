/*
 * Passes named events to their subscribers. Subscribe and Broadcast work on one handler table,
 * keyed by category and event name, and OnHubMessage unpacks a boxed Message and hands it to
 * Broadcast.
 */
#include "foundation/union/MessengerHub.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"

namespace Kestrum::Zaziv {

void MessengerHub::Subscribe(const std::string& category, const std::string& eventName, Callback callback) {
  if (!callback) return;
  m_Handlers.Remove(category, eventName, callback);
  m_Handlers.Add(category, eventName, std::move(callback));
}

void MessengerHub::Broadcast(const std::string& category, const std::string& eventName, const rt::Box& args) {
  // Walks a copy, so callbacks may subscribe or unsubscribe meanwhile; one removed during the
  // round is still called in it.
  for (const Callback& callback : m_Handlers.Copy(category, eventName)) rt::Guarded([&] { callback(args); });
}

void MessengerHub::OnHubMessage(const rt::Box& value) {
  const Message* message = value.TryGet<Message>();
  if (!message) return;
  rt::Log(rt::Format("OnHubMessage: {0} {1} {2}", message->category, message->eventName, message->args));
  Broadcast(message->category, message->eventName, message->args);
}

RT_CLASS(MessengerHub::Message, RT_FIELD(category), RT_FIELD(eventName), RT_FIELD(args));
RT_CLASS(MessengerHub, RT_BASES(rt::Component), RT_METHOD(OnHubMessage));

}  // namespace Kestrum::Zaziv
