#pragma once
#include "engine/core/Enum.h"
#include "scripting/quilox/core/Attributes.h"
#include "scripting/quilox/lib/randomizers/IValueRandomizer.h"
#include "scripting/quilox/variables/CommonKinds.h"

namespace Quillfox::Lib {

template <class T>
class IItemFromListRandomAlgorithm;

// Picks one item of a list variable with each Generate. Reset, or a change of mode, starts a new cycle.
//
//   auto picker = rt::New<ItemFromListRandomizerInt>();
//   picker->mode = ItemFromListRandomizer::Mode::Exclusive;
//   picker->SetSource(VRef::Basic::IntList(NewList<int>({1, 2, 3})));
//   picker->Generate();
class ItemFromListRandomizer : public rt::Object, public virtual IValueRandomizer {
  RT_OBJECT(ItemFromListRandomizer)
  // Any item; each once in a cycle, in a shuffled order; all in their order; all from the last to the first.
  enum class Mode { Simple, Exclusive, Ordered, RevereseOrdered };
  RT_NESTED_ENUM(Mode, Simple, Exclusive, Ordered, RevereseOrdered)
  Mode mode = Mode::Simple;

  // A variable that is no list of this class's items throws NotSupportedException, and the old source stays.
  virtual void SetSource(const rt::Ref<VariableReferenceBase>& src) = 0;
  // Returns the list that the source holds at the moment, or none.
  virtual rt::Ref<UntypedList> GetItems() const = 0;
  template <class TRef>
  static rt::Ref<TRef> GetSource(const rt::Ref<VariableReferenceBase>& src) {
    CheckSource(src->GetType(), TRef::StaticType());
    return rt::Cast<TRef>(src);
  }

 protected:
  Mode _lastMode = Mode::Simple;  // The mode that the present algorithm was made for.

 private:
  static void CheckSource(const rt::Type& given, const rt::Type& expected);
};

template <class T>
class ItemFromListRandomizerOf : public ItemFromListRandomizer {
  RT_OBJECT(ItemFromListRandomizerOf)
  rt::Ref<VariableRef<rt::Ref<List<T>>>> source;
  rt::Ref<VariableRef<T>> result;

  // Returns `result`, which is made when it is missing.
  rt::Ref<VariableReferenceBaseOf<T>> GetLastValue();
  rt::Ref<VariableReferenceBaseOf<rt::Ref<List<T>>>> GetSource() const { return source; }

  void Initialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void SetSource(const rt::Ref<VariableReferenceBase>& src) override;
  rt::Ref<UntypedList> GetItems() const override;
  rt::Box GetLastRawValue() override;
  void Generate() override;
  void Reset() override;

 protected:
  ItemFromListRandomizerOf();
  ~ItemFromListRandomizerOf() override;

 private:
  IItemFromListRandomAlgorithm<T>& CheckInit();
  std::unique_ptr<IItemFromListRandomAlgorithm<T>> _algorithm;
};

// ItemFromListRandomizerInt and its like.
#define QUILLFOX_LIST_RANDOMIZER(Kind, T)                                   \
  class ItemFromListRandomizer##Kind : public ItemFromListRandomizerOf<T> { \
    RT_OBJECT(ItemFromListRandomizer##Kind)                                 \
  };
QUILLFOX_COMMON_KINDS(QUILLFOX_LIST_RANDOMIZER)
#undef QUILLFOX_LIST_RANDOMIZER

}  // namespace Quillfox::Lib
