/*
 * Script steps that act on an animator component. Each concrete step overrides Execute, which is
 * handed the animator, reads its operands from variable references at that moment and passes them
 * on in a single call. No step returns Running: Success means that the call was made, not that a
 * state, fade or transition has finished. The two steps that work with a variable of open type
 * pick the animator call by type, and return Failed when that variable is missing. The steps share
 * no state with each other except the animator itself.
 */
#include "engine/animation/Animator.h"
#include "scripting/quilox/lib/instructions/IN_ComponentBase.h"
#include "scripting/quilox/lib/instructions/internal/Fields.h"

// An animator's states, parameters and gaze. Each instruction makes the call of rt::Animator that it is named after.
namespace Quillfox::Lib {

using Fields::Finite;
using Fields::TextOf;

// Fixes the component type to rt::Animator, so that a step below only has to supply an Execute
// that takes an animator.
class IN_AnimatorBase : public IN_ComponentBase<rt::Animator> {
  RT_OBJECT(IN_AnimatorBase)
};
RT_CLASS(IN_AnimatorBase, RT_BASES(IN_ComponentBase));

class IN_AnimatorPlay : public IN_AnimatorBase {
  RT_OBJECT(IN_AnimatorPlay)
  rt::Ref<StringRef> stateName;
  // Execute reads the layer through the reference with no null test, so the field starts with a
  // variable. The time starts without one and is read through Finite instead.
  rt::Ref<IntRef> layer = VRef::Basic::Int(-1);
  rt::Ref<FloatRef> normalizedTime;

  EvalResult Execute(rt::Animator& animator) override {
    // The operands are read again at each execution, so a variable changed between two runs takes
    // effect at the next one.
    animator.Play(TextOf(stateName), layer->GetValue(), Finite(normalizedTime, "normalizedTime"));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_AnimatorPlay, RT_BASES(IN_AnimatorBase), RT_FIELD(stateName), RT_FIELD(layer), RT_FIELD(normalizedTime));

class IN_AnimatorCrossFade : public IN_AnimatorBase {
  RT_OBJECT(IN_AnimatorCrossFade)
  rt::Ref<StringRef> stateName;
  rt::Ref<FloatRef> normalizedTransitionDuration;
  rt::Ref<IntRef> layer = VRef::Basic::Int(-1);
  rt::Ref<FloatRef> normalizedTimeOffset;

  EvalResult Execute(rt::Animator& animator) override {
    // The animator takes the duration before the layer and the offset after it. Numbers convert
    // implicitly in C++, so swapped arguments could compile without an error.
    animator.CrossFade(TextOf(stateName), Finite(normalizedTransitionDuration, "normalizedTransitionDuration"),
                       layer->GetValue(), Finite(normalizedTimeOffset, "normalizedTimeOffset"));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_AnimatorCrossFade, RT_BASES(IN_AnimatorBase), RT_FIELD(stateName), RT_FIELD(normalizedTransitionDuration),
         RT_FIELD(layer), RT_FIELD(normalizedTimeOffset));

class IN_AnimatorSetTrigger : public IN_AnimatorBase {
  RT_OBJECT(IN_AnimatorSetTrigger)
  rt::Ref<StringRef> parameterName;

  EvalResult Execute(rt::Animator& animator) override {
    // Success tells only that the trigger was set. Whether a transition reacts to it has to be
    // asked separately.
    animator.SetTrigger(TextOf(parameterName));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_AnimatorSetTrigger, RT_BASES(IN_AnimatorBase), RT_FIELD(parameterName));

class IN_AnimatorResetTrigger : public IN_AnimatorBase {
  RT_OBJECT(IN_AnimatorResetTrigger)
  rt::Ref<StringRef> parameterName;

  EvalResult Execute(rt::Animator& animator) override {
    animator.ResetTrigger(TextOf(parameterName));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_AnimatorResetTrigger, RT_BASES(IN_AnimatorBase), RT_FIELD(parameterName));

// The variable's type says whether the parameter is an integer, a float or a flag; any other does nothing.
class IN_AnimatorSetParameters : public IN_AnimatorBase {
  RT_OBJECT(IN_AnimatorSetParameters)
  rt::Ref<StringRef> parameterName;
  // Held through the untyped base, so one field accepts variables of different types and the
  // choice of setter waits until Execute.
  rt::Ref<VariableReferenceBase> parameterValue;

