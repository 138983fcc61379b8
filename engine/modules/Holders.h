#pragma once
#include <string>
#include <vector>

#include "engine/modules/CodeRange.h"

// Finds who still needs a code module that is to go, as lines for its developer.
namespace rt {

// The calls of this thread that have not returned from it, the innermost first.
std::vector<std::string> FindRunningCalls(const CodeRange& code);

// Used heap blocks and global variables that hold an address of it, apart from the given blocks. Always empty in builds
// without the address sanitizer, which cannot tell used memory from freed memory.
std::vector<std::string> FindPointersInto(const CodeRange& code, const std::vector<const void*>& ignored);

}  // namespace rt
