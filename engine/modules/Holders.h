#pragma once
#include <string>
#include <vector>

// Finds who still needs a code module that is to go, as lines for its developer.
namespace rt {

// Where a library is mapped, from its first segment to the end of its last.
struct CodeRange {
  const char* start = nullptr;
  const char* end = nullptr;
  bool Contains(const void* address) const { return address >= start && address < end; }
};

// The calls of this thread that have not returned from it, the innermost first.
std::vector<std::string> FindRunningCalls(const CodeRange& code);

// Used heap blocks and global variables that hold an address of it, apart from the given blocks. Always empty in builds
// without the address sanitizer, which cannot tell used memory from freed memory.
std::vector<std::string> FindPointersInto(const CodeRange& code, const std::vector<const void*>& ignored);

}  // namespace rt
