/*
 * Lets a variable hold a logic unit by way of a scene object or component. BasicLogicUnitRefType
 * stores only that target and looks the unit up on each read, so the result follows the target's
 * components.
 */
#include "scripting/quilox/variables/LogicUnitRef.h"

#include "scripting/quilox/variables/Definitions.h"
#include "scripting/quilox/variables/EventDefinition.h"

namespace Quillfox {

// Has to precede the macro below, which instantiates the code that asks for it.
template <>
struct StartingSource<rt::Ref<IBasicLogicUnit>> : std::type_identity<BasicLogicUnitRefType> {};
QUILLFOX_DEFINE_VARIABLE(rt::Ref<IBasicLogicUnit>)

rt::Ref<rt::Object> FindOnTarget(const rt::Ref<rt::EngineObject>& target, const rt::Type& type) {
  if (!target) return nullptr;
  // A scene object is searched for a component, while any other target has to be of the type
  // itself.
  if (auto object = rt::Cast<rt::SceneObject>(target)) return object->GetComponent(type);
  return target->GetType().IsSubclassOf(type) ? target : nullptr;
}

rt::Ref<IBasicLogicUnit> BasicLogicUnitRefType::GetValue() {
  auto container = FindOnTarget<ILogicUnitContainer>(targetObject);
  return container ? container->GetLogicUnit() : nullptr;
}

bool BasicLogicUnitRefType::SetValue(const rt::Ref<IBasicLogicUnit>& unit) {
  // Checked before the target changes, so a refused unit leaves the old one in place.
  if (unit && !unit->GetRootObject()) throw rt::NullReferenceException("RootObject is null");
  return SetTarget(unit ? unit->GetRootObject() : nullptr);
}

bool BasicLogicUnitRefType::SetRawValue(const rt::Box& value) {
  // A container becomes the target directly. Other values go to the base, which casts them to a
  // unit and calls SetValue above.
  if (value.Is<ILogicUnitContainer>()) return SetTarget(value.Get<rt::Ref<rt::EngineObject>>());
  return IReferenceTypeOf::SetRawValue(value);
}

bool BasicLogicUnitRefType::SetTarget(rt::Ref<rt::EngineObject> target) {
  if (targetObject == target) return false;
  targetObject = std::move(target);
  NotifyValueChanged();
  return true;
}

RT_CLASS(BasicLogicUnitRefType, RT_BASES(IReferenceTypeOf<rt::Ref<IBasicLogicUnit>>), RT_FIELD(targetObject));

}  // namespace Quillfox
