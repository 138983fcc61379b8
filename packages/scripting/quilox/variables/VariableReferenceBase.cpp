/*
 * Carries reads, writes and change events between a variable and its value source. Initialize
 * prepares the source, checks its value type and keeps a typed view of it, with the address of the
 * value for a constant. Events are relayed only after a full pass has connected the variable and
 * somebody has asked for one. Failures in Initialize, GetRawValue and SetRawValue become error
 * records, while RequireValue throws them on with the field's name.
 */
#include "scripting/quilox/variables/VariableReferenceBase.h"

#include "engine/core/Describe.h"
#include "scripting/quilox/core/TickMemory.h"
#include "scripting/quilox/variables/List.h"

namespace Quillfox {

RT_CLASS(IReferenceType, RT_BASES(IRequireInitialize), RT_MARK(rt::Serializable));
RT_CLASS(VariableReferenceBase,
         RT_BASES(PossibleErrorSource<VarRefError>, IRequireInitialize, IVariableReference, rt::ISaveCallbacks),
         RT_MARK(rt::Serializable), RT_FIELD(_referenceType).Hidden().With(rt::ByReference));

void IReferenceType::AddOnValueChanged(rt::Action<> listener) {
  if (!_onValueChanged) _onValueChanged = std::make_unique<rt::Event<>>();
  _onValueChanged->Add(std::move(listener));
}

void IReferenceType::RemoveOnValueChanged(const rt::Action<>& listener) {
  if (_onValueChanged) _onValueChanged->Remove(listener);
}

void IReferenceType::RaiseValueChanged() {
  // Keeps the source alive while its listeners run, since one of them may drop the last other
  // reference to it.
  rt::Ref self(this);
  _onValueChanged->Raise();
}

VariableReferenceBase::VariableReferenceBase(rt::Ref<IReferenceType> refType, bool isTyped)
    : _referenceType(std::move(refType)) {
  if (isTyped) SetTypedView(_referenceType);
}

VariableReferenceBase::~VariableReferenceBase() = default;

void VariableReferenceBase::Initialize(const InitializeContext& ctx, bool onlyEssentials) {
  if (_initialized && !onlyEssentials) return;
  rt::Ref self(this);
  // Set before the work, so a pass that fails still counts and a later full pass returns at once.
  _initialized = true;
  try {
    _name = ctx.OptionalName.value_or("");
    // Comes before the source is initialised, because GetErrorCollector passes this collector on
    // to it.
    if (ctx.IsValid()) SetErrorCollector(ctx.ErrorCollector, true);
    if (!_referenceType) return;
    // A constant has nothing to initialise, and so the variable needs no collector for it.
    if (!_referenceType->GetConstant())
      _referenceType->Initialize({ctx.EngineObject, GetErrorCollector()}, onlyEssentials);
    InitializeVariable(onlyEssentials);
  } catch (...) {
    EncounterCurrentError();
  }
}

void VariableReferenceBase::InitializeVariable(bool onlyEssentials) {
  if (!IsOfValueType()) {
    throw rt::InvalidOperationException(
        fmt::format("_referenceType must implement IReferenceType<{}>!", GetValueType().GetName()));
  }
  SetTypedView(_referenceType);
  if (onlyEssentials) return;
  // Must be set before FollowSource, which does nothing while it is false. This call picks up
  // events that were asked for before initialisation.
  _isConnected = true;
  FollowSource();
}

void VariableReferenceBase::SetTypedView(rt::Ref<IReferenceType> source) {
  // The constant's address points into the source that the view holds, so the two are replaced
  // together.
  _typedView = std::move(source);
  _constant = _typedView.IsNull() ? nullptr : _typedView->GetConstant();
}

void VariableReferenceBase::NoteTickMemory(TickMemory& memory) const {
  memory.Add(_constant);
  // For a constant the address of its value is enough; another source is added as an object and
  // may add more of its own through IStepMemory.
  if (_constant) return memory.AddAddress(_constant);
  memory.Add(_typedView);
  if (_typedView.IsNull()) return;
  memory.Add(*_typedView);
  if (auto source = rt::Cast<IStepMemory>(_typedView)) source->NoteStepMemory(memory);
}

void VariableReferenceBase::FollowSource() {
  // Called both on connecting and on asking for an event, so whichever comes last subscribes, and
  // the check of the subscription keeps it to one.
  if (!_isConnected || _subscription || (!_onValueChanged && !_typedEvent)) return;
  // The weak reference avoids a cycle: the variable holds the source, and the source holds this
  // listener.
  _subscription = {rt::WeakRef(this), &VariableReferenceBase::RefTypeOnValueChanged};
  _referenceType->AddOnValueChanged(_subscription);
}

rt::Ref<Plainkit::SimpleEvent> VariableReferenceBase::GetOnValueChanged() {
  if (!_onValueChanged) _onValueChanged = rt::New<Plainkit::SimpleEvent>();
  FollowSource();
  return _onValueChanged;
}

// Goes straight to the source, so it works before initialisation; without a source the listener is
// dropped.
void VariableReferenceBase::AddSourceListener(rt::Action<> listener) {
  if (_referenceType) _referenceType->AddOnValueChanged(std::move(listener));
}

void VariableReferenceBase::RemoveSourceListener(const rt::Action<>& listener) {
  if (_referenceType) _referenceType->RemoveOnValueChanged(listener);
}

void VariableReferenceBase::RefTypeOnValueChanged() {
  if (_onValueChanged) _onValueChanged->Trigger();
  // The base does not know the value type, so the typed event is raised through a function
  // pointer.
  if (_raiseTypedEvent) _raiseTypedEvent(*this);
}

rt::Box VariableReferenceBase::GetRawValue() {
  try {
    if (_referenceType) return _referenceType->GetRawValue();
  } catch (...) {
    EncounterCurrentError();
  }
  return {};
}

rt::Box VariableReferenceBase::RequireValue(const char* field) {
  // Stands outside the try, or the missing source would be reported as an unreadable one.
  if (!_referenceType) ThrowMissing(field);
  try {
    return _referenceType->GetRawValue();
  } catch (...) {
    ThrowUnreadable(field);
  }
}

bool VariableReferenceBase::SetRawValue(const rt::Box& value) {
  try {
    if (_referenceType) _referenceType->SetRawValue(value);
    // Also true without a source, when the value is dropped, and when the source already held that
    // value. The read-only flag is not checked here.
    return true;
  } catch (...) {
    EncounterCurrentError();
    return false;
  }
}

void VariableReferenceBase::CheckWritable() const {
  // Validity is asked first because a variable without a source counts as read-only, and an
  // unbound one must pass here.
  if (GetIsValid() && GetIsReadOnly()) throw VariableInvalidException("变量" + _name + "无法满足可写的要求");
}

// Content may have replaced the source that a constructor gave.
void VariableReferenceBase::AfterLoad() { SetTypedView(IsOfValueType() ? _referenceType : nullptr); }

void VariableReferenceBase::EncounterCurrentError() {
  rt::Ref self(this);
  EncounterError(std::current_exception());
}

rt::Ref<Error> VariableReferenceBase::DoCreateError(Error::Cause cause) {
  return rt::New<VarRefError>(std::move(cause), _name, this);
}

void ThrowMissing(const char* field) { throw rt::NullReferenceException(fmt::format("\"{}\" is missing", field)); }

void ThrowUnreadable(const char* field) {
  // Call this only inside a catch block. The exception goes into the message as text and is also
  // handed on as the cause.
  const std::exception_ptr reason = std::current_exception();
  throw VariableInvalidException(fmt::format("\"{}\" cannot be read: {}", field, rt::MessageOf(reason)), reason);
}

int CountOf(const rt::Box& collection) {
  if (auto sized = rt::Cast<Collection>(collection.GetObject())) return sized->GetCount();
  throw rt::NotImplementedException();
}

bool VariableReferenceExtensions::CheckValid(const rt::Ref<VariableReferenceBase>& vrb, bool writable) {
  return vrb && vrb->GetIsValid() && !(writable && vrb->GetIsReadOnly());
}

void VariableReferenceExtensions::CheckWritable(const rt::Ref<VariableReferenceBase>& vrb) {
  // A null reference passes, so an optional field may stay empty.
  if (vrb) vrb->CheckWritable();
}

}  // namespace Quillfox
