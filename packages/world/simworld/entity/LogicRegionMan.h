#pragma once
#include <span>

#include "world/simworld/entity/EntityRegistry.h"

namespace Kestrum::Nimbo::SimWorld {

// The names of the regions into which a game can sort its entities. Letter case counts.
class LogicRegionNames {
 public:
  static constexpr const char* Default = "Default";

  static const std::vector<std::string>& GetAvailableNames();
  static void ResetToDefaults();
  // A name that is there already stays where it is.
  static void AddCustomName(const std::string& name);
  static void AddCustomNames(std::span<const std::string> names);
  // Returns the value if it is a known name, else the default.
  static std::string FixErrorName(const std::string& value, const std::string& defaultValue);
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
