/*
 * Holds the easing, rotation blending and initialisation steps that motions share; it keeps no
 * state.
 */
#include "scripting/quilox/lib/motions/internal/MotionValues.h"

#include "engine/scene/Transform.h"

namespace Quillfox::Lib {

float Eased(const IEaseEvaluator& ease, float from, float to, float t) {
  float value = ease.Evaluate(from, to, t);
  if (std::isnan(value)) value = ease.Evaluate(from, to, rt::Clamp01(t));
  // The tolerance grows with the larger end: from 0 to 100 it is 0.0001, so 99.99995 becomes 100.
  // A curve that ends elsewhere keeps its value.
  bool hasArrived = t == 1 && std::abs(value - to) <= 1e-6f * std::max(std::abs(from), std::abs(to));
  return hasArrived ? to : value;
}

rt::Quaternion Turned(rt::Quaternion from, rt::Quaternion to, float share) {
  rt::Vector4 start = std::bit_cast<rt::Vector4>(from), end = std::bit_cast<rt::Vector4>(to);
  // A quaternion and its negative are the same rotation, so a negative dot product flips the end's
  // sign to take the shorter arc.
  rt::Vector4 blend = start * (1 - share) + end * (rt::Dot(from, to) < 0 ? -share : share);
  return std::bit_cast<rt::Quaternion>(blend).Normalized();
}

void InitializeAs(const char* name, const rt::Ref<VariableReferenceBase>& variable, const InitializeContext& ctx,
                  bool onlyEssentials) {
  if (variable) variable->Initialize(ctx.WithName(name), onlyEssentials);
}

void InitializeEnds(IN_MotionBase::Method method, const rt::Ref<VariableReferenceBase>& from,
                    const rt::Ref<VariableReferenceBase>& to, const InitializeContext& ctx, bool onlyEssentials) {
  // FromTo initialises both ends, To only `to`, and AlongCurve neither.
  if (method == IN_MotionBase::Method::FromTo) InitializeAs("from", from, ctx, onlyEssentials);
  if (method != IN_MotionBase::Method::AlongCurve) InitializeAs("to", to, ctx, onlyEssentials);
}

}  // namespace Quillfox::Lib
