#include <fmt/format.h>
#include <gtest/gtest.h>

#include <cstring>

#include "engine/core/TypeRegistry.h"
#include "engine/core/text/Text.h"
#include "engine/text/DateTime.h"
#include "saving/stowbin-hybrid/StowbinSerializer.h"
#include "world/simworld/automations/EntityActions.h"
#include "world/simworld/automations/EntityConditions.h"
#include "world/simworld/automations/EntityFilters.h"
#include "world/simworld/automations/EntityProperties.h"
#include "world/simworld/automations/EntityReactions.h"
#include "world/simworld/automations/Interactions.h"
#include "world/simworld/camera/PhysicsCasters.h"
#include "world/simworld/crafting/CompositeRecipe.h"
#include "world/simworld/crafting/CraftWorkflow.h"
#include "world/simworld/crafting/EntityRecipe.h"
#include "world/simworld/crafting/MatterRecipe.h"
#include "world/simworld/drag/DragHoverDetection.h"
#include "world/simworld/drag/DragKinds.h"
#include "world/simworld/drag/EntityDragController.h"
#include "world/simworld/drag/EntitySlide.h"
#include "world/simworld/drag/EntityTouchConf.h"
#include "world/simworld/drag/LifeLikeRigidbody.h"
#include "world/simworld/drag/PhantomDrag.h"
#include "world/simworld/drag/ProxyDrag.h"
#include "world/simworld/entity/EntityConf.h"
#include "world/simworld/entity/EntitySpawningGroup.h"
#include "world/simworld/entity/controllers/EntityLayerController.h"
#include "world/simworld/entity/controllers/EntityTransformController.h"
#include "world/simworld/entity/data/EntityPersistenceData.h"
#include "world/simworld/matter/MatterConf.h"
#include "world/simworld/matter/MatterContainers.h"
#include "world/simworld/matter/MatterPresenters.h"
#include "world/simworld/settings/PhysicsSettings.h"
#include "world/simworld/slots/BoundsAreaSlot.h"
#include "world/simworld/slots/EntityPoppers.h"
#include "world/simworld/slots/SlotKinds.h"
#include "world/simworld/slots/TriggerSlot.h"
#include "world/simworld/stage/StageData.h"

