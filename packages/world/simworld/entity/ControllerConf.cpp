/*
 * Holds one table for the process that leads from a base class of controllers, and then from a
 * class of records, to the controller class. DataDriven fills it through For and Map while it
 * drives records, and Resolve reads it.
 */
#include "world/simworld/entity/ControllerConf.h"

#include <memory>

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "saving/stowbin-hybrid/Marks.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(IDataDriven);
RT_CLASS(IEntityMember);
RT_CLASS(ICreateEntityControllerSimple);
RT_CLASS(ICreateEntityController, RT_BASES(ICreateEntityControllerSimple));
RT_CLASS(ICreateEntityControllerAndMap, RT_BASES(ICreateEntityController));

namespace {

rt::Ref<rt::Module> ModuleToWatch(const rt::Type& type) { return type.IsUnloadable() ? &type.GetModule() : nullptr; }
// A reference that was never set is not gone. Only one that was set and has since lost its module
// is.
bool IsGone(const rt::Ref<rt::Module>& module) { return !module.IsNull() && !module; }

std::unordered_map<const rt::Type*, std::unique_ptr<ControllerConfClassMapper::ConfClassMapper>> mappers;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { mappers.clear(); });

}  // namespace

const rt::Type* ControllerConfClassMapper::ConfClassMapper::Resolve(const rt::Type& confType) const {
  auto found = _entries.find(&confType);
  // The entry holds the controller class as a bare pointer, which must not be handed out once the
  // code behind it is unloaded.
  if (found == _entries.end() || IsGone(found->second.confModule) || IsGone(found->second.controllerModule))
    return nullptr;
  return found->second.controllerType;
}

ControllerConfClassMapper::ConfClassMapper& ControllerConfClassMapper::ConfClassMapper::Map(
    const rt::Type& confType, const rt::Type& controllerType) {
  // Checked before the entry is written, so a refused pair leaves an earlier one intact. Mapping a
  // class again replaces its entry.
  if (!controllerType.IsSubclassOf(_baseType)) throw rt::InvalidCastException("controllerType");
  _entries[&confType] = {&controllerType, ModuleToWatch(confType), ModuleToWatch(controllerType)};
  return *this;
}

ControllerConfClassMapper::ConfClassMapper* ControllerConfClassMapper::For(const rt::Type& baseControllerType,
                                                                           bool createIfNull) {
  auto found = mappers.find(&baseControllerType);
  if (found != mappers.end()) return found->second.get();
  if (!createIfNull) return nullptr;
  return mappers.emplace(&baseControllerType, std::make_unique<ConfClassMapper>(baseControllerType))
      .first->second.get();
}

}  // namespace Kestrum::Nimbo::SimWorld
