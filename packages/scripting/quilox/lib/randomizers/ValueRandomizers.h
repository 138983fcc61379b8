#pragma once
#include "scripting/quilox/core/Attributes.h"
#include "scripting/quilox/core/InitializeFields.h"
#include "scripting/quilox/lib/randomizers/IValueRandomizer.h"
#include "scripting/quilox/variables/VRef.h"

// The randomizers of single values: numbers and vectors between two bounds, colours, rotations and chances.
namespace Quillfox::Lib {

// Writes what its class draws into a variable of its own, which takes the name of the field that holds the randomizer.
template <class T>
class ValueRandomizer : public FieldInitializer, public virtual IValueRandomizerOf<T> {
 public:
  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override {
    FieldInitializer::Initialize(ctx, onlyEssentials);
    if (_result) _result->Initialize(ctx, onlyEssentials);
  }
  rt::Ref<VariableReferenceBaseOf<T>> GetLastValue() final { return _result; }
  rt::Box GetLastRawValue() final { return _result->GetValue(); }
  // One that was built in code makes its variable with the first draw.
  void Generate() final {
    rt::Ref self(this);
    if (!_result) _result = VRef::Basic::CreateInstance<VariableRef<T>, T>({});
    _result->SetValue(Draw());
  }
  void Reset() override {}

 protected:
  virtual T Draw() = 0;
  rt::Ref<VariableRef<T>> _result;

  RT_TEMPLATE_OBJECT(ValueRandomizer, RT_BASES(FieldInitializer, IValueRandomizerOf<T>),
                     RT_FIELD(_result)
                         .Hidden()
                         .With(rt::Serialized)
                         .With(WritableAttribute)
                         .With(IgnoreCodeGenerationAttribute)
                         .With(VarRefFilterAttribute, "RefTypeFilters=Quillfox.BasicRefType<>"))
};

// Draws each component by itself. Both bounds are possible, and may stand in either order.
template <class T>
class RangeRandomizer : public ValueRandomizer<T> {
 public:
  rt::Ref<VariableRef<T>> minInclusive, maxInclusive;
  RT_TEMPLATE_OBJECT(RangeRandomizer, RT_BASES(ValueRandomizer<T>), RT_FIELD(minInclusive), RT_FIELD(maxInclusive))

 protected:
  T Draw() final;
};

#define QUILLFOX_RANGE_KINDS(X) X(Float, float) X(Vector2, rt::Vector2) X(Vector3, rt::Vector3) X(Vector4, rt::Vector4)
// FloatRangeRandomizer, Vector2RangeRandomizer, Vector3RangeRandomizer and Vector4RangeRandomizer.
#define QUILLFOX_RANGE_RANDOMIZER(Kind, T)                  \
  extern template class RangeRandomizer<T>;                 \
  class Kind##RangeRandomizer : public RangeRandomizer<T> { \
    RT_OBJECT(Kind##RangeRandomizer)                        \
  };
QUILLFOX_RANGE_KINDS(QUILLFOX_RANGE_RANDOMIZER)
#undef QUILLFOX_RANGE_RANDOMIZER

// Never draws the second bound, unless both are the same.
class IntRangeRandomizer : public ValueRandomizer<int> {
  RT_OBJECT(IntRangeRandomizer)
  rt::Ref<IntRef> minInclusive = VRef::Basic::Int(0), maxExclusive = VRef::Basic::Int(100);

 private:
  int Draw() override;
};

// The base of the colour randomizers. A range has its lower bound in x and its upper one in y; a missing one is (0, 1),
// or (1, 1) for alpha. The ranges and the result must be writable.
class ColorRandomizer : public ValueRandomizer<rt::Color> {
  RT_OBJECT(ColorRandomizer)
  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override;

 protected:
  static rt::Ref<Vector2Ref> NewRange(rt::Vector2 range = {0, 1}) { return VRef::Basic::Vector2(range); }
};

class ColorHSVRandomizer : public ColorRandomizer {
  RT_OBJECT(ColorHSVRandomizer)
  rt::Ref<Vector2Ref> hueRange = NewRange(), saturationRange = NewRange(), valueRange = NewRange(),
                      alphaRange = NewRange({1, 1});

 private:
  rt::Color Draw() override;
};

// A channel is its draw divided by the upper bound, so that (0, 255) serves as well as (0, 1).
class ColorRGBRandomizer : public ColorRandomizer {
  RT_OBJECT(ColorRGBRandomizer)
  rt::Ref<Vector2Ref> redRange = NewRange(), greenRange = NewRange(), blueRange = NewRange(),
                      alphaRange = NewRange({1, 1});

 private:
  rt::Color Draw() override;
};

class QuaternionRandomizer : public ValueRandomizer<rt::Quaternion> {
  RT_OBJECT(QuaternionRandomizer)
 private:
  rt::Quaternion Draw() override;
};

class SimplePossibility : public ValueRandomizer<bool> {
  RT_OBJECT(SimplePossibility)
  rt::Ref<FloatRef> possibility;  // The chance of true, from 0 to 1.

 private:
  bool Draw() override;
};

// Draws true as often as SimplePossibility in the long run, but evens out streaks: the chance starts low after each
// true, and grows by the same step with every draw.
class AdvancedPossibility : public ValueRandomizer<bool> {
  RT_OBJECT(AdvancedPossibility)
  rt::Ref<FloatRef> possibility;
  void Reset() override;

 private:
  bool Draw() override;

  float _oldThreashold = -1;  // The possibility that `_c` was looked up for.
  float _c = 0;               // The step by which the chance grows.
  float _cumulatedC = 0;
};

}  // namespace Quillfox::Lib
