#include "scripting/quilox/lib/instructions/MonoVariableSync.h"

#include "scripting/quilox/lib/instructions/internal/Fields.h"

namespace Quillfox::Lib {

RT_CLASS(MonoVariableSync, RT_BASES(ErrorCollectorOwner), BY_REFERENCE(sourceVar),
         BY_REFERENCE(targetVar).With(LinkValueTypeAttribute, "sourceVar"), BY_REFERENCE(syncOnAwake));

void MonoVariableSync::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  if (!sourceVar) throw rt::NullReferenceException("sourceVar");
  if (!targetVar) throw rt::NullReferenceException("targetVar");
  sourceVar->Initialize(ctx.WithName("sourceVar"), onlyEssentials);
  targetVar->Initialize(ctx.WithName("targetVar"), onlyEssentials);
  if (syncOnAwake) syncOnAwake->Initialize(ctx.WithName("syncOnAwake"), onlyEssentials);
  if (onlyEssentials) return;
  sourceVar->AddSourceListener({rt::WeakRef(this), &MonoVariableSync::OnSourceValueChange});
  if (IsOn(syncOnAwake)) OnSourceValueChange();
}

void MonoVariableSync::OnSourceValueChange() {
  if (std::exchange(_isCopying, true)) return;
  targetVar->SetRawValue(sourceVar->GetRawValue());
  _isCopying = false;
}

}  // namespace Quillfox::Lib
