/*
 * Ties an entity's named properties to variables of its blackboard, announces their changes on the
 * signal bus and keeps the changed values in the entity's data. EntityProperties::Initialize comes
 * first and binds the properties; InitializeByData then subscribes to their changes and restores
 * saved values silently. Later, a change of a variable reaches OnVariableChanged, which emits a
 * signal through DoValueChanged and runs any actions. That same signal brings OnPropertyChange to
 * store the value. Dispose undoes the subscriptions and bindings.
 */
#include "world/simworld/automations/EntityProperties.h"

#include "engine/core/text/Text.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "scripting/quilox/variables/VRef.h"
#include "world/simworld/SimWorldUtil.h"
#include "world/simworld/automations/EntityActionProcessor.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/internal/WorldLog.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(EntityProps::IEntityProperty, RT_BASES(IEntityMember), RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(EntityProps::ITriggerProperty, RT_BASES(EntityProps::IEntityProperty));
RT_CLASS(EntityProps::IEntityValueProperty);
RT_CLASS(EntityProps::ISilentlyChangeValue);
RT_CLASS(EntityProps::IEntityPropertyValidate);
RT_CLASS(EntityProps::EntityProperty, RT_BASES(EntityProps::IEntityProperty), STOWBIN_FIELD(0, _name));
RT_CLASS(EntityProps::BoolProperty,
         RT_BASES(EntityProps::ValuePropertyWithActions<bool>, EntityProps::ITriggerProperty), STOWBIN_RECORD,
         STOWBIN_TAG(EntityProps::IEntityProperty, 0), STOWBIN_FIELD(30, onActions), STOWBIN_FIELD(31, offActions));
RT_CLASS(EntityProps::FloatProperty, RT_BASES(EntityProps::ValuePropertyWithActions<float>), STOWBIN_RECORD,
         STOWBIN_TAG(EntityProps::IEntityProperty, 1));
RT_CLASS(EntityProps::IntProperty, RT_BASES(EntityProps::ValuePropertyWithActions<int>), STOWBIN_RECORD,
         STOWBIN_TAG(EntityProps::IEntityProperty, 2));
RT_CLASS(EntityProps::StringProperty, RT_BASES(EntityProps::ValuePropertyWithActions<RecordText>), STOWBIN_RECORD,
         STOWBIN_TAG(EntityProps::IEntityProperty, 3));
RT_CLASS(EntityProps::ToggleProperty, RT_BASES(EntityProps::ValueProperty<bool>, EntityProps::ITriggerProperty),
         STOWBIN_RECORD, STOWBIN_TAG(EntityProps::IEntityProperty, 4), STOWBIN_FIELD(30, onActions),
         STOWBIN_FIELD(31, offActions));
RT_CLASS(EntityProps::TriggerProperty, RT_BASES(EntityProps::EntityProperty, EntityProps::ITriggerProperty),
         STOWBIN_RECORD, STOWBIN_TAG(EntityProps::IEntityProperty, 5), STOWBIN_FIELD(30, actionsOnTrigger));
RT_CLASS(EntityProperties,
         RT_BASES(IPackedRecords, rt::IDisposable, rt::ISaveCallbacks,
                  Stowbin::SceneObjectFormatting::ILibraryStowbinable),
         RT_MARK(rt::Serializable), RT_FIELD(_properties).With(rt::Serialized).With(rt::ByReference),
         RT_FIELD(_blackboard), RT_FIELD(_serializeCtx).Hidden().With(rt::ByReference));

using Quillfox::Blackboard;
using Quillfox::SignalBus;
using Quillfox::SignalHelper;
using Quillfox::SignalTopicInfo;
using Quillfox::ZeroAllocTopicString;

