#include "scripting/quilox/lib/instructions/ListInstructions.h"

#include "scripting/quilox/lib/instructions/internal/Fields.h"

namespace Quillfox::Lib {

RT_CLASS(IN_ListAdd, RT_BASES(BasicInstruction), BY_REFERENCE(list), BY_REFERENCE(item), BY_REFERENCE(insertIndex));
RT_CLASS(IN_ListClear, RT_BASES(BasicInstruction), BY_REFERENCE(list));
RT_CLASS(IN_ListIndexOf, RT_BASES(BasicInstruction), BY_REFERENCE(list), BY_REFERENCE(item), OUTPUT(result),
         BY_REFERENCE(successAnyway));
RT_CLASS(IN_ListContains, RT_BASES(CompositeInstruction), RT_BASES(IReevaluable), BY_REFERENCE(list),
         BY_REFERENCE(item), OUTPUT(result), RT_FIELD(successAnyway));
RT_CLASS(IN_ListRemove, RT_BASES(CompositeInstruction), BY_REFERENCE(list), BY_REFERENCE(item),
         BY_REFERENCE(successAnyway));
RT_CLASS(IN_ListRemoveAt, RT_BASES(BasicInstruction), BY_REFERENCE(list), RT_FIELD(index), RT_FIELD(clampIndex),
         RT_FIELD(successAnyway));
RT_CLASS(IN_ListCopy, RT_BASES(BasicInstruction), BY_REFERENCE(list), OUTPUT_BY_REFERENCE(result));
RT_CLASS(IN_ListGetFirstItem, RT_BASES(BasicInstruction), BY_REFERENCE(list), OUTPUT_BY_REFERENCE(result),
         BY_REFERENCE(setNullIfEmpty));
RT_CLASS(IN_ListGetItem, RT_BASES(BasicInstruction), BY_REFERENCE(list), OUTPUT_BY_REFERENCE(result), RT_FIELD(index),
         RT_FIELD(randomize), BY_REFERENCE(randomizer), BY_REFERENCE(successAnyway), BY_REFERENCE(setNullIfEmpty));
RT_CLASS(IN_ListGetSize, RT_BASES(BasicInstruction), BY_REFERENCE(list), OUTPUT(result));
RT_CLASS(IN_ListReverse, RT_BASES(BasicInstruction), BY_REFERENCE(list));
RT_CLASS(IN_ListSetItem, RT_BASES(BasicInstruction), BY_REFERENCE(list), OUTPUT_BY_REFERENCE(value), RT_FIELD(index),
         BY_REFERENCE(randomizer), RT_FIELD(successAnyway));
RT_CLASS(IN_ListShuffle, RT_BASES(BasicInstruction), BY_REFERENCE(list));
RT_CLASS(IN_ListSort, RT_BASES(CompositeInstruction), BY_REFERENCE(list), RT_FIELD(reverseAfterSort));

namespace {

using Fields::ListIn;
using Fields::SuccessIf;

template <class Parent>
rt::Ref<IN_ListIndexOf> NewIndexOf(const Parent& parent) {
  auto search = rt::New<IN_ListIndexOf>();
  search->list = parent.list;
  search->item = parent.item;
  search->result = VRef::Basic::Int(-1);
  search->successAnyway = parent.successAnyway;
  return search;
}

// Writes none where the variable can hold that, and else zero.
EvalResult WriteDefault(const rt::Ref<VariableReferenceBase>& variable) {
  const rt::Type& type = variable->GetValueType();
  bool canBeAbsent = type.GetKind() == rt::Kind::Object || type.GetKind() == rt::Kind::String;
  variable->SetRawValue(canBeAbsent ? rt::Box() : rt::Box::Of(type));
  return EvalResult::Success;
}

// Returns false for a list of another kind.
template <class T>
bool TrySort(const rt::Ref<UntypedList>& untyped) {
  auto list = rt::Cast<List<T>>(untyped);
  if (!list) return false;
  std::vector<T> values = list->ToVector();
  Items<T> items(values.begin(), values.end());
  std::sort(items.begin(), items.end(), [](const T& a, const T& b) { return a < b || (a != a && b == b); });
  for (int i = 0; i < list->GetCount(); ++i) list->Set(i, items[i]);
  return true;
}

}  // namespace

EvalResult IN_ListAdd::OnEvaluate(const TimeSession&) {
  auto items = ListIn(list);
  if (!items) return EvalResult::Failed;
  int place = insertIndex ? insertIndex->GetValue() : -1;
  items->InsertRaw(place < 0 ? items->GetCount() : place, Require(item, "item"));
  return EvalResult::Success;
}

EvalResult IN_ListClear::OnEvaluate(const TimeSession&) {
  auto items = ListIn(list);
  if (items) items->Clear();
  return SuccessIf(bool(items));
}

EvalResult IN_ListIndexOf::OnEvaluate(const TimeSession&) {
  auto items = ListIn(list);
  if (!items) return SuccessIf(IsOn(successAnyway));
  int place = Fields::IndexOf(*items, Require(item, "item"));
  result->SetValue(place);
  return SuccessIf(place >= 0 || IsOn(successAnyway));
}

void IN_ListContains::StartComposition() {
  _indexOf = NewIndexOf(*this);
  AddInstruction(_indexOf, StageFlag::All, StageFlag::None);
}

// Without a list the search writes nothing, and would leave the place that it found last.
void IN_ListContains::BeforeEvaluate() { _indexOf->result->SetValue(-1); }

EvalResult IN_ListContains::OnEvaluate(const TimeSession&) {
  result->SetValue(_indexOf->result->GetValue() >= 0);
  return _indexOf->GetEvalResult();
}

std::pair<rt::Ref<IReevaluable>, EvalResult> IN_ListContains::Reevaluate(const TimeSession& time) {
  ConditionBehavior::StandardizeReevaluate(this, time);
  return {this, SuccessIf(CanEvaluate() && result->GetValue())};
}

void IN_ListRemove::StartComposition() {
  auto search = NewIndexOf(*this);
  auto removal = rt::New<IN_ListRemoveAt>();
  removal->list = list;
  removal->index = search->result;
  removal->clampIndex = VRef::Basic::Bool(false);
  removal->successAnyway = successAnyway ? successAnyway : VRef::Basic::Bool(false);
  AddInstruction(search, StageFlag::All, StageFlag::None);
  AddInstruction(removal, StageFlag::All, StageFlag::None);
}

EvalResult IN_ListRemoveAt::OnEvaluate(const TimeSession&) {
  auto items = ListIn(list);
  if (!items) return SuccessIf(successAnyway->GetValue());
  int place = index->GetValue(), count = items->GetCount();
  if (place < 0 || place >= count) {
    if (!clampIndex->GetValue()) return SuccessIf(successAnyway->GetValue());
    place = place < 0 ? 0 : count - 1;
  }
  items->RemoveAt(place);
  return EvalResult::Success;
}

EvalResult IN_ListCopy::OnEvaluate(const TimeSession&) {
  auto items = ListIn(list);
  if (!items) return EvalResult::Failed;
  const rt::Type& type = result->GetValueType();
  if (!type.IsSubclassOf(UntypedList::StaticType()))
    throw rt::InvalidCastException(fmt::format("{} is no list", type.GetFullName()));
  auto copy = rt::Cast<UntypedList>(type.Make());
  for (int i = 0; i < items->GetCount(); ++i) copy->AddRaw(items->GetRaw(i));
  result->SetRawValue(copy);
  return EvalResult::Success;
}

EvalResult IN_ListGetFirstItem::OnEvaluate(const TimeSession&) {
  auto items = ListIn(list);
  if (!items) return EvalResult::Failed;
  if (items->GetCount() == 0 && IsOn(setNullIfEmpty)) return WriteDefault(result);
  result->SetRawValue(items->GetRaw(0));
  return EvalResult::Success;
}

void IN_ListGetItem::OnInitialize(const InitializeContext&, bool) {
  if (!randomize->GetValue()) return;
  if (!randomizer) throw rt::NullReferenceException("randomizer");
  randomizer->SetSource(list);
}

EvalResult IN_ListGetItem::OnEvaluate(const TimeSession&) {
  auto items = ListIn(list);
  if (!items) return SuccessIf(IsOn(successAnyway));
  if (items->GetCount() == 0) return IsOn(setNullIfEmpty) ? WriteDefault(result) : SuccessIf(IsOn(successAnyway));
  if (randomize->GetValue()) {
    result->SetRawValue(Fields::Draw(randomizer));
    return EvalResult::Success;
  }
  int place = index->GetValue();
  if (place >= items->GetCount()) return SuccessIf(IsOn(successAnyway));
  result->SetRawValue(items->GetRaw(place));
  return EvalResult::Success;
}

EvalResult IN_ListGetSize::OnEvaluate(const TimeSession&) {
  result->SetValue(ListIn(list)->GetCount());
  return EvalResult::Success;
}

EvalResult IN_ListReverse::OnEvaluate(const TimeSession&) {
  auto items = ListIn(list);
  if (!items) return EvalResult::Failed;
  for (int front = 0, back = items->GetCount() - 1; front < back; ++front, --back) {
    rt::Box kept = items->GetRaw(front);
    items->SetRaw(front, items->GetRaw(back));
    items->SetRaw(back, kept);
  }
  return EvalResult::Success;
}

EvalResult IN_ListSetItem::OnEvaluate(const TimeSession&) {
  auto items = ListIn(list);
  if (!items || items->GetCount() == 0) return SuccessIf(successAnyway->GetValue());
  int place = randomizer ? Fields::DrawIndex(*randomizer, items->GetCount()) : index->GetValue();
  if (place >= items->GetCount()) return SuccessIf(successAnyway->GetValue());
  items->SetRaw(place, Require(value, "value"));
  return EvalResult::Success;
}

void IN_ListShuffle::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  _indices = NewList<int>();
  _randomizer = rt::New<ItemFromListRandomizerInt>();
  _randomizer->mode = ItemFromListRandomizer::Mode::Exclusive;
  _randomizer->SetSource(VRef::Basic::IntList(_indices));
  _randomizer->Initialize(ctx, onlyEssentials);
}

