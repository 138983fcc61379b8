#pragma once
#include "scripting/quilox/core/InitializeFields.h"
#include "scripting/quilox/radio/LowLevelRadio.h"
#include "scripting/quilox/variables/VRef.h"

// The authored settings of a sender, as a field of an instruction or component. Its owner initialises it, sets it up,
// and then emits.
namespace Quillfox::Lib {

// Channel, range and axes are read at every emission; the transform and its canvas are found once, by SetUp or by the
// first emission with a range, and again when that transform is gone.
class RadioEmitterBase : public FieldInitializer {
  RT_OBJECT(RadioEmitterBase)
  rt::Ref<StringRef> channel;
  rt::Ref<FloatRef> range = VRef::Basic::Float(-1);  // A negative one reaches every receiver.
  rt::Ref<BoolRef> isRangedByCanvas;
  // Which axes count in the distance.
  rt::Ref<BoolRef> affectAxisX = VRef::Basic::Bool(true), affectAxisY = VRef::Basic::Bool(true),
                   affectAxisZ = VRef::Basic::Bool(true);
  rt::Ref<TransformRef> transform;

  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override;
  // With a range, it throws NullReferenceException when the transform is missing, or a canvas that is asked for.
  virtual void SetUp();
  virtual void DrawGizmos();
  bool GetIsSetUp() const { return _isSetUp; }

 protected:
  bool IsInitialized() const { return _isInitialized; }
  // Logs the error "RadioEmitter尚未初始化！" unless `isReady`, and returns that.
  static bool CheckReady(bool isReady);
  // Emits with the present settings, on the channel whose name has the prefix before it.
  void Send(const RadioSignal& data, std::string_view channelPrefix = {});

 private:
  void FindPlace();

  rt::Ref<rt::Transform> _trans;
  rt::Ref<rt::Canvas> _canvas;
  bool _isInitialized = false;
  bool _isSetUp = false;
};

// Before it is initialised, SetUp and Emit only log an error.
class RadioEmitter : public RadioEmitterBase {
  RT_OBJECT(RadioEmitter)
  void SetUp() override;
  void Emit(const RadioSignal& data = {});
};

// Sends the value of a variable, typed: when it is asked to and, if wanted, with every change that the variable
// reports.
class RadioEmitterPropSync : public RadioEmitterBase {
  RT_OBJECT(RadioEmitterPropSync)
  rt::Ref<VariableReferenceBase> property;
  rt::Ref<BoolRef> emitOnPropertyChanged;  // It is read by SetUp alone.

  void SetUp() override;
  // Stops following the variable's changes.
  void TearDown();
  void Emit();

 private:
  void OnPropertyChanged();
  bool _isEmitting = false;  // a receiver may write the variable
};

// Triggers have channels of their own, so that they never mix with data of the same channel name.
inline constexpr std::string_view kLogicUnitTriggerPrefix = "logic_unit_trigger/";

// Has the RadioReceiverLogicUnitTrigger objects of its channel run their units.
class RadioEmitterLogicUnitTrigger : public RadioEmitterBase {
  RT_OBJECT(RadioEmitterLogicUnitTrigger)
  void Emit();
};

// What IN_RadioEmitterList sends. The instruction sends the same one each time, with new items.
class RadioDataArray : public rt::Object {
  RT_OBJECT(RadioDataArray)
  std::vector<rt::Box> items;  // The item of an invalid variable is empty.
};

}  // namespace Quillfox::Lib
