#pragma once
#include "engine/core/OrderedMap.h"
#include "scripting/quilox/variables/List.h"

namespace Quillfox {

// A map of any kind, for code that learns the kind at run time.
class IMap : public Collection {
  RT_OBJECT(IMap)
  virtual ItemsView GetKeys() = 0;
  virtual ItemsView GetValues() = 0;
};

// Keys in the order in which they were added, found by linear search, and their values in a second list. Content stores
// the two lists as they are, so the values may end before the keys do: such a key reads as the default value.
template <class TKey, class TValue>
class Map : public IMap {
 public:
  using Pair = std::pair<TKey, TValue>;
  struct MapEntry {
    TKey _key;
    TValue _value;
    const TKey& GetKey() const { return _key; }
    const TValue& GetValue() const { return _value; }
    bool IsMatch(std::string_view search) const { return false; }
  };

  // Walks by position. Add and Remove make the next step an InvalidOperationException; Set and Clear do not.
  class Enumerator {
   public:
    explicit Enumerator(Map* map) : _map(map), _version(map->_version) {}
    bool MoveNext() {
      if (_version != _map->_version)
        throw rt::InvalidOperationException("cannot enumerate, this Map is already changed.");
      _curIndex = _index++;
      return _curIndex < _map->_keyList.size();
    }
    // A key without a stored value is an IndexOutOfRangeException here.
    MapEntry GetCurrent() const {
      if (_curIndex >= _map->_keyList.size() || _curIndex >= _map->_valList.size())
        throw rt::IndexOutOfRangeException();
      return {_map->_keyList[_curIndex], _map->_valList[_curIndex]};
    }
    void Reset() { _index = _curIndex = 0; }

    MapEntry operator*() const { return GetCurrent(); }
    void operator++() { MoveNext(); }
    bool operator==(std::default_sentinel_t) const { return _curIndex >= _map->_keyList.size(); }

   private:
    rt::Ref<Map> _map;
    size_t _index = 0, _curIndex = 0;
    uint16_t _version;
  };

  int GetCount() const final { return int(_keyList.size()); }
  bool GetIsReadOnly() const { return false; }
  ItemsView GetKeys() final { return {this, _keyList}; }
  ItemsView GetValues() final { return {this, _valList}; }

  bool ContainsKey(const TKey& key) const { return Find(key) >= 0; }
  bool Contains(const Pair& pair) const { return ContainsKey(pair.first) && SameValue(Get(pair.first), pair.second); }
  // Returns the default value for a missing key.
  TValue Get(const TKey& key) const {
    int position = Find(key);
    return position < 0 ? TValue() : GetValue(position);
  }
  bool TryGetValue(const TKey& key, TValue& value) const { return value = Get(key), ContainsKey(key); }
  TValue GetValue(int position) const {
    if (position < 0) throw rt::IndexOutOfRangeException();
    return size_t(position) < _valList.size() ? TValue(_valList[position]) : TValue();
  }
  MapEntry GetEntry(int position) const {
    if (position < 0 || position >= GetCount())
      throw rt::IndexOutOfRangeException(fmt::format("index: {}, size: {}", position, GetCount()));
    return {_keyList[position], GetValue(position)};
  }
  void CopyTo(std::span<Pair> array, int arrayIndex) const {
    if (arrayIndex < 0 || size_t(arrayIndex) > array.size()) throw rt::IndexOutOfRangeException("arrayIndex");
    if (array.size() - arrayIndex < _keyList.size()) throw rt::ArgumentException("array size is too small");
    for (int i = 0; i < GetCount(); ++i) array[arrayIndex + i] = {_keyList[i], GetValue(i)};
  }

  // Replaces the value of the key, or appends both. Unlike Add it takes an absent key.
  void Set(TKey key, TValue value) {
    int position = Find(key);
    if (position < 0) return Append(std::move(key), std::move(value));
    if (_valList.size() <= size_t(position)) _valList.resize(position + 1);
    _valList[position] = std::move(value);
  }
  void Add(TKey key, TValue value) {
    rt::Box boxed(key);
    if (ContainsKey(key)) throw rt::ArgumentException("key: " + boxed.ToString() + " already exists.");
    if (boxed.IsEmpty()) throw rt::ArgumentNullException("key");
    Append(std::move(key), std::move(value));
    ++_version;
  }
  void Add(Pair pair) { Add(std::move(pair.first), std::move(pair.second)); }
  // The pairs before a refused one stay.
  template <class Pairs = std::vector<Pair>>
  void AddRange(const Pairs& collection) {
    for (const auto& [key, value] : collection) Add(key, value);
  }
  // A key without a stored value is removed, and then an IndexOutOfRangeException is thrown.
  bool Remove(const TKey& key) {
    int position = Find(key);
    if (position < 0) return false;
    _keyList.erase(_keyList.begin() + position);
    if (size_t(position) >= _valList.size()) throw rt::IndexOutOfRangeException();
    _valList.erase(_valList.begin() + position);
    ++_version;
    return true;
  }
  bool RemovePair(const Pair& pair) { return Contains(pair) && Remove(pair.first); }
  void Clear() { _keyList.clear(), _valList.clear(); }

  Enumerator GetEnumerator() { return Enumerator(this); }
  Enumerator begin() {
    Enumerator enumerator(this);
    enumerator.MoveNext();
    return enumerator;
  }
  std::default_sentinel_t end() const { return {}; }

 protected:
  std::vector<TKey> _keyList;
  Items<TValue> _valList;

 private:
  int Find(const TKey& key) const {
    auto found = std::find(_keyList.begin(), _keyList.end(), key);
    return found == _keyList.end() ? -1 : int(found - _keyList.begin());
  }
  // Missing values are filled in and surplus ones dropped, so that the new value lands beside its key.
  void Append(TKey key, TValue value) {
    _valList.resize(_keyList.size());
    _valList.push_back(std::move(value));
    _keyList.push_back(std::move(key));
  }

  uint16_t _version = 0;
};

template <class T>
class StringKeyMap : public Map<Text, T> {
  RT_OBJECT(StringKeyMap)
  StringKeyMap() = default;
  explicit StringKeyMap(const rt::OrderedMap<std::string, T>& collection) { this->AddRange(collection); }
};

// The map that variables hold and content names: StringKeyMapInt, StringKeyMapIntList and so on.
template <class T>
class NamedMap final : public StringKeyMap<T> {
  RT_OBJECT(NamedMap)
  using StringKeyMap<T>::StringKeyMap;
};

}  // namespace Quillfox
