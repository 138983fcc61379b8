#pragma once
#include "engine/core/Disposable.h"
#include "scripting/quilox/blackboard/Blackboard.h"
#include "world/simworld/IPackedRecords.h"
#include "world/simworld/automations/Automation.h"
#include "world/simworld/entity/ControllerConf.h"
#include "world/simworld/entity/EntitySignals.h"

namespace Kestrum::Nimbo::SimWorld {

// A configuration names something that the scene does not have.
class MissingReferenceException : public rt::Exception {
 public:
  using Exception::Exception;
  std::string_view GetTypeName() const override { return "MissingReferenceException"; }
};

namespace EntityProps {

using Actions = RecordList<rt::Ref<IEntityActionConf>>;

class IEntityProperty : public virtual IEntityMember {
  RT_INTERFACE(IEntityProperty)
  virtual const RecordText& GetName() const = 0;
  virtual void Initialize(rt::Ref<SWEntity> entity, rt::Ref<::Quillfox::Blackboard> blackboard,
                          bool onlyEssentials) = 0;
};

// A property that can be fired.
class ITriggerProperty : public virtual IEntityProperty {
  RT_INTERFACE(ITriggerProperty)
  virtual void Trigger() = 0;
};

class IEntityValueProperty : public virtual rt::Interface {
  RT_INTERFACE(IEntityValueProperty)
  virtual rt::Box GetRawValue() = 0;
  // Converts the value as variables do.
  virtual void SetRawValue(const rt::Box& value) = 0;
};

class ISilentlyChangeValue : public virtual rt::Interface {
  RT_INTERFACE(ISilentlyChangeValue)
  // While it is silent, a change is neither signalled nor answered by actions.
  virtual void SetSilent(bool silent) = 0;
};

// Marks what authoring tools check against the blackboard.
class IEntityPropertyValidate : public virtual rt::Interface {
  RT_INTERFACE(IEntityPropertyValidate)
};

class EntityProperty : public rt::Object, public virtual IEntityProperty {
  RT_OBJECT(EntityProperty)
  const RecordText& GetName() const final { return _name; }
  void Initialize(rt::Ref<SWEntity> entity, rt::Ref<::Quillfox::Blackboard> blackboard, bool onlyEssentials) final;
  void SetEntity(rt::Ref<SWEntity> entity) final;

 protected:
  virtual void OnInitialize(bool /*onlyEssentials*/) {}
  // Announces a change that has no value.
  virtual void OnValueChanged();
  // Without a value type the topic says "null".
  ::Quillfox::ZeroAllocTopicString CreateTopic(std::string_view valueType) const;
  // Both are absent before the property is initialised, and the entity also once it is destroyed.
  rt::Ref<SWEntity> GetEntity() const;
  rt::Ref<::Quillfox::Blackboard> GetBlackboard() const { return _blackboard.Lock(); }
  void RunActions(const Actions& actions) const;

 private:
  RecordText _name;
  rt::WeakRef<SWEntity> _ent;
  rt::WeakRef<::Quillfox::Blackboard> _blackboard;
};

// A property whose value is the variable of its name in the entity's blackboard. Whoever changes the variable changes
// the property. T is bool, int, float or RecordText.
template <class T>
class ValueProperty : public EntityProperty,
                      public virtual IEntityValueProperty,
                      public virtual ISilentlyChangeValue,
                      public virtual IEntityPropertyValidate,
                      public virtual rt::IDisposable {
 public:
  using Variable = ::Quillfox::VariableReferenceBaseOf<T>;

  // Binds the variable if that is still to do, and makes one where there is none. InvalidCastException for one of
  // another type, MissingReferenceException before there is a blackboard. A property without a name has the default.
  T GetValue();
  // Does nothing until a variable is bound.
  void SetValue(const T& value);
  rt::Box GetRawValue() final { return rt::Box(GetValue()); }
  void SetRawValue(const rt::Box& value) final;
  void SetSilent(bool silent) final { _isSilent = silent; }
  void Dispose() final;

 protected:
  void OnInitialize(bool onlyEssentials) override;
  // Signals the change. Derived classes do that first, and then run their actions.
  virtual void DoValueChanged(T value);

 private:
  void InitVariable(rt::Ref<Variable> variable);
  rt::Ref<Variable> RecreateVariable(const std::string& name);
  void OnVariableChanged();

  RecordText _variableId;
  bool _isSilent = false;
  bool _isHandlingChange = false;
  rt::Ref<Variable> _var;

  RT_TEMPLATE_OBJECT(ValueProperty,
                     RT_BASES(EntityProperty, IEntityValueProperty, ISilentlyChangeValue, IEntityPropertyValidate,
                              rt::IDisposable),
                     STOWBIN_FIELD(10, _variableId))
};
extern template class ValueProperty<bool>;
extern template class ValueProperty<int>;
extern template class ValueProperty<float>;
extern template class ValueProperty<RecordText>;

template <class T>
class ValuePropertyWithActions : public ValueProperty<T> {
 public:
  Actions actionsOnChange = Actions::value_type();

 protected:
  void DoValueChanged(T value) override {
    ValueProperty<T>::DoValueChanged(value);
    this->RunActions(actionsOnChange);
  }

