#pragma once
#include "scripting/quilox/variables/LogicUnitRef.h"

namespace Quillfox {

// Finds a logic unit by its id in LogicUnitMaster, at every read, and so keeps
// none. Invalid until it is initialised.
class WeakLogicUnitReferenceRefType : public IReferenceTypeOf<rt::Ref<IBasicLogicUnit>> {
  RT_OBJECT(WeakLogicUnitReferenceRefType)
  explicit WeakLogicUnitReferenceRefType(std::string id = {}) : idRef(std::move(id)) {}
  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override { _initialized = true; }
  bool GetIsValid() const override { return _initialized; }
  rt::Ref<IBasicLogicUnit> GetValue() override;
  bool SetValue(const rt::Ref<IBasicLogicUnit>& unit) override;
  void EditorResetValue() override { idRef.clear(); }

  std::string idRef;

 private:
  bool _initialized = false;
};

}  // namespace Quillfox
