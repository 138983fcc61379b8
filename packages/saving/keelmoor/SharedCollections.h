#pragma once
#include <vector>

#include "saving/stowbin-hybrid/Marks.h"

// The containers that a savable record shares with the observable collection around them. `version` counts the changes
// made through that collection, so that loops notice them. `unreadIds` names items that are stored beside these and whose
// class is missing now. Their binary form is that of their items.
namespace Keelmoor {

// Also the source of arrays.
template <class T>
class List : public rt::Object {
 public:
  // Truth values lie in bytes, as a described list needs its items in memory.
  using Items = std::vector<std::conditional_t<std::is_same_v<T, bool>, uint8_t, T>>;
  List() = default;
  explicit List(Items items) : items(std::move(items)) {}

  Items items;
  uint32_t version = 0;
  std::vector<std::string> unreadIds;
  RT_TEMPLATE_OBJECT(List, RT_MARK(Stowbin::SharedCollection), STOWBIN_FIELD(0, items))
};

template <class TKey, class TValue>
class Dictionary : public rt::Object {
 public:
  using Items = rt::OrderedMap<TKey, TValue>;
  Dictionary() = default;
  explicit Dictionary(Items items) : items(std::move(items)) {}

  Items items;
  uint32_t version = 0;
  std::vector<std::string> unreadIds;
  RT_TEMPLATE_OBJECT(Dictionary, RT_MARK(Stowbin::SharedCollection), STOWBIN_FIELD(0, items))
};

}  // namespace Keelmoor
