#pragma once
#include <cstddef>

#include "engine/core/Exception.h"

namespace Plainkit {

// Walks a container that belongs to somebody else, without copying it; of pairs it can show one member alone. A walk
// during which the container grows or shrinks ends with an InvalidOperationException.
template <class Container, auto Member = nullptr>
class LiveRange {
 public:
  class Iterator {
   public:
    Iterator(const Container& container, size_t index)
        : _container(&container), _index(index), _size(container.size()) {}
    decltype(auto) operator*() const {
      const auto& item = _container->begin()[_index];
      if constexpr (requires { item.*Member; })
        return (item.*Member);
      else
        return (item);
    }
    Iterator& operator++() {
      if (_container->size() != _size) throw rt::InvalidOperationException("the collection has changed during a walk");
      ++_index;
      return *this;
    }
    bool operator==(const Iterator& other) const { return _index == other._index; }

   private:
    const Container* _container;
    size_t _index;
    size_t _size;
  };

  explicit LiveRange(const Container& container) : _container(&container) {}
  Iterator begin() const { return {*_container, 0}; }
  Iterator end() const { return {*_container, _container->size()}; }
  size_t size() const { return _container->size(); }

 private:
  const Container* _container;
};

}  // namespace Plainkit
