#pragma once
#include <algorithm>
#include <iterator>
#include <span>

#include "engine/core/Exception.h"
#include "engine/core/Object.h"

namespace Keelmoor::Internal {

// Walks a shared container and keeps it alive. It gives copies, so that the loop's body may change the collection; the
// step after such a change fails where `failsOnChange` is set.
template <class Container, class Item>
class Cursor {
 public:
  using value_type = Item;
  using difference_type = std::ptrdiff_t;

  Cursor(rt::Ref<Container> container, bool failsOnChange)
      : _container(std::move(container)), _version(_container->version), _failsOnChange(failsOnChange) {}

  Item operator*() const {
    if (*this == std::default_sentinel) throw rt::InvalidOperationException("The enumeration has ended.");
    return _container->items.begin()[_index];
  }
  Cursor& operator++() {
    if (_failsOnChange && _version != _container->version)
      throw rt::InvalidOperationException("The collection was changed during its enumeration.");
    ++_index;
    return *this;
  }
  void operator++(int) { ++*this; }
  bool operator==(std::default_sentinel_t) const { return _index >= _container->items.size(); }

 private:
  rt::Ref<Container> _container;
  size_t _index = 0;
  uint32_t _version;
  bool _failsOnChange;
};

// The keys (0) or the values (1) of a shared dictionary, for a loop.
template <class Container, class Pair, size_t kField>
class FieldView {
  struct FieldCursor : Cursor<Container, Pair> {
    auto operator*() const { return std::get<kField>(Cursor<Container, Pair>::operator*()); }
  };

 public:
  explicit FieldView(rt::Ref<Container> container) : _container(&*container) {}
  int GetCount() const { return static_cast<int>(_container->items.size()); }
  FieldCursor begin() const { return {{_container, true}}; }
  std::default_sentinel_t end() const { return {}; }

 private:
  rt::Ref<Container> _container;
};

// Copies a collection's items into `target` from `index` on, after checking that they fit.
template <class Items, class Item>
void CopyItems(const Items& items, std::span<Item> target, int index) {
  if (index < 0) throw rt::ArgumentOutOfRangeException("index");
  if (index + items.size() > target.size()) throw rt::ArgumentException("The target is too short.");
  std::copy(items.begin(), items.end(), target.begin() + index);
}

}  // namespace Keelmoor::Internal
