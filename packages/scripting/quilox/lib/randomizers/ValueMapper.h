#pragma once
#include "scripting/quilox/core/errors/ErrorCollectorOwner.h"
#include "scripting/quilox/variables/VRef.h"

namespace Quillfox::Lib {

// Keeps one variable in step with a float: the source's place in its range, from 0 to 1, picks a value between `min`
// and `max`. An entry that is authored wrongly leaves one error record and does nothing from then on.
class ValueMapEntry : public rt::Object, public virtual IRequireInitialize {
  RT_OBJECT(ValueMapEntry)
  rt::Ref<FloatRef> source = VRef::Basic::Float(0);
  // Without a custom range, the range is 0 to 1. One with equal ends is a switch: 0 below it, and 1 from there on.
  rt::Ref<BoolRef> customRange = VRef::Basic::Bool(false);
  rt::Ref<FloatRef> rangeMin = VRef::Basic::Float(0), rangeMax = VRef::Basic::Float(0);
  // Looks at the source in every frame, for sources that do not announce their changes. Whether the entry listens is
  // settled when it is initialised.
  rt::Ref<BoolRef> activePolling = VRef::Basic::Bool(false);

  // A full pass also maps the source's present value.
  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override;
  // Maps the source again if it differs from the value that was mapped last.
  void CheckValueChanges();

 protected:
  virtual rt::Ref<VariableReferenceBase> GetResult() const = 0;
  // Initialises `min` and `max`, and tells whether they can be used.
  virtual bool InitializeFields(const InitializeContext& ctx, bool onlyEssentials) = 0;
  virtual void OnSourceValueChanged(float val);
  virtual void MapValue(float t) = 0;

  // Initialises the variable under the field's name. A missing one is reported as that name and the complaint.
  bool InitializeRequired(const rt::Ref<VariableReferenceBase>& variable, const std::string& field,
                          const char* complaint, const InitializeContext& ctx, bool onlyEssentials);
  void Report(std::exception_ptr ex, const std::string& field, const rt::Ref<VariableReferenceBase>& variable);

 private:
  bool OnInitialize(const InitializeContext& ctx, bool onlyEssentials);
  void OnActivePollingValueChanged(bool newVal);

  rt::Ref<IErrorCollector> _errCol;
  float _oldValue = 0;
  bool _isActive = false;
};

template <class TResult, class TEnd>
class ValueMapEntryOf : public ValueMapEntry {
  RT_LOCAL_OBJECT(ValueMapEntryOf, ValueMapEntry)
  rt::Ref<TResult> result;
  rt::Ref<TEnd> min, max;

 protected:
  rt::Ref<VariableReferenceBase> GetResult() const final { return result; }
  bool InitializeFields(const InitializeContext& ctx, bool onlyEssentials) override {
    return InitializeRequired(min, "min", "字段尚未初始化", ctx, onlyEssentials) &&
           InitializeRequired(max, "max", "字段尚未初始化", ctx, onlyEssentials);
  }
};

// Goes evenly from one number, vector, rotation or colour to another of the same kind. Integers are truncated.
class ValueMapEntryBasic : public ValueMapEntryOf<VariableReferenceBase, VariableReferenceBase> {
  RT_OBJECT(ValueMapEntryBasic)
 protected:
  bool InitializeFields(const InitializeContext& ctx, bool onlyEssentials) override;
  void MapValue(float t) override;

 private:
  template <class T>
  bool TryMap(float t);
};

// Follows the ease `min` at the start of the range and the ease `max` at its end, and a blend of both in between.
class ValueMapEntryEase : public ValueMapEntryOf<FloatRef, EaseEvalRef> {
  RT_OBJECT(ValueMapEntryEase)
  ValueMapEntryEase() { min = rt::New<EaseEvalRef>(), max = rt::New<EaseEvalRef>(); }

 protected:
  void MapValue(float t) override;
};

// Does the same with two colour gradients.
class ValueMapEntryGradient : public ValueMapEntryOf<ColorRef, GradientRef> {
  RT_OBJECT(ValueMapEntryGradient)
  ValueMapEntryGradient() { min = rt::New<GradientRef>(), max = rt::New<GradientRef>(); }

 protected:
  void MapValue(float t) override;
};

// Lets variables drive other variables, with no instruction. Its entries work for as long as the component is kept.
class ValueMapper : public ErrorCollectorOwner {
  RT_OBJECT(ValueMapper)
 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void OnFrame() override;

 private:
  template <class F>
  void ForEachEntry(F visit);

  std::vector<rt::Ref<ValueMapEntryBasic>> _entries;
  std::vector<rt::Ref<ValueMapEntryEase>> _easeEntries;
  std::vector<rt::Ref<ValueMapEntryGradient>> _gradientEntries;
};

}  // namespace Quillfox::Lib
