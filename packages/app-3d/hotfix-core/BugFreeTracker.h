#pragma once
#include <string>

namespace Hotfix::Core {

// Three notes about the game that crash reports carry.
class BugFreeTracker {
 public:
  static constexpr const char* SLOT_NAMES[] = {"Custom1", "Custom2", "Custom3"};
  // "major-minor-detail" without the empty ones. IndexOutOfRangeException for another slot than 0 to 2.
  static void Track(int slot, const std::string& major, const std::string& minor = {}, const std::string& detail = {});
  static void ClearInfo();
};

}  // namespace Hotfix::Core
