#pragma once
#include "scripting/quilox/blackboard/BlackboardReferencing.h"

namespace Quillfox {

// What the bound sources of all value types share. The variable is looked up through the solvers of VariablesConfig at
// every use, so the binding follows a change of scene.
class BlackboardBinding {
 public:
  // Returns none when the variable is not there or has another value type.
  rt::Ref<VariableReferenceBase> FindVariable(const rt::Type& valueType) const;
  bool GetIsReadOnly(const rt::Type& valueType) const;
  // These throw VariableInvalidException where FindVariable gives none. A write goes through the blackboard.
  rt::Box Read(const rt::Type& valueType) const;
  bool Write(const rt::Type& valueType, const rt::Box& value) const;
  // Has the source announce the changes that the blackboard emits for this variable, for as long as the source lives.
  void Follow(IReferenceType& source);

  BlackboardRefInfo refInfo;

 private:
  class Use;
  BlackboardRefResult Solve() const;
  BlackboardRefResult Require(const rt::Type& valueType) const;

  bool _isFollowing = false;
  mutable int _depth = 0;
};

// The source that is bound to a variable of a blackboard. Content names it after its value type:
//
//   _referenceType: !Quillfox.BlackboardIntRefType
//     refInfo: {place: LongTerm, key: "shop/coins"}
template <class T>
class BlackboardVariableRefType final : public IReferenceTypeOf<T> {
  RT_OBJECT(BlackboardVariableRefType)
  explicit BlackboardVariableRefType(BlackboardRefInfo refInfo = {}) { _binding.refInfo = std::move(refInfo); }

  void Initialize(const InitializeContext& ctx, bool) override { _binding.refInfo.owner = ctx.EngineObject; }
  T GetValue() override {
    T value{};
    if (rt::Box read = _binding.Read(ValueTypeOf<T>()); !read.IsEmpty()) rt::TypeOf<T>().Assign(&value, read);
    return value;
  }
  bool SetValue(const T& value) override { return _binding.Write(ValueTypeOf<T>(), value); }
  bool GetIsValid() const override { return bool(_binding.FindVariable(ValueTypeOf<T>())); }
  bool GetIsReadOnly() const override { return _binding.GetIsReadOnly(ValueTypeOf<T>()); }
  void AddOnValueChanged(rt::Action<> listener) override {
    IReferenceType::AddOnValueChanged(std::move(listener));
    _binding.Follow(*this);
  }

 private:
  BlackboardBinding _binding;
};

}  // namespace Quillfox
