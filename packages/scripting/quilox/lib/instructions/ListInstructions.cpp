/*
 * Works on lists through the untyped list that ListIn takes from a variable, so that one
 * instruction serves lists of different item types. Items travel as boxes through calls such as
 * GetRaw and SetRaw, and only sorting goes through the typed list. The composite instructions
 * create their children in StartComposition and exchange results with them through shared
 * variables: a search writes a place, and its parent or a removal reads it. The shuffle keeps a
 * list of indices between evaluations and refills it each time, while its randomizer decides the
 * new order.
 */
#include "scripting/quilox/core/CompositeInstruction.h"
#include "scripting/quilox/lib/instructions/internal/Fields.h"
#include "scripting/quilox/lib/randomizers/ListRandomizers.h"
#include "scripting/quilox/lib/randomizers/ValueRandomizers.h"

// Reading and changing a list of any kind. The list is changed in place, so its variable announces nothing. An
// instruction fails when there is no list or no such item, unless it has a `successAnyway` that is true. An item of
// another type is never found, and storing it is an error.
namespace Quillfox::Lib {

namespace {

using Fields::ListIn;
using Fields::SuccessIf;

// Writes none where the variable can hold that, and else zero.
EvalResult WriteDefault(const rt::Ref<VariableReferenceBase>& variable) {
  // The type comes from the variable that is written, because the callers get here with an empty
  // list that has no item to ask.
  const rt::Type& type = variable->GetValueType();
  bool canBeAbsent = type.GetKind() == rt::Kind::Object || type.GetKind() == rt::Kind::String;
  variable->SetRawValue(canBeAbsent ? rt::Box() : rt::Box::Of(type));
  return EvalResult::Success;
}

// Returns false for a list of another kind.
template <class T>
bool TrySort(const rt::Ref<UntypedList>& untyped) {
  // The cast gives none for a list of another item type, which lets IN_ListSort try one type after
  // the other.
  auto list = rt::Cast<List<T>>(untyped);
  if (!list) return false;
  std::vector<T> values = list->ToVector();
  Items<T> items(values.begin(), values.end());
  // Only a not-a-number differs from itself, and `<` is false both ways between it and a number,
  // which would break the strict order that std::sort needs. The second half puts it first: for
  // NaN and 3 the result is true, for 3 and NaN it is false, and for two NaN it is false, so they
  // count as equal.
  std::sort(items.begin(), items.end(), [](const T& a, const T& b) { return a < b || (a != a && b == b); });
  // The sorted values go back into the same list object, so whoever else holds it sees the new
  // order too.
  for (int i = 0; i < list->GetCount(); ++i) list->Set(i, items[i]);
  return true;
}

}  // namespace

class IN_ListAdd : public BasicInstruction {
  RT_OBJECT(IN_ListAdd)
  rt::Ref<VariableReferenceBase> list, item;
  rt::Ref<IntRef> insertIndex;  // Without it, or when it is negative, the item is appended.

  EvalResult OnEvaluate(const TimeSession&) override {
    auto items = ListIn(list);
    if (!items) return EvalResult::Failed;
    int place = insertIndex ? insertIndex->GetValue() : -1;
    // A list of 3 items turns -1 into place 3, just after the last item. A place beyond the count
    // is not clamped here but goes to InsertRaw as it is.
    items->InsertRaw(place < 0 ? items->GetCount() : place, Require(item, "item"));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_ListAdd, RT_BASES(BasicInstruction), BY_REFERENCE(list), BY_REFERENCE(item), BY_REFERENCE(insertIndex));

class IN_ListClear : public BasicInstruction {
  RT_OBJECT(IN_ListClear)
  rt::Ref<VariableReferenceBase> list;

  EvalResult OnEvaluate(const TimeSession&) override {
    auto items = ListIn(list);
    if (items) items->Clear();
    // Clearing a list that is already empty is a success too.
    return SuccessIf(bool(items));
  }
};
RT_CLASS(IN_ListClear, RT_BASES(BasicInstruction), BY_REFERENCE(list));

// Writes the place of the first equal item, or -1.
class IN_ListIndexOf : public BasicInstruction {
  RT_OBJECT(IN_ListIndexOf)
  rt::Ref<VariableReferenceBase> list, item;
  rt::Ref<IntRef> result;
  rt::Ref<BoolRef> successAnyway;