namespace EntityProps {

const rt::Tag EntityPropertyAttribute{"Kestrum.Nimbo.SimWorld.EntityPropertyAttribute"};

// Entity and blackboard are set before OnInitialize, which reads both through their getters.
void EntityProperty::Initialize(rt::Ref<SWEntity> entity, rt::Ref<Blackboard> blackboard, bool onlyEssentials) {
  _ent = entity;
  _blackboard = blackboard;
  OnInitialize(onlyEssentials);
}

void EntityProperty::SetEntity(rt::Ref<SWEntity> entity) { _ent = entity; }

// A reference that is set but tests as false comes out as a plain null, so callers need only one
// test.
rt::Ref<SWEntity> EntityProperty::GetEntity() const {
  rt::Ref<SWEntity> entity = _ent.Lock();
  return entity ? entity : nullptr;
}

// The entity must still exist, as it is dereferenced here; callers test GetEntity first. A blank
// type becomes the word "null", so that its segment of the topic is not blank.
ZeroAllocTopicString EntityProperty::CreateTopic(std::string_view valueType) const {
  return EntityPropertyChangeSignalHelper::BuildTopic(GetEntity()->GetInstanceId(),
                                                      rt::IsBlank(valueType) ? "null" : valueType, OrEmpty(_name));
}

// Tells of a change without a value: the topic has "null" as type and there is no payload.
void EntityProperty::OnValueChanged() {
  if (GetEntity()) SignalBus::Emit(CreateTopic({}));
}

void EntityProperty::RunActions(const Actions& actions) const {
  // A listener or an earlier action may have ended the entity.
  if (rt::Ref<SWEntity> entity = GetEntity()) EntityActionProcessor::GetInstance()->Process(entity, actions);
}

template <class T>
void ValueProperty<T>::OnInitialize(bool onlyEssentials) {
  const std::string& name = OrEmpty(GetName());
  // An unnamed property has no variable to look for. With only the essentials, binding is left to
  // the first GetValue.
  if (rt::IsBlank(name) || onlyEssentials) return;
  rt::Ref<Blackboard> blackboard = GetBlackboard();
  auto variable = rt::Cast<Variable>(blackboard ? blackboard->GetVariable(name) : nullptr);
  // A variable of another type fails the cast and ends up here just like a missing one.
  if (!variable) {
    rt::Ref<SWEntity> entity = GetEntity();
    throw MissingReferenceException(
        fmt::format("无法找到实体:{}属性中黑板对应的变量", entity ? entity->ToString() : ""));
  }
  InitVariable(variable);
}

template <class T>
void ValueProperty<T>::InitVariable(rt::Ref<Variable> variable) {
  // Takes the handler off the former variable first, so that binding again never leaves this
  // property listening to two.
  Dispose();
  _var = variable;
  // The variable's own event tells a change that one of its listeners makes afterwards; its source tells it at once.
  if (const auto source = _var->GetRefType())
    source->AddOnValueChanged({rt::WeakRef(this), &ValueProperty::OnVariableChanged});
}

// Puts a variable with the default value of T on the blackboard under this name. The blackboard
// must exist. The id is then looked up by name among its variables.
template <class T>
rt::Ref<typename ValueProperty<T>::Variable> ValueProperty<T>::RecreateVariable(const std::string& name) {
  rt::Ref<Variable> variable = Quillfox::VRef::Basic::CreateInstance<T>(T());
  rt::Ref<Blackboard> blackboard = GetBlackboard();
  blackboard->Share(name, variable);
  for (const auto& info : blackboard->GetAllVariableInfos())
    if (info.name == name) _variableId = info.id;
  return variable;
}

// Binds at the first call if OnInitialize has not done so. Where OnInitialize throws for a
// variable that is missing, this creates one. A property with an empty name yields the default
// value and stays unbound.
template <class T>
T ValueProperty<T>::GetValue() {
  const std::string& name = OrEmpty(GetName());
  if (name.empty()) return T();
  if (!_var) {
    rt::Ref<Blackboard> blackboard = GetBlackboard();
    if (!blackboard) throw MissingReferenceException("the property " + name + " has no blackboard yet");
    auto variable = blackboard->template GetVariable<Variable>(name);
    InitVariable(variable ? variable : RecreateVariable(name));
  }
  return _var->GetValue();
}

template <class T>
void ValueProperty<T>::SetValue(const T& value) {
  // The local reference keeps the variable alive during the call, even if a listener disposes of
  // this property. Without a bound variable nothing happens: unlike GetValue, this does not bind
  // one.
  if (rt::Ref<Variable> variable = _var) variable->SetValue(value);
}

template <class T>
void ValueProperty<T>::SetRawValue(const rt::Box& value) {
  if (rt::Ref<Variable> variable = _var) variable->SetRawValue(value);
}

template <class T>
void ValueProperty<T>::Dispose() {
  // Emptying the member first makes a second call harmless, and lets OnVariableChanged see that
  // the property is unbound.
  rt::Ref<Variable> variable = std::exchange(_var, nullptr);
  if (const auto source = variable ? variable->GetRefType() : nullptr)
    source->RemoveOnValueChanged({rt::WeakRef(this), &ValueProperty::OnVariableChanged});
}

template <class T>
void ValueProperty<T>::OnVariableChanged() {
  // One that its own actions make, as by switching a lamp off again, is handled when they are through.
  if (_isHandlingChange || _isSilent || !_var) return;
  // Keeps the property alive while listeners and actions run, since these may drop the last other
  // reference to it.
  const rt::Ref self(this);
  _isHandlingChange = true;
  constexpr int kMaxRounds = 100;
  int round = 0;
  T value = _var->GetValue();
  LogFailure([&] {
    // Each round handles one value. Say a lamp goes to true and its action sets it to false: the
    // nested call returns at once, round one ends with false against the handled true, and round
    // two handles false. The value then stays the same, so the loop ends after two rounds. An
    // action that sets a value and puts it back causes no further round.
    for (bool isOther = true; isOther && !_isSilent && round < kMaxRounds; ++round) {
      DoValueChanged(value);
      // handled gets the value just dealt with, and value the variable's present one. If the
      // actions have unbound the property, value stays as it is and the loop ends.
      const T handled = std::exchange(value, _var ? _var->GetValue() : value);
      isOther = !Quillfox::SameValue(value, handled);
    }
  });
  // Left set, the flag would make this method ignore later changes, which is why the rounds run
  // inside LogFailure.
  _isHandlingChange = false;
  // On and off actions that undo each other would never settle, so the loop gives up after 100
  // rounds.
  if (round == kMaxRounds)
    GetWorldLogger()->Error(GetEntity(), "the property {0} is changed by its own actions without end",
                            OrEmpty(GetName()));
}

template <class T>
void ValueProperty<T>::DoValueChanged(T value) {
  // CreateTopic needs the entity, and a listener or action of an earlier round may have ended it.
  if (!GetEntity()) return;
  // The type's name goes into the topic, where OnPropertyChange compares it with its own names to
  // choose the map to store in.
  SignalBus::Emit(CreateTopic(EntityPropertyChangeSignalHelper::GetTypeString(&Quillfox::ValueTypeOf<T>())),
                  ValuePropertyChangeSignal<T>{std::move(value)});
}

// The member templates are defined in this source file, so a property with another value type
// needs its own line here to link.
template class ValueProperty<bool>;
template class ValueProperty<int>;
template class ValueProperty<float>;
template class ValueProperty<RecordText>;

// The signal goes out before the actions run, so listeners hear of this value before an action can
// change it again.
void BoolProperty::DoValueChanged(bool value) {
  ValuePropertyWithActions::DoValueChanged(value);
  RunActions(value ? onActions : offActions);
}

void ToggleProperty::DoValueChanged(bool value) {
  ValueProperty::DoValueChanged(value);
  RunActions(value ? onActions : offActions);
}

// Here the actions come first and the signal last, the reverse of the value properties. The
// reference to itself keeps the property alive until the signal is out, whatever the actions do.
void TriggerProperty::Trigger() {
  rt::Ref self(this);
  RunActions(actionsOnTrigger);
  OnValueChanged();
}

}  // namespace EntityProps

