#pragma once
#include <vector>

#include "engine/core/Object.h"

namespace rt {

class Transform;

// The children of a transform or the roots of a scene, in order. Removals leave gaps that the next reader closes, so
// that a thousand objects go as quickly one by one as together.
class SiblingList {
 public:
  const std::vector<Ref<Transform>>& GetItems() const {
    if (_gaps) Close();
    return _items;
  }
  bool IsEmpty() const { return _items.size() == _gaps; }
  void Add(Transform& item);
  void Remove(Transform& item);
  void Move(Transform& item, int index);
  // Puts another transform at the place of one.
  void Replace(Transform& item, Transform& by);

 private:
  void Close() const;
  mutable std::vector<Ref<Transform>> _items;
  mutable size_t _gaps = 0;
};

}  // namespace rt