  EvalResult OnEvaluate(const TimeSession&) override {
    auto items = ListIn(list);
    // This path leaves `result` as it was, so whoever reads it afterwards has to reset it first.
    if (!items) return SuccessIf(IsOn(successAnyway));
    int place = Fields::IndexOf(*items, Require(item, "item"));
    // The place is written before the outcome is decided, so -1 can be read even when the
    // instruction fails.
    result->SetValue(place);
    return SuccessIf(place >= 0 || IsOn(successAnyway));
  }
};
RT_CLASS(IN_ListIndexOf, RT_BASES(BasicInstruction), BY_REFERENCE(list), BY_REFERENCE(item), OUTPUT(result),
         BY_REFERENCE(successAnyway));

namespace {
// Serves the composites that have the fields `list`, `item` and `successAnyway`. The search shares
// the parent's variables and so sees the values they hold when it runs. Giving the parent's fields
// other variables after the composition does not reach it.
template <class Parent>
rt::Ref<IN_ListIndexOf> NewIndexOf(const Parent& parent) {
  auto search = rt::New<IN_ListIndexOf>();
  search->list = parent.list;
  search->item = parent.item;
  // The search gets a variable of its own for the place, through which the parent or its removal
  // learns the outcome.
  search->result = VRef::Basic::Int(-1);
  search->successAnyway = parent.successAnyway;
  return search;
}

}  // namespace

// Asked again as a condition, it gives its answer whatever `successAnyway` says.
class IN_ListContains : public CompositeInstruction, public virtual IReevaluable {
  RT_OBJECT(IN_ListContains)
  rt::Ref<VariableReferenceBase> list, item;
  rt::Ref<BoolRef> result;
  rt::Ref<BoolRef> successAnyway = VRef::Basic::Bool(false);

  bool GetCanReevaluate() const override { return true; }
  std::pair<rt::Ref<IReevaluable>, EvalResult> Reevaluate(const TimeSession& time) override {
    ConditionBehavior::StandardizeReevaluate(this, time);
    // `result` is read only when CanEvaluate agrees; otherwise the answer is a failure.
    return {this, SuccessIf(CanEvaluate() && result->GetValue())};
  }

  void StartComposition() override {
    _indexOf = NewIndexOf(*this);
    // The search takes part in the evaluation as a child, so its place is there when OnEvaluate
    // reads it.
    AddInstruction(_indexOf, StageFlag::All, StageFlag::None);
  }
  // Without a list the search writes nothing, and would leave the place that it found last.
  void BeforeEvaluate() override { _indexOf->result->SetValue(-1); }
  EvalResult OnEvaluate(const TimeSession&) override {
    // Place 0 is a hit as well, so only a negative place means that the item is absent.
    result->SetValue(_indexOf->result->GetValue() >= 0);
    // The outcome is that of the search: an absent item writes false and also fails, unless
    // `successAnyway` is true.
    return _indexOf->GetEvalResult();
  }

 private:
  rt::Ref<IN_ListIndexOf> _indexOf;
};
RT_CLASS(IN_ListContains, RT_BASES(CompositeInstruction), RT_BASES(IReevaluable), BY_REFERENCE(list),
         BY_REFERENCE(item), OUTPUT(result), RT_FIELD(successAnyway));

class IN_ListRemoveAt : public BasicInstruction {
  RT_OBJECT(IN_ListRemoveAt)
  rt::Ref<VariableReferenceBase> list;
  rt::Ref<IntRef> index;
  rt::Ref<BoolRef> clampIndex, successAnyway;