ZeroAllocTopicString EntityPropertyChangeSignalHelper::BuildTopic(const EntityIdText& instanceId,
                                                                  std::string_view valueType,
                                                                  std::string_view propertyName) {
  // An empty part becomes the wildcard, so one method builds both the topic of a single change and
  // the pattern to listen with. An instance id alone gives a topic that ends in that id and
  // "/+/+", which covers each type and name.
  auto orAny = [](std::string_view part) { return part.empty() ? "+" : part; };
  std::string room;
  return SignalHelper::BuildTopic0Alloc(SimWorldUtil::SIGNAL_PREFIX, EntitySignalHelper::EVENT_CATEGORY,
                                        EntitySignalHelper::EVENT_TYPE_COMMON, EVENT_NAME, orAny(instanceId),
                                        orAny(valueType),
                                        propertyName.empty() ? "+" : SignalHelper::AsSegment(propertyName, room));
}

// Plain and optional text share the name "string". These names must agree with the ones that
// OnPropertyChange tests for; other types go by their own name and are stored as boxed values.
std::string_view EntityPropertyChangeSignalHelper::GetTypeString(const rt::Type* type) {
  if (!type) return "void";
  if (type == &rt::TypeOf<std::string>() || type == &rt::TypeOf<RecordText>()) return "string";
  if (type == &rt::TypeOf<int>()) return "int";
  if (type == &rt::TypeOf<float>()) return "float";
  if (type == &rt::TypeOf<bool>()) return "bool";
  return type->GetName();
}

