#pragma once
#include "scripting/quilox/core/InitializeFields.h"
#include "scripting/quilox/radio/LowLevelRadio.h"
#include "scripting/quilox/variables/CommonKinds.h"
#include "scripting/quilox/variables/LogicUnitRef.h"

// The authored settings of a listener, as a field of an instruction or component. Its owner initialises it, sets it up,
// and tears it down. What it hears is handled inside the emitter's call.
namespace Quillfox::Lib {

class RadioReceiverBase : public FieldInitializer {
  RT_OBJECT(RadioReceiverBase)
  rt::Ref<StringRef> channelName;
  // A ranged receiver stands at the transform; see LowLevelRadioReceiver for what the others hear of ranged signals.
  rt::Ref<BoolRef> isRangedReceiver, isRangedByCanvas;
  rt::Ref<TransformRef> transform;

  // The context must name a scene object or a component: the receiver hears no longer than that object lives.
  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override;
  // Throws for a blank channel name, for a ranged receiver without its transform or canvas, and while it is set up.
  virtual void SetUp();
  virtual void TearDown();

 protected:
  // Returns the type of the signals that it takes, or null for untyped ones.
  virtual const rt::Type* GetDataType() const { return nullptr; }
  virtual void OnReceive(const rt::Box& data) = 0;
  virtual void SetUpReceiver(std::string_view channel, const rt::Ref<Plainkit::IDestroyable>& refObj,
                             const rt::Ref<rt::Transform>& trans, const rt::Ref<rt::Canvas>& canvas);

 private:
  rt::Ref<EngineDestroyable> _refObj;
  rt::Ref<LowLevelRadioReceiver> _receiver;  // It is there from SetUp to TearDown.
};

// Hears untyped signals.
class RadioReceiver : public RadioReceiverBase {
  RT_OBJECT(RadioReceiver)
  const rt::Ref<Plainkit::SimpleEvent1> DataReceived = rt::New<Plainkit::SimpleEvent1>();

 private:
  void OnReceive(const rt::Box& data) override { DataReceived->Trigger(data); }
};

// Hears the typed signals of T.
template <class T>
class RadioReceiverBaseOf : public RadioReceiverBase {
  RT_LOCAL_OBJECT(RadioReceiverBaseOf, RadioReceiverBase)
  const rt::Ref<Plainkit::SimpleEventOf<T>> DataReceived = rt::New<Plainkit::SimpleEventOf<T>>();

 private:
  const rt::Type* GetDataType() const final { return &RadioPayloadType<T>(); }
  void OnReceive(const rt::Box& data) final { DataReceived->Trigger(RadioDataAs<T>(data)); }
};

// RadioReceiverInt and its like.
#define QUILLFOX_RADIO_RECEIVER(Kind, T)                      \
  class RadioReceiver##Kind : public RadioReceiverBaseOf<T> { \
    RT_OBJECT(RadioReceiver##Kind)                            \
    RadioReceiver##Kind();                                    \
  };
QUILLFOX_COMMON_KINDS(QUILLFOX_RADIO_RECEIVER)
#undef QUILLFOX_RADIO_RECEIVER

// Writes into a variable what a RadioEmitterPropSync of the same value type sends. A new SetUp replaces the one before.
class RadioReceiverPropSync : public RadioReceiverBase {
  RT_OBJECT(RadioReceiverPropSync)
  rt::Ref<VariableReferenceBase> property;
  // When it is set, it gets the values in place of the variable.
  rt::Action<const rt::Box&> advanceDataHandler;
  void SetUp() override;

 private:
  const rt::Type* GetDataType() const override;
  void OnReceive(const rt::Box& data) override;
};

// Runs logic units when a RadioEmitterLogicUnitTrigger of its channel emits. Those that are running go on.
class RadioReceiverLogicUnitTrigger : public RadioReceiverBase {
  RT_OBJECT(RadioReceiverLogicUnitTrigger)
  // SetUp throws NullReferenceException when there are none.
  std::vector<rt::Ref<LogicUnitRef>> logicUnits;
  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override;

 private:
  void SetUpReceiver(std::string_view channel, const rt::Ref<Plainkit::IDestroyable>& refObj,
                     const rt::Ref<rt::Transform>& trans, const rt::Ref<rt::Canvas>& canvas) override;
  void OnReceive(const rt::Box& data) override;
};

}  // namespace Quillfox::Lib