  EvalResult Execute(rt::Animator& animator) override {
    // This comes before any read, so a missing variable gives a plain Failed and leaves the
    // animator untouched.
    if (!parameterValue) return EvalResult::Failed;
    std::string name = TextOf(parameterName);
    // The value is taken out once, and the three tests below look at that same box. An int 3 goes
    // to SetInteger, a float 3 to SetFloat and true to SetBool. A box with text in it passes all
    // three tests by, and the step still returns Success.
    rt::Box value = Require(parameterValue, "parameterValue");
    if (value.Is<int>()) animator.SetInteger(name, value.Get<int>());
    if (value.Is<float>()) animator.SetFloat(name, value.Get<float>());
    if (value.Is<bool>()) animator.SetBool(name, value.Get<bool>());
    return EvalResult::Success;
  }
};
RT_CLASS(IN_AnimatorSetParameters, RT_BASES(IN_AnimatorBase), RT_FIELD(parameterName),
         OUTPUT_BY_REFERENCE(parameterValue));

// Reads a parameter by the same rule. Both fail without their variable.
class IN_AnimatorGetParameters : public IN_AnimatorBase {
  RT_OBJECT(IN_AnimatorGetParameters)
  rt::Ref<StringRef> parameterName;
  rt::Ref<VariableReferenceBase> result;

  EvalResult Execute(rt::Animator& animator) override {
    if (!result) return EvalResult::Failed;
    std::string name = TextOf(parameterName);
    // Here the type of the variable itself is tested, not that of its current value, because the
    // value is about to be replaced. A FloatRef, for example, leads to GetFloat. SetRawValue is
    // used since the field is known only by its base type. A variable of another type keeps its
    // value, and the step still succeeds.
    if (rt::Is<IntRef>(result)) result->SetRawValue(animator.GetInteger(name));
    if (rt::Is<FloatRef>(result)) result->SetRawValue(animator.GetFloat(name));
    if (rt::Is<BoolRef>(result)) result->SetRawValue(animator.GetBool(name));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_AnimatorGetParameters, RT_BASES(IN_AnimatorBase), RT_FIELD(parameterName), OUTPUT_BY_REFERENCE(result));

// Succeeds whatever its answer.
class IN_AnimatorIsInTransition : public IN_AnimatorBase {
  RT_OBJECT(IN_AnimatorIsInTransition)
  rt::Ref<IntRef> layer = VRef::Basic::Int(-1);
  rt::Ref<BoolRef> result;

  EvalResult Execute(rt::Animator& animator) override {
    // The answer goes only into the variable, so a script that wants to branch on it must test
    // `result` afterwards.
    result->SetValue(animator.IsInTransition(layer->GetValue()));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_AnimatorIsInTransition, RT_BASES(IN_AnimatorBase), RT_FIELD(layer), RT_FIELD(result));

class IN_AnimatorSetLookAtPosition : public IN_AnimatorBase {
  RT_OBJECT(IN_AnimatorSetLookAtPosition)
  rt::Ref<Vector3Ref> lookAtPosition;

  EvalResult Execute(rt::Animator& animator) override {
    // Sets only the point to look at; the weights have their own instruction below.
    animator.SetLookAtPosition(Finite(lookAtPosition, "lookAtPosition"));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_AnimatorSetLookAtPosition, RT_BASES(IN_AnimatorBase), RT_FIELD(lookAtPosition));

class IN_AnimatorSetLookAtWeight : public IN_AnimatorBase {
  RT_OBJECT(IN_AnimatorSetLookAtWeight)
  rt::Ref<FloatRef> weight, bodyWeight;
  // The head weight starts at 1 and the clamp weight at 0.5; the other three have no variable
  // until one is assigned.
  rt::Ref<FloatRef> headWeight = VRef::Basic::Float(1);
  rt::Ref<FloatRef> eyesWeight;
  rt::Ref<FloatRef> clampWeight = VRef::Basic::Float(0.5f);

  EvalResult Execute(rt::Animator& animator) override {
    auto read = [](const rt::Ref<FloatRef>& variable) { return Finite(variable, "a weight"); };
    // The order is overall, body, head, eyes, clamp. All five go through the same reader, so the
    // compiler would not notice two of them being swapped.
    animator.SetLookAtWeight(read(weight), read(bodyWeight), read(headWeight), read(eyesWeight), read(clampWeight));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_AnimatorSetLookAtWeight, RT_BASES(IN_AnimatorBase), RT_FIELD(weight), RT_FIELD(bodyWeight),
         RT_FIELD(headWeight), RT_FIELD(eyesWeight), RT_FIELD(clampWeight));

}  // namespace Quillfox::Lib
