#pragma once
#include "engine/math/Random.h"
#include "scripting/quilox/variables/List.h"

// The ways to pick one item after another from a list.
namespace Quillfox::Lib {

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

}  // namespace Quillfox::Lib
