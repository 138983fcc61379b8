#pragma once
#include "scripting/quilox/lib/motions/TypedMotions.h"

// Motions that move a variable to a value, stay there, and come back along the same eased way.
namespace Quillfox::Lib {

enum class MoveStayBackMethod { RoundTrip, ToOnly, BackOnly };
RT_ENUM(MoveStayBackMethod, RoundTrip, ToOnly, BackOnly)

// Plays one inner motion, the mover, forwards and backwards.
class IN_MotionMoveStayBackBase : public IN_MotionBaseComposite {
  RT_OBJECT(IN_MotionMoveStayBackBase)
  MoveStayBackMethod method = MoveStayBackMethod::RoundTrip;
  // The seconds of one way, and those spent at the target in a round trip.
  rt::Ref<FloatRef> moveDuration = VRef::Basic::Float(1), stayDuration;

  float GetDuration() const override;

 protected:
  virtual rt::Ref<IN_MotionBase> CreateMotion() = 0;

  void StartComposition() override;
  void OnBegin() override;
  void DoGoto(float normalizedTime) override;

  rt::Ref<IN_MotionBase> _mover;

 private:
  void PutMover(float normalizedTime);

  bool _isStaying = false;
};

// Makes a mover of class TMotion from the fields below, which it shares with it.
template <class TMotion, class TRef>
class IN_MotionMoveStayBackBaseOf : public IN_MotionMoveStayBackBase {
  // Variables of any class are optional in content, typed ones are always there.
  static constexpr rt::Member Variable(rt::Member field) {
    return std::same_as<TRef, VariableReferenceBase> ? field.With(rt::ByReference) : field;
  }

 public:
  rt::Ref<TRef> from, to, result;
  IN_MotionBase::Method moveMethod = IN_MotionBase::Method::FromTo;
  rt::Ref<EaseEvalRef> moveEase = NewEaseRef();
  rt::Ref<BoolRef> moveRelative = VRef::Basic::Bool(true);

  RT_TEMPLATE_OBJECT(IN_MotionMoveStayBackBaseOf, RT_BASES(IN_MotionMoveStayBackBase), Variable(RT_FIELD(from)),
                     Variable(RT_FIELD(to)), Variable(RT_FIELD(result)), RT_FIELD(moveMethod), RT_FIELD(moveEase),
                     RT_FIELD(moveRelative))

 protected:
  rt::Ref<IN_MotionBase> CreateMotion() override;
  void BeforeReInitialize(ReInitializeOptions options) override;
};
extern template class IN_MotionMoveStayBackBaseOf<IN_MotionFloat, FloatRef>;
extern template class IN_MotionMoveStayBackBaseOf<IN_MotionColor, ColorRef>;
extern template class IN_MotionMoveStayBackBaseOf<IN_MotionVector, VariableReferenceBase>;

class IN_MotionMoveStayBackFloat : public IN_MotionMoveStayBackBaseOf<IN_MotionFloat, FloatRef> {
  RT_OBJECT(IN_MotionMoveStayBackFloat)
};

class IN_MotionMoveStayBackColor : public IN_MotionMoveStayBackBaseOf<IN_MotionColor, ColorRef> {
  RT_OBJECT(IN_MotionMoveStayBackColor)
};

// Its `from`, `to` and `result` are vector variables of 2, 3 or 4 components.
class IN_MotionMoveStayBackVector : public IN_MotionMoveStayBackBaseOf<IN_MotionVector, VariableReferenceBase> {
  RT_OBJECT(IN_MotionMoveStayBackVector)
};

}  // namespace Quillfox::Lib
