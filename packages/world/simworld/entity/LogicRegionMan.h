#pragma once
#include "world/simworld/KnownNames.h"
#include "world/simworld/entity/EntityRegistry.h"

namespace Kestrum::Nimbo::SimWorld {

// The names of the regions into which a game can sort its entities.
class LogicRegionNames : public KnownNames<LogicRegionNames> {
 public:
  static constexpr const char* Default = "Default";
  static std::vector<std::string> GetDefaults() { return {Default}; }
};

// The world's entities by the region that their data names. Without a name an entity is in the default region.
class LogicRegionMan : public rt::Object, public rt::IDisposable {
  RT_OBJECT(LogicRegionMan)
  static constexpr const char* GROUP_SET_NAME = "LogicRegions";
  explicit LogicRegionMan(const rt::Ref<EntityRegistry>& registry);

  // Returns an empty group for a region without entities. An empty name is logged as well.
  rt::Ref<EntityGroup> GetEntities(const std::string& regionName) const;
  // To be called when the entity's data names another region.
  void RefreshGroup(const rt::Ref<SWEntity>& ent) { _groupSet->Refresh(ent); }
  void Dispose() override { _groupSet->Dispose(); }

 private:
  const rt::Ref<EntityRegistry::GroupSet<std::string>> _groupSet;
};

}  // namespace Kestrum::Nimbo::SimWorld
