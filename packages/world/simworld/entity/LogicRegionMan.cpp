/*
 * Sorts the world's entities by region. The constructor has the registry create a group set that
 * takes its keys from GetRegion, and GetEntities looks up one group in it.
 */
#include "world/simworld/entity/LogicRegionMan.h"

#include "engine/core/Describe.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/internal/WorldLog.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(LogicRegionMan, RT_BASES(rt::IDisposable));

namespace {

// An entity without data gets no key at all, unlike one with an empty name, which gets Default.
std::optional<std::string> GetRegion(const rt::Ref<SWEntity>& ent) {
  const rt::Ref<EntityData>& data = ent->GetEntityData();
  if (data.IsNull()) return std::nullopt;
  const std::string& name = OrEmpty(data->logicRegionName);
  return name.empty() ? LogicRegionNames::Default : name;
}

}  // namespace

LogicRegionMan::LogicRegionMan(const rt::Ref<EntityRegistry>& registry)
    : _groupSet(registry->CreateGroupSet<std::string>(GROUP_SET_NAME, &GetRegion)) {}

rt::Ref<EntityGroup> LogicRegionMan::GetEntities(const std::string& regionName) const {
  // The lookup still goes on. GetRegion gives no empty key, so no entity is sorted under that
  // name.
  if (regionName.empty()) GetWorldLogger()->Error("regionName 为空");
  return _groupSet->GetGroup(regionName);
}

}  // namespace Kestrum::Nimbo::SimWorld
