#pragma once
#include <string>

namespace ZQV {

// Copies and moves files and whole folders, on the caller's thread. The target changes only when the new content is
// complete. What fails with one ordinary file is logged, and the others go on.
class FileCopier {
 public:
  static void Copy(const std::string& from, const std::string& to);
  static void Move(const std::string& from, const std::string& to);
};

}  // namespace ZQV
