/*
 * Finds, reads and writes members of an object by name for the member sources. ReadMember and
 * WriteMember both go through RequireMember, which turns a failed FindValueMember into an
 * exception, and writes to a transform are checked for finite numbers first.
 */
#include "scripting/quilox/value-sources/MemberSources.h"

#include "engine/scene/Transform.h"

namespace Quillfox {

RT_CLASS(VariablePropValVector2RefType, RT_BASES(VariablePropValRefType<rt::Vector2>));
RT_CLASS(VariablePropValVector3RefType, RT_BASES(VariablePropValRefType<rt::Vector3>));
RT_CLASS(VariablePropValQuaternionRefType, RT_BASES(VariablePropValRefType<rt::Quaternion>));
RT_CLASS(CompValFloatRefType, RT_BASES(CompValRefType<float>));
RT_CLASS(CompValVector3RefType, RT_BASES(CompValRefType<rt::Vector3>));

namespace {

rt::Type::Found RequireMember(const rt::Ref<rt::Object>& object, const std::string& name) {
  if (rt::Type::Found member = FindValueMember(object, name)) return member;
  if (!object) throw VariableInvalidException(fmt::format("there is no object to take \"{}\" from", name));
  throw VariableInvalidException(fmt::format("{} has no member \"{}\"", object->GetType().GetFullName(), name));
}

template <class T>
bool HoldsNonFinite(const rt::Box& value) {
  const T* typed = value.TryGet<T>();
  // The value is viewed as a row of floats, so one bad part is enough to reject it. A box that
  // holds another type gives false.
  return typed && !std::ranges::all_of(std::bit_cast<std::array<float, sizeof(T) / sizeof(float)>>(*typed),
                                       [](float part) { return std::isfinite(part); });
}

// Infinity or not-a-number would stay in the transform, and spread to all that lies below it.
void CheckForTransform(const std::string& name, const rt::Box& value) {
  if (HoldsNonFinite<float>(value) || HoldsNonFinite<rt::Vector2>(value) || HoldsNonFinite<rt::Vector3>(value) ||
      HoldsNonFinite<rt::Quaternion>(value))
    throw rt::ArgumentException(fmt::format("\"{}\" of a transform cannot be infinite or not a number", name));
}

}  // namespace

rt::Type::Found FindValueMember(const rt::Ref<rt::Object>& object, const std::string& name) {
  if (!object) return {};
  // A property wins over a field of the same name, and a hidden field counts as absent.
  if (rt::Type::Found property = object->GetType().FindMember(name, rt::MemberKind::Property)) return property;
  rt::Type::Found field = object->GetType().FindField(name);
  return field && !field->hidden ? field : rt::Type::Found();
}

rt::Box ReadMember(const rt::Ref<rt::Object>& object, const std::string& name) {
  rt::Type::Found member = RequireMember(object, name);
  // The member may be declared by a base type, so the object is cast to the member's owner before
  // access.
  return member->Get(rt::Type::Cast(object.Get(), *member.owner));
}

void WriteMember(const rt::Ref<rt::Object>& object, const std::string& name, const rt::Box& value) {
  rt::Type::Found member = RequireMember(object, name);
  // Checked before Set, so a rejected value leaves the transform as it was.
  if (rt::Is<rt::Transform>(object)) CheckForTransform(name, value);
  member->Set(rt::Type::Cast(object.Get(), *member.owner), value);
}

}  // namespace Quillfox
