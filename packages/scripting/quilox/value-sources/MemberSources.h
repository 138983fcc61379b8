#pragma once
#include "engine/core/Describe.h"
#include "scripting/quilox/variables/VariableRef.h"

// Value sources over a property or field of an object, found by its described name: "position", "anchorMax".
namespace Quillfox {

// A missing object or member is a VariableInvalidException.
rt::Box ReadMember(const rt::Ref<rt::Object>& object, const std::string& name);
void WriteMember(const rt::Ref<rt::Object>& object, const std::string& name, const rt::Box& value);
// Returns the property or public field of that name; nothing when the object is absent or has none.
rt::Type::Found FindValueMember(const rt::Ref<rt::Object>& object, const std::string& name);

// It announces the changes that are made through it, not those that others make to the object.
template <class T>
class MemberRefType : public IReferenceTypeOf<T> {
 public:
  T GetValue() final { return ReadMember(this->GetTarget(), propertyName).template Get<T>(); }
  bool SetValue(const T& value) final {
    rt::Ref self(this);
    if (SameValue(GetValue(), value)) return false;
    WriteMember(this->GetTarget(), propertyName, value);
    this->NotifyValueChanged();
    return true;
  }
  bool GetIsReadOnly() const final {
    rt::Type::Found member = FindValueMember(this->GetTarget(), propertyName);
    return member && member->readOnly;
  }

  std::string propertyName;
  RT_TEMPLATE_OBJECT(MemberRefType, RT_BASES(IReferenceTypeOf<T>), RT_FIELD(propertyName))
};

// A member of the object that another variable holds at the moment. That variable is initialised with this source.
template <class T>
class VariablePropValRefType : public MemberRefType<T> {
 public:
  void Initialize(const InitializeContext& ctx, bool onlyEssentials) final {
    if (variable) variable->Initialize(ctx.WithName("variable"), onlyEssentials);
  }
  bool GetIsValid() const final { return variable && variable->GetIsValid() && !this->propertyName.empty(); }
  rt::Ref<rt::Object> GetTarget() const final { return variable ? variable->GetRawValue().GetObject() : nullptr; }

  rt::Ref<VariableReferenceBase> variable;
  RT_TEMPLATE_OBJECT(VariablePropValRefType, RT_BASES(MemberRefType<T>), RT_FIELD(variable).With(rt::ByReference))
};

class VariablePropValVector2RefType : public VariablePropValRefType<rt::Vector2> {
  RT_OBJECT(VariablePropValVector2RefType)
};
class VariablePropValVector3RefType : public VariablePropValRefType<rt::Vector3> {
  RT_OBJECT(VariablePropValVector3RefType)
};
class VariablePropValQuaternionRefType : public VariablePropValRefType<rt::Quaternion> {
  RT_OBJECT(VariablePropValQuaternionRefType)
};

// A member of a component.
template <class T>
class CompValRefType : public MemberRefType<T> {
 public:
  bool GetIsValid() const final { return bool(FindValueMember(targetObject, this->propertyName)); }
  rt::Ref<rt::Object> GetTarget() const final { return targetObject; }

  rt::Ref<rt::EngineObject> targetObject;
  RT_TEMPLATE_OBJECT(CompValRefType, RT_BASES(MemberRefType<T>), RT_FIELD(targetObject))
};

class CompValFloatRefType : public CompValRefType<float> {
  RT_OBJECT(CompValFloatRefType)
};
class CompValVector3RefType : public CompValRefType<rt::Vector3> {
  RT_OBJECT(CompValVector3RefType)
};

}  // namespace Quillfox