// The bytes of all stored records of the simulated world.
namespace Kestrum::Nimbo::SimWorld {
namespace {

using rt::New;
using rt::Ref;
using Stowbin::StowbinSerializer;
using Bytes = std::vector<uint8_t>;

// ---- The table of examples. Whoever adds a record with a known form, adds a row.

struct Row {
  const char* name;
  rt::Box value;
  // "00*3" is 00 00 00, and "'size'" the text's letters.
  const char* hex;
  const rt::Type* declared = nullptr;  // a union that the value is written as
};

template <class T, class F>
Ref<T> With(F fill) {
  auto record = New<T>();
  fill(*record);
  return record;
}

Ref<StageData> StageWithDeleted(std::vector<uint32_t> ids) {
  auto stage = New<StageData>();
  stage->SetDeletedPresetEntities(New<Keelmoor::List<uint32_t>>(std::move(ids)));
  return stage;
}

Ref<EntityPersistenceData> BagPersistence() {
  auto data = New<EntityPersistenceData>();
  data->SetMode(EntityPersistenceConf::Mode::DataBag);
  return data;
}

Ref<Slots::SlotGroupConf> OneSelfSlot() {
  auto slot = New<Slots::SlotConf>();
  slot->ioConf = New<Slots::SelfSlotIOConf>();
  slot->index = 2;
  auto group = New<Slots::SlotGroupConf>();
  group->slots = {slot};
  return group;
}

Ref<EntityDragConf> BareDrag() {
  auto conf = New<EntityDragConf>();
  conf->resetPolicyOnDrag = ResetTransformPolicy::All;
  return conf;
}

Ref<Crafting::EntityCraftingConf> OneWorkflow() {
  auto workflow = New<Crafting::CompositeRecipeCraftWorkflowConf>();
  workflow->_name = "w";
  auto crafting = New<Crafting::EntityCraftingConf>();
  crafting->workflows->push_back(workflow);
  return crafting;
}

Ref<SaveToDataBagConf> ConfOfBag() {
  auto conf = New<SaveToDataBagConf>();
  conf->dataBagId = "bag";
  conf->ensureUniqueness = true;
  return conf;
}

// Sets a member that only content sets.
template <class T>
Ref<T> Authored(Ref<T> record, const char* field, const rt::Box& value) {
  const rt::Type& type = record->GetType();
  auto found = type.FindField(field);
  found.member->Set(type.Adjust(rt::Type::Cast(&*record, type), *found.owner), value);
  return record;
}

Ref<EntitySpawningConf> SpawningWithoutArea() {
  auto conf = New<EntitySpawningConf>();
  conf->spawnArea = nullptr;
  return conf;
}

Ref<EntitySpawningGroupConf> AbsentSpawnings() {
  auto group = New<EntitySpawningGroupConf>();
  group->confs.reset();
  return group;
}

Ref<Crafting::CompositeRecipeGroupAssetRef> GroupWithOneRecipe() {
  auto recipe = New<Crafting::CompositeRecipe>();
  recipe->SetCraftTime(1.5f);
  auto group = New<Crafting::CompositeRecipeGroup>();
  group->Add(recipe);
  return Authored(New<Crafting::CompositeRecipeGroupAssetRef>(), "_asset", group);
}

Ref<Matters::MatterContainerSectionData> SavedMatter() {
  auto data = New<Matters::MatterContainerData>();
  data->SetMatterId("tea");
  data->SetAmount(2);
  auto section = New<Matters::MatterContainerSectionData>();
  section->GetDataList()->Add(data);
  return section;
}

std::vector<Row> Examples() {
  using namespace EntityConditions;
  using namespace EntityReactions;
  const rt::Type* action = &IEntityActionConf::StaticType();
  return {
      // Reactions.
      {"reaction", New<EntityReactionConf>(), "04 04 04 01 04 FF*4 00*4 FF 00*4"},
      {"hover trigger", New<EntityDragHoverTrigger>(), "02 00", &IEntityTrigger::StaticType()},
      {"state trigger", With<EntityStateChangeTrigger>([](auto& t) { t.entityState = "Drop"; }),
       "01 0C FB FF*3 04 00*3 'Drop'"},
      {"transition trigger",
       With<EntityStateTransitionTrigger>([](auto& t) { t.phase = EntityStateTransitionTrigger::Phase::Out; }),
       "02 04 04 01 00*3 FF*4"},
      {"trigger with argument", With<EntityCustomEventTriggerWithArg>([](auto& t) { t.invertMatchResult = true; }),
       "09 04 04 04 04 01 FF*8 00*4 01", &IEntityTrigger::StaticType()},
      {"radio trigger without a context", New<RadioTrigger>(), "05 04 04 00 01 01 FF*8 00*2"},
      {"stop dragging", New<StopDraggingActionConf>(), "0E 00", action},
      {"trigger a reaction", New<TriggerReactionActionConf>(), "01 04 FF*4"},
      {"cancel a craft", New<CancelCraftActionConf>(), "02 01 04 00 FF*4"},
      {"emit radio", New<EmitRadioActionConf>(),
       "03 06 04 04 04 00 0C 01 FF*8 00 00 80 BF 00 00 80 3F 00 00 80 3F 00 00 80 3F 00", action},
      {"control a logic unit", New<ControlLogicUnitActionConf>(), "05 00 04 01 04 04 00*4 01 00*8"},
      {"set a text", New<SetStringPropertyActionConf>(), "13 02 04 04 FF*8", action},
      {"unwrap", New<TriggerUnwrapActionConf>(), "14 02 01 04 00 FF*4", action},
      {"actions on ready", New<ActionsOnReadyConf>(), "01 04 00*4"},
      {"filter", New<EntityFilterConf>(), "03 04 04 01 00*9"},
      {"filter by tags", New<FilterByEntityTags>(), "03 02 04 04 FF*8", &IEntityFilterRule::StaticType()},
      {"filter by variants",
       With<FilterByEntityIdAdvance>([](auto& f) { f.toExclude = std::vector<EntityFilterIdPair>(1); }),
       "02 04 0F FF*4 01 00*3 02 04 04 FF*8"},
      {"matter filter", New<Matters::MatterFilterConf>(), "03 04 04 01 00*9"},
      {"conditions", With<And>([](auto& c) {
         c.conditions = std::vector<Ref<IEntityCondition>>{New<FilterCondition>(), New<Not>()};
       }),
       "00 01 0C 02 00*3 0B 01 01 FF 02 01 01 FF", &IEntityCondition::StaticType()},
      {"no conditions", New<Or>(), "01 04 FF*4"},
      {"check a number", With<CheckIntPropertyValue>([](auto& c) {
         c.mode = CheckIntPropertyValue::Mode::GreaterThanEqual;
         c.targetValue = 10;
       }),
       "03 04 04 04 FF*4 03 00*3 0A 00*3"},
      {"check a fraction", With<CheckFloatPropertyValue>([](auto& c) {
         c.mode = CheckFloatPropertyValue::Mode::LessThan;
         c.targetValue = 1.5f;
       }),
       "03 04 04 04 FF*4 00 00 C0 3F 01 00*3"},
      {"check the state", With<CheckEntityState>([](auto& c) { c.targetState = "ab"; }), "01 0A FD FF*3 02 00*3 'ab'"},
      {"check children", With<CheckSlotChildrenByFilter>([](auto& c) {
         c.slotIndex = 1;
         c.mode = CheckSlotChildrenByFilter::Mode::All;
       }),
       "04 04 01 04 01 01 00*3 FF 01 00*3 00"},
      {"count children", With<CheckSlotChildrenCount>([](auto& c) { c.slotIndex = 1; }),
       "04 01 04 04 04 FF 01 00*3 00*8"},
      {"check matter", New<MatterFilterCondition>(), "02 04 01 FF*4 FF"},
      // What is touched.
      {"touch", New<EntityTouchConf>(), "05 00 01 00 01 04 FF FF 00*4"},
      {"tap", With<EntityTouchConf::TapData>([](auto& t) { t.holdMode = EntityTouchConf::TapData::HoldMode::Enable; }),
       "09 04 04 04 01 04 00 04 04 04 00*12 00 00*4 00*8 01 00*3"},
      {"lifelike body", New<LifeLikeRigidbodyConf>(), "08 00", &IEntityConfSection::StaticType()},
      {"sphere caster", With<SphereCaster>([](auto& c) { c.radius = 1; }), "02 01 04 00 00 80 3F",
       &IPhysicsCaster::StaticType()},
      {"ray caster", New<RayCaster>(), "00 00", &IPhysicsCaster::StaticType()},
      // What is saved of entities.
      {"parent link", EntityParentData{3, EntityChildKind::Slot}, "03 00 00 00 01 00 00 00"},
      {"identity", EntityIdentityData{}, "02 04 04 FF*8"},
      {"bag pointer", DataBagPointerData{}, "03 FF*4 00 00*4"},
      {"transform", New<EntityTransformData>(rt::Vector3{1, 2, 3}, rt::Quaternion::Identity(), rt::Vector3::One()),
       "03 0C 10 0C 00 00 80 3F 00 00 00 40 00 00 40 40 00*12 00 00 80 3F 00 00 80 3F 00 00 80 3F 00 00 80 3F"},
      {"properties", New<EntityPropertyData>(), "05 04 04 04 04 04 00*20"},
      {"entity", New<EntityData>(), "08 0B 04 00 00 00 01 04 04 02 04 04 FF*8 FF*4 FF FF*4 00*4"},
      {"entity link", New<EntityChildData>(), "03 08 01 0A 00*8 FF 03 FF*4 00 00*4"},
      {"new stage", New<StageData>(), "01 04 00*4"},
      {"stage with two deleted", StageWithDeleted({7, 9}), "01 0C 02 00*3 07 00*3 09 00*3"},
      {"persistence", BagPersistence(), "03 00 01 01 02 FF"},
      {"reset", New<EntityPersistenceResetAfterSeconds>(), "00 02 08 04 00*12", &IEntityPersistenceData::StaticType()},

      // Slots.
      {"slot group", OneSelfSlot(), "01 0F 01 00*3 03 02 01 04 04 00 FF 02 00*3"},
      {"no slots", New<Slots::SlotGroupConf>(), "01 04 FF*4"},
      {"basic slot", New<Slots::BasicSlotIOConf>(),
       "19 04 10 01*5 00*13 04 00 01 00 01 0F 00*3 F7 FF*3 08 00*3 'Parented' FF*5 FF*4 00 00"},
      {"area slot", New<Slots::BoundsAreaIOConf>(),
       "DF 04 10 01*5 00*13 04 00 00 01 00 0C 01 00*195 04 0F 00*3 F7 FF*3 08 00*3 'Parented' FF*5 FF*4 00 00*12 00 "
       "00*4"},
      {"piling slot", New<Slots::StackingSlotIOConf>(),
       "19 04 10 01*5 00*13 04 00 00 04 0C 0F 00*3 F7 FF*3 08 00*3 'Parented' FF*5 FF*4 01 00*3 00*12"},
      {"trigger slot", New<Slots::OnTriggerEnterIOConf>(),
       "16 04 10 01*5 00*13 04 00 0F 00*3 F7 FF*3 08 00*3 'Parented' FF*5 FF*4"},
      {"popper", New<Slots::BasicEntityPopperConf>(), "00 05 04 01 00 04 0C 00*5 01 00*3 00*12",
       &Slots::IEntityPopperConf::StaticType()},
      {"hovering slot", New<Slots::HoveringEntityIOConf>(), "07 04 10 01*5 0F 00*3 F7 FF*3 08 00*3 'Parented' FF*5"},
      // Drags. The bytes of BareDrag's policy are nowhere.
      {"drag", BareDrag(), "00 09 01 01 0C 01 04 04 01 01 01 FF*2 00*12 00 00*8 01 FF*2",
       &EntityMoveConf::StaticType()},
      {"slide", New<EntitySlideConf>(), "01 04 01 0C 00 04 00*13 FF*4", &EntityMoveConf::StaticType()},
      {"phantom drag", New<PhantomDragConf>(), "02 09 01 01 0C 01 04 04 01 01 01 FF*2 00*12 00 00*8 01 FF*2",
       &EntityMoveConf::StaticType()},
      {"proxy drag", With<ProxyDragConf>([](auto& c) { c.proxySelector = New<SpawnerProxyDragSelector>(); }),
       "03 01 0B 00 01 08 02 01 04 00 FF*4", &EntityMoveConf::StaticType()},
      {"planes", With<PlanesDragCalculator>([](auto& c) { c.dragPlanes->resize(3); }), "01 04 03 00*3"},
      {"screen limit", New<ScreenDragLimit>(), "07 04*7 FF*4 1E 00*3 1E 00*3 00*12 00 00 80 3F"},
      {"release handler", New<DefaultDragReleaseHandler>(), "00 00", &IDragReleaseHandler::StaticType()},
      {"result handler", New<LifeLikeDragResultHandler>(), "00 02 01 04 00*5", &IDragResultHandler::StaticType()},
      {"stage's drags", New<EntityDragSettingsConf>(), "00 04 02 09 07 01 00 00 00 02 01 04 00*5 00 01 04 FF*4 FF",
       &IStageModuleConf::StaticType()},
      {"drag settings", New<EntityDragControllerBase::Settings>(), "02 01 04 9A 99 99 3E",
       &Settings::ISettingsSection::StaticType()},
      {"hover detection", New<DragHoverDetectionConf>(), "01 04 04 00 04 01 00 00 00 3F FF*5",
       &IEntityConfSection::StaticType()},
      // What an entity can do.
      {"number property", Authored(New<EntityProps::FloatProperty>(), "_name", "size"),
       "01 15 0C 00*9 04 00*9 04 FB FF*3 04 00*3 'size' FF*4 00*4", &EntityProps::IEntityProperty::StaticType()},
      {"switch property", Authored(New<EntityProps::BoolProperty>(), "_name", "on"),
       "20 0A 00*9 04 00*9 04 00*9 04 04 FD FF*3 02 00*3 'on' FF*4 00*12"},
      {"trigger property", Authored(New<EntityProps::TriggerProperty>(), "_name", "tap"),
       "1F 0B 00*29 04 FC FF*3 03 00*3 'tap' 00*4"},
      {"spawning without area", SpawningWithoutArea(),
       "10 04 00 04 04 00 01 01 04 04 0C 0C 0C 04 0C 0C 0C FF*14 00*84"},
      {"no spawnings", New<EntitySpawningGroupConf>(), "01 04 00*4"},
      {"absent spawnings", AbsentSpawnings(), "01 04 FF*4"},
      {"interactor", Authored(Authored(New<InteractorStore>(), "_useDynamicId", true), "_id", 300),
       "03 01 01 04 00 01 2C 01 00 00"},
      {"player", Authored(Authored(New<InteractorStore>(), "isPlayer", true), "_id", 7), "07 03 01 01 04 01 00 07 00*3",
       &IEntityConfSection::StaticType()},
      {"range display", New<RangeInteractionDisplay>(), "01 0D 04 04 00*9 01 04 00*8 FF 00 00 80 3F",
       &InteractionDisplayBase::StaticType()},
      // Matter.
      {"matter", With<Matters::MatterConf>([](auto& m) { m.matterId = "water"; }),
       "06 0D 04 04 04 00 04 FA FF*3 05 00*3 'water' FF*8 00*8"},
      {"matter with a look", With<Matters::MatterConf>([](auto& m) { m.AddSection(New<MatterAppearance>()); }),
       "06 04 04 04 04 00 1D FF*12 00*4 01 00*3 00 03 04 10 00 00*20"},
      {"matter rule", New<Matters::FilterByMatterType>(), "01 02 04 04 FF*8",
       &Matters::IMatterFilterRule::StaticType()},
      {"matter container", New<Matters::MatterContainerConf>(), "08 01 04 04 04 04 04 04 04 FF 01 00*3 FF*4 00*20"},
      {"matter containers", New<Matters::MatterContainerGroupConf>(), "09 01 04 00*4",
       &IEntityConfSection::StaticType()},
      {"matter in properties", With<Matters::SyncWithPropertyPresenter>([](auto& p) { p.idPropName = "ab"; }),
       "01 02 0A 04 FD FF*3 02 00*3 'ab' FF*4", &Matters::IMatterContainerPresenter::StaticType()},
      {"saved matter", SavedMatter(), "00 01 16 01 00*3 02 0B 04 FC FF*3 03 00*3 'tea' 02 00*3",
       &IEntityDataSection::StaticType()},

      // Recipes.
      {"entity input", With<Crafting::EntityRecipeInput>([](auto& e) {
         e.required = true;
         e.entityId = "ab";
         e.matchSetting = New<Crafting::EntityRecipe::InputMatchSetting>();
         e.matchSetting->variantPolicy = Crafting::EntityRecipe::VariantMatchingPolicy::Ignore;
       }),
       "07 01 01 01 01 0A 0B 01 01 01 00*2 FD FF*3 02 00*3 'ab' 02 04 04 01 00*3 FF*4 00"},
      {"entity output", New<Crafting::EntityRecipeOutput>(), "00 07 01 04 01 04 04 01 04 01 FF*4 00 FF*4 00*5 01 00*3",
       &Crafting::ICommonRecipeOutput::StaticType()},
      {"found entity", With<Crafting::EntityRecipe::InputInfo>([](auto& i) {
         i.instanceId = 7;
         i.consume = true;
         i.slotIndex = 2;
       }),
       "03 04 01 04 07 00*3 01 02 00*3"},
      {"entity recipe", New<Crafting::EntityRecipe>(), "02 04 04 00*8"},
      {"matter input", With<Crafting::MatterRecipeInput>([](auto& e) {
         e.matterId = "ab";
         e.matchSetting = New<Crafting::MatterRecipe::MatchSetting>();
         e.matchSetting->matchMethod = Crafting::MatterRecipe::MatchMethod::ByIndex;
         e.matchSetting->containerIndex = 2;
         e.dumpAmount = 3;
       }),
       "01 07 01 01 01 0A 0B 01 04 01 00 00 FD FF*3 02 00*3 'ab' 02 04 04 01 00*3 02 00*3 00 03 00*3",
       &Crafting::ICommonRecipeInput::StaticType()},
      {"matter output", New<Crafting::MatterRecipeOutput>(), "05 01 04 01 01 04 01 FF*5 00*5"},
      {"matter to add", With<Crafting::MatterRecipe::OutputInfo>([](auto& i) {
         i.instanceId = 3;
         i.matterId = "ab";
         i.fillAmount = 4;
       }),
       "04 04 0A 04 04 03 00*3 FD FF*3 02 00*3 'ab' 00*4 04 00*3"},
      {"slot mappings", With<Crafting::RecipeOptions>([](auto& o) {
         o.outputSlotMappings = {New<Crafting::RecipeOptions::SlotMapping>(3, 0)};
       }),
       "02 04 0F FF*4 01 00*3 02 04 04 03 00*7"},
      {"recipes of another group", GroupWithOneRecipe(), "01 01 16 01 14 01 00*3 03 04 04 04 00*10 C0 3F",
       &Crafting::ICompositeRecipeGroup::StaticType()},
      // Workflows.
      {"crafting", OneWorkflow(), "03 01 18 01 00*3 00 05 09 01*4 FE FF*3 01 00*3 'w' FF*4",
       &IEntityConfSection::StaticType()},
      {"core logic", New<Crafting::CompositeRecipeCraftLogic>(), "02 01 01 FF FF"},
      {"timed craft", With<Crafting::CommonActionsCraftProgressConf>([](auto& p) {
         p.shareAllProgress = true;
         p.fallbackCraftTime = 2;
       }),
       "00 06 01 04 04 04 01 04 01 00 00 00 40 00*13", &Crafting::ICompositeCraftProgressConf::StaticType()},
      {"craft by a logic unit", New<Crafting::LogicUnitCraftProgressConf>(), "01 06 01 04 00 04 04 04 00*5 FF*12",
       &Crafting::ICraftProgressConf::StaticType()},
      {"presenter of entities", With<Crafting::CompositeCraftResultPresenterConf>([](auto& p) {
         auto entities = New<Crafting::GeneralEntityCraftResultPresenterConf>();
         entities->syncInputParent = true;
         p.presentConfs->push_back(entities);
       }),
       "03 00 0D 04 01 00*3 00 02 04 01 00*4 01 00*4"},
      {"presenter of matter", New<Crafting::GeneralMatterCraftResultPresenterConf>(), "01 01 04 00*4",
       &Crafting::ICompositeResultPresentConf::StaticType()},
      // What an entity is configured with.
      {"persistence", New<EntityPersistenceConf>(), "05 01 00 00 0F 01 00 04 04 01 04 01 FF*4 00 FF*4 00 00"},
      {"data bag", ConfOfBag(), "04 0B 01 04 01 FC FF*3 03 00*3 'bag' 00 FF*4 01"},
      {"transform", New<TransformRegulationConf>(),
       "0C 03 10 0C 0C 00*12 00 00 80 3F 00 00 80 3F 00 00 80 3F 00 00 80 3F 00*12", &IEntityConfSection::StaticType()},
      {"layers", New<EntityLayerConf>(), "0D 06 01 01 04*4 00*2 01 00*15", &IEntityConfSection::StaticType()},
      {"physics", New<PhysicsSettings>(),
       "00 12 0C 04*4 01 04*7 01 04*4 00*6 A0 C1 00*4 CD CC 4C 3E 0A 00*3 02 00*3 03 00*3 00 00 00 C8 42 00 00 60 40 "
       "00 00 C0 3F CD CC CC 3D 00 00 F0 41 00 00 80 3F 00 00 F0 41 00*17",
       &Settings::ISettingsSection::StaticType()},
  };
}

std::string HexOf(const Bytes& bytes) { return fmt::format("{:02X}", fmt::join(bytes, " ")); }
std::string Expand(std::string_view hex) {
  Bytes bytes;
  for (const std::string& word : rt::Split(hex, " ", true)) {
    if (word.starts_with('\''))
      bytes.insert(bytes.end(), word.begin() + 1, word.end() - 1);
    else
      bytes.insert(bytes.end(), word.size() > 2 ? std::stoi(word.substr(3)) : 1, std::stoi(word, nullptr, 16));
  }
  return HexOf(bytes);
}

// Writes the value, reads it and writes it again.
std::pair<Bytes, Bytes> OutAndBack(const rt::Box& value, const rt::Type* declared = nullptr) {
  Bytes first, second;
  if (rt::Object* object = value.GetObject()) {
    const rt::Type& type = declared ? *declared : object->GetType();
    StowbinSerializer::SerializeObject(type, object, first);
    StowbinSerializer::SerializeObject(type, &*StowbinSerializer::DeserializeObject(type, first), second);
  } else {
    rt::Box copy = rt::Box::Of(*value.GetType());
    StowbinSerializer::Serialize(*value.GetType(), value.GetData(), first);
    StowbinSerializer::Deserialize(*value.GetType(), first, copy.GetData());
    StowbinSerializer::Serialize(*value.GetType(), copy.GetData(), second);
  }
  return {first, second};
}

TEST(RecordBytes, AreThoseOfTheExamples) {
  for (const Row& row : Examples()) {
    auto [bytes, again] = OutAndBack(row.value, row.declared);
    EXPECT_EQ(HexOf(bytes), Expand(row.hex)) << row.name;
    EXPECT_EQ(HexOf(again), HexOf(bytes)) << row.name;
  }
}

// ---- The walk over all registered records.

// Gives values other than the defaults to all that is stored of a type.
class Filler {
 public:
  void Fill(const rt::Type& type, void* place, int depth = 0) {
    if (&type == &rt::TypeOf<rt::DateTime>()) return (void)(*static_cast<rt::DateTime*>(place) = {2024, 2, 29});
    const auto& container = type.GetContainer();
    switch (type.GetKind()) {
      case rt::Kind::Bool:
        *static_cast<bool*>(place) ^= true;
        break;
      case rt::Kind::Float:
        *static_cast<float*>(place) += 1.5f;
        break;
      case rt::Kind::Double:
        *static_cast<double*>(place) += 1.5;
        break;
      case rt::Kind::String:
        *static_cast<std::string*>(place) += "é";
        break;
      case rt::Kind::Box:
        *static_cast<rt::Box*>(place) = ++_count;
        break;
      case rt::Kind::Enum:
        FillEnum(type, place);
        break;
      case rt::Kind::Optional:
        container.resize(place, 1);
        Fill(container.element(), container.at(place, 0), depth);
        break;
      case rt::Kind::List:
        if (!container.fixedSize) container.resize(place, container.size(place) + 2);
        for (size_t i = 0; i < container.size(place); ++i) Fill(container.element(), container.at(place, i), depth);
        break;
      case rt::Kind::Map: {
        rt::Box key = rt::Box::Of(container.key());
        Fill(container.key(), key.GetData(), depth);
        Fill(container.element(), container.insert(place, key.GetData()), depth);
        break;
      }
      case rt::Kind::Ref:
        if (const rt::Type* made = depth < 4 ? FindClassFor(container.element()) : nullptr) {
          Ref<rt::Object> object = made->Make();
          FillMembers(*made, rt::Type::Cast(&*object, *made), depth + 1);
          container.set(place, &*object);
        }
        break;
      case rt::Kind::Record:
        FillMembers(type, place, depth);
        break;
      default:
        if (type.IsInteger()) static_cast<uint8_t*>(place)[0] += 0x21;
    }
  }
  void FillMembers(const rt::Type& type, void* self, int depth) {
    for (const auto& ancestor : type.GetAncestors()) {
      for (const rt::Member& member : ancestor.type->GetOwnMembers()) {
        // A plain struct is stored whole.
        bool isStored = type.GetKind() == rt::Kind::Record || member.Find(Stowbin::Order);
        if (member.kind != rt::MemberKind::Field || !isStored) continue;
        void* owner = ancestor.type == &type ? self : type.Adjust(self, *ancestor.type);
        Fill(member.GetType(), static_cast<char*>(owner) + member.offset, depth);
      }
    }
  }

