/*
 * Builds each convenience motion around one typed child motion that shares its variables, and
 * moves that child at every step. A property motion gives the child a result variable whose reads
 * and writes call the derived class's Read and Apply, while a gradient motion copies the child's
 * colour out after the step. A vector motion also remembers, after a step of the child, where the
 * inputs lie, so that later steps between the ends can compute the value directly; each begin
 * discards that memory.
 */
#include "scripting/quilox/lib/motions/ConvMotions.h"

#include "scripting/quilox/lib/motions/internal/MotionValues.h"

namespace Quillfox::Lib {

RT_CLASS(IN_TimedComposite, RT_BASES(IN_MotionBaseComposite), RT_FIELD(duration), RT_FIELD(ease));
// The child initialises these.
RT_CLASS(IN_ConvMotionVectorAdvance, RT_BASES(IN_TimedComposite), RT_MARK(IgnoreCodeGenerationAttribute),
         RT_FIELD(method), RT_FIELD(relativeVector), RT_FIELD(animateX), RT_FIELD(easeX), RT_FIELD(animateY),
         RT_FIELD(easeY), RT_FIELD(animateZ), RT_FIELD(easeZ), RT_FIELD(animateAll));
RT_CLASS(IN_ConvMotionGradient, RT_BASES(IN_TimedComposite), RT_FIELD(gradient));
RT_CLASS(IN_MotionBool, RT_BASES(Self::IN_PropertyMotion), RT_FIELD(resultValue));

namespace {

// Returns the variable's source if that is a constant of this type.
template <class T>
rt::Ref<BasicRefType<T>> ConstantIn(const rt::Ref<VariableReferenceBase>& variable) {
  // A null variable and a source of another kind both give null, which FindShortcut takes as a
  // reason to leave the steps to the child.
  return variable ? rt::Cast<BasicRefType<T>>(variable->GetRefType()) : nullptr;
}

}  // namespace

using enum IN_MotionBase::Method;

template <class TMotion>
void IN_ConvMotionBase<TMotion>::StartComposition() {
  // The child gets the same variable objects, so a new value in one of them reaches it without
  // further work. The method is a plain value and has to be copied again by BeforeReInitialize.
  _motion = rt::New<TMotion>();
  _motion->duration = duration;
  _motion->method = method;
  _motion->from = from;
  _motion->to = to;
  _motion->result = GetResultRef();
  _motion->relative = relative;
  _motion->ease = ease;
  _motion->updateInitValueEverytime = updateInitValueEverytime;
  AddChild(_motion, StageFlag::None);
}

template <class TMotion>
void IN_ConvMotionBase<TMotion>::BeforeReInitialize(ReInitializeOptions options) {
  IN_TimedComposite::BeforeReInitialize(options);
  if (!_motion) return;
  _motion->method = method;
  _motion->updateInitValueEverytime = updateInitValueEverytime;
}

template <class TMotion>
class IN_PropertyMotion<TMotion>::Property final : public IReferenceTypeOf<Value> {
  // Keeps the last written value for properties that Read cannot give. Before the first write that
  // is a zero value, which is how a text counter starts from 0.
  RT_LOCAL_OBJECT(Property, IReferenceTypeOf<Value>)
  // The motion owns it.
  explicit Property(IN_PropertyMotion& motion) : _motion(motion) {}
  rt::Ref<rt::Object> GetTarget() const override { return _motion.GetOwner(); }
  Value GetValue() override { return _motion.Read().value_or(_last); }
  bool SetValue(const Value& value) override {
    // Stored before Apply, so it stands even when Apply does nothing or throws.
    _last = value;
    _motion.Apply(value);
    return true;
  }