// Letter case counts, and the first of several properties with the same name is found.
rt::Ref<EntityProps::IEntityProperty> EntityProperties::GetProperty(std::string_view name) const {
  for (const auto& property : GetProperties())
    if (property && property->GetName() == name) return property;
  return nullptr;
}

void EntityProperties::Initialize(rt::Ref<SWEntity> entity, const Quillfox::InitializeContext& ctx,
                                  bool onlyEssentials) {
  rt::Ref self(this);
  _ent = entity;
  // The order matters: the packed properties must be read before they can be initialised, and the
  // blackboard must have its variables before the properties look for them.
  ReadPackedRecords();
  _blackboard->Initialize(ctx, onlyEssentials);
  // Goes over a copy, so the list may change while a property is being initialised.
  for (const auto& property : std::vector(GetProperties()))
    if (property) property->Initialize(entity, _blackboard, onlyEssentials);
}

namespace {

using EntityProps::IEntityProperty;
using EntityProps::IEntityValueProperty;

// The property must be an IEntityValueProperty, as the result of that cast is used untested. One
// that cannot be silenced is set all the same, and its change is then heard.
void SetSilently(const rt::Ref<IEntityProperty>& property, const rt::Box& value) {
  struct Silence {
    rt::Ref<EntityProps::ISilentlyChangeValue> property;
    // Ends the silence even when setting the value throws; otherwise later changes would go
    // unnoticed.
    ~Silence() { Set(false); }
    void Set(bool silent) const {
      if (property) property->SetSilent(silent);
    }
  } silence{rt::Cast<EntityProps::ISilentlyChangeValue>(property)};
  silence.Set(true);
  rt::Cast<IEntityValueProperty>(property)->SetRawValue(value);
}

// Gives the saved values to the properties that are of one of the kinds. Others are passed over: the content may have
// changed since.
template <class... Kinds, class Map>
void Restore(const EntityProperties& properties, const rt::Ref<Map>& saved) {
  if (!saved) return;
  // A copy, since listeners of the blackboard may change other properties.
  for (const auto& [name, value] : decltype(saved->RetrieveSource()->items)(saved->RetrieveSource()->items)) {
    rt::Ref<IEntityProperty> property = properties.GetProperty(name);
    // One fitting kind is enough. A value saved as text for a property that is now an IntProperty
    // fits none of the kinds given for text, so the property keeps the value it has.
    if ((rt::Is<Kinds>(property) || ...)) SetSilently(property, rt::Box(value));
  }
}

template <class T>
void Save(EntityPropertyData& data, rt::Ref<EntityPropertyData::Map<T>> (EntityPropertyData::*get)(),
          void (EntityPropertyData::*set)(EntityPropertyData::Source<T>), const std::string& name, T value) {
  // The map for a type is made with its first value, so it stays missing while no such property
  // has changed.
  if (!(data.*get)()) (data.*set)(rt::New<Keelmoor::Dictionary<std::string, T>>());
  (data.*get)()->Set(name, std::move(value));
}

// Shared by InitializeByData and Dispose, because the subscription has to be removed with the same
// topic that it was made with.
auto TopicOfChanges(const SWEntity& entity) {
  return EntityPropertyChangeSignalHelper::BuildTopic(entity.GetInstanceId(), {}, {});
}

}  // namespace

