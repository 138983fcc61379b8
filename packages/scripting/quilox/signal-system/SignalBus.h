#pragma once
#include "foundation/plainkit/Destroyable.h"
#include "scripting/quilox/signal-system/SignalAction.h"

namespace Quillfox {

// The one topic bus of the process, of the main thread. A subscription has an owner and ends with it.
//
//   SignalBus::Probe("door/+/open", owner, {rt::WeakRef(this), &Guard::OnAnyDoor});
//   SignalBus::Probe<DoorSignal>("door/#", owner, [](const SignalTopicInfo& topic, const DoorSignal& signal) { ... });
//   SignalBus::Emit("door/front/open", DoorSignal{...});
//
// Listeners may subscribe, unsubscribe, emit and destroy owners. A change to the topic whose listeners are being called
// takes effect when that is over. A callback that keeps its owner makes a weak subscription a strong one.
class SignalBus {
 public:
  static constexpr int MAX_TOPIC_LENGTH = SignalHelper::kMaxLength;
  template <class TData>
  using Typed = std::type_identity_t<TypedSignalAction<TData>>;

  // Probe and ProbeWeak hold the owner weakly, ProbeFast keeps it alive. An absent or destroyed one is logged.
  static void Probe(std::string_view topic, const rt::Ref<Plainkit::IDestroyable>& refObj, SignalAction action);
  static void ProbeWeak(std::string_view topic, const rt::Ref<rt::Object>& refObj, SignalAction action);
  static void ProbeFast(std::string_view topic, const rt::Ref<rt::Object>& refObj, SignalAction action);
  template <class TData>
  static void Probe(std::string_view topic, const rt::Ref<Plainkit::IDestroyable>& refObj, Typed<TData> action) {
    Probe(topic, refObj, SignalAction::Typed<TData>(std::move(action)));
  }
  template <class TData>
  static void ProbeWeak(std::string_view topic, const rt::Ref<rt::Object>& refObj, Typed<TData> action) {
    ProbeWeak(topic, refObj, SignalAction::Typed<TData>(std::move(action)));
  }
  template <class TData>
  static void ProbeFast(std::string_view topic, const rt::Ref<rt::Object>& refObj, Typed<TData> action) {
    ProbeFast(topic, refObj, SignalAction::Typed<TData>(std::move(action)));
  }

  // Remove all subscriptions of an owner or of a callback: everywhere, or those made with exactly this topic.
  static void UnProbe(const rt::Ref<Plainkit::IDestroyable>& refObj);
  static void UnProbe(std::string_view topic, const rt::Ref<Plainkit::IDestroyable>& refObj);
  static void UnProbe(const SignalAction& action);
  static void UnProbe(std::string_view topic, const SignalAction& action);
  template <class TData>
  static void UnProbe(Typed<TData> action) {
    UnProbe(SignalAction::Typed<TData>(std::move(action)));
  }
  template <class TData>
  static void UnProbe(std::string_view topic, Typed<TData> action) {
    UnProbe(topic, SignalAction::Typed<TData>(std::move(action)));
  }
  // Removes, with one log line each, the subscriptions whose owner is gone or destroyed.
  static void Purge();
  // Declares what a topic carries. The bus accepts it and checks nothing.
  static void Constraint(std::string_view topic, const rt::Type& dataType, bool exactMatch) {}

  // Calls the listeners of the exact and "+" matches, then those of the "#" matches. What one throws ends the emission
  // and reaches the caller. The 256th emission inside others is a StackOverflowException.
  static void Emit(std::string_view topic, const rt::Box& data = {}) { EmitInternal(topic, SignalPayload::Of(data)); }
  template <class TData>
  requires(!std::is_array_v<TData> && !std::is_pointer_v<TData> &&
           !std::is_null_pointer_v<TData>) static void Emit(std::string_view topic, TData data) {
    EmitInternal(topic, SignalPayload::Of(data));
  }

  // An emission that is prepared now and made later, once, without the tests for wildcards and nesting.
  class IQueueingSignal {
   public:
    virtual ~IQueueingSignal() = default;
    virtual void Emit() = 0;
  };
  template <class TData>
  class QueueingSignal : public IQueueingSignal {
   public:
    QueueingSignal(SignalTopicInfo topicInf, TData data) : _topicInfo(std::move(topicInf)), _data(std::move(data)) {}
    const SignalTopicInfo& GetTopicInfo() const { return _topicInfo; }
    void Emit() override { Deliver(SignalTopicInfo(std::move(_topicInfo)), SignalPayload::Of(_data)); }

   private:
    SignalTopicInfo _topicInfo;
    TData _data;
  };

  // Returns how many segments the topic tree holds, for diagnostics.
  static size_t CountNodes();

 private:
  static void EmitInternal(std::string_view topic, const SignalPayload& payload);
  static void Deliver(const SignalTopicInfo& topic, const SignalPayload& payload);
};

}  // namespace Quillfox
