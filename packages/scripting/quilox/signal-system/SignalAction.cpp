#include "scripting/quilox/signal-system/SignalAction.h"

#include "scripting/quilox/core/DLog.h"

namespace Quillfox {

const void* SignalPayload::Find(const rt::Type& type) const {
  if (_type == &type) return _value;
  if (_type->GetKind() == rt::Kind::Record) return _type->Adjust(const_cast<void*>(_value), type);
  if (_type->GetKind() == rt::Kind::Optional) {
    const void* inner = _type->GetContainer().at(const_cast<void*>(_value), 0);
    return inner ? SignalPayload(_type->GetContainer().element(), inner).Find(type) : nullptr;
  }
  if (_type->GetKind() != rt::Kind::Box) return nullptr;
  const auto& box = *static_cast<const rt::Box*>(_value);
  return box.IsEmpty() || box.GetObject() ? nullptr : SignalPayload(*box.GetType(), box.GetData()).Find(type);
}

const rt::detail::DelegateBase& SignalAction::GetDelegate() const {
  return std::visit([](const auto& given) -> const rt::detail::DelegateBase& { return given; }, _given);
}

void SignalAction::Invoke(const SignalTopicInfo& topic, const SignalPayload& payload) const {
  if (auto* plain = std::get_if<Plain>(&_given)) return plain->CallKept();
  if (auto* withTopic = std::get_if<WithTopic>(&_given)) return withTopic->CallKept(topic);
  if (auto* withBox = std::get_if<WithBox>(&_given)) return withBox->CallKept(topic, payload.ToBox());
  _typed.CallKept(topic, payload);
}

void SignalAction::LogMismatch(const SignalPayload& payload, const rt::Type& declared) {
  const rt::Type* actual = payload.ToBox().GetType();
  const rt::Type& wanted = declared.GetKind() == rt::Kind::Ref ? declared.GetContainer().element() : declared;
  LogMismatch(actual ? actual->GetFullName() : "null", wanted.GetFullName());
}

void SignalAction::LogMismatch(std::string_view actual, std::string_view wanted) {
  DLog::LogError(fmt::format("不匹配的Data类型，实际类型：{}，监听者类型：{}", actual, wanted));
}

}  // namespace Quillfox
