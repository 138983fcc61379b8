#include "world/simworld/entity/SWEntity.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "foundation/plainkit/SimpleEvent.h"
#include "saving/stowbin-hybrid/scene-objects/SerializationHelper.h"
#include "world/simworld/automations/EntityProperties.h"
#include "world/simworld/entity/DataDriven.h"
#include "world/simworld/entity/EntityTimers.h"
#include "world/simworld/internal/TextOnly.h"
#include "world/simworld/internal/WorldLog.h"

#define AUTHORED(field) RT_FIELD(field).Hidden().With(rt::Serialized)

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(IPackedRecords);
RT_CLASS(ISWBehavior);
RT_CLASS(SWEntity,
         RT_BASES(Quillfox::ErrorCollectorOwner, Quillfox::IBlackboardContainer, Plainkit::IDestroyable,
                  Quillfox::IHoldsScriptsBack, ISWBehavior, IPackedRecords, Crafting::ICraftInputSource,
                  rt::ISaveCallbacks, Stowbin::SceneObjectFormatting::ILibraryStowbinable),
         AUTHORED(_instanceId), AUTHORED(_entityId), AUTHORED(_variantId), AUTHORED(_isStatic),
         AUTHORED(_customTimeZone), AUTHORED(_timeZoneMode), AUTHORED(_customLogicRegion), AUTHORED(_logicRegionMode),
         AUTHORED(_sceneEntityBits), AUTHORED(_stageLinkingMode), AUTHORED(_presetStageName),
         RT_FIELD(entityConf).With(rt::ByReference), RT_FIELD(timers).With(rt::ByReference),
         RT_FIELD(properties).With(rt::ByReference), RT_FIELD(_serializeCtx).Hidden().With(rt::ByReference));
RT_CLASS(SWEntityRef, RT_BASES(rt::Component), RT_FIELD(refEntity));

namespace Fields = Stowbin::SceneObjectFormatting;

rt::Ref<Quillfox::Blackboard> SWEntity::GetBlackboard() const {
  return properties ? properties->GetBlackboard() : nullptr;
}

rt::Ref<EntityControllerBase> SWEntity::GetController(const rt::Type& type) const {
  if (!type.IsSubclassOf(EntityControllerBase::StaticType()))
    throw rt::InvalidCastException("不支持的类型，参数t必须继承EntityControllerBase类");
  if (auto exact = _controllers.find(&type); exact != _controllers.end()) return exact->second;
  for (const auto& [key, controller] : _controllers)
    if (key->IsSubclassOf(type)) return controller;
  return nullptr;
}

void SWEntity::RegisterController(rt::Ref<EntityControllerBase> controller) {
  if (!controller) throw rt::ArgumentNullException("controller");
  if (auto found = GetController(controller->GetType()))
    throw rt::InvalidOperationException("已有相同的Contrlller" + std::string(found->GetType().GetFullName()) +
                                        "被注册了");
  _controllers[&controller->GetType()] = controller;
  DataDriven::Analyze(rt::Ref(this), controller);
}

void SWEntity::RegisterControllerAs(const rt::Type& type, rt::Ref<EntityControllerBase> controller) {
  if (!controller) throw rt::ArgumentNullException("controller");
  if (GetController(type))
    throw rt::InvalidOperationException("已有相同的Controller:" + std::string(type.GetFullName()) + "被注册了");
  _controllers[&type] = controller;
  DataDriven::Analyze(rt::Ref(this), controller);
}

std::vector<rt::Ref<EntityControllerBase>> SWEntity::GetAllControllers() const {
  std::vector<rt::Ref<EntityControllerBase>> controllers;
  for (const auto& [type, controller] : _controllers) controllers.push_back(controller);
  return controllers;
}

void SWEntity::InitializeQuilox(rt::Ref<Quillfox::IRequireInitialize> target, RecordText name, bool onlyEssentials) {
  target->Initialize({this, GetErrorCollector(), std::move(name)}, onlyEssentials);
}

void SWEntity::ThrowUnlessCreated(const char* text) const {
  if (_state != EntityLifeTimeState::Created) throw rt::InvalidOperationException(text);
}

void SWEntity::SetInstanceId(uint32_t id) {
  ThrowUnlessCreated("entity已经初始化，不能再设置InstanceId");
  _instanceId = id;
}

void SWEntity::SetIdentity(std::string entityId, std::string variantId) {
  ThrowUnlessCreated("entity已经初始化，不能再设置EntityId");
  _entityId = std::move(entityId);
  _variantId = std::move(variantId);
}

void SWEntity::SetTimeZone(std::string name) {
  ThrowUnlessCreated("entity已经初始化，不能再设置Area");
  _customTimeZone = std::move(name);
}

void SWEntity::SetPresetStage(std::string name) {
  ThrowUnlessCreated("entity已经初始化，不能再设置PresetStageName");
  _presetStageName = std::move(name);
}