  EvalResult OnEvaluate(const TimeSession&) override {
    auto items = ListIn(list);
    if (!items) return SuccessIf(successAnyway->GetValue());
    int place = index->GetValue(), count = items->GetCount();
    if (place < 0 || place >= count) {
      // Without clamping, an index outside the list removes nothing, and `successAnyway` alone
      // decides the outcome.
      if (!clampIndex->GetValue()) return SuccessIf(successAnyway->GetValue());
      place = place < 0 ? 0 : count - 1;
    }
    items->RemoveAt(place);
    return EvalResult::Success;
  }
};
RT_CLASS(IN_ListRemoveAt, RT_BASES(BasicInstruction), BY_REFERENCE(list), RT_FIELD(index), RT_FIELD(clampIndex),
         RT_FIELD(successAnyway));

// Removes the first equal item.
class IN_ListRemove : public CompositeInstruction {
  RT_OBJECT(IN_ListRemove)
  rt::Ref<VariableReferenceBase> list, item;
  rt::Ref<BoolRef> successAnyway;

  void StartComposition() override {
    auto search = NewIndexOf(*this);
    auto removal = rt::New<IN_ListRemoveAt>();
    removal->list = list;
    // Both children hold the same variable: the search writes the place there and the removal
    // reads it.
    removal->index = search->result;
    // Clamping must stay off. With it, the -1 of a search that found nothing would become 0, and
    // the first item would be removed instead.
    removal->clampIndex = VRef::Basic::Bool(false);
    // IN_ListRemoveAt reads this field without checking that it is there, so a missing one is
    // replaced by false.
    removal->successAnyway = successAnyway ? successAnyway : VRef::Basic::Bool(false);
    // The search is added before the removal, which needs the place that it writes.
    AddInstruction(search, StageFlag::All, StageFlag::None);
    AddInstruction(removal, StageFlag::All, StageFlag::None);
  }
};
RT_CLASS(IN_ListRemove, RT_BASES(CompositeInstruction), BY_REFERENCE(list), BY_REFERENCE(item),
         BY_REFERENCE(successAnyway));

// Gives `result` a new list with the same items.
class IN_ListCopy : public BasicInstruction {
  RT_OBJECT(IN_ListCopy)
  rt::Ref<VariableReferenceBase> list, result;

  EvalResult OnEvaluate(const TimeSession&) override {
    auto items = ListIn(list);
    if (!items) return EvalResult::Failed;
    // The new list is of the type that `result` asks for, which need not be that of the source.
    const rt::Type& type = result->GetValueType();
    if (!type.IsSubclassOf(UntypedList::StaticType()))
      throw rt::InvalidCastException(fmt::format("{} is no list", type.GetFullName()));
    auto copy = rt::Cast<UntypedList>(type.Make());
    for (int i = 0; i < items->GetCount(); ++i) copy->AddRaw(items->GetRaw(i));
    // The variable is set only once the copy is complete, so an item that AddRaw rejects with an
    // error leaves the old value in place.
    result->SetRawValue(copy);
    return EvalResult::Success;
  }
};
RT_CLASS(IN_ListCopy, RT_BASES(BasicInstruction), BY_REFERENCE(list), OUTPUT_BY_REFERENCE(result));

class IN_ListGetFirstItem : public BasicInstruction {
  RT_OBJECT(IN_ListGetFirstItem)
  rt::Ref<VariableReferenceBase> list, result;
  rt::Ref<BoolRef> setNullIfEmpty;  // An empty list then gives the default value instead of an error.

  EvalResult OnEvaluate(const TimeSession&) override {
    auto items = ListIn(list);
    if (!items) return EvalResult::Failed;
    if (items->GetCount() == 0 && IsOn(setNullIfEmpty)) return WriteDefault(result);
    result->SetRawValue(items->GetRaw(0));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_ListGetFirstItem, RT_BASES(BasicInstruction), BY_REFERENCE(list), OUTPUT_BY_REFERENCE(result),
         BY_REFERENCE(setNullIfEmpty));

// A negative index is an error.
class IN_ListGetItem : public BasicInstruction {
  RT_OBJECT(IN_ListGetItem)
  rt::Ref<VariableReferenceBase> list, result;
  rt::Ref<IntRef> index = VRef::Basic::Int(0);
  // Lets the randomizer pick. It is bound to the list when this is true at the initialisation.
  rt::Ref<BoolRef> randomize = VRef::Basic::Bool(false);
  rt::Ref<ItemFromListRandomizer> randomizer;
  rt::Ref<BoolRef> successAnyway, setNullIfEmpty;

