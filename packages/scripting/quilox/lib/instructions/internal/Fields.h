#pragma once
#include <fmt/format.h>

#include "engine/core/Describe.h"
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/lib/randomizers/ListRandomizers.h"
#include "scripting/quilox/variables/VRef.h"

// A variable that must be writable.
#define OUTPUT(x) RT_FIELD(x).With(Quillfox::WritableAttribute)
// A field that content may leave empty, or fill with any class that fits.
#define BY_REFERENCE(x) RT_FIELD(x).With(rt::ByReference)
#define OUTPUT_BY_REFERENCE(x) OUTPUT(x).With(rt::ByReference)

// How the instructions read their fields and give their results.
namespace Quillfox::Lib::Fields {

inline EvalResult SuccessIf(bool condition) { return condition ? EvalResult::Success : EvalResult::Failed; }
// Writes the answer of a condition, and returns it as a result.
inline EvalResult Answer(const rt::Ref<BoolRef>& result, bool answer) {
  result->SetValue(answer);
  return SuccessIf(answer);
}

template <class T>
bool IsBound(const rt::Ref<VariableRef<T>>& variable) {
  return variable && variable->GetIsValid();
}
template <class T>
T ValidOr(const rt::Ref<VariableRef<T>>& variable, std::type_identity_t<T> fallback = {}) {
  return variable->GetIsValid() ? variable->GetValue() : fallback;
}
template <class T>
void SetIfBound(const rt::Ref<VariableRef<T>>& variable, const std::type_identity_t<T>& value) {
  if (IsBound(variable)) variable->SetValue(value);
}
// Reads a text, and an absent one as empty.
inline std::string TextOf(const rt::Ref<StringRef>& variable) { return variable->GetValue().value_or(""); }

// Returns the list in a variable of any kind, or none. It throws as Require does.
inline rt::Ref<UntypedList> ListIn(const rt::Ref<VariableReferenceBase>& variable, const char* field = "list") {
  return rt::Cast<UntypedList>(Require(variable, field).GetObject());
}
// Returns a list or map that has to be there: an author may have named a variable that holds none yet.
template <class T>
rt::Ref<T> Given(rt::Ref<T> collection, const char* field) {
  if (!collection) ThrowMissing(field);
  return collection;
}
// Empties the variable's list in place, or gives the variable an empty one.
template <class T>
void ClearList(const rt::Ref<VariableRef<rt::Ref<List<T>>>>& variable) {
  if (auto list = variable->GetValue())
    list->Clear();
  else
    variable->SetValue(NewList<T>());
}

// Returns the scene object that a living object is or lies on, and else none.
inline rt::Ref<rt::SceneObject> SceneObjectOf(const rt::Ref<rt::EngineObject>& object) {
  if (!object) return nullptr;
  auto component = rt::Cast<rt::Component>(object);
  return component ? component->GetSceneObject() : rt::Cast<rt::SceneObject>(object);
}

// Guards what is about to move a transform: infinity or not-a-number would stay in it, and in all below it. So would
// a number that overflows when it is squared.
inline rt::Vector3 Finite(rt::Vector3 v, const char* field) {
  if (std::isfinite(v.SqrMagnitude())) return v;
  throw rt::ArgumentException(fmt::format("{} is too large or nan", field));
}
inline float Finite(float value, const char* field) { return Finite({value, 0, 0}, field).x; }
// Reads a variable as Require does.
template <class T>
T Finite(const rt::Ref<VariableRef<T>>& variable, const char* field) {
  return Finite(Require(variable, field), field);
}

// Unlike std::clamp, it takes limits in the wrong order.
template <class T>
T Clamp(T value, T min, T max) {
  return value < min ? min : value > max ? max : value;
}

// Returns the place of the first equal item, or -1.
inline int IndexOf(UntypedList& items, const rt::Box& item) {
  ItemsView view = items.GetView();
  for (int i = 0; i < view.GetCount(); ++i) {
    if (SameValue(view[i], item)) return i;
  }
  return -1;
}

// Draws a value; an item of a list is one that the list has now. By itself a randomizer keeps to the items that it
// found when its cycle began, or for ever with simple picks, and among them are those that the script has removed
// since.
inline rt::Box Draw(const rt::Ref<IValueRandomizer>& randomizer) {
  constexpr int kMostRemoved = 1000;
  auto picker = rt::Cast<ItemFromListRandomizer>(randomizer);
  rt::Ref<UntypedList> items = picker ? picker->GetItems() : nullptr;
  const bool canBeRemoved = items && items->GetCount() > 0;
  if (picker && picker->mode == ItemFromListRandomizer::Mode::Simple) picker->Reset();
  int draws = 0;
  do randomizer->Generate();
  while (canBeRemoved && IndexOf(*items, randomizer->GetLastRawValue()) < 0 && ++draws < kMostRemoved);
  return randomizer->GetLastRawValue();
}

// Draws a number from 0 to below `count`, which become the randomizer's bounds.
template <class IntRangeRandomizer>
int DrawIndex(IntRangeRandomizer& randomizer, int count) {
  randomizer.minInclusive = VRef::Basic::Int(0, true);
  randomizer.maxExclusive = VRef::Basic::Int(count, true);
  randomizer.Generate();
  return randomizer.GetLastValue()->GetValue();
}

}  // namespace Quillfox::Lib::Fields
