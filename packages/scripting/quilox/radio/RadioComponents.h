#pragma once
#include "engine/scene/content/AuthoredEvent.h"
#include "scripting/quilox/blackboard/Blackboard.h"
#include "scripting/quilox/core/errors/ErrorCollectorOwner.h"
#include "scripting/quilox/logics/LogicUnits.h"
#include "scripting/quilox/radio/RadioEmitter.h"
#include "scripting/quilox/radio/RadioReceiver.h"

// Radio for authors, with no instruction: components that send when an authored event calls them, and components that
// raise an event, write a variable or run logic units when they hear something.
namespace Quillfox::Lib {

// Its canvas is looked for when it is created.
class MonoRadioEmitterBase : public rt::Behaviour, public IDrawGizmosSelected {
  RT_OBJECT(MonoRadioEmitterBase)
  float range = -1;  // A negative one reaches every receiver.
  bool isRangedByCanvas = false;
  std::string channelName;
  bool affectAxisX = true, affectAxisY = true, affectAxisZ = true;

  // Throws ArgumentNullException for a blank channel name.
  void CheckValid() const;
  void OnDrawGizmosSelected() override;

 protected:
  void OnCreated() override;
  rt::Ref<rt::Transform> _trans;
  rt::Ref<rt::Canvas> _canvas;
};

class MonoRadioEmitter : public MonoRadioEmitterBase {
  RT_OBJECT(MonoRadioEmitter)
  std::string dataString;
  float dataFloat = 0;
  int dataInt = 0;
  bool dataBool = false;

  void Emit(const RadioSignal& data);
  // Sends an untyped signal without a payload.
  void EmitNoData() { Emit({}); }
  // These send one of the fields above, typed.
  void EmitDataString() { Emit(dataString); }
  void EmitDataFloat() { Emit(dataFloat); }
  void EmitDataInt() { Emit(dataInt); }
  void EmitDataBool() { Emit(dataBool); }

 private:
  // What an authored call of "Emit" comes to. A constant argument in content is always a text.
  void EmitArgument(rt::Box data) { Emit({data, data.GetObject() ? nullptr : data.GetType()}); }
};

// Raises its event for each untyped signal, from its start to its destruction, also while it is disabled.
class MonoRadioReceiver : public rt::Behaviour {
  RT_OBJECT(MonoRadioReceiver)
  using DataReceivedEvent = rt::AuthoredEvent<rt::Box>;
  std::string channelName;
  bool isRangedReceiver = false;
  bool isRangedByCanvas = false;
  const rt::Ref<DataReceivedEvent>& GetDataReceived() const { return _dataReceivedEvent; }

 protected:
  void OnCreated() override;
  void OnStarted() override;
  void OnDestroyed() override;

 private:
  void OnReceive(const rt::Box& data) { _dataReceivedEvent->Invoke(data); }

  rt::Ref<LowLevelRadioReceiver> _receiver;
  rt::Ref<DataReceivedEvent> _dataReceivedEvent = rt::New<DataReceivedEvent>();
  rt::Ref<rt::Transform> _trans;
  rt::Ref<rt::Canvas> _canvas;
};

class MonoRadioEmitterPropSync : public ErrorCollectorOwner, public IDrawGizmosSelected {
  RT_OBJECT(MonoRadioEmitterPropSync)
  rt::Ref<RadioEmitterPropSync> radioEmitter = rt::New<RadioEmitterPropSync>();
  bool setUpOnStart = true;

  void SetUp() { radioEmitter->SetUp(); }
  // Before the start, it is done then: by that time all receivers of the scene are there.
  void Emit();
  void OnDrawGizmosSelected() override { radioEmitter->DrawGizmos(); }

 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void OnStarted() override;
  void OnRelease() override { radioEmitter->TearDown(); }

 private:
  bool _emitsAtStart = false;
};

class MonoRadioPropSync : public ErrorCollectorOwner {
  RT_OBJECT(MonoRadioPropSync)
  rt::Ref<RadioReceiverPropSync> receiver = rt::New<RadioReceiverPropSync>();
  // It is set up as soon as it is created, so that it hears what others send at their start.
  bool setUpOnStart = true;

  virtual void SetUp() { receiver->SetUp(); }
  virtual void TearDown() { receiver->TearDown(); }

 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void OnRelease() override { receiver->TearDown(); }
};

// Leaves it to its instructions what becomes of a value: it puts the value on its blackboard and runs them. A value
// that comes while they run does not restart them.
class MonoRadioPropSyncAdvance : public MonoRadioPropSync,
                                 public virtual IBlackboardContainer,
                                 public rt::ISaveCallbacks {
  RT_OBJECT(MonoRadioPropSyncAdvance)
  // The variables of the blackboard: the last value heard, the receiver's property itself, and its value at SetUp.
  static constexpr std::string_view RADIO_DATA_NAME = "radioData";
  static constexpr std::string_view RADIO_PROP_NAME = "radioProp";
  static constexpr std::string_view RADIO_INIT_NAME = "radioInitValue";
  std::vector<rt::Ref<Instruction>> instructions;

  rt::Ref<Blackboard> GetBlackboard() const override { return _blackboard; }
  // Throws InvalidOperationException when the property is missing or invalid.
  void SetUp() override;
  // Takes the property's present value as "radioInitValue".
  void UpdateInitValue();

 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void OnRelease() override;

 private:
  void GenerateBlackboardVariables();
  void DoHandle(const rt::Box& value);
  void BeforeSave() override {}
  void AfterLoad() override;

  rt::Ref<Blackboard> _blackboard = rt::New<Blackboard>();
  rt::Ref<SimpleLogicUnit> _logicUnit;
};

// Runs logic units when its channel is triggered, from its start on.
class MonoRadioLogicUnitTrigger : public ErrorCollectorOwner {
  RT_OBJECT(MonoRadioLogicUnitTrigger)
  rt::Ref<RadioReceiverLogicUnitTrigger> receiver = rt::New<RadioReceiverLogicUnitTrigger>();
  // Runs the units of the containers on its own object, in place of those that the receiver names.
  bool triggerSelfLogicUnits = false;

 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void OnStarted() override;
  void OnRelease() override { receiver->TearDown(); }

 private:
  std::vector<rt::Ref<LogicUnitRef>> FindOwnUnits();
};

}  // namespace Quillfox::Lib