 private:
  static void FillEnum(const rt::Type& type, void* place) {
    for (const rt::EnumValue& value : type.GetValues()) {
      if (std::memcmp(place, &value.value, type.GetSize()) == 0) continue;
      std::memcpy(place, &value.value, type.GetSize());
      return;
    }
  }
  // Engine objects are not part of the bytes. A union's other members have a turn of their own.
  static const rt::Type* FindClassFor(const rt::Type& declared) {
    if (declared.IsSubclassOf(rt::EngineObject::StaticType())) return nullptr;
    if (!declared.IsAbstract()) return &declared;
    for (const rt::Type* type : rt::Type::FindSubclasses(declared))
      for (const rt::Member& line : type->GetOwnMembers())
        if (line.Find(Stowbin::UnionTag) && &line.GetType() == &declared) return type;
    return nullptr;
  }

  int _count = 0;
};

// Such a member takes no bytes here.
bool IsEngineReference(const rt::Type& type) {
  return type.GetKind() == rt::Kind::Ref && type.GetContainer().element().IsSubclassOf(rt::EngineObject::StaticType());
}

bool HasForm(const rt::Type& type) {
  return !type.IsAbstract() && std::ranges::any_of(type.GetOwnMembers(), [](const rt::Member& line) {
    return line.kind == rt::MemberKind::None && (line.Find(Stowbin::VersionTolerant) || line.Find(Stowbin::ObjectForm));
  });
}

TEST(RecordBytes, EveryRecordGoesOutAndBack) {
  int count = 0;
  for (const rt::Type* type : rt::TypeRegistry::All()) {
    if (!type->GetFullName().starts_with("Kestrum.Nimbo.SimWorld.") || !HasForm(*type)) continue;
    SCOPED_TRACE(std::string(type->GetFullName()));
    ++count;
    bool isObject = type->GetKind() == rt::Kind::Object;
    auto make = [&] { return isObject ? rt::Box(&*type->Make()) : rt::Box::Of(*type); };
    rt::Box filled = make();
    Filler().FillMembers(*type, isObject ? rt::Type::Cast(filled.GetObject(), *type) : filled.GetData(), 0);
    auto [bytes, again] = OutAndBack(filled);
    EXPECT_EQ(HexOf(again), HexOf(bytes));
    auto hasMembers = [](const auto& ancestor) {
      return std::ranges::any_of(ancestor.type->GetOwnMembers(), [](const rt::Member& line) {
        return line.Find(Stowbin::Order) && !IsEngineReference(line.GetType());
      });
    };
    if (std::ranges::any_of(type->GetAncestors(), hasMembers)) EXPECT_NE(bytes, OutAndBack(make()).first);
  }
  EXPECT_GE(count, 7);
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld
