#pragma once
#include <cstdint>
#include <string>

namespace test {

// Lets the disk run full: writes of this program into files below a folder fail when the room is used up. What lies in
// memory, as a game's code does, has room as before.
class Disk {
 public:
  static void SetFolder(const std::string& folder);
  static void Fill(int64_t bytesLeft);
  static void Empty();
  static bool IsFull();
};

}  // namespace test
