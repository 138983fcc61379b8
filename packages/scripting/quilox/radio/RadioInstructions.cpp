#include "scripting/quilox/radio/RadioInstructions.h"

#include "engine/core/Describe.h"

namespace Quillfox::Lib {

RT_CLASS(IN_RadioEmitterBase, RT_BASES(BasicInstruction), RT_FIELD(emitter));
RT_CLASS(IN_RadioEmitter, RT_BASES(IN_RadioEmitterBase));
RT_CLASS(IN_RadioEmitterData, RT_BASES(IN_RadioEmitterBase),
         RT_FIELD(data).With(rt::ByReference).With(WritableAttribute));
RT_CLASS(RadioDataArray, RT_FIELD(items));
RT_CLASS(IN_RadioEmitterList, RT_BASES(IN_RadioEmitterBase), RT_FIELD(datas).With(rt::ByReference));

EvalResult IN_RadioEmitterBase::OnEvaluate(const TimeSession& time) {
  Execute();
  return EvalResult::Success;
}

void IN_RadioEmitterList::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  IN_RadioEmitterBase::OnInitialize(ctx, onlyEssentials);
  for (const rt::Ref<VariableReferenceBase>& data : datas) {
    if (data) data->Initialize(ctx.WithName("data"), onlyEssentials);
  }
}

void IN_RadioEmitterList::Execute() {
  _dataArray->items.clear();
  for (const rt::Ref<VariableReferenceBase>& data : datas)
    _dataArray->items.push_back(data->GetIsValid() ? data->GetRawValue() : rt::Box());
  emitter->Emit(rt::Box(_dataArray));
}

}  // namespace Quillfox::Lib
