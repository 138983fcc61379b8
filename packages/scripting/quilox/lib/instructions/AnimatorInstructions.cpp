#include "scripting/quilox/lib/instructions/AnimatorInstructions.h"

#include "scripting/quilox/lib/instructions/internal/Fields.h"

namespace Quillfox::Lib {

RT_CLASS(IN_AnimatorBase, RT_BASES(IN_ComponentBase));
RT_CLASS(IN_AnimatorPlay, RT_BASES(IN_AnimatorBase), RT_FIELD(stateName), RT_FIELD(layer), RT_FIELD(normalizedTime));
RT_CLASS(IN_AnimatorCrossFade, RT_BASES(IN_AnimatorBase), RT_FIELD(stateName), RT_FIELD(normalizedTransitionDuration),
         RT_FIELD(layer), RT_FIELD(normalizedTimeOffset));
RT_CLASS(IN_AnimatorSetTrigger, RT_BASES(IN_AnimatorBase), RT_FIELD(parameterName));
RT_CLASS(IN_AnimatorResetTrigger, RT_BASES(IN_AnimatorBase), RT_FIELD(parameterName));
RT_CLASS(IN_AnimatorSetParameters, RT_BASES(IN_AnimatorBase), RT_FIELD(parameterName),
         OUTPUT_BY_REFERENCE(parameterValue));
RT_CLASS(IN_AnimatorGetParameters, RT_BASES(IN_AnimatorBase), RT_FIELD(parameterName), OUTPUT_BY_REFERENCE(result));
RT_CLASS(IN_AnimatorIsInTransition, RT_BASES(IN_AnimatorBase), RT_FIELD(layer), RT_FIELD(result));
RT_CLASS(IN_AnimatorSetLookAtPosition, RT_BASES(IN_AnimatorBase), RT_FIELD(lookAtPosition));
RT_CLASS(IN_AnimatorSetLookAtWeight, RT_BASES(IN_AnimatorBase), RT_FIELD(weight), RT_FIELD(bodyWeight),
         RT_FIELD(headWeight), RT_FIELD(eyesWeight), RT_FIELD(clampWeight));

using Fields::Finite;
using Fields::TextOf;

EvalResult IN_AnimatorPlay::OnExecute(rt::Animator& animator) {
  animator.Play(TextOf(stateName), layer->GetValue(), Finite(normalizedTime, "normalizedTime"));
  return EvalResult::Success;
}

EvalResult IN_AnimatorCrossFade::OnExecute(rt::Animator& animator) {
  animator.CrossFade(TextOf(stateName), Finite(normalizedTransitionDuration, "normalizedTransitionDuration"),
                     layer->GetValue(), Finite(normalizedTimeOffset, "normalizedTimeOffset"));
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
  rt::Box value = Require(parameterValue, "parameterValue");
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
  animator.SetLookAtPosition(Finite(lookAtPosition, "lookAtPosition"));
  return EvalResult::Success;
}

EvalResult IN_AnimatorSetLookAtWeight::OnExecute(rt::Animator& animator) {
  auto read = [](const rt::Ref<FloatRef>& variable) { return Finite(variable, "a weight"); };
  animator.SetLookAtWeight(read(weight), read(bodyWeight), read(headWeight), read(eyesWeight), read(clampWeight));
  return EvalResult::Success;
}

}  // namespace Quillfox::Lib
