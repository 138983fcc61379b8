#pragma once
#include <fmt/format.h>

#include <algorithm>

#include "world/simworld/SimWorldMan.h"
#include "world/simworld/automations/EntityProperties.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/data/EntityData.h"

namespace test {

// What lies about in the kitchen that runs.
struct Toys {
  using SWEntity = Kestrum::Nimbo::SimWorld::SWEntity;
  using RecordText = Kestrum::Nimbo::SimWorld::RecordText;

  static std::vector<rt::Ref<SWEntity>> GetEntities() {
    std::vector<rt::Ref<SWEntity>> found;
    for (const auto& [id, entity] : *Kestrum::Nimbo::SimWorld::SimWorldMan::GetEntityRegistry()->GetEntities())
      if (!entity->GetDestroyed()) found.push_back(entity);
    return found;
  }
  template <class T>
  static T GetProperty(const rt::Ref<SWEntity>& entity, const char* name) {
    using Property = Kestrum::Nimbo::SimWorld::EntityProps::ValueProperty<T>;
    return rt::Cast<Property>(entity->properties->GetProperty(name))->GetValue();
  }
  // The toys with their places: "orange at 4.9 1.1 0.7 in blender 0 Parented".
  static std::vector<std::string> GetInventory() {
    std::vector<std::string> lines;
    for (const rt::Ref<SWEntity>& entity : GetEntities()) {
      const rt::Vector3 place = entity->GetTransform()->GetPosition();
      lines.push_back(entity->GetEntityId() + fmt::format(" at {:.1f} {:.1f} {:.1f}", place.x, place.y, place.z) +
                      DescribeUse(entity) + " " + entity->GetEntityData()->GetCurrentState().value_or(""));
    }
    std::ranges::sort(lines);
    return lines;
  }
  // " in blender 1 with 1 orange-juice".
  static std::string DescribeUse(const rt::Ref<SWEntity>& entity) {
    const auto& link = entity->GetEntityData()->parentInfo;
    const auto parent = Kestrum::Nimbo::SimWorld::SimWorldMan::GetEntityRegistry()->GetEntity(link.parentId);
    std::string text;
    if (parent) text = " in " + parent->GetEntityId() + " " + std::to_string(link.parentData.SlotIndex);
    if (entity->GetEntityId() != "cup") return text;
    return text + " with " + std::to_string(GetProperty<int>(entity, "Fill")) + " " +
           GetProperty<RecordText>(entity, "Holds").value_or("");
  }
};

}  // namespace test
