#pragma once
#include "engine/core/Box.h"
#include "engine/core/Type.h"

namespace Corvane {

// Delivers messages to the receivers of their id, in the order in which those registered. A dispatch reaches whoever
// was registered when it began. A receiver's error reaches the sender and ends the dispatch. Main thread only.
class EventCaster final {
 public:
  using Data = std::span<const rt::Box>;

  class IReceiver : public rt::Interface {
   public:
    RT_INTERFACE(IReceiver)
    // It is read once, on registering.
    virtual std::vector<int> GetListenMessages() const = 0;
    virtual void ExecuteMessage(int message, Data data) = 0;
  };

  // The caster keeps the receiver alive until it unregisters.
  void Register(rt::Ref<IReceiver> receiver);
  void Unregister(rt::Ref<IReceiver> receiver);
  // Unregisters the receivers whose classes are the module's.
  void UnregisterAll(const rt::Module& module);
  void Dispatch(int message, Data data = {});
  // Dispatches the id that Core::GetID gives the name.
  void Dispatch(std::string_view message, Data data = {});

 private:
  using Receivers = std::vector<rt::Ref<IReceiver>>;
  std::optional<Receivers> GetTempReceivers(int message) const;

  std::unordered_map<int, Receivers> m_Recevicers;
  std::unordered_map<rt::Ref<IReceiver>, std::vector<int>> m_Messages;
};

}  // namespace Corvane
