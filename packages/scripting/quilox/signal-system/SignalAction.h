#pragma once
#include "engine/core/Box.h"
#include "scripting/quilox/signal-system/SignalTopic.h"

namespace Quillfox {

// Shows the emitter's value, whatever its type, for the length of an emission.
class SignalPayload {
 public:
  template <class T>
  static SignalPayload Of(const T& value) {
    return {rt::TypeOf<T>(), &value};
  }
  rt::Box ToBox() const { return {*_type, _value}; }
  // Returns the address of the value as `type`, its own or that of a record that it derives from; otherwise null. A box
  // or an optional counts as what it holds.
  const void* Find(const rt::Type& type) const;

 private:
  SignalPayload(const rt::Type& type, const void* value) : _type(&type), _value(value) {}
  const rt::Type* _type;
  const void* _value;
};

template <class TData>
using TypedSignalAction = rt::Action<const SignalTopicInfo&, const TData&>;

// A listener's callback. It is made like a delegate, from a function that takes nothing, the topic, or the topic and
// the boxed payload; or by Typed. Two are equal when their delegates are.
class SignalAction {
 public:
  using Plain = rt::Action<>;
  using WithTopic = rt::Action<const SignalTopicInfo&>;
  using WithBox = TypedSignalAction<rt::Box>;

  SignalAction(std::nullptr_t) {}
  template <class... A>
  requires std::constructible_from<Plain, A...> SignalAction(A... action) : _given(Plain(std::move(action)...)) {}
  template <class First, class... A>
  requires std::constructible_from<WithTopic, First, A...> SignalAction(First first, A... rest)
      : _given(WithTopic(std::move(first), std::move(rest)...)) {}
  template <class First, class... A>
  requires std::constructible_from<WithBox, First, A...> SignalAction(First first, A... rest)
      : _given(WithBox(std::move(first), std::move(rest)...)) {}

  template <class TData>
  static SignalAction Typed(TypedSignalAction<TData> action) {
    SignalAction result(nullptr);
    result._given = rt::detail::DelegateBase(action);
    result._typed = [action](const SignalTopicInfo& topic, const SignalPayload& payload) {
      if (const void* value = payload.Find(rt::TypeOf<TData>()))
        return action.CallKept(topic, *static_cast<const TData*>(value));
      if constexpr (requires(TData ref) { ref.IsNull(), ref.GetObject(); }) {
        TData ref = rt::Cast<std::remove_pointer_t<decltype(TData().Get())>>(payload.ToBox().GetObject());
        if (!ref.IsNull()) return action.CallKept(topic, ref);
      } else if constexpr (std::same_as<TData, std::optional<std::string>>) {
        if (const void* text = payload.Find(rt::TypeOf<std::string>()))
          return action.CallKept(topic, *static_cast<const std::string*>(text));
      } else if constexpr (std::same_as<TData, rt::Box>) {
        return action.CallKept(topic, payload.ToBox());
      }
      LogMismatch(payload, rt::TypeOf<TData>());
    };
    return result;
  }

  // Returns the delegate that was given, to compare it or to ask whether it still calls anything.
  const rt::detail::DelegateBase& GetDelegate() const;
  // A typed callback that the payload does not fit is not called; an error is logged.
  void Invoke(const SignalTopicInfo& topic, const SignalPayload& payload) const;
  // Logs that data of one type has met a listener for another.
  static void LogMismatch(std::string_view actual, std::string_view wanted);

 private:
  static void LogMismatch(const SignalPayload& payload, const rt::Type& declared);

  std::variant<rt::detail::DelegateBase, Plain, WithTopic, WithBox> _given;
  // A delegate itself, so that it goes with the code module that declares the payload's type.
  rt::Action<const SignalTopicInfo&, const SignalPayload&> _typed;
};

}  // namespace Quillfox
