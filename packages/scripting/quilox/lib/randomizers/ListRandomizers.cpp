#include "scripting/quilox/lib/randomizers/ListRandomizers.h"

#include "engine/math/Random.h"
#include "scripting/quilox/variables/VRef.h"

namespace Quillfox::Lib {

// One of the ways to pick one item after another from a list.
template <class T>
class IItemFromListRandomAlgorithm {
 public:
  virtual ~IItemFromListRandomAlgorithm() = default;
  // Tells whether Init must be called before the next pick.
  virtual bool CheckInit() const = 0;
  // Starts a cycle over the list, which may be absent.
  virtual void Init(const rt::Ref<List<T>>& items) = 0;
  virtual T GetValue() = 0;
};

// Picks any item of the list as it was at Init, and the default value for as long as the list is empty.
template <class T>
class SimpleItemFromListAlgorithm : public IItemFromListRandomAlgorithm<T> {
 public:
  bool CheckInit() const override { return _items.empty(); }
  void Init(const rt::Ref<List<T>>& items) override { _items = items ? items->ToVector() : std::vector<T>(); }
  T GetValue() override {
    int count = int(_items.size());
    if (count == 0) return T();
    return _items[count == 1 ? 0 : rt::Random::Range(0, count)];
  }

 private:
  std::vector<T> _items;
};

// Picks the items in their order, from the list itself and not from a copy. A pick from an absent or empty list throws.
template <class T>
class OrderItemFromListAlgorithm : public IItemFromListRandomAlgorithm<T> {
 public:
  bool CheckInit() const override { return !_items || _index >= _items->GetCount(); }
  void Init(const rt::Ref<List<T>>& items) override {
    _items = items;
    _index = 0;
  }
  T GetValue() override { return GetValue(_index++); }

 protected:
  virtual T GetValue(int index) const { return _items->Get(index); }
  rt::Ref<List<T>> _items;

 private:
  int _index = 0;
};

template <class T>
class ReverseOrderItemFromListAlgorithm : public OrderItemFromListAlgorithm<T> {
 public:
  using OrderItemFromListAlgorithm<T>::GetValue;

 protected:
  T GetValue(int index) const override { return this->_items->Get(this->_items->GetCount() - 1 - index); }
};

// Picks every item once in a cycle, in a shuffled order, and the default value from an empty list. With three items or
// more, a cycle does not begin with the item that ended the one before.
template <class T>
class ExclusiveItemFromListAlgorithm : public IItemFromListRandomAlgorithm<T> {
 public:
  bool CheckInit() const override { return _items.empty(); }
  void Init(const rt::Ref<List<T>>& items) override {
    _items = items ? items->ToVector() : std::vector<T>();
    if (!_items.empty()) Shuffle();
  }
  T GetValue() override {
    if (_items.empty()) return T();
    _lastItem.emplace(_items.back());
    _items.pop_back();
    return *_lastItem;
  }

 private:
  void Shuffle() {
    int count = int(_items.size());
    auto first = _items.begin();
    for (int k = 0; k < count - 1; ++k) std::iter_swap(first + k, first + rt::Random::Range(k, count));
    if (!_lastItem || !SameValue<T>(_items.back(), *_lastItem)) return;
    std::iter_swap(first + (count - 1), first + count / 2);
    _lastItem.reset();
  }

  std::vector<T> _items;  // What is left of the cycle; the next pick stands last.
  std::optional<T> _lastItem;
};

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
