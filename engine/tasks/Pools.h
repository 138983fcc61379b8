#pragma once
#include <algorithm>
#include <bit>
#include <mutex>
#include <vector>

// Lists and arrays to use again, for code that runs every frame and must not allocate. Any thread may borrow.
namespace rt {
namespace detail {

// Vectors that wait for their next use, a shelf for each kind.
template <class T, size_t Shelves>
class VectorPool {
 public:
  static std::vector<T> Take(size_t shelf) {
    VectorPool& pool = Instance();
    std::lock_guard guard(pool._lock);
    auto& vectors = pool._shelves[shelf];
    if (vectors.empty()) return {};
    std::vector<T> vector = std::move(vectors.back());
    vectors.pop_back();
    return vector;
  }
  static void Return(size_t shelf, std::vector<T> vector) {
    VectorPool& pool = Instance();
    std::lock_guard guard(pool._lock);
    auto& vectors = pool._shelves[shelf];
    if (vectors.size() < 32) vectors.push_back(std::move(vector));
  }

 private:
  static VectorPool& Instance() {
    static VectorPool pool;
    return pool;
  }
  std::mutex _lock;
  std::vector<std::vector<T>> _shelves[Shelves];
};

}  // namespace detail

// An empty list for as long as this lives:  PooledList<int> found;  found->push_back(3);
template <class T>
class PooledList {
  using Pool = detail::VectorPool<T, 1>;

 public:
  PooledList() : _list(Pool::Take(0)) {}
  ~PooledList() {
    _list.clear();
    Pool::Return(0, std::move(_list));
  }
  PooledList(const PooledList&) = delete;
  std::vector<T>& operator*() { return _list; }
  std::vector<T>* operator->() { return &_list; }

 private:
  std::vector<T> _list;
};

// Lends arrays. One may be longer than asked for and holds what its last user left in it.
template <class T>
class ArrayPool {
  using Pool = detail::VectorPool<T, 65>;

 public:
  static std::vector<T> Rent(size_t minimumLength) {
    size_t shelf = std::bit_width(std::max<size_t>(minimumLength, 16) - 1);
    std::vector<T> array = Pool::Take(shelf);
    if (array.empty()) array.resize(size_t(1) << shelf);
    return array;
  }
  static void Return(std::vector<T> array) {
    if (size_t length = array.size()) Pool::Return(std::bit_width(length) - 1, std::move(array));
  }
};

}  // namespace rt
