#pragma once
#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <utility>

namespace rt {

// A list that has room for its first N items in itself: most of them never need more, and so no allocation.
template <class T, size_t N>
class ShortList {
 public:
  ShortList() = default;
  ShortList(const ShortList&) = delete;
  ShortList& operator=(const ShortList&) = delete;
  ~ShortList() {
    Clear();
    if (!IsWithin()) std::allocator<T>().deallocate(_items, _capacity);
  }

  T* begin() { return _items; }
  T* end() { return _items + _size; }
  const T* begin() const { return _items; }
  const T* end() const { return _items + _size; }
  T& operator[](size_t index) { return _items[index]; }
  size_t GetSize() const { return _size; }
  operator std::span<const T>() const { return {_items, _size}; }

  void Add(T item) {
    if (_size == _capacity) Grow();
    std::construct_at(end(), std::move(item));
    ++_size;
  }
  void Remove(const T& item) {
    // Its destructor may come upon the list, which is whole by then.
    T* at = std::find(begin(), end(), item);
    if (at == end()) return;
    const T removed = std::move(*at);
    std::move(at + 1, end(), at);
    std::destroy_at(_items + --_size);
  }
  // Lets go of all items from that one on.
  void Shorten(size_t size) { std::destroy(_items + size, _items + std::exchange(_size, uint32_t(size))); }
  void Clear() { Shorten(0); }

 private:
  T* Room() { return reinterpret_cast<T*>(_room); }
  bool IsWithin() const { return static_cast<const void*>(_items) == _room; }
  void Grow() {
    T* items = std::allocator<T>().allocate(_capacity * 2);
    std::uninitialized_move(begin(), end(), items);
    std::destroy(begin(), end());
    if (!IsWithin()) std::allocator<T>().deallocate(_items, _capacity);
    _items = items;
    _capacity *= 2;
  }

  T* _items = Room();
  uint32_t _size = 0;
  uint32_t _capacity = N;
  alignas(T) std::byte _room[N * sizeof(T)];
};

}  // namespace rt
