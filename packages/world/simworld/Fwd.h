#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/Enum.h"
#include "engine/core/Object.h"

// What the folders of the simulated world know of each other without including each other. Whoever adds a class that
// another folder's headers name, adds it here.
namespace rt {
class SceneObject;
class Transform;
}  // namespace rt

namespace Kestrum::Nimbo::SimWorld {

// A text of a stored record. An absent one is stored otherwise than an empty one, and only equals another absent one.
using RecordText = std::optional<std::string>;
// Returns the text, empty when it is absent.
inline const std::string& OrEmpty(const RecordText& text) {
  static const std::string none;
  return text ? *text : none;
}

// The same for a list.
template <class T>
using RecordList = std::optional<std::vector<T>>;
template <class T>
const std::vector<T>& OrEmpty(const RecordList<T>& list) {
  static const std::vector<T> none;
  return list ? *list : none;
}

// The world and its services.
class IProcessor;
class SimWorldMan;
class RunningTask;
template <class T>
struct ResultWithOptionTask;
class IError;

// Clocks.
class TimeZone;
class TimeZoneMan;
class TimeZoneMember;

// Entities and what they are made of.
class SWEntity;
class EntityConf;
class EntityControllerBase;
class EntityData;
class EntityChildData;
class EntityPropertyData;
class EntityTransformData;
class EntityProperties;
class EntityTimers;
class EntitySpawner;
class EntityRegistry;
class EntityGroup;
class LogicRegionMan;
class IEntityProvider;
class IEntityLifeCycleMan;
class IEntityConfSection;
class EntityPersistenceConf;
class SaveToDataBagConf;
class EntityPersistenceController;
class DataBagData;
class DataBagRC;  // a counted reference to a data bag, and an IDisposable
struct EntitySpawnOptions;

// Reactions.
class IEntityActionConf;
class EntityFilterConf;
namespace EntityConditions {
class IEntityCondition;
}
namespace EntityReactions {
class IEntityTrigger;
class EntityReactionConf;
}  // namespace EntityReactions
using EntityConditions::IEntityCondition;
using EntityReactions::EntityReactionConf;
using EntityReactions::IEntityTrigger;

// Stages.
class SimWorldStage;
class StageRegistry;
class IStageModule;
class IStageModuleConf;
class IStageSerializer;
class InMemoryDatabase;

enum class StageEntityKind : int32_t {
  Common = 0,  // spawned while the world runs
  Preset = 1,  // placed with the scene
};
RT_ENUM(StageEntityKind, Common, Preset)

enum class EntityChildKind : uint8_t { None = 0, Slot = 1, HardLink = 2 };
RT_ENUM(EntityChildKind, None, Slot, HardLink)

enum class EntityRaycastPriority : int32_t { Low = 0, Normal = 1, High = 2 };
RT_ENUM(EntityRaycastPriority, Low, Normal, High)

// What a reset of a transform sets. Flags.
enum class ResetTransformPolicy : int32_t {
  None = 0,
  Position = 1,
  Rotation = 2,
  Scale = 4,
  All = 15,
  AllButPosition = 14,
  Dont = 32768,
};
RT_ENUM(ResetTransformPolicy, None, Position, Rotation, Scale, All, AllButPosition, Dont)
inline bool Has(ResetTransformPolicy policy, ResetTransformPolicy part) { return int32_t(policy) & int32_t(part); }

namespace Slots {
class SlotConf;
class SlotGroupConf;
class ISlotIOConf;
class EntityPlacementController;
}  // namespace Slots

namespace Matters {
class IMatterProvider;
class MatterContainerGroupConf;
}  // namespace Matters

namespace Crafting {
class EntityCraftingConf;
}

}  // namespace Kestrum::Nimbo::SimWorld
