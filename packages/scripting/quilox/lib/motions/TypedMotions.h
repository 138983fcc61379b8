#pragma once
#include "engine/core/Describe.h"
#include "scripting/quilox/lib/motions/MotionBase.h"

// The motions that animate one variable.
namespace Quillfox::Lib {

// A motion of a variable that holds a T. The target is read at every step, so one that moves is followed.
template <class T>
class IN_MotionBaseOf : public IN_MotionBase {
 public:
  using Value = T;

  Method method = Method::To;
  // Takes the start value anew at each begin; otherwise it is the first run's until a forced re-initialisation.
  bool updateInitValueEverytime = false;
  rt::Ref<VariableRef<T>> from, to;
  // Along a curve, adds the start value to the curve's.
  rt::Ref<BoolRef> relative = VRef::Basic::Bool(true);
  rt::Ref<EaseEvalRef> ease = NewEaseRef();
  rt::Ref<VariableRef<T>> result;

  RT_TEMPLATE_OBJECT(IN_MotionBaseOf, RT_BASES(IN_MotionBase), RT_FIELD(method), RT_FIELD(updateInitValueEverytime),
                     RT_FIELD(from).With(IgnoreCodeGenerationAttribute),
                     RT_FIELD(to).With(IgnoreCodeGenerationAttribute),
                     RT_FIELD(relative).With(IgnoreCodeGenerationAttribute), RT_FIELD(ease),
                     RT_FIELD(result).With(WritableAttribute))

 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void InitValues() override;
  // Returns where a run by the method FromTo sets out, given where one by To would.
  virtual T ReadFrom(const T& present) const { return Require(from, "from"); }
  // Tells whether a run ends where it has set out, such as a hop or a flash.
  virtual bool ComesBack() const;

  T _from{};
};
extern template class IN_MotionBaseOf<float>;
extern template class IN_MotionBaseOf<int>;
extern template class IN_MotionBaseOf<rt::Quaternion>;
extern template class IN_MotionBaseOf<rt::Color>;
extern template class IN_MotionBaseOf<rt::Ref<rt::Transform>>;

class IN_MotionFloat : public IN_MotionBaseOf<float> {
  RT_OBJECT(IN_MotionFloat)
 protected:
  void DoGoto(float normalizedTime) override;
};

// Rounds up, so a rising count shows a number as soon as it has passed the one below.
class IN_MotionInt : public IN_MotionBaseOf<int> {
  RT_OBJECT(IN_MotionInt)
 protected:
  void DoGoto(float normalizedTime) override;
};

// Turns along the shorter arc. AlongCurve does the same as To.
class IN_MotionQuaternion : public IN_MotionBaseOf<rt::Quaternion> {
  RT_OBJECT(IN_MotionQuaternion)
 protected:
  void DoGoto(float normalizedTime) override;
};

// Moves all channels by `ease`, or, with `animateAll` off, the chosen ones each by its own.
class IN_MotionColor : public IN_MotionBaseOf<rt::Color> {
  RT_OBJECT(IN_MotionColor)
  rt::Ref<BoolRef> animateR, animateG, animateB, animateA;
  rt::Ref<EaseEvalRef> easeR = NewEaseRef(), easeG = NewEaseRef(), easeB = NewEaseRef(), easeA = NewEaseRef();
  rt::Ref<BoolRef> animateAll = VRef::Basic::Bool(true);

 protected:
  // Channels that are not animated have no start in `from`.
  rt::Color ReadFrom(const rt::Color& present) const override;
  bool ComesBack() const override;
  void DoGoto(float normalizedTime) override;
};

// Sweeps a gradient from its start to its end.
class IN_MotionGradient : public IN_MotionBase {
  RT_OBJECT(IN_MotionGradient)
  rt::Ref<GradientRef> from;
  rt::Ref<ColorRef> result;
  rt::Ref<EaseEvalRef> ease = NewEaseRef();

 protected:
  void DoGoto(float normalizedTime) override;
};

// Moves a vector of 2, 3 or 4 components: all by `ease`, or, with `animateAll` off, the chosen ones each by its own.
class IN_MotionVector : public IN_MotionBase {
  RT_OBJECT(IN_MotionVector)
  Method method = Method::To;
  bool updateInitValueEverytime = false;
  rt::Ref<BoolRef> relativeVector = VRef::Basic::Bool(true);
  // Each is a Vector2Ref, Vector3Ref or Vector4Ref; they need not be of one size.
  rt::Ref<VariableReferenceBase> from, to, result;
  rt::Ref<BoolRef> animateX, animateY, animateZ, animateW;
  rt::Ref<EaseEvalRef> easeX = NewEaseRef(), easeY = NewEaseRef(), easeZ = NewEaseRef(), easeW = NewEaseRef();
  rt::Ref<BoolRef> animateAll = VRef::Basic::Bool(true);
  rt::Ref<EaseEvalRef> ease = NewEaseRef();

  // Returns the first three components of where this run has started.
  rt::Vector3 GetStart() const { return {_fromValue[0], _fromValue[1], _fromValue[2]}; }

 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void InitValues() override;
  void DoGoto(float normalizedTime) override;
  void NoteInputs(TickMemory& memory) override;

 private:
  Channels _fromValue{};
  uint8_t _vecSize = 0;
};

}  // namespace Quillfox::Lib
