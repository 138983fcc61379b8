#pragma once
#include "scripting/quilox/core/errors/ErrorCollectorOwner.h"
#include "scripting/quilox/variables/VariableRef.h"

namespace Quillfox::Lib {

// Copies one variable into another whenever the first announces a change, for as long as the component lives.
class MonoVariableSync : public ErrorCollectorOwner {
  RT_OBJECT(MonoVariableSync)
  rt::Ref<VariableReferenceBase> sourceVar, targetVar;
  rt::Ref<BoolRef> syncOnAwake;  // Also copies once when the component is created.

 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;

 private:
  void OnSourceValueChange();
  bool _isCopying = false;  // two variables may be kept in step both ways
};

}  // namespace Quillfox::Lib
