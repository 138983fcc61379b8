#pragma once
#include "scripting/quilox/lib/motions/TypedMotions.h"

// The bases of the convenience motions, which animate a property of something directly. Each makes a typed motion as
// its child, shares its own variables with it, and puts it at its own time.
namespace Quillfox::Lib {

// A composite motion with a duration of its own.
class IN_TimedComposite : public IN_MotionBaseComposite {
  RT_OBJECT(IN_TimedComposite)
  rt::Ref<FloatRef> duration = VRef::Basic::Float(1);
  rt::Ref<EaseEvalRef> ease = NewEaseRef();

  float GetDuration() const override { return duration->GetValue(); }

 protected:
  IN_TimedComposite() = default;
  void DoGoto(float normalizedTime) override { GotoChild(GetDuration() * normalizedTime); }
};

// Its child is of class TMotion, and has the fields below.
template <class TMotion>
class IN_ConvMotionBase : public IN_TimedComposite {
 public:
  using Value = typename TMotion::Value;
  using Variable = rt::Ref<VariableRef<Value>>;

  IN_MotionBase::Method method = IN_MotionBase::Method::To;
  Variable from, to;
  rt::Ref<BoolRef> relative = VRef::Basic::Bool(true);

  RT_TEMPLATE_OBJECT(IN_ConvMotionBase, RT_BASES(IN_TimedComposite), RT_FIELD(method),
                     RT_FIELD(from).With(IgnoreCodeGenerationAttribute),
                     RT_FIELD(to).With(IgnoreCodeGenerationAttribute),
                     RT_FIELD(relative).With(IgnoreCodeGenerationAttribute))

 protected:
  // Returns the variable that the child writes.
  virtual Variable GetResultRef() = 0;

  void StartComposition() override;
  void BeforeReInitialize(ReInitializeOptions options) override;

  rt::Ref<TMotion> _motion;
};
extern template class IN_ConvMotionBase<IN_MotionFloat>;
extern template class IN_ConvMotionBase<IN_MotionInt>;
extern template class IN_ConvMotionBase<IN_MotionColor>;
extern template class IN_ConvMotionBase<IN_MotionQuaternion>;

// Its child writes a property that the derived class reads and writes.
template <class TMotion>
class IN_PropertyMotion : public IN_ConvMotionBase<TMotion> {
 public:
  using Value = typename TMotion::Value;
  RT_TEMPLATE_OBJECT(IN_PropertyMotion, RT_BASES(IN_ConvMotionBase<TMotion>))

 protected:
  // Returns the object that has the property.
  virtual rt::Ref<rt::Object> GetOwner() const = 0;
  // Returns the property's value, or none where the last one that was written stands for it.
  virtual std::optional<Value> Read() = 0;
  virtual void Apply(Value value) = 0;

  rt::Ref<VariableRef<Value>> GetResultRef() final;

 private:
  class Property;
};
extern template class IN_PropertyMotion<IN_MotionFloat>;
extern template class IN_PropertyMotion<IN_MotionInt>;
extern template class IN_PropertyMotion<IN_MotionColor>;

// Its child is a vector motion with the fields below, which writes the result itself. A fourth component moves only
// while `animateAll` is on.
class IN_ConvMotionVectorAdvance : public IN_TimedComposite {
  RT_OBJECT(IN_ConvMotionVectorAdvance)
 private:
  // Where the values lie that the child would read in the usual case: three components that move by one ease, to a
  // target and by settings that are constants. They are read anew at each step.
  struct Shortcut {
    rt::Vector3 from;
    rt::Ref<BasicRefType<rt::Vector3>> to;
    rt::Ref<BasicRefType<bool>> animateAll;
    rt::Ref<BasicRefType<rt::Ref<IEaseEvaluator>>> ease;
    rt::Ref<IReferenceTypeOf<rt::Vector3>> result;
  };
  // Is there after a step of the child that has left it under way. It comes first to lie beside the motion's time.
  std::optional<Shortcut> _shortcut;

 public:
  IN_MotionBase::Method method = IN_MotionBase::Method::To;
  rt::Ref<BoolRef> relativeVector = VRef::Basic::Bool(true);
  rt::Ref<BoolRef> animateX, animateY, animateZ;
  rt::Ref<EaseEvalRef> easeX = NewEaseRef(), easeY = NewEaseRef(), easeZ = NewEaseRef();
  rt::Ref<BoolRef> animateAll = VRef::Basic::Bool(true);

 protected:
  using Variable = rt::Ref<VariableReferenceBase>;
  // These are asked at the composition and at every re-initialisation, and may make a new variable each time.
  virtual Variable GetFromRef() = 0;
  virtual Variable GetToRef() = 0;
  virtual Variable GetResultRef() = 0;

  void StartComposition() override;
  void BeforeReInitialize(ReInitializeOptions options) override;
  void OnBegin() override;
  void DoGoto(float normalizedTime) override;
  void NoteInputs(TickMemory& memory) override;

 private:
  void InitFromTos();
  std::optional<Shortcut> FindShortcut() const;
  // Does the child's step without it. Returns false when something is not as usual, or fails: the step is the child's
  // then, as those at the ends always are.
  bool GoByShortcut(float normalizedTime);

  rt::Ref<IN_MotionVector> _motionVec;
};

// A vector convenience motion between two variables that hold a T.
template <class T>
class IN_ConvMotionVectorOf : public IN_ConvMotionVectorAdvance {
 public:
  rt::Ref<VariableRef<T>> from, to;
  RT_TEMPLATE_OBJECT(IN_ConvMotionVectorOf, RT_BASES(IN_ConvMotionVectorAdvance),
                     RT_FIELD(from).With(IgnoreCodeGenerationAttribute),
                     RT_FIELD(to).With(IgnoreCodeGenerationAttribute))

 protected:
  Variable GetFromRef() override { return from; }
  Variable GetToRef() override { return to; }
};
extern template class IN_ConvMotionVectorOf<rt::Vector2>;
extern template class IN_ConvMotionVectorOf<rt::Vector3>;
extern template class IN_ConvMotionVectorOf<rt::Vector4>;
using IN_ConvMotionVector3 = IN_ConvMotionVectorOf<rt::Vector3>;

// Its child sweeps `gradient`, and the colour is copied to a property after each step.
class IN_ConvMotionGradient : public IN_TimedComposite {
  RT_OBJECT(IN_ConvMotionGradient)
  rt::Ref<GradientRef> gradient;

 protected:
  virtual void Apply(rt::Color value) = 0;
  virtual rt::Ref<ColorRef> GetResultRef() { return _result; }
  virtual rt::Ref<GradientRef> GetGradientRef() { return gradient; }

  void StartComposition() override;
  void DoGoto(float normalizedTime) override;

 private:
  rt::Ref<ColorRef> _result = VRef::Basic::Color(rt::Color::White());
};

// Moves a float from 0 or 1, as the boolean is, and flips the boolean when the float comes near 0 or 1.
class IN_MotionBool : public IN_PropertyMotion<IN_MotionFloat> {
  RT_OBJECT(IN_MotionBool)
  rt::Ref<BoolRef> resultValue;

 private:
  static constexpr float _epsilon = 0.05f;
  rt::Ref<rt::Object> GetOwner() const override { return resultValue->GetTarget(); }
  std::optional<float> Read() override { return resultValue->GetValue() ? 1 : 0; }
  void Apply(float value) override;
};

}  // namespace Quillfox::Lib
