#include "scripting/quilox/value-sources/WeakLogicUnitReferenceRefType.h"

#include "engine/core/Describe.h"
#include "scripting/quilox/logics/LogicUnitMaster.h"

RT_CLASS(Quillfox::WeakLogicUnitReferenceRefType,
         RT_BASES(Quillfox::IReferenceTypeOf<rt::Ref<Quillfox::IBasicLogicUnit>>), RT_FIELD(idRef));

namespace Quillfox {

rt::Ref<IBasicLogicUnit> WeakLogicUnitReferenceRefType::GetValue() {
  return idRef.empty() ? nullptr : LogicUnitMaster::Get(idRef);
}

bool WeakLogicUnitReferenceRefType::SetValue(const rt::Ref<IBasicLogicUnit>& unit) {
  std::string id = unit ? unit->GetId() : "";
  if (id == idRef) return false;
  idRef = std::move(id);
  NotifyValueChanged();
  return true;
}

}  // namespace Quillfox
