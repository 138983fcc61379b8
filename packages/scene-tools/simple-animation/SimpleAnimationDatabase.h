#pragma once
#include <span>

#include "scene-tools/simple-animation/SimpleAnimationData.h"

namespace Kestrum::Nimbo::SimpleAnim {

// The animations that players find by name, in named groups. The first group, "__incl__", comes from the resource
// "SimpleAnimation/include". For the main thread.
class SimpleAnimationDatabase {
 public:
  // What becomes of an animation whose guid the group has already. Two without a guid count as the same.
  enum class LoadStrategy { DontOverride, Override, ClearBeforeLoad };
  RT_NESTED_ENUM(LoadStrategy, DontOverride, Override, ClearBeforeLoad)

  // Loads a JSON array of animations; an element that is none is logged and left out. Any other text throws
  // InvalidDataException and changes nothing.
  static void Load(std::string_view jsonData, const std::string& groupName,
                   LoadStrategy strategy = LoadStrategy::DontOverride);
  static void Load(std::span<const uint8_t> bytes, const std::string& groupName,
                   LoadStrategy strategy = LoadStrategy::DontOverride);
  // Returns the stored record itself, or none. Without a group name it searches all groups, the oldest first.
  static rt::Ref<SimpleAnimationData> Find(const std::string& animationName, const std::string& groupName = {});
  static void Clear(const std::string& groupName);
  static void ClearEverything();
};

}  // namespace Kestrum::Nimbo::SimpleAnim
