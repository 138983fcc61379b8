#pragma once
#include <set>
#include <string>

namespace rt {

// For a store of keys and values that is written as a whole. Its file may not be readable for a moment, for want of
// file handles or a sector that answers late. That is no damage: the store then works on, writes nothing, and lays what
// has changed over the old values as soon as they can be read.
//
//   edited.Add(key);  values.erase(key);  ...  edited.LayOver(stored, values);  values = std::move(stored);
class EditedKeys {
 public:
  // Notes a key that was set or deleted.
  void Add(std::string key) { _keys.insert(std::move(key)); }
  // Forgets all: the file holds what the store does.
  void Clear() { _keys.clear(); }
  // Changes what was read as the values were changed.
  template <class Map>
  void LayOver(Map& stored, const Map& values) const {
    for (const std::string& key : _keys) {
      if (auto found = values.find(key); found != values.end())
        stored[key] = found->second;
      else
        stored.erase(key);
    }
  }

 private:
  std::set<std::string> _keys;
};

}  // namespace rt
