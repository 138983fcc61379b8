#pragma once
#include "engine/scene/content/Authored.h"
#include "scripting/quilox/core/errors/PossibleErrorSource.h"
#include "scripting/quilox/variables/ReferenceType.h"

namespace Quillfox {

class VariableInvalidException : public rt::Exception {
 public:
  using Exception::Exception;
  std::string_view GetTypeName() const override { return "VariableInvalidException"; }
};

// What instructions read and write through: it points at one value source and hides which. It does not throw when the
// source fails; the failure becomes an error record of its owner, and a read gives the default value. In content:
//
//   speed:
//     _referenceType: !Quillfox.BasicFloatRefType
//       val: 2.5
class VariableReferenceBase : public PossibleErrorSource<VarRefError>,
                              public virtual IRequireInitialize,
                              public IVariableReference,
                              public rt::ISaveCallbacks {
  RT_OBJECT(VariableReferenceBase)
  // A full pass runs only when it is the first of all, and only that one connects the change events. Passes over the
  // essentials run every time.
  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override;

  const rt::Ref<IReferenceType>& GetRefType() const { return _referenceType; }
  // Returns the name of the field that holds this reference, as the last initialisation gave it.
  const std::string& GetName() const { return _name; }
  bool GetIsReadOnly() const { return !_referenceType || _referenceType->GetIsReadOnly(); }
  bool GetReadOnlyChangable() const { return _referenceType && _referenceType->GetReadOnlyChangable(); }
  bool GetIsValid() const { return _referenceType && _referenceType->GetIsValid(); }
  virtual const rt::Type& GetValueType() const = 0;
  const rt::Type* GetSourceType() const final { return _referenceType ? &_referenceType->GetType() : nullptr; }
  void CheckWritable() const final;
  void NoteTickMemory(TickMemory& memory) const final;

  // Returns the object whose member the value is, or none for a value that lies in the variable.
  rt::Ref<rt::Object> GetTarget() const { return _referenceType ? _referenceType->GetTarget() : nullptr; }
  rt::Box GetRawValue();
  // Returns the same, but throws, with that name of a field, when there is no source and when it fails.
  rt::Box RequireValue(const char* field);
  // Returns false when the source has refused the value, which is in the error records then.
  bool SetRawValue(const rt::Box& value);
  // Is triggered inside the write that changes the source's value. It does not tell its listeners what one of them
  // changes: one that takes a value back would else act on it twice. That is meant so, as docs/scripting.md says.
  rt::Ref<Plainkit::SimpleEvent> GetOnValueChanged();
  // Tells every change, also those that listeners make. What mirrors a value listens here.
  void AddSourceListener(rt::Action<> listener);
  void RemoveSourceListener(const rt::Action<>& listener);

 protected:
  VariableReferenceBase(rt::Ref<IReferenceType> refType, bool isTyped);
  ~VariableReferenceBase() override;
  // Records the exception that is being handled.
  void EncounterCurrentError();
  // Listens to the source once an event has been asked for: until then a write costs no call back.
  void FollowSource();

  // Takes the source as one of this value type, or none.
  void SetTypedView(rt::Ref<IReferenceType> source);
  bool IsOfValueType() const { return _referenceType && &_referenceType->GetValueType() == &GetValueType(); }

  rt::Ref<IReferenceType> _typedView;  // the source, once it is known to be of this value type
  const void* _constant = nullptr;     // where its value lies, if it is a constant
  rt::Ref<rt::Object> _typedEvent;
  void (*_raiseTypedEvent)(VariableReferenceBase& variable) = nullptr;

 private:
  void InitializeVariable(bool onlyEssentials);
  void RefTypeOnValueChanged();
  rt::Ref<Error> DoCreateError(Error::Cause cause) override;
  void OnDispose() override {}
  void BeforeSave() override {}
  void AfterLoad() override;

  rt::Ref<IReferenceType> _referenceType;
  std::string _name;
  rt::Ref<Plainkit::SimpleEvent> _onValueChanged;
  rt::Action<> _subscription;
  bool _initialized = false;
  bool _isConnected = false;  // a full initialisation has succeeded
};

// Says that a field holds nothing.
[[noreturn]] void ThrowMissing(const char* field);
// Says that a field cannot be read, and takes the reason from the exception that is being handled.
[[noreturn]] void ThrowUnreadable(const char* field);

template <class T>
class VariableReferenceBaseOf : public VariableReferenceBase {
  RT_OBJECT(VariableReferenceBaseOf)
  // Until the reference is initialised these give the default and drop the value, unless it was made with a typed
  // source or loaded.
  T GetValue() { return _constant ? *static_cast<const T*>(_constant) : ReadSource(); }
  // Like that of the base, and throws for an absent or destroyed object as well.
  T RequireValue(const char* field) {
    T value = _constant ? *static_cast<const T*>(_constant) : RequireSource(field);
    if constexpr (requires { value.IsNull(); }) {
      if (!value) ThrowMissing(field);
    }
    return value;
  }
  void SetValue(const T& value);
  const rt::Type& GetValueType() const final;

  // Is triggered after the untyped event of the base, with the value as it is read then.
  rt::Ref<Plainkit::SimpleEventOf<T>> GetOnValueChanged();

 protected:
  using VariableReferenceBase::VariableReferenceBase;

 private:
  T ReadSource();
  T RequireSource(const char* field);
};

// Returns what an instruction is about to write, or writes to. Unlike GetValue it throws, with the field's name, where
// there is no variable or no value: a default in its place would, for instance, put an object at the origin.
template <class Variable>
auto Require(const rt::Ref<Variable>& variable, const char* field) {
  if (variable.IsNull()) ThrowMissing(field);
  return variable->RequireValue(field);
}

// Returns the size of the list or map in the box. NotImplementedException when it holds neither.
int CountOf(const rt::Box& collection);

// The base of the references to lists and maps.
template <class T>
class SizedVariableReference : public VariableReferenceBaseOf<T> {
  RT_OBJECT(SizedVariableReference)
  int GetCount() { return CountOf(this->GetValue()); }

 protected:
  using VariableReferenceBaseOf<T>::VariableReferenceBaseOf;
};

struct VariableReferenceExtensions {
  // Tells whether an optional field is bound, and can be written if that is asked.
  static bool CheckValid(const rt::Ref<VariableReferenceBase>& vrb, bool writable = false);
  // Throws VariableInvalidException for a reference that is valid and read-only.
  static void CheckWritable(const rt::Ref<VariableReferenceBase>& vrb);
};

}  // namespace Quillfox
