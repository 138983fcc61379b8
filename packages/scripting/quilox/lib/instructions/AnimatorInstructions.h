#pragma once
#include "engine/animation/Animator.h"
#include "scripting/quilox/lib/instructions/IN_ComponentBase.h"

// An animator's states, parameters and gaze. Each instruction makes the call of rt::Animator that it is named after.
namespace Quillfox::Lib {

class IN_AnimatorBase : public IN_ComponentBase<rt::Animator> {
  RT_OBJECT(IN_AnimatorBase)
 protected:
  EvalResult Execute(rt::Animator& animator) final { return OnExecute(animator); }
  virtual EvalResult OnExecute(rt::Animator& animator) = 0;
};

class IN_AnimatorPlay : public IN_AnimatorBase {
  RT_OBJECT(IN_AnimatorPlay)
  rt::Ref<StringRef> stateName;
  rt::Ref<IntRef> layer = VRef::Basic::Int(-1);
  rt::Ref<FloatRef> normalizedTime;

 protected:
  EvalResult OnExecute(rt::Animator& animator) override;
};

class IN_AnimatorCrossFade : public IN_AnimatorBase {
  RT_OBJECT(IN_AnimatorCrossFade)
  rt::Ref<StringRef> stateName;
  rt::Ref<FloatRef> normalizedTransitionDuration;
  rt::Ref<IntRef> layer = VRef::Basic::Int(-1);
  rt::Ref<FloatRef> normalizedTimeOffset;

 protected:
  EvalResult OnExecute(rt::Animator& animator) override;
};

class IN_AnimatorSetTrigger : public IN_AnimatorBase {
  RT_OBJECT(IN_AnimatorSetTrigger)
  rt::Ref<StringRef> parameterName;

 protected:
  EvalResult OnExecute(rt::Animator& animator) override;
};

class IN_AnimatorResetTrigger : public IN_AnimatorBase {
  RT_OBJECT(IN_AnimatorResetTrigger)
  rt::Ref<StringRef> parameterName;

 protected:
  EvalResult OnExecute(rt::Animator& animator) override;
};

// The variable's type says whether the parameter is an integer, a float or a flag; any other does nothing.
class IN_AnimatorSetParameters : public IN_AnimatorBase {
  RT_OBJECT(IN_AnimatorSetParameters)
  rt::Ref<StringRef> parameterName;
  rt::Ref<VariableReferenceBase> parameterValue;

 protected:
  EvalResult OnExecute(rt::Animator& animator) override;
};

// Reads a parameter by the same rule. Both fail without their variable.
class IN_AnimatorGetParameters : public IN_AnimatorBase {
  RT_OBJECT(IN_AnimatorGetParameters)
  rt::Ref<StringRef> parameterName;
  rt::Ref<VariableReferenceBase> result;

 protected:
  EvalResult OnExecute(rt::Animator& animator) override;
};

// Succeeds whatever its answer.
class IN_AnimatorIsInTransition : public IN_AnimatorBase {
  RT_OBJECT(IN_AnimatorIsInTransition)
  rt::Ref<IntRef> layer = VRef::Basic::Int(-1);
  rt::Ref<BoolRef> result;

 protected:
  EvalResult OnExecute(rt::Animator& animator) override;
};

class IN_AnimatorSetLookAtPosition : public IN_AnimatorBase {
  RT_OBJECT(IN_AnimatorSetLookAtPosition)
  rt::Ref<Vector3Ref> lookAtPosition;

 protected:
  EvalResult OnExecute(rt::Animator& animator) override;
};

class IN_AnimatorSetLookAtWeight : public IN_AnimatorBase {
  RT_OBJECT(IN_AnimatorSetLookAtWeight)
  rt::Ref<FloatRef> weight, bodyWeight;
  rt::Ref<FloatRef> headWeight = VRef::Basic::Float(1);
  rt::Ref<FloatRef> eyesWeight;
  rt::Ref<FloatRef> clampWeight = VRef::Basic::Float(0.5f);

 protected:
  EvalResult OnExecute(rt::Animator& animator) override;
};

}  // namespace Quillfox::Lib