void EntityProperties::InitializeByData(rt::Ref<EntityData> data) {
  rt::Ref self(this);
  rt::Ref<SWEntity> entity = _ent.Lock();
  if (!entity) throw rt::InvalidOperationException("the properties are not initialised");
  // Stands before the test for saved data, so that an entity without any still has its later
  // changes recorded. Restoring afterwards causes no storing, since silenced properties emit no
  // signal.
  SignalBus::Probe(TopicOfChanges(*entity), entity, {rt::WeakRef(this), &EntityProperties::OnPropertyChange});
  rt::Ref<EntityPropertyData> saved = data ? data->GetPropertyData() : nullptr;
  if (!saved) return;
  // One whose kind has changed with an update begins anew.
  Restore<EntityProps::StringProperty>(*this, saved->GetStringProps());
  Restore<EntityProps::IntProperty>(*this, saved->GetIntProps());
  Restore<EntityProps::FloatProperty>(*this, saved->GetFloatProps());
  // Both kinds store under "bool", so a value survives a change from one to the other.
  Restore<EntityProps::BoolProperty, EntityProps::ToggleProperty>(*this, saved->GetBoolProps());
  Restore<IEntityValueProperty>(*this, saved->GetOtherProps());
}

// The saved maps only decide which properties are listed; the values returned are the current ones
// of the properties, not the saved ones.
std::vector<std::pair<rt::Ref<IEntityValueProperty>, rt::Box>> EntityProperties::GetSavedValues() const {
  std::vector<std::pair<rt::Ref<IEntityValueProperty>, rt::Box>> values;
  const rt::Ref<SWEntity> entity = _ent.Lock();
  const rt::Ref<EntityData> data = entity ? entity->GetEntityData() : nullptr;
  const rt::Ref<EntityPropertyData> saved = data ? data->GetPropertyData() : nullptr;
  if (!saved) return values;
  for (const rt::Ref<IEntityProperty>& each : GetProperties()) {
    // Takes each without a null test, so it may only be called once the cast below has given a
    // property.
    auto isIn = [&](const auto& map) { return map && map->ContainsKey(OrEmpty(each->GetName())); };
    const auto property = rt::Cast<IEntityValueProperty>(each);
    if (property && (isIn(saved->GetStringProps()) || isIn(saved->GetIntProps()) || isIn(saved->GetFloatProps()) ||
                     isIn(saved->GetBoolProps()) || isIn(saved->GetOtherProps())))
      values.emplace_back(property, property->GetRawValue());
  }
  return values;
}

