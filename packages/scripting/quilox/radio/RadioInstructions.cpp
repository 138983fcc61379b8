#include "engine/core/Describe.h"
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
  EvalResult OnEvaluate(const TimeSession& time) override {
    Execute();
    return EvalResult::Success;
  }
  virtual void Execute() = 0;
};
RT_CLASS(IN_RadioEmitterBase, RT_BASES(BasicInstruction), RT_FIELD(emitter));

class IN_RadioEmitter : public IN_RadioEmitterBase {
  RT_OBJECT(IN_RadioEmitter)
  void Execute() override { emitter->Emit(); }
};
RT_CLASS(IN_RadioEmitter, RT_BASES(IN_RadioEmitterBase));

class IN_RadioEmitterData : public IN_RadioEmitterBase {
  RT_OBJECT(IN_RadioEmitterData)
  rt::Ref<VariableReferenceBase> data;
  void Execute() override { emitter->Emit(data->GetRawValue()); }
};
RT_CLASS(IN_RadioEmitterData, RT_BASES(IN_RadioEmitterBase),
         RT_FIELD(data).With(rt::ByReference).With(WritableAttribute));

class IN_RadioEmitterList : public IN_RadioEmitterBase {
  RT_OBJECT(IN_RadioEmitterList)
  std::vector<rt::Ref<VariableReferenceBase>> datas;

  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override {
    IN_RadioEmitterBase::OnInitialize(ctx, onlyEssentials);
    for (const rt::Ref<VariableReferenceBase>& data : datas) {
      if (data) data->Initialize(ctx.WithName("data"), onlyEssentials);
    }
  }
  void Execute() override {
    _dataArray->items.clear();
    for (const rt::Ref<VariableReferenceBase>& data : datas)
      _dataArray->items.push_back(data->GetIsValid() ? data->GetRawValue() : rt::Box());
    emitter->Emit(rt::Box(_dataArray));
  }

 private:
  rt::Ref<RadioDataArray> _dataArray = rt::New<RadioDataArray>();
};
RT_CLASS(IN_RadioEmitterList, RT_BASES(IN_RadioEmitterBase), RT_FIELD(datas).With(rt::ByReference));

}  // namespace Quillfox::Lib