  void OnInitialize(const InitializeContext&, bool) override {
    // This is read here for the binding and again at each evaluation for the choice between
    // randomizer and index.
    if (!randomize->GetValue()) return;
    // A missing randomizer is reported at the initialisation, and not only at the first draw.
    if (!randomizer) throw rt::NullReferenceException("randomizer");
    randomizer->SetSource(list);
  }
  EvalResult OnEvaluate(const TimeSession&) override {
    auto items = ListIn(list);
    if (!items) return SuccessIf(IsOn(successAnyway));
    // An empty list is dealt with before any draw or index. `setNullIfEmpty` goes before
    // `successAnyway`: it writes the default value and succeeds, while the other leaves `result`
    // untouched.
    if (items->GetCount() == 0) return IsOn(setNullIfEmpty) ? WriteDefault(result) : SuccessIf(IsOn(successAnyway));
    if (randomize->GetValue()) {
      // The draw replaces `index`, which is not read on this path.
      result->SetRawValue(Fields::Draw(randomizer));
      return EvalResult::Success;
    }
    int place = index->GetValue();
    // With 3 items, index 3 ends here and `result` keeps its value.
    if (place >= items->GetCount()) return SuccessIf(IsOn(successAnyway));
    result->SetRawValue(items->GetRaw(place));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_ListGetItem, RT_BASES(BasicInstruction), BY_REFERENCE(list), OUTPUT_BY_REFERENCE(result), RT_FIELD(index),
         RT_FIELD(randomize), BY_REFERENCE(randomizer), BY_REFERENCE(successAnyway), BY_REFERENCE(setNullIfEmpty));

class IN_ListGetSize : public BasicInstruction {
  RT_OBJECT(IN_ListGetSize)
  rt::Ref<VariableReferenceBase> list;
  rt::Ref<IntRef> result;

  EvalResult OnEvaluate(const TimeSession&) override {
    // ListIn can give none, so its answer passes through Given before the count is read.
    result->SetValue(Fields::Given(ListIn(list), "list")->GetCount());
    return EvalResult::Success;
  }
};
RT_CLASS(IN_ListGetSize, RT_BASES(BasicInstruction), BY_REFERENCE(list), OUTPUT(result));

class IN_ListReverse : public BasicInstruction {
  RT_OBJECT(IN_ListReverse)
  rt::Ref<VariableReferenceBase> list;

  EvalResult OnEvaluate(const TimeSession&) override {
    auto items = ListIn(list);
    if (!items) return EvalResult::Failed;
    // The two places move towards each other: with 4 items, 0 swaps with 3 and 1 with 2. The
    // middle item of an odd count stays, and an empty list starts with `back` at -1, so nothing
    // happens.
    for (int front = 0, back = items->GetCount() - 1; front < back; ++front, --back) {
      // The front item has to be kept, since the next line overwrites it.
      rt::Box kept = items->GetRaw(front);
      items->SetRaw(front, items->GetRaw(back));
      items->SetRaw(back, kept);
    }
    return EvalResult::Success;
  }
};
RT_CLASS(IN_ListReverse, RT_BASES(BasicInstruction), BY_REFERENCE(list));

// A negative index is an error.
class IN_ListSetItem : public BasicInstruction {
  RT_OBJECT(IN_ListSetItem)
  rt::Ref<VariableReferenceBase> list, value;
  rt::Ref<IntRef> index;
  rt::Ref<IntRangeRandomizer> randomizer;  // When it is there, it draws the index.
  rt::Ref<BoolRef> successAnyway;

