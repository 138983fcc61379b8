/*
 * Keeps an ordered list in which each transform's _place is its own index, so removal needs no
 * search. Remove blanks the slot; Close packs the rest and renumbers before anyone reads the
 * order.
 */
#include "engine/scene/SiblingList.h"

#include <algorithm>

#include "engine/scene/Transform.h"

namespace rt {

void SiblingList::Add(Transform& item) {
  item._place = uint32_t(_items.size());
  _items.push_back(&item);
}

void SiblingList::Remove(Transform& item) {
  _items[item._place] = nullptr;
  ++_gaps;
  while (!_items.empty() && _items.back().IsNull()) {
    _items.pop_back();
    --_gaps;
  }
}

void SiblingList::Move(Transform& item, int index) {
  // Closing comes first because it renumbers _place. In A B C D, moving A to 2 gives B C A D.
  if (_gaps) Close();
  auto first = _items.begin();
  auto from = first + item._place;
  auto to = first + std::clamp(index, 0, int(_items.size()) - 1);
  if (from < to) std::rotate(from, from + 1, to + 1);
  else std::rotate(to, from, from + 1);
  for (auto at = std::min(from, to); at <= std::max(from, to); ++at) (*at)->_place = uint32_t(at - first);
}

void SiblingList::Replace(Transform& item, Transform& by) {
  by._place = item._place;
  _items[item._place] = &by;
}

void SiblingList::Close() const {
  std::erase_if(_items, [](const Ref<Transform>& item) { return item.IsNull(); });
  for (size_t i = 0; i < _items.size(); ++i) _items[i]->_place = uint32_t(i);
  _gaps = 0;
}

}  // namespace rt
