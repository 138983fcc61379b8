#pragma once
#include "scripting/quilox/core/CompositeInstruction.h"
#include "scripting/quilox/lib/randomizers/ListRandomizers.h"
#include "scripting/quilox/lib/randomizers/ValueRandomizers.h"

// Reading and changing a list of any kind. The list is changed in place, so its variable announces nothing. An
// instruction fails when there is no list or no such item, unless it has a `successAnyway` that is true. An item of
// another type is never found, and storing it is an error.
namespace Quillfox::Lib {

class IN_ListAdd : public BasicInstruction {
  RT_OBJECT(IN_ListAdd)
  rt::Ref<VariableReferenceBase> list, item;
  rt::Ref<IntRef> insertIndex;  // Without it, or when it is negative, the item is appended.

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

class IN_ListClear : public BasicInstruction {
  RT_OBJECT(IN_ListClear)
  rt::Ref<VariableReferenceBase> list;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// Writes the place of the first equal item, or -1.
class IN_ListIndexOf : public BasicInstruction {
  RT_OBJECT(IN_ListIndexOf)
  rt::Ref<VariableReferenceBase> list, item;
  rt::Ref<IntRef> result;
  rt::Ref<BoolRef> successAnyway;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// Asked again as a condition, it gives its answer whatever `successAnyway` says.
class IN_ListContains : public CompositeInstruction, public virtual IReevaluable {
  RT_OBJECT(IN_ListContains)
  rt::Ref<VariableReferenceBase> list, item;
  rt::Ref<BoolRef> result;
  rt::Ref<BoolRef> successAnyway = VRef::Basic::Bool(false);

  bool GetCanReevaluate() const override { return true; }
  std::pair<rt::Ref<IReevaluable>, EvalResult> Reevaluate(const TimeSession& time) override;

 protected:
  void StartComposition() override;
  void BeforeEvaluate() override;
  EvalResult OnEvaluate(const TimeSession&) override;

 private:
  rt::Ref<IN_ListIndexOf> _indexOf;
};

// Removes the first equal item.
class IN_ListRemove : public CompositeInstruction {
  RT_OBJECT(IN_ListRemove)
  rt::Ref<VariableReferenceBase> list, item;
  rt::Ref<BoolRef> successAnyway;

 protected:
  void StartComposition() override;
};

class IN_ListRemoveAt : public BasicInstruction {
  RT_OBJECT(IN_ListRemoveAt)
  rt::Ref<VariableReferenceBase> list;
  rt::Ref<IntRef> index;
  rt::Ref<BoolRef> clampIndex, successAnyway;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// Gives `result` a new list with the same items.
class IN_ListCopy : public BasicInstruction {
  RT_OBJECT(IN_ListCopy)
  rt::Ref<VariableReferenceBase> list, result;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

class IN_ListGetFirstItem : public BasicInstruction {
  RT_OBJECT(IN_ListGetFirstItem)
  rt::Ref<VariableReferenceBase> list, result;
  rt::Ref<BoolRef> setNullIfEmpty;  // An empty list then gives the default value instead of an error.

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// A negative index is an error.
class IN_ListGetItem : public BasicInstruction {
  RT_OBJECT(IN_ListGetItem)
  rt::Ref<VariableReferenceBase> list, result;
  rt::Ref<IntRef> index = VRef::Basic::Int(0);
  // Lets the randomizer pick. It is bound to the list when this is true at the initialisation.
  rt::Ref<BoolRef> randomize = VRef::Basic::Bool(false);
  rt::Ref<ItemFromListRandomizer> randomizer;
  rt::Ref<BoolRef> successAnyway, setNullIfEmpty;

 protected:
  void OnInitialize(const InitializeContext&, bool) override;
  EvalResult OnEvaluate(const TimeSession&) override;
};

class IN_ListGetSize : public BasicInstruction {
  RT_OBJECT(IN_ListGetSize)
  rt::Ref<VariableReferenceBase> list;
  rt::Ref<IntRef> result;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

class IN_ListReverse : public BasicInstruction {
  RT_OBJECT(IN_ListReverse)
  rt::Ref<VariableReferenceBase> list;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// A negative index is an error.
class IN_ListSetItem : public BasicInstruction {
  RT_OBJECT(IN_ListSetItem)
  rt::Ref<VariableReferenceBase> list, value;
  rt::Ref<IntRef> index;
  rt::Ref<IntRangeRandomizer> randomizer;  // When it is there, it draws the index.
  rt::Ref<BoolRef> successAnyway;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

class IN_ListShuffle : public BasicInstruction {
  RT_OBJECT(IN_ListShuffle)
  rt::Ref<VariableReferenceBase> list;

 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  EvalResult OnEvaluate(const TimeSession&) override;

 private:
  rt::Ref<List<int>> _indices;
  rt::Ref<ItemFromListRandomizerInt> _randomizer;
};

// Sorts numbers upwards after any not-a-number, false before true, and texts by their bytes after any absent one. Other
// items have no order: two or more of them are an error.
class IN_ListSort : public CompositeInstruction {
  RT_OBJECT(IN_ListSort)
  rt::Ref<VariableReferenceBase> list;
  rt::Ref<BoolRef> reverseAfterSort;

 protected:
  void StartComposition() override;
  EvalResult OnEvaluate(const TimeSession& time) override;

 private:
  rt::Ref<IN_ListReverse> _reverse;
};

}  // namespace Quillfox::Lib