void SWEntity::SetLogicRegion(std::string name) {
  ThrowUnlessCreated("entity已经初始化，不能再设置LogicRegion");
  _customLogicRegion = std::move(name);
}

std::string SWEntity::GetPresetStageName() const {
  return _stageLinkingMode == StageLinkingMode::CurrentOnly ? std::string() : _presetStageName;
}

std::string SWEntity::ToString() const {
  if (_instanceId == 0 && _entityId.empty() && _variantId.empty()) return ErrorCollectorOwner::ToString();
  constexpr size_t kLongest = 256;  // UTF-16 units
  std::string text;
  size_t length = 0;
  auto add = [&](const std::string& piece) {
    size_t more = rt::ToUtf16(piece).size();
    if (length + more > kLongest) return;
    length += more;
    text += piece;
  };
  add(ErrorCollectorOwner::ToString());
  add("(");
  if (!_entityId.empty()) add("eid: "), add(_entityId), add(", ");
  if (!_variantId.empty()) add("vid: "), add(_variantId), add(", ");
  if (_instanceId != 0) add("iid: "), add(GetInstanceIdAsString());
  add(")");
  return text;
}

std::string SWEntity::GetKey() const { return _serializeCtx ? _serializeCtx->GetKey() : ""; }

void SWEntity::UpdateKey(const std::string& baseKey) {
  if (!_serializeCtx) _serializeCtx = rt::New<Fields::LibrarySerializeContext>();
  _serializeCtx->SetKey(baseKey);
  if (properties) properties->UpdateKey(Fields::SerializationHelper::BuildKey(baseKey, "properties"));
}

rt::Ref<Fields::IStowbinDataLibrary> SWEntity::GetLibrary() {
  Fields::SerializationHelper::GetStowbinLibraryByName(_dataLib, kDataPackLibrary);
  return _dataLib;
}

void SWEntity::MoveToPack(const std::string& key, PackEntries& pack) {
  UpdateKey(key);
  if (properties) properties->MoveToPack(properties->GetKey(), pack);
  if (HasTextOnlyMembers(entityConf)) return;
  _serializeCtx->BeforeSerialize(
      *this, [](Fields::SerializeContextBase& context, SWEntity& entity, Stowbin::SerializerOptions& options) {
        context.SerializeField(entity.entityConf, "entityConf", options);
        context.SerializeField(entity.timers, "timers", options);
      });
  pack[key] = _serializeCtx->GetDataMap();
  entityConf = nullptr;
  timers = nullptr;
}

void SWEntity::AfterLoad() {
  // Templates may be loaded before there is a world; their copies then fetch the records.
  if (!entityConf && _serializeCtx && Fields::StowbinDataLibraryMan::GetLibrary(kDataPackLibrary)) ReadPackedRecords();
}

void SWEntity::ReadPackedRecords() {
  _serializeCtx->AfterDeserialize(
      *this, [](Fields::SerializeContextBase& context, SWEntity& entity, Stowbin::SerializerOptions& options) {
        context.DeserializeField(entity.entityConf, "entityConf", options);
        context.DeserializeField(entity.timers, "timers", options);
      });
}

void SWEntity::EnsureRecords() {
  if (!entityConf && _serializeCtx) ReadPackedRecords();
  if (!timers) timers = rt::New<EntityTimers>();
  if (entityConf) return;
  GetWorldLogger()->Error(this, "the data pack has no configuration of {0} under \"{1}\"", rt::Ref(this), GetKey());
  entityConf = rt::New<EntityConf>();
}

rt::Ref<SWEntity> SWEntityExtensions::GetSWEntity(const rt::Ref<rt::SceneObject>& object) {
  if (!object) return nullptr;
  if (auto entity = object->GetComponent<SWEntity>()) return entity;
  auto reference = object->GetComponent<SWEntityRef>();
  return reference ? reference->refEntity : nullptr;
}

rt::Ref<SWEntity> SWEntityExtensions::GetSWEntity(const rt::Ref<rt::Component>& component) {
  return component ? GetSWEntity(component->GetSceneObject()) : nullptr;
}

void SWEntityRefExtensions::AddEntityRef(const rt::Ref<rt::SceneObject>& object, const rt::Ref<SWEntity>& entity) {
  if (!object) return;
  if (SWEntityExtensions::GetSWEntity(object)) {
    GetWorldLogger()->Info(object, "想要给{0}添加SWEntityRef,但它自身已经是一个SWEntity了，不支持此操作", object);
    return;
  }
  auto reference = object->GetComponent<SWEntityRef>();
  if (!reference) reference = object->AddComponent<SWEntityRef>();
  reference->refEntity = entity;
}

void SWEntityRefExtensions::AddEntityRef(const rt::Ref<rt::Component>& component, const rt::Ref<SWEntity>& entity) {
  if (component) AddEntityRef(component->GetSceneObject(), entity);
}

}  // namespace Kestrum::Nimbo::SimWorld