// The topic tells only type and name, so the value stored is what the property holds now.
void EntityProperties::OnPropertyChange(const SignalTopicInfo& topic) {
  using EntityProps::ValueProperty;
  std::string_view type = EntityPropertyChangeSignalHelper::GetArgTypeSpan(topic);
  const std::string told = EntityPropertyChangeSignalHelper::GetPropertyName(topic);
  // A topic has no white space at its end.
  const auto changed = std::ranges::find_if(GetProperties(), [&](const rt::Ref<IEntityProperty>& each) {
    // The name is trimmed for the comparison, or a property named "Light " would never be found by
    // the "Light" of its topic.
    return each && rt::TrimEnd(OrEmpty(each->GetName())) == told;
  });
  const rt::Ref<IEntityProperty> property = changed == GetProperties().end() ? nullptr : *changed;
  rt::Ref<SWEntity> entity = _ent.Lock();
  rt::Ref<EntityData> data = entity ? entity->GetEntityData() : nullptr;
  if (!property || !data) return;
  // Stored under the property's full name, not the one in the topic, because restoring looks for
  // an exact match.
  const std::string name = OrEmpty(property->GetName());
  if (!data->GetPropertyData()) data->SetPropertyData(rt::New<EntityPropertyData>());
  rt::Ref<EntityPropertyData> saved = data->GetPropertyData();
  // Stores only if the topic's type and the property's own value type both fit, and tells whether
  // it did. For an int property the text attempt returns false, the int attempt stores the value,
  // and the rest are skipped.
  auto save = [&]<class T>(std::string_view typeName, auto get, auto set, std::type_identity<T>) {
    rt::Ref<ValueProperty<T>> typed = type == typeName ? rt::Cast<ValueProperty<T>>(property) : nullptr;
    if (typed) Save<T>(*saved, get, set, name, typed->GetValue());
    return bool(typed);
  };
  using Data = EntityPropertyData;
  if (save("string", &Data::GetStringProps, &Data::SetStringProps, std::type_identity<RecordText>()) ||
      save("int", &Data::GetIntProps, &Data::SetIntProps, std::type_identity<int>()) ||
      save("float", &Data::GetFloatProps, &Data::SetFloatProps, std::type_identity<float>()) ||
      save("bool", &Data::GetBoolProps, &Data::SetBoolProps, std::type_identity<bool>()))
    return;
  // Reached by values of other types, and by signals whose topic names no value type. A
  // TriggerProperty has no value and is left out.
  if (auto other = rt::Cast<IEntityValueProperty>(property)) {
    LogFailure([&] {
      // The value is serialised only as a trial and the result dropped. If that throws, Save is
      // not reached and an earlier stored value remains.
      const rt::Box value = other->GetRawValue();
      // One without a stored form would keep the whole entity from being saved.
      (void)Stowbin::StowbinSerializer::Serialize(value);
      Save<rt::Box>(*saved, &Data::GetOtherProps, &Data::SetOtherProps, name, value);
    });
  }
}

void EntityProperties::Dispose() {
  rt::Ref self(this);
  // The topic contains the entity's id, so it can only be built while the entity is there.
  if (const auto entity = _ent.Lock()) {
    SignalBus::UnProbe(TopicOfChanges(*entity), {rt::WeakRef(this), &EntityProperties::OnPropertyChange});
  }
  // The properties go before the blackboard, since each has to take its handler off a variable
  // there. The copy allows the list to change meanwhile.
  for (const auto& property : std::vector(GetProperties()))
    if (auto disposable = rt::Cast<rt::IDisposable>(property)) disposable->Dispose();
  _blackboard->Dispose();
}

// The list is cleared only after it is written. Its being empty is what later makes
// ReadPackedRecords read it back.
void EntityProperties::MoveToPack(const std::string& key, PackEntries& pack) {
  UpdateKey(key);
  WriteRecords(key, pack);
  _properties.clear();
}

void EntityProperties::ReadPackedRecords() {
  // Properties already in memory are never read over, so repeated calls do not undo changes to the
  // list.
  if (_properties.empty() && CanReadRecords()) ReadRecords();
}

}  // namespace Kestrum::Nimbo::SimWorld
