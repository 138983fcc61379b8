#include "tests/support/Allocations.h"

#include <atomic>

extern "C" [[gnu::weak]] int __sanitizer_install_malloc_and_free_hooks(void (*onMalloc)(const volatile void*, size_t),
                                                                       void (*onFree)(const volatile void*));

namespace test_support {
namespace {

std::atomic<int64_t> count{0};
void OnMalloc(const volatile void*, size_t) { ++count; }
void OnFree(const volatile void*) {}

}  // namespace

int64_t CountAllocations() {
  static const bool installed =
      __sanitizer_install_malloc_and_free_hooks && __sanitizer_install_malloc_and_free_hooks(OnMalloc, OnFree);
  return installed ? count.load() : 0;
}

}  // namespace test_support