  EvalResult OnEvaluate(const TimeSession&) override {
    auto items = ListIn(list);
    // An empty list ends here, before DrawIndex would have to choose among no items.
    if (!items || items->GetCount() == 0) return SuccessIf(successAnyway->GetValue());
    int place = randomizer ? Fields::DrawIndex(*randomizer, items->GetCount()) : index->GetValue();
    if (place >= items->GetCount()) return SuccessIf(successAnyway->GetValue());
    // The value is asked for only when there is a place to store it, so a missing one goes
    // unnoticed on the paths above.
    items->SetRaw(place, Require(value, "value"));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_ListSetItem, RT_BASES(BasicInstruction), BY_REFERENCE(list), OUTPUT_BY_REFERENCE(value), RT_FIELD(index),
         BY_REFERENCE(randomizer), RT_FIELD(successAnyway));

class IN_ListShuffle : public BasicInstruction {
  RT_OBJECT(IN_ListShuffle)
  rt::Ref<VariableReferenceBase> list;

  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override {
    _indices = NewList<int>();
    _randomizer = rt::New<ItemFromListRandomizerInt>();
    // The shuffle relies on this mode to give each index once per round. An index drawn twice
    // would double one item and lose another.
    _randomizer->mode = ItemFromListRandomizer::Mode::Exclusive;
    // The source is set only once, so OnEvaluate has to refill this same list and must not replace
    // it with a new one.
    _randomizer->SetSource(VRef::Basic::IntList(_indices));
    _randomizer->Initialize(ctx, onlyEssentials);
  }
  EvalResult OnEvaluate(const TimeSession&) override {
    auto items = ListIn(list);
    if (!items) return EvalResult::Failed;
    // The items are set aside first, because the loop below overwrites places whose old items may
    // not have been drawn yet.
    std::vector<rt::Box> before;
    _indices->Clear();
    for (int i = 0; i < items->GetCount(); ++i) {
      before.push_back(items->GetRaw(i));
      _indices->Add(i);
    }
    // Draws from the last evaluation must not count in this one. The reset follows the refill, so
    // the new round starts with the full set of indices.
    _randomizer->Reset();
    for (int i = 0; i < items->GetCount(); ++i) {
      _randomizer->Generate();
      // If the draws are 2, 0 and 1, the items a, b, c become c, a, b.
      items->SetRaw(i, before[_randomizer->GetLastValue()->GetValue()]);
    }
    return EvalResult::Success;
  }

 private:
  rt::Ref<List<int>> _indices;
  rt::Ref<ItemFromListRandomizerInt> _randomizer;
};
RT_CLASS(IN_ListShuffle, RT_BASES(BasicInstruction), BY_REFERENCE(list));

// Sorts numbers upwards after any not-a-number, false before true, and texts by their bytes after any absent one. Other
// items have no order: two or more of them are an error.
class IN_ListSort : public CompositeInstruction {
  RT_OBJECT(IN_ListSort)
  rt::Ref<VariableReferenceBase> list;
  rt::Ref<BoolRef> reverseAfterSort;

  void StartComposition() override {
    _reverse = rt::New<IN_ListReverse>();
    _reverse->list = list;
    // The reversal joins every stage but Evaluate. Otherwise it would also run as an ordinary
    // child, whatever `reverseAfterSort` says; OnEvaluate calls it by hand after the sort.
    AddInstruction(_reverse, ~StageFlag::Evaluate, StageFlag::None);
  }
  EvalResult OnEvaluate(const TimeSession& time) override {
    // A variable that holds nothing is a plain failure, whereas one that holds something other
    // than a list is an error.
    if (Require(list, "list").IsEmpty()) return EvalResult::Failed;
    auto items = ListIn(list);
    if (!items) throw rt::ArgumentException(fmt::format("不支持的变量类型：{}", list->GetType().GetFullName()));
    // The chain stops at the first type that fits, so the list is sorted at most once.
    bool isSorted = TrySort<int>(items) || TrySort<float>(items) || TrySort<bool>(items) || TrySort<Text>(items);
    // A list with no item or a single one is in order whatever its type, so it passes.
    if (!isSorted && items->GetCount() > 1) throw rt::InvalidOperationException("the items of the list have no order");
    // Reversing the finished order turns NaN, 1, 3 into 3, 1, NaN, so the items without a proper
    // value come last.
    if (reverseAfterSort->GetValue()) _reverse->Evaluate(time);
    return EvalResult::Success;
  }

 private:
  rt::Ref<IN_ListReverse> _reverse;
};
RT_CLASS(IN_ListSort, RT_BASES(CompositeInstruction), BY_REFERENCE(list), RT_FIELD(reverseAfterSort));

}  // namespace Quillfox::Lib
