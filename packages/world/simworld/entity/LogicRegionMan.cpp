#include "world/simworld/entity/LogicRegionMan.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/internal/KnownNames.h"
#include "world/simworld/internal/WorldLog.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(LogicRegionMan, RT_BASES(rt::IDisposable));

namespace {

KnownNames& Names() {
  static KnownNames names({LogicRegionNames::Default});
  return names;
}
const rt::StateReset reset(rt::Until::ProcessEnds, &LogicRegionNames::ResetToDefaults);

std::optional<std::string> GetRegion(const rt::Ref<SWEntity>& ent) {
  const rt::Ref<EntityData>& data = ent->GetEntityData();
  if (data.IsNull()) return std::nullopt;
  const std::string& name = OrEmpty(data->logicRegionName);
  return name.empty() ? LogicRegionNames::Default : name;
}

}  // namespace

const std::vector<std::string>& LogicRegionNames::GetAvailableNames() { return Names().Get(); }

void LogicRegionNames::ResetToDefaults() { Names().Reset(); }

void LogicRegionNames::AddCustomName(const std::string& name) { Names().Add(name); }

void LogicRegionNames::AddCustomNames(std::span<const std::string> names) {
  for (const std::string& name : names) AddCustomName(name);
}

std::string LogicRegionNames::FixErrorName(const std::string& value, const std::string& defaultValue) {
  return Names().Fix(value, defaultValue);
}

LogicRegionMan::LogicRegionMan(const rt::Ref<EntityRegistry>& registry)
    : _groupSet(registry->CreateGroupSet<std::string>(GROUP_SET_NAME, &GetRegion)) {}

rt::Ref<EntityGroup> LogicRegionMan::GetEntities(const std::string& regionName) const {
  if (regionName.empty()) GetWorldLogger()->Error("regionName 为空");
  return _groupSet->GetGroup(regionName);
}

}  // namespace Kestrum::Nimbo::SimWorld
