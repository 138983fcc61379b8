#pragma once
#include "engine/core/Box.h"
#include "engine/core/Event.h"
#include "scripting/quilox/core/Fwd.h"
#include "scripting/quilox/variables/ValueKinds.h"

namespace Quillfox {

// A value source: where a variable's value really lies. Every operation on the value may throw; the variable reference
// turns that into an error record. A new source derives from IReferenceTypeOf.
class IReferenceType : public rt::Object, public virtual IRequireInitialize {
  RT_OBJECT(IReferenceType)
  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override {}

  virtual void AddOnValueChanged(rt::Action<> listener);
  virtual void RemoveOnValueChanged(const rt::Action<>& listener);
  virtual bool GetIsReadOnly() const { return false; }
  virtual bool GetReadOnlyChangable() const { return false; }
  virtual rt::Box GetRawValue() = 0;
  // Returns true when the value has changed. A box of another type is an InvalidCastException.
  virtual bool SetRawValue(const rt::Box& value) = 0;
  virtual bool GetIsValid() const { return true; }
  // Returns the object whose member the value is, or none for a value that lies in the source.
  virtual rt::Ref<rt::Object> GetTarget() const { return nullptr; }
  // Authoring tools call these to put the starting value back, and to announce a value written into the fields.
  virtual void EditorResetValue() {}
  virtual void EditorOnValueChanged() { NotifyValueChanged(); }
  virtual const rt::Type& GetValueType() const = 0;
  // Returns where the value lies if this is a constant, which is read there without a call, and else null.
  virtual const void* GetConstant() const { return nullptr; }
  // Calls the listeners; a source does so after its value has changed.
  void NotifyValueChanged() {
    if (_onValueChanged) RaiseValueChanged();
  }

 private:
  void RaiseValueChanged();
  std::unique_ptr<rt::Event<>> _onValueChanged;  // made for the first listener; most sources never have one
};

template <class T>
class IReferenceTypeOf : public IReferenceType {
  RT_OBJECT(IReferenceTypeOf)
  virtual T GetValue() = 0;
  // Returns true when the value has changed.
  virtual bool SetValue(const T& value) = 0;

  rt::Box GetRawValue() override;
  bool SetRawValue(const rt::Box& value) override;
  const rt::Type& GetValueType() const final;
};

// The constant source: it holds the value itself. It stores what it is given whatever its read-only flag says, which is
// for callers to respect.
template <class T>
class BasicRefType final : public IReferenceTypeOf<T> {
  RT_OBJECT(BasicRefType)
  BasicRefType();
  explicit BasicRefType(T value, bool isReadOnly = false);

  T GetValue() override;
  bool SetValue(const T& value) override;
  bool GetIsReadOnly() const override { return _isReadOnly; }
  void SetIsReadOnly(bool isReadOnly) { _isReadOnly = isReadOnly; }
  bool GetReadOnlyChangable() const override { return true; }
  const void* GetConstant() const override { return &val; }
  void EditorResetValue() override;

  // Starts as white for a colour, as the identity for a rotation, and else as zero or absent.
  T val;

 private:
  bool _isReadOnly = false;
};

}  // namespace Quillfox