 private:
  IN_PropertyMotion& _motion;
  Value _last{};
};

template <class TMotion>
auto IN_PropertyMotion<TMotion>::GetResultRef() -> rt::Ref<VariableRef<Value>> {
  // Each call makes a new Property with its own last value, so the child must keep the one it was
  // given.
  return rt::New<VariableRef<Value>>(rt::New<Property>(*this));
}

// The template bodies are in this file alone, so a motion of another value type needs a line here
// and an extern one in the header.
template class IN_ConvMotionBase<IN_MotionFloat>;
template class IN_ConvMotionBase<IN_MotionInt>;
template class IN_ConvMotionBase<IN_MotionColor>;
template class IN_ConvMotionBase<IN_MotionQuaternion>;
template class IN_PropertyMotion<IN_MotionFloat>;
template class IN_PropertyMotion<IN_MotionInt>;
template class IN_PropertyMotion<IN_MotionColor>;
template class IN_ConvMotionVectorOf<rt::Vector2>;
template class IN_ConvMotionVectorOf<rt::Vector3>;
template class IN_ConvMotionVectorOf<rt::Vector4>;

void IN_ConvMotionVectorAdvance::StartComposition() {
  _motionVec = rt::New<IN_MotionVector>();
  _motionVec->duration = duration;
  _motionVec->animateX = animateX;
  _motionVec->easeX = easeX;
  _motionVec->animateY = animateY;
  _motionVec->easeY = easeY;
  _motionVec->animateZ = animateZ;
  _motionVec->easeZ = easeZ;
  _motionVec->animateAll = animateAll;
  _motionVec->ease = ease;
  // Sets what may change between runs, before the child is added.
  InitFromTos();
  AddChild(_motionVec, StageFlag::Initialize);
}

void IN_ConvMotionVectorAdvance::InitFromTos() {
  _motionVec->updateInitValueEverytime = updateInitValueEverytime;
  _motionVec->method = method;
  _motionVec->relativeVector = relativeVector;
  // A getter that the method does not need is not called, as it may look up a component that is
  // not there.
  if (method == FromTo) _motionVec->from = GetFromRef();
  if (method != AlongCurve) _motionVec->to = GetToRef();
  _motionVec->result = GetResultRef();
}

void IN_ConvMotionVectorAdvance::BeforeReInitialize(ReInitializeOptions options) {
  IN_TimedComposite::BeforeReInitialize(options);
  if (_motionVec) InitFromTos();
}

void IN_ConvMotionVectorAdvance::OnBegin() {
  // The shortcut holds the start value of the previous run, and re-initialisation may have
  // replaced the variables it points to.
  _shortcut.reset();
  IN_TimedComposite::OnBegin();
}

inline bool IN_ConvMotionVectorAdvance::GoByShortcut(float normalizedTime) {
  // The ends go to the child, and so does a NaN, which fails both comparisons.
  bool isOnTheWay = normalizedTime > 0 && normalizedTime < 1;
  if (!isOnTheWay || !_shortcut->animateAll->val || HasFailed()) return false;
  try {
    // From (0,0,0) to (10,0,0) with a linear ease, time 0.25 gives (2.5,0,0).
    rt::Vector3 value = _shortcut->ease->val->Evaluate(_shortcut->from, _shortcut->to->val, normalizedTime);
    if (!IsFinite(value)) return false;
    _shortcut->result->SetValue(value);
    _cache->Leave(_shortcut->result->GetValue());
    return true;
  } catch (...) {
    // The error is not lost on the way: the child repeats the whole step and meets the cause
    // itself.
    return false;
  }
}

void IN_ConvMotionVectorAdvance::DoGoto(float normalizedTime) {
  if (_shortcut && GoByShortcut(normalizedTime)) return;
  IN_TimedComposite::DoGoto(normalizedTime);
  // Looked for only after a step of the child, so the first step after a begin is the child's. If
  // it is then evaluating, times 0, 0.3, 0.6 and 1 go to child, shortcut, shortcut, child.
  _shortcut = FindShortcut();
}

std::optional<IN_ConvMotionVectorAdvance::Shortcut> IN_ConvMotionVectorAdvance::FindShortcut() const {
  if (!_motionVec || _motionVec->GetState() != InstructionState::Evaluating) return std::nullopt;
  if (_motionVec->method == AlongCurve) return std::nullopt;
  if (!rt::Is<Vector3Ref>(_motionVec->result)) return std::nullopt;
  // The start is copied, but the rest are references, so a target changed midway counts from the
  // next step.
  Shortcut found{_motionVec->GetStart(), ConstantIn<rt::Vector3>(_motionVec->to),
                 ConstantIn<bool>(_motionVec->animateAll), ConstantIn<rt::Ref<IEaseEvaluator>>(_motionVec->ease),
                 rt::Cast<IReferenceTypeOf<rt::Vector3>>(_motionVec->result->GetRefType())};
  bool isUsual = found.to && found.animateAll && found.ease && found.result;
  return isUsual ? std::optional(std::move(found)) : std::nullopt;
}

void IN_ConvMotionVectorAdvance::NoteInputs(TickMemory& memory) {
  NoteVariable(duration, memory);
  std::optional<Shortcut> shortcut = FindShortcut();
  // The child has all the variables that its step reads.
  if (!shortcut) return NoteChild(memory);
  NoteChildList(memory);
  memory.AddWhole(_shortcut);
  memory.Add(shortcut->to->val, shortcut->animateAll->val, shortcut->ease->val, *shortcut->result);
  if (auto result = rt::Cast<IStepMemory>(shortcut->result)) result->NoteStepMemory(memory);
  // The evaluator's own fields, such as the named ease and its direction, also decide the value.
  if (const auto& ease = shortcut->ease->val) memory.AddWhole(*ease.GetObject());
}

void IN_ConvMotionGradient::StartComposition() {
  auto motion = rt::New<IN_MotionGradient>();
  motion->duration = duration;
  motion->ease = ease;
  motion->from = GetGradientRef();
  motion->result = GetResultRef();
  AddChild(motion, StageFlag::None);
}

void IN_ConvMotionGradient::DoGoto(float normalizedTime) {
  IN_TimedComposite::DoGoto(normalizedTime);
  // Asks for the variable again, so an override of GetResultRef must return the one the child
  // writes. After a failure the property keeps its colour.
  if (!HasFailed()) Apply(GetResultRef()->GetValue());
}

void IN_MotionBool::Apply(float value) {
  // Going from false to true, 0.03 sets false, 0.5 leaves the boolean alone and 0.97 sets true. An
  // overshoot to 1.1 changes nothing.
  if (std::abs(value) <= _epsilon) resultValue->SetValue(false);
  if (std::abs(value - 1) <= _epsilon) resultValue->SetValue(true);
}

}  // namespace Quillfox::Lib
