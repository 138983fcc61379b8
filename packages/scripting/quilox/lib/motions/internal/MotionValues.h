#pragma once
#include "scripting/quilox/lib/motions/MotionBase.h"

// What the motions share in reading, easing and writing their variables.
namespace Quillfox::Lib {

// Evaluates an ease. Its value at the end is `to` exactly where only rounding stands between them, and a curve that has
// no value outside 0 to 1 holds its ends there.
float Eased(const IEaseEvaluator& ease, float from, float to, float t);
// Returns the progress that the variable's ease gives from 0 to 1.
inline float Eased(const rt::Ref<EaseEvalRef>& ease, float t) { return Eased(*Require(ease, "ease"), 0, 1, t); }

// Returns the normalized blend of two rotations along the shorter arc. The share is not clamped.
rt::Quaternion Turned(rt::Quaternion from, rt::Quaternion to, float share);

// Returns the variable's component if it is a living T.
template <class T>
rt::Ref<T> ComponentIn(const rt::Ref<ComponentRef>& variable) {
  rt::Ref<rt::Component> component = variable->GetValue();
  return component ? rt::Cast<T>(component) : nullptr;
}

// Initialises a variable under that name, unless the field is empty.
void InitializeAs(const char* name, const rt::Ref<VariableReferenceBase>& variable, const InitializeContext& ctx,
                  bool onlyEssentials);
// Initialises those of `from` and `to` that the method reads; the others may be bound to nothing.
void InitializeEnds(IN_MotionBase::Method method, const rt::Ref<VariableReferenceBase>& from,
                    const rt::Ref<VariableReferenceBase>& to, const InitializeContext& ctx, bool onlyEssentials);
// The same for a motion that can take its ends from `fromTransform` and `toTransform` instead.
template <class TMotion>
void InitializeEndsOrTransforms(TMotion& motion, IN_MotionBase::Method method, const InitializeContext& ctx,
                                bool onlyEssentials) {
  using enum IN_MotionBase::Method;
  if (!motion.useTransform) return InitializeEnds(method, motion.from, motion.to, ctx, onlyEssentials);
  if (method == FromTo) InitializeAs("fromTransform", motion.fromTransform, ctx, onlyEssentials);
  if (method != AlongCurve) InitializeAs("toTransform", motion.toTransform, ctx, onlyEssentials);
}

// Notes a field, and what a read of its variable touches.
template <class T>
void NoteVariable(const rt::Ref<T>& field, TickMemory& memory) {
  memory.Add(field);
  if (field) field->NoteTickMemory(memory);
}

}  // namespace Quillfox::Lib