EvalResult IN_ListShuffle::OnEvaluate(const TimeSession&) {
  auto items = ListIn(list);
  if (!items) return EvalResult::Failed;
  std::vector<rt::Box> before;
  _indices->Clear();
  for (int i = 0; i < items->GetCount(); ++i) {
    before.push_back(items->GetRaw(i));
    _indices->Add(i);
  }
  _randomizer->Reset();
  for (int i = 0; i < items->GetCount(); ++i) {
    _randomizer->Generate();
    items->SetRaw(i, before[_randomizer->GetLastValue()->GetValue()]);
  }
  return EvalResult::Success;
}

void IN_ListSort::StartComposition() {
  _reverse = rt::New<IN_ListReverse>();
  _reverse->list = list;
  AddInstruction(_reverse, ~StageFlag::Evaluate, StageFlag::None);
}

EvalResult IN_ListSort::OnEvaluate(const TimeSession& time) {
  if (Require(list, "list").IsEmpty()) return EvalResult::Failed;
  auto items = ListIn(list);
  if (!items) throw rt::ArgumentException(fmt::format("不支持的变量类型：{}", list->GetType().GetFullName()));
  bool isSorted = TrySort<int>(items) || TrySort<float>(items) || TrySort<bool>(items) || TrySort<Text>(items);
  if (!isSorted && items->GetCount() > 1) throw rt::InvalidOperationException("the items of the list have no order");
  if (reverseAfterSort->GetValue()) _reverse->Evaluate(time);
  return EvalResult::Success;
}

}  // namespace Quillfox::Lib
