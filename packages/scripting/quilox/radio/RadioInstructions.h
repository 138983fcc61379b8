#pragma once
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/radio/RadioEmitter.h"

// Instructions that send one untyped signal and succeed. Typed receivers do not hear them, whatever the variable holds.
namespace Quillfox::Lib {

// Its emitter is set up when the instruction is initialised.
class IN_RadioEmitterBase : public BasicInstruction {
  RT_OBJECT(IN_RadioEmitterBase)
  rt::Ref<RadioEmitter> emitter;

 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override { emitter->SetUp(); }
  EvalResult OnEvaluate(const TimeSession& time) override;
  virtual void Execute() = 0;
};

class IN_RadioEmitter : public IN_RadioEmitterBase {
  RT_OBJECT(IN_RadioEmitter)
 protected:
  void Execute() override { emitter->Emit(); }
};

class IN_RadioEmitterData : public IN_RadioEmitterBase {
  RT_OBJECT(IN_RadioEmitterData)
  rt::Ref<VariableReferenceBase> data;

 protected:
  void Execute() override { emitter->Emit(data->GetRawValue()); }
};

// The payload of IN_RadioEmitterList. The instruction sends the same one each time, with new items.
class RadioDataArray : public rt::Object {
  RT_OBJECT(RadioDataArray)
  std::vector<rt::Box> items;  // The item of an invalid variable is empty.
};

class IN_RadioEmitterList : public IN_RadioEmitterBase {
  RT_OBJECT(IN_RadioEmitterList)
  std::vector<rt::Ref<VariableReferenceBase>> datas;

 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void Execute() override;

 private:
  rt::Ref<RadioDataArray> _dataArray = rt::New<RadioDataArray>();
};

}  // namespace Quillfox::Lib
