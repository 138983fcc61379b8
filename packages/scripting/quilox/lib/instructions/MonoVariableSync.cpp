#include "scripting/quilox/core/errors/ErrorCollectorOwner.h"
#include "scripting/quilox/lib/instructions/internal/Fields.h"
#include "scripting/quilox/variables/VariableRef.h"

namespace Quillfox::Lib {

// Copies one variable into another whenever the first announces a change, for as long as the component lives.
class MonoVariableSync : public ErrorCollectorOwner {
  RT_OBJECT(MonoVariableSync)
  rt::Ref<VariableReferenceBase> sourceVar, targetVar;
  rt::Ref<BoolRef> syncOnAwake;  // Also copies once when the component is created.

  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override {
    if (!sourceVar) throw rt::NullReferenceException("sourceVar");
    if (!targetVar) throw rt::NullReferenceException("targetVar");
    sourceVar->Initialize(ctx.WithName("sourceVar"), onlyEssentials);
    targetVar->Initialize(ctx.WithName("targetVar"), onlyEssentials);
    if (syncOnAwake) syncOnAwake->Initialize(ctx.WithName("syncOnAwake"), onlyEssentials);
    if (onlyEssentials) return;
    sourceVar->AddSourceListener({rt::WeakRef(this), &MonoVariableSync::OnSourceValueChange});
    if (IsOn(syncOnAwake)) OnSourceValueChange();
  }

 private:
  void OnSourceValueChange() {
    if (std::exchange(_isCopying, true)) return;
    targetVar->SetRawValue(sourceVar->GetRawValue());
    _isCopying = false;
  }
  bool _isCopying = false;  // two variables may be kept in step both ways
};
RT_CLASS(MonoVariableSync, RT_BASES(ErrorCollectorOwner), BY_REFERENCE(sourceVar),
         BY_REFERENCE(targetVar).With(LinkValueTypeAttribute, "sourceVar"), BY_REFERENCE(syncOnAwake));

}  // namespace Quillfox::Lib
