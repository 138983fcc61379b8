#include "scripting/quilox/lib/instructions/AnimatorInstructions.h"

#include "scripting/quilox/lib/instructions/internal/Fields.h"

LIB_CLASS(IN_AnimatorBase, IN_ComponentBase);
LIB_CLASS(IN_AnimatorPlay, IN_AnimatorBase, RT_FIELD(stateName), RT_FIELD(layer), RT_FIELD(normalizedTime));
LIB_CLASS(IN_AnimatorCrossFade, IN_AnimatorBase, RT_FIELD(stateName), RT_FIELD(normalizedTransitionDuration),
          RT_FIELD(layer), RT_FIELD(normalizedTimeOffset));
LIB_CLASS(IN_AnimatorSetTrigger, IN_AnimatorBase, RT_FIELD(parameterName));
LIB_CLASS(IN_AnimatorResetTrigger, IN_AnimatorBase, RT_FIELD(parameterName));
LIB_CLASS(IN_AnimatorSetParameters, IN_AnimatorBase, RT_FIELD(parameterName), OUTPUT_BY_REFERENCE(parameterValue));
LIB_CLASS(IN_AnimatorGetParameters, IN_AnimatorBase, RT_FIELD(parameterName), OUTPUT_BY_REFERENCE(result));
LIB_CLASS(IN_AnimatorIsInTransition, IN_AnimatorBase, RT_FIELD(layer), RT_FIELD(result));
LIB_CLASS(IN_AnimatorSetLookAtPosition, IN_AnimatorBase, RT_FIELD(lookAtPosition));
LIB_CLASS(IN_AnimatorSetLookAtWeight, IN_AnimatorBase, RT_FIELD(weight), RT_FIELD(bodyWeight), RT_FIELD(headWeight),
          RT_FIELD(eyesWeight), RT_FIELD(clampWeight));

namespace Quillfox::Lib {

using Fields::Finite;
using Fields::TextOf;

EvalResult IN_AnimatorPlay::OnExecute(rt::Animator& animator) {
  animator.Play(TextOf(stateName), layer->GetValue(), Finite(normalizedTime->GetValue(), "normalizedTime"));
  return EvalResult::Success;
}

EvalResult IN_AnimatorCrossFade::OnExecute(rt::Animator& animator) {
  animator.CrossFade(TextOf(stateName),
                     Finite(normalizedTransitionDuration->GetValue(), "normalizedTransitionDuration"),
                     layer->GetValue(), Finite(normalizedTimeOffset->GetValue(), "normalizedTimeOffset"));
  return EvalResult::Success;
}

EvalResult IN_AnimatorSetTrigger::OnExecute(rt::Animator& animator) {
  animator.SetTrigger(TextOf(parameterName));
  return EvalResult::Success;
}

EvalResult IN_AnimatorResetTrigger::OnExecute(rt::Animator& animator) {
  animator.ResetTrigger(TextOf(parameterName));
  return EvalResult::Success;
}

EvalResult IN_AnimatorSetParameters::OnExecute(rt::Animator& animator) {
  if (!parameterValue) return EvalResult::Failed;
  std::string name = TextOf(parameterName);
  rt::Box value = parameterValue->GetRawValue();
  if (value.Is<int>()) animator.SetInteger(name, value.Get<int>());
  if (value.Is<float>()) animator.SetFloat(name, value.Get<float>());
  if (value.Is<bool>()) animator.SetBool(name, value.Get<bool>());
  return EvalResult::Success;
}

EvalResult IN_AnimatorGetParameters::OnExecute(rt::Animator& animator) {
  if (!result) return EvalResult::Failed;
  std::string name = TextOf(parameterName);
  if (rt::Is<IntRef>(result)) result->SetRawValue(animator.GetInteger(name));
  if (rt::Is<FloatRef>(result)) result->SetRawValue(animator.GetFloat(name));
  if (rt::Is<BoolRef>(result)) result->SetRawValue(animator.GetBool(name));
  return EvalResult::Success;
}

EvalResult IN_AnimatorIsInTransition::OnExecute(rt::Animator& animator) {
  result->SetValue(animator.IsInTransition(layer->GetValue()));
  return EvalResult::Success;
}

EvalResult IN_AnimatorSetLookAtPosition::OnExecute(rt::Animator& animator) {
  animator.SetLookAtPosition(Finite(lookAtPosition->GetValue(), "lookAtPosition"));
  return EvalResult::Success;
}

EvalResult IN_AnimatorSetLookAtWeight::OnExecute(rt::Animator& animator) {
  auto read = [](const rt::Ref<FloatRef>& variable) { return Finite(variable->GetValue(), "a weight"); };
  animator.SetLookAtWeight(read(weight), read(bodyWeight), read(headWeight), read(eyesWeight), read(clampWeight));
  return EvalResult::Success;
}

}  // namespace Quillfox::Lib
