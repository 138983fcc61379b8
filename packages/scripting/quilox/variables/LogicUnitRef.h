#pragma once
#include "scripting/quilox/core/ILogicUnit.h"
#include "scripting/quilox/variables/VariableRef.h"

namespace Quillfox {

template <>
inline constexpr const char* kKindName<rt::Ref<IBasicLogicUnit>> = "LogicUnit";
using LogicUnitRef = VariableRef<rt::Ref<IBasicLogicUnit>>;

// Gives the unit of the container that it points at, and none when its target is no container.
class BasicLogicUnitRefType : public IReferenceTypeOf<rt::Ref<IBasicLogicUnit>> {
  RT_OBJECT(BasicLogicUnitRefType)
  rt::Ref<IBasicLogicUnit> GetValue() override;
  // Points at the unit's root object.
  bool SetValue(const rt::Ref<IBasicLogicUnit>& unit) override;
  // Takes a container as well as a unit.
  bool SetRawValue(const rt::Box& value) override;
  void EditorResetValue() override { targetObject = nullptr; }

  rt::Ref<rt::EngineObject> targetObject;

 private:
  bool SetTarget(rt::Ref<rt::EngineObject> target);
};

// Returns the target as a `type`: itself, or the component of a scene object. None for a destroyed target.
rt::Ref<rt::Object> FindOnTarget(const rt::Ref<rt::EngineObject>& target, const rt::Type& type);
template <class T>
rt::Ref<T> FindOnTarget(const rt::Ref<rt::EngineObject>& target) {
  return rt::Cast<T>(FindOnTarget(target, T::StaticType()));
}

}  // namespace Quillfox
