#pragma once
#include "engine/scene/Transform.h"
#include "scripting/quilox/lib/motions/MotionBase.h"
#include "scripting/quilox/lib/randomizers/ValueRandomizers.h"
#include "scripting/quilox/logics/LogicContainers.h"

// Motions along a curved way.
namespace Quillfox::Lib {

// Throws a transform from one point to another. Both are taken at the begin, so a moving target is not followed.
class IN_MotionTransformParabolaMove : public IN_MotionBase {
  RT_OBJECT(IN_MotionTransformParabolaMove)
  enum class Method { FromTo, To };
  RT_NESTED_ENUM(Method, FromTo, To)

  Method method = Method::FromTo;
  // By the method To, takes the start point anew at each begin.
  bool updateInitValueEverytime = false;
  rt::Ref<TransformRef> transform;
  // Takes the two points from `fromTransform` and `toTransform`; otherwise from `from` and `to`.
  bool useTransform = true;
  rt::Space space = rt::Space::World;
  rt::Ref<Vector3Ref> from, to;
  rt::Ref<TransformRef> fromTransform, toTransform;
  // The side to which the arc bulges. Without one, or with one along the way, the way is straight.
  rt::Ref<Vector3Ref> moveDir = VRef::Basic::Vector3({});
  // The arc rises by half of this, times the distance between the points.
  rt::Ref<FloatRef> dirMultiplier = VRef::Basic::Float(0.5f);
  rt::Ref<EaseEvalRef> ease = NewEaseRef();

  float GetDuration() const override { return duration->GetValue(); }
  static rt::Vector3 BezierCurve(rt::Vector3 start, rt::Vector3 mid, rt::Vector3 end, float t);
  // Returns the unit vector of that part of the direction which stands square on the way, or zero when there is none.
  static rt::Vector3 CalcNormalPoint(rt::Vector3 start, rt::Vector3 end, rt::Vector3 direction);

 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void InitValues() override;
  void DoGoto(float normalizedTime) override;

 private:
  void InitFromTos();
  void UpdateMidPoint();
  rt::Vector3 GetVectorValue(const rt::Ref<Vector3Ref>& v3Ref, const rt::Ref<TransformRef>& transRef,
                             const char* field) const;

  rt::Vector3 _originPos, _midPoint, _targetPos;
};

// Leads a point to an end that may move, by chasing a second point that travels there from a middle point. Both set out
// anew at the first begin after a reset. Its duration is found when it is prewarmed, or at its begin under an owner
// that never prewarms.
class IN_MotionArcTraveler : public IN_MotionBase {
  RT_OBJECT(IN_MotionArcTraveler)
  IN_MotionArcTraveler();

  // The point that is moved.
  rt::Ref<Vector3Ref> obj;
  rt::Ref<Vector3Ref> midPoint, endPoint;
  // The higher it is, the longer the chased point stays near the middle point.
  rt::Ref<FloatRef> travelFactor = VRef::Basic::Float(3);
  // With a random middle point, the run lasts `duration`, times this, times the length from there to the end in units
  // of the direct way.
  rt::Ref<FloatRef> distanceFactor = VRef::Basic::Float(1.5f);
  rt::Ref<BoolRef> randomizeMidPoint = VRef::Basic::Bool(false);
  // They draw how far from the start the middle point lies, as a share of the direct way, and in which direction.
  rt::Ref<FloatRangeRandomizer> midRangeRandomizer = rt::New<FloatRangeRandomizer>();
  rt::Ref<Vector3RangeRandomizer> midDirectionRandomizer = rt::New<Vector3RangeRandomizer>();

  float GetDuration() const override { return _travelDuration > 0 ? _travelDuration : IN_MotionBase::GetDuration(); }

 protected:
  void OnPrewarm() override;
  void OnBegin() override;
  void DoGoto(float normalizedTime) override;

 private:
  void FindWay();
  void PlaceWay();

  rt::Vector3 _basePoint, _midPoint;
  float _travelDuration = 0;
  bool _isEverPrewarmed = false;
};

// Hosts one arc traveler in a unit of its own. Each run starts where the point is then.
class ArcTraveler : public NonStandardLogicUnitContainer {
  RT_OBJECT(ArcTraveler)
  rt::Ref<IN_MotionArcTraveler> arcTraveler = rt::New<IN_MotionArcTraveler>();
  bool playOnStart = false;

  rt::Ref<IBasicLogicUnit> GetLogicUnit() const override { return _logic; }

 protected:
  void OnInitializeContent(const InitializeContext&, bool) override { _logic->instruction = arcTraveler; }
  void OnStarted() override;

 private:
  rt::Ref<OneLineInstrLogicUnit> _logic = rt::New<OneLineInstrLogicUnit>();
};

}  // namespace Quillfox::Lib
