#pragma once
#include <span>

#include "saving/keelmoor/Serializer.h"

namespace Keelmoor {

// Links the nodes of a save tree and finds their way to its root.
class KmHelper {
 public:
  // Makes `parent` the child's parent. NullReferenceException where the child's id is blank.
  static void SetChild(rt::Ref<ISavable> parent, rt::Ref<ISavable> child);
  // Returns the serializer of the first root at or above the node, none without one. StackOverflowException where the
  // chain goes on beyond 100 nodes.
  static rt::Ref<Serializer> GetSerializer(rt::Ref<ISavable> savable);
  // Is called by a record's setters. Saves a separated property alone and a root whole; other changes are left to the
  // owner, who hears of them. An absent value neither saves nor deletes.
  static void TrySave(rt::Ref<ISavable> savable, std::string_view propName, const rt::Box& value, const rt::Type& type,
                      std::span<const std::string_view> separatedProperties,
                      std::span<const std::string_view> separatedCollections);
};

}  // namespace Keelmoor
