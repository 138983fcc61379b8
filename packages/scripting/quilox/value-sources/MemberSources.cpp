#include "scripting/quilox/value-sources/MemberSources.h"

RT_CLASS(Quillfox::VariablePropValVector2RefType, RT_BASES(Quillfox::VariablePropValRefType<rt::Vector2>));
RT_CLASS(Quillfox::VariablePropValVector3RefType, RT_BASES(Quillfox::VariablePropValRefType<rt::Vector3>));
RT_CLASS(Quillfox::VariablePropValQuaternionRefType, RT_BASES(Quillfox::VariablePropValRefType<rt::Quaternion>));
RT_CLASS(Quillfox::CompValFloatRefType, RT_BASES(Quillfox::CompValRefType<float>));
RT_CLASS(Quillfox::CompValVector3RefType, RT_BASES(Quillfox::CompValRefType<rt::Vector3>));

namespace Quillfox {
namespace {

rt::Type::Found RequireMember(const rt::Ref<rt::Object>& object, const std::string& name) {
  if (rt::Type::Found member = FindValueMember(object, name)) return member;
  if (!object) throw VariableInvalidException(fmt::format("there is no object to take \"{}\" from", name));
  throw VariableInvalidException(fmt::format("{} has no member \"{}\"", object->GetType().GetFullName(), name));
}

}  // namespace

rt::Type::Found FindValueMember(const rt::Ref<rt::Object>& object, const std::string& name) {
  if (!object) return {};
  if (rt::Type::Found property = object->GetType().FindMember(name, rt::MemberKind::Property)) return property;
  rt::Type::Found field = object->GetType().FindField(name);
  return field && !field->hidden ? field : rt::Type::Found();
}

rt::Box ReadMember(const rt::Ref<rt::Object>& object, const std::string& name) {
  rt::Type::Found member = RequireMember(object, name);
  return member->Get(rt::Type::Cast(object.Get(), *member.owner));
}

void WriteMember(const rt::Ref<rt::Object>& object, const std::string& name, const rt::Box& value) {
  rt::Type::Found member = RequireMember(object, name);
  member->Set(rt::Type::Cast(object.Get(), *member.owner), value);
}

}  // namespace Quillfox
