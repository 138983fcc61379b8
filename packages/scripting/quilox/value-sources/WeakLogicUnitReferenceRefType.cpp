/*
 * Reads a logic unit through its stored id and writes by storing the id of the given unit.
 */
#include "scripting/quilox/value-sources/WeakLogicUnitReferenceRefType.h"

#include "engine/core/Describe.h"
#include "scripting/quilox/logics/LogicUnitMaster.h"

namespace Quillfox {

RT_CLASS(WeakLogicUnitReferenceRefType, RT_BASES(IReferenceTypeOf<rt::Ref<IBasicLogicUnit>>), RT_FIELD(idRef));

rt::Ref<IBasicLogicUnit> WeakLogicUnitReferenceRefType::GetValue() {
  return idRef.empty() ? nullptr : LogicUnitMaster::Get(idRef);
}

bool WeakLogicUnitReferenceRefType::SetValue(const rt::Ref<IBasicLogicUnit>& unit) {
  // Null is stored as an empty id, which GetValue turns back into null without asking
  // LogicUnitMaster.
  std::string id = unit ? unit->GetId() : "";
  if (id == idRef) return false;
  idRef = std::move(id);
  NotifyValueChanged();
  return true;
}

}  // namespace Quillfox
