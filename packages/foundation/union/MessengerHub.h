#pragma once
#include "engine/core/Delegate.h"
#include "engine/core/HandlerTable.h"
#include "engine/scene/Component.h"

namespace Kestrum::Zaziv {

// Named events within the process, by category. Callbacks take one value of any type.
class MessengerHub : public rt::Component {
  RT_OBJECT(MessengerHub)
  using Callback = rt::Action<const rt::Box&>;

  // A callback that is there already moves to the end.
  void Subscribe(const std::string& category, const std::string& eventName, Callback callback);
  void Unsubscribe(const std::string& category, const std::string& eventName, const Callback& callback) {
    m_Handlers.Remove(category, eventName, callback);
  }
  void Unsubscribes(const std::string& category) {
    m_Handlers.Remove([&](const auto& each) { return each.group == category; });
  }
  void Unsubscribes(const std::string& category, const std::string& eventName) {
    m_Handlers.Remove(category, eventName);
  }
  void Clear() { m_Handlers.Clear(); }
  void Broadcast(const std::string& category, const std::string& eventName, const rt::Box& args);

  // What reaches the hub as a message to its scene object.
  struct Message {
    RT_RECORD(Message)
    std::string category;
    std::string eventName;
    rt::Box args;
  };
  // Anything but a Message is ignored.
  void OnHubMessage(const rt::Box& value);

 protected:
  void OnDestroyed() override { Clear(); }

 private:
  rt::HandlerTable<Callback> m_Handlers;
};

}  // namespace Kestrum::Zaziv
