#include "scripting/quilox/lib/randomizers/ListRandomizers.h"

#include "scripting/quilox/lib/randomizers/PickAlgorithms.h"
#include "scripting/quilox/variables/VRef.h"

namespace Quillfox::Lib {

RT_CLASS(ItemFromListRandomizer, RT_BASES(IValueRandomizer), RT_MARK(rt::Serializable), RT_FIELD(mode));

namespace {

template <class T>
IItemFromListRandomAlgorithm<T>* NewAlgorithm(ItemFromListRandomizer::Mode mode) {
  switch (mode) {
    using enum ItemFromListRandomizer::Mode;
    case Simple:
      return new SimpleItemFromListAlgorithm<T>;
    case Exclusive:
      return new ExclusiveItemFromListAlgorithm<T>;
    case Ordered:
      return new OrderItemFromListAlgorithm<T>;
    case RevereseOrdered:
      return new ReverseOrderItemFromListAlgorithm<T>;
  }
  throw rt::IndexOutOfRangeException(fmt::format("There is no pick mode {}.", int(mode)));
}

}  // namespace

void ItemFromListRandomizer::CheckSource(const rt::Type& given, const rt::Type& expected) {
  if (given.IsSubclassOf(expected)) return;
  throw rt::NotSupportedException(
      fmt::format("不支持的变量类型:{},期望类型:{}", given.GetFullName(), expected.GetFullName()));
}

template <class T>
const rt::Type& ItemFromListRandomizerOf<T>::StaticType() {
  using Self = ItemFromListRandomizerOf;
  static constexpr rt::Member members[] = {RT_BASES(ItemFromListRandomizer),
                                           InstanceOf<T>(&RandomizerUtil::listRandomizerGenType), RT_FIELD(source),
                                           RT_FIELD(result).With(rt::ByReference).With(WritableAttribute)};
  static const rt::Type type(rt::detail::DescribeInit<Self>("Quillfox::Lib::ItemFromListRandomizerOf", members));
  return type;
}

template <class T>
ItemFromListRandomizerOf<T>::ItemFromListRandomizerOf() = default;
template <class T>
ItemFromListRandomizerOf<T>::~ItemFromListRandomizerOf() = default;

template <class T>
rt::Ref<VariableReferenceBaseOf<T>> ItemFromListRandomizerOf<T>::GetLastValue() {
  if (!result) result = VRef::Basic::CreateInstance<VariableRef<T>, T>({});
  return result;
}

template <class T>
void ItemFromListRandomizerOf<T>::Initialize(const InitializeContext& ctx, bool onlyEssentials) {
  source->Initialize(ctx.WithName("Source"), onlyEssentials);
  GetLastValue()->Initialize(ctx.WithName("LastValue"), onlyEssentials);
}

template <class T>
void ItemFromListRandomizerOf<T>::SetSource(const rt::Ref<VariableReferenceBase>& src) {
  source = ItemFromListRandomizer::GetSource<VariableRef<rt::Ref<List<T>>>>(src);
}

template <class T>
rt::Ref<UntypedList> ItemFromListRandomizerOf<T>::GetItems() const {
  return source ? source->GetValue() : nullptr;
}

template <class T>
rt::Box ItemFromListRandomizerOf<T>::GetLastRawValue() {
  return GetLastValue()->GetValue();
}

template <class T>
IItemFromListRandomAlgorithm<T>& ItemFromListRandomizerOf<T>::CheckInit() {
  if (!_algorithm || mode != _lastMode) _algorithm.reset(NewAlgorithm<T>(mode));
  _lastMode = mode;
  return *_algorithm;
}

template <class T>
void ItemFromListRandomizerOf<T>::Generate() {
  rt::Ref self(this);
  if (CheckInit().CheckInit()) Reset();
  GetLastValue()->SetValue(_algorithm->GetValue());
}

template <class T>
void ItemFromListRandomizerOf<T>::Reset() {
  rt::Ref<List<T>> items = source ? source->GetValue() : nullptr;
  CheckInit().Init(items);
}

#define DEFINE(Kind, T)                       \
  template class ItemFromListRandomizerOf<T>; \
  RT_CLASS(ItemFromListRandomizer##Kind, RT_BASES(ItemFromListRandomizerOf<T>));
QUILLFOX_COMMON_KINDS(DEFINE)

}  // namespace Quillfox::Lib
