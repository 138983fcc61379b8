#pragma once
#include <cstdint>

namespace test_support {

// How often this program has allocated memory so far. It is counted by the sanitizer's own means, so that builds
// without sanitizers always answer 0.
int64_t CountAllocations();

}  // namespace test_support
