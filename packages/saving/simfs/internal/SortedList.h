#pragma once
#include <span>
#include <vector>

#include "engine/core/Exception.h"

namespace SimFS {

// Where an element goes among those of the same order.
enum class SortedListPolicy { AsIs, OnFirst, OnLast };

struct DefaultOrder {
  int operator()(const auto& x, const auto& y) const { return x < y ? -1 : y < x; }
};

// An array kept in ascending order by a comparer that answers below, at or above zero. Elements of the same order need
// not be equal. Searches that find nothing of the order give the complement (~) of the place where it would stand.
template <class T, class Comparer = DefaultOrder>
class SortedList {
 public:
  SortedListPolicy InsertPolicyOnSameOrder = SortedListPolicy::AsIs;

  SortedList() = default;
  explicit SortedList(std::span<const T> source) {
    for (const T& item : source) Add(item);
  }

  int GetCount() const { return static_cast<int>(_list.size()); }
  int GetCapacity() const { return static_cast<int>(_list.capacity()); }
  void SetCapacity(int capacity) {
    if (capacity < GetCount()) throw rt::ArgumentOutOfRangeException("value");
    std::vector<T> list;
    list.reserve(capacity);
    std::move(_list.begin(), _list.end(), std::back_inserter(list));
    _list = std::move(list);
  }
  void TrimExcess(int capacity) {
    if (GetCapacity() > capacity) SetCapacity(capacity);
  }

  const T& operator[](int index) const { return _list[Checked(index)]; }
  // The caller must leave the element in its place in the order.
  T& DangerouslyAt(int index) { return _list[Checked(index)]; }
  void DangerouslySetIndex(int index, T item) { DangerouslyAt(index) = std::move(item); }

  // Finds any element of the key's order. The key may be of any type that the comparer takes.
  int Search(const auto& key) const {
    int low = 0;
    for (int high = GetCount() - 1; low <= high;) {
      int middle = low + (high - low) / 2, order = Comparer()(_list[middle], key);
      if (order == 0) return middle;
      if (order < 0)
        low = middle + 1;
      else
        high = middle - 1;
    }
    return ~low;
  }
  bool Contains(const T& item) const { return Search(item) >= 0; }
  // An exact search gives -1 when elements of the order exist but none is equal.
  int IndexOf(const T& item, bool exactMatch = true) const {
    int hit = Search(item);
    return hit >= 0 && exactMatch ? GetActualIndex(item, hit, -1) : hit;
  }
  int IndexOf(const T& item, bool exactMatch, SortedListPolicy policy) const {
    int hit = Search(item), direction = policy == SortedListPolicy::OnLast ? 1 : -1;
    if (hit < 0) return hit;
    return exactMatch ? GetActualIndex(item, hit, direction) : EndOfRun(item, hit, direction);
  }

  void Add(T item) {
    int at = Search(item);
    if (at < 0)
      at = ~at;
    else if (InsertPolicyOnSameOrder == SortedListPolicy::OnLast)
      at = EndOfRun(item, at, 1) + 1;
    else if (InsertPolicyOnSameOrder == SortedListPolicy::OnFirst)
      at = EndOfRun(item, at, -1);
    _list.insert(_list.begin() + at, std::move(item));
    ++_version;
  }
  bool Remove(const T& item) {
    int index = IndexOf(item);
    if (index >= 0) RemoveAt(index);
    return index >= 0;
  }
  void RemoveAt(int index) {
    _list.erase(_list.begin() + Checked(index));
    ++_version;
  }
  void Clear() {
    _list.clear();
    ++_version;
  }

  // Its next step fails once the list has changed.
  struct Enumerator {
    const T& operator*() const { return (*list)[index]; }
    bool operator!=(const Enumerator& other) const { return index != other.index; }
    void operator++() {
      if (version != list->_version) throw rt::InvalidOperationException("The list was changed during a walk");
      ++index;
    }
    const SortedList* list;
    int index;
    unsigned version;
  };
  Enumerator begin() const { return {this, 0, _version}; }
  Enumerator end() const { return {this, GetCount(), _version}; }

 private:
  int Checked(int index) const {
    if (index < 0 || index >= GetCount()) throw rt::ArgumentOutOfRangeException("index");
    return index;
  }
  bool HasOrderAt(const T& item, int i) const { return i >= 0 && i < GetCount() && Comparer()(_list[i], item) == 0; }
  int EndOfRun(const T& item, int index, int direction) const {
    while (HasOrderAt(item, index + direction)) index += direction;
    return index;
  }
  // The hit itself counts as lying on its right side.
  int GetActualIndex(const T& item, int hit, int direction) const {
    for (int step : {direction, -direction})
      for (int i = step > 0 ? hit : hit - 1; HasOrderAt(item, i); i += step)
        if (_list[i] == item) return i;
    return -1;
  }

  std::vector<T> _list;
  unsigned _version = 0;
};

}  // namespace SimFS
