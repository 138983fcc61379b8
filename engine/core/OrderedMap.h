#pragma once
#include <algorithm>
#include <cstddef>
#include <functional>
#include <initializer_list>
#include <unordered_map>
#include <utility>
#include <vector>

namespace rt {

namespace detail {
[[noreturn]] void ThrowKeyNotFound();
}

// A map that is walked in the order in which its keys were first inserted; a replaced value keeps its place. Entries
// lie in one array: positions are stable until a removal, which moves up those behind it.
template <class K, class V>
class OrderedMap {
 public:
  using value_type = std::pair<K, V>;
  using iterator = typename std::vector<value_type>::iterator;
  using const_iterator = typename std::vector<value_type>::const_iterator;

  OrderedMap() = default;
  OrderedMap(std::initializer_list<value_type> entries) {
    for (auto& entry : entries) (*this)[entry.first] = entry.second;
  }

  size_t size() const { return _entries.size(); }
  bool empty() const { return _entries.empty(); }
  iterator begin() { return _entries.begin(); }
  iterator end() { return _entries.end(); }
  const_iterator begin() const { return _entries.begin(); }
  const_iterator end() const { return _entries.end(); }

  iterator find(const K& key) { return begin() + IndexOf(key); }
  const_iterator find(const K& key) const { return begin() + IndexOf(key); }
  bool contains(const K& key) const { return IndexOf(key) != size(); }
  V& operator[](const K& key) {
    size_t index = IndexOf(key);
    if (index == size()) Append(key, V());
    return _entries[index].second;
  }
  // KeyNotFoundException for a missing key.
  V& at(const K& key) {
    size_t index = IndexOf(key);
    if (index == size()) detail::ThrowKeyNotFound();
    return _entries[index].second;
  }
  const V& at(const K& key) const { return const_cast<OrderedMap*>(this)->at(key); }
  // Adds the entry at the end. Returns false and changes nothing when the key is there already.
  bool insert(K key, V value) {
    if (contains(key)) return false;
    Append(std::move(key), std::move(value));
    return true;
  }
  bool erase(const K& key) {
    auto at = find(key);
    if (at == end()) return false;
    erase(at);
    return true;
  }
  iterator erase(const_iterator at) {
    const auto position = at - begin();
    if (!_index.empty()) {
      _index.erase(at->first);
      _numbers.erase(_numbers.begin() + position);
    }
    // It dies last: what it held may come back to this map.
    [[maybe_unused]] const value_type removed = std::move(_entries[position]);
    return _entries.erase(at);
  }
  void clear() {
    // They die last, as in erase().
    [[maybe_unused]] const auto removed = std::exchange(_entries, {});
    _index.clear();
    _numbers.clear();
  }
  bool operator==(const OrderedMap& other) const { return _entries == other._entries; }

 private:
  // Small maps are searched as they lie; the index comes with the ninth entry and goes with the last one.
  static constexpr size_t kSmall = 8;

  size_t IndexOf(const K& key) const {
    if (_index.empty()) {
      size_t i = 0;
      while (i < _entries.size() && !(_entries[i].first == key)) ++i;
      return i;
    }
    auto found = _index.find(key);
    if (found == _index.end()) return size();
    const size_t number = found->second;
    const bool hasGaps = _numbers.back() - _numbers.front() >= _numbers.size();
    if (!hasGaps) return number - _numbers.front();
    return std::lower_bound(_numbers.begin(), _numbers.end(), number) - _numbers.begin();
  }
  void Append(K key, V value) {
    _entries.emplace_back(std::move(key), std::move(value));
    if (!_index.empty()) Number(_entries.back());
    else if (size() > kSmall) std::for_each(begin(), end(), [this](const value_type& entry) { Number(entry); });
  }
  void Number(const value_type& entry) {
    const size_t number = _numbers.empty() ? 0 : _numbers.back() + 1;
    _index.emplace(entry.first, number);
    _numbers.push_back(number);
  }

  std::vector<value_type> _entries;
  // The index gives the number of an entry, which stays when those before it go. `_numbers` has the numbers of all by
  // position, ascending.
  std::unordered_map<K, size_t> _index;
  std::vector<size_t> _numbers;
};

}  // namespace rt