  RT_TEMPLATE_OBJECT(ValuePropertyWithActions, RT_BASES(ValueProperty<T>), STOWBIN_FIELD(20, actionsOnChange))
};

class FloatProperty : public ValuePropertyWithActions<float> {
  RT_OBJECT(FloatProperty)
};
class IntProperty : public ValuePropertyWithActions<int> {
  RT_OBJECT(IntProperty)
};
class StringProperty : public ValuePropertyWithActions<RecordText> {
  RT_OBJECT(StringProperty)
};

// Firing it turns the value over.
class BoolProperty : public ValuePropertyWithActions<bool>, public virtual ITriggerProperty {
  RT_OBJECT(BoolProperty)
  void Trigger() override { SetValue(!GetValue()); }
  Actions onActions = Actions::value_type();
  Actions offActions = Actions::value_type();

 protected:
  void DoValueChanged(bool value) override;
};

// The older form of BoolProperty, without the actions on every change.
class ToggleProperty : public ValueProperty<bool>, public virtual ITriggerProperty {
  RT_OBJECT(ToggleProperty)
  void Trigger() override { SetValue(!GetValue()); }
  Actions onActions = Actions::value_type();
  Actions offActions = Actions::value_type();

 protected:
  void DoValueChanged(bool value) override;
};

// Has no value: it only fires.
class TriggerProperty : public EntityProperty, public virtual ITriggerProperty {
  RT_OBJECT(TriggerProperty)
  void Trigger() override;
  Actions actionsOnTrigger = Actions::value_type();
};

// On a field that holds the name of a property. Only authoring tools read it, with the types that the property may
// have.
extern const rt::Tag EntityPropertyAttribute;

}  // namespace EntityProps

// The payload of a changed value's signal.
template <class T>
struct ValuePropertyChangeSignal {
  T currentValue;
  RT_TEMPLATE_RECORD(ValuePropertyChangeSignal, RT_FIELD(currentValue))
};

// The topics on which properties announce their changes:
// "SimWorld/EntityEvent/Common/PropertyChanged/<instance id>/<value type>/<property name>".
class EntityPropertyChangeSignalHelper {
 public:
  static constexpr std::string_view EVENT_NAME = "PropertyChanged";

  // An empty part becomes a wildcard.
  static ::Quillfox::ZeroAllocTopicString BuildTopic(const EntityIdText& instanceId, std::string_view valueType,
                                                     std::string_view propertyName);
  static std::string_view GetArgTypeSpan(const ::Quillfox::SignalTopicInfo& topic) { return topic.GetSegment(5); }
  static std::string GetArgType(const ::Quillfox::SignalTopicInfo& topic) { return std::string(GetArgTypeSpan(topic)); }
  static std::string_view GetPropertyNameSpan(const ::Quillfox::SignalTopicInfo& topic) { return topic.GetSegment(6); }
  static std::string GetPropertyName(const ::Quillfox::SignalTopicInfo& topic) {
    return ::Quillfox::SignalHelper::AsText(GetPropertyNameSpan(topic));
  }
  // Returns "string", "int", "float", "bool" or the type's own name; "void" for no type.
  static std::string_view GetTypeString(const rt::Type* type);
};

// The named properties of one entity: state that content reads and writes by name. Their values lie in the blackboard,
// and are kept in the entity's data from one run of the world to the next. Authors write both on the entity:
//
//   properties:
//     _properties:
//       - !Kestrum.Nimbo.SimWorld.EntityProps.IntProperty
//         _name: Score
//     _blackboard:
//       _variables:
//         -
//           name: Score
//           variable: !Quillfox.IntRef
class EntityProperties : public rt::Object, public virtual rt::IDisposable, public PackedOwner<EntityProperties> {
  RT_OBJECT(EntityProperties)
  const std::vector<rt::Ref<EntityProps::IEntityProperty>>& GetProperties() const { return _properties; }
  const rt::Ref<::Quillfox::Blackboard>& GetBlackboard() const { return _blackboard; }
  // Returns the first property of exactly that name, or none.
  rt::Ref<EntityProps::IEntityProperty> GetProperty(std::string_view name) const;

  // MissingReferenceException where the blackboard lacks a property's variable.
  void Initialize(rt::Ref<SWEntity> entity, const ::Quillfox::InitializeContext& ctx, bool onlyEssentials);
  // Gives the properties their saved values, without any signal or action, and keeps the entity's data up to date from
  // then on.
  void InitializeByData(rt::Ref<EntityData> data);
  // Returns the properties that are in the entity's data, and their present values.
  std::vector<std::pair<rt::Ref<EntityProps::IEntityValueProperty>, rt::Box>> GetSavedValues() const;
  void Dispose() override;

  void AfterLoad() override { ReadPackedRecords(); }
  void MoveToPack(const std::string& key, PackEntries& pack) override;

 private:
  friend class PackedOwner<EntityProperties>;
  template <class F>
  void ForEachRecord(F visit) {
    visit(_properties, "_properties");
  }
  void ReadPackedRecords();
  void OnPropertyChange(const ::Quillfox::SignalTopicInfo& topic);

  // Empty while they are in the data pack.
  std::vector<rt::Ref<EntityProps::IEntityProperty>> _properties;
  rt::WeakRef<SWEntity> _ent;
  rt::Ref<::Quillfox::Blackboard> _blackboard = rt::New<::Quillfox::Blackboard>();
};

}  // namespace Kestrum::Nimbo::SimWorld
