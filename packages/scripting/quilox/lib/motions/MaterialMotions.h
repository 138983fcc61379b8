/*
 * Joins the general motions of colors, numbers, gradients and vectors to variables that stand for
 * a material's property. The color, fade, float and gradient motions work on `_current`, which
 * OnInitialize sets, so their overrides must not run before it. The offset, tilling and vector
 * motions hand the variable itself to their base through GetResultRef.
 */
#pragma once
#include "scripting/quilox/lib/motions/ConvMotions.h"

// Motions of a property of a material. Each has two prepared variables, whose sources the author fills in: one for the
// material of a renderer, and one for a material asset, which all its users share. `isSharedMaterial` picks the one
// that is used, at the initialisation. A source without a material is an error.
#define QUILLFOX_MATERIAL_MEMBERS(Name, Ending, Kind)                                                    \
  RT_OBJECT(Name)                                                                                        \
  Name();                                                                                                \
  bool isSharedMaterial = false;                                                                         \
  rt::Ref<Kind##Ref> renderMat##Ending, sharedMat##Ending;                                               \
                                                                                                         \
 private:                                                                                                \
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;                         \
  rt::Ref<Kind##Ref> Choose() const { return isSharedMaterial ? sharedMat##Ending : renderMat##Ending; } \
  rt::Ref<Kind##Ref> _current;

namespace Quillfox::Lib {

class IN_MotionMaterialColor : public IN_PropertyMotion<IN_MotionColor> {
  // The macro ends in a private section, so the overrides below it are private too and are reached
  // through the base class.
  QUILLFOX_MATERIAL_MEMBERS(IN_MotionMaterialColor, Color, Color)
  rt::Ref<rt::Object> GetOwner() const override { return _current->GetTarget(); }
  std::optional<rt::Color> Read() override { return Require(_current, "material"); }
  void Apply(rt::Color value) override { _current->SetValue(value); }
};

// Moves a single number, but its variables hold whole colors, because alpha is only one part of
// what is read and written.
class IN_MotionMaterialFade : public IN_PropertyMotion<IN_MotionFloat> {
  QUILLFOX_MATERIAL_MEMBERS(IN_MotionMaterialFade, Color, Color)
  rt::Ref<rt::Object> GetOwner() const override { return _current->GetTarget(); }
  std::optional<float> Read() override { return Require(_current, "material").a; }
  // Reads the color anew, replaces its alpha and writes it back, so red, green and blue stay as
  // they are at that moment: (1, 0.5, 0, 1) with 0.25 becomes (1, 0.5, 0, 0.25).
  void Apply(float value) override;
};

class IN_MotionMaterialFloat : public IN_PropertyMotion<IN_MotionFloat> {
  QUILLFOX_MATERIAL_MEMBERS(IN_MotionMaterialFloat, Float, Float)
  rt::Ref<rt::Object> GetOwner() const override { return _current->GetTarget(); }
  std::optional<float> Read() override { return Require(_current, "material"); }
  void Apply(float value) override { _current->SetValue(value); }
};

// Overrides only the writing; unlike the color motion, it has no Read or GetOwner of its own here.
class IN_MotionMaterialGradient : public IN_ConvMotionGradient {
  QUILLFOX_MATERIAL_MEMBERS(IN_MotionMaterialGradient, Color, Color)
  void Apply(rt::Color value) override { _current->SetValue(value); }
};

// GetResultRef asks Choose, which looks at `isSharedMaterial` at each call, whereas `_current`
// stays as the initialisation has set it.
class IN_MotionMaterialOffset : public IN_ConvMotionVectorOf<rt::Vector2> {
  QUILLFOX_MATERIAL_MEMBERS(IN_MotionMaterialOffset, Offset, Vector2)
  Variable GetResultRef() override { return Choose(); }
};

class IN_MotionMaterialTilling : public IN_ConvMotionVectorOf<rt::Vector2> {
  QUILLFOX_MATERIAL_MEMBERS(IN_MotionMaterialTilling, Tilling, Vector2)
  Variable GetResultRef() override { return Choose(); }
};

// The same scheme as the two above, with four channels instead of two.
class IN_MotionMateriaVector : public IN_ConvMotionVectorOf<rt::Vector4> {
  QUILLFOX_MATERIAL_MEMBERS(IN_MotionMateriaVector, Vector, Vector4)
  Variable GetResultRef() override { return Choose(); }
};

}  // namespace Quillfox::Lib

#undef QUILLFOX_MATERIAL_MEMBERS
