#include "engine/jobs/NativeArray.h"

#include <cstdlib>

#include "engine/core/Exception.h"

namespace rt {

void* NativeAllocate(size_t bytes, size_t alignment, Allocator allocator) {
  if (allocator == Allocator::None) throw ArgumentException("Native memory needs an allocator.", "allocator");
  void* memory = nullptr;
  if (posix_memalign(&memory, std::max<size_t>(alignment, 16), std::max<size_t>(bytes, 1))) throw std::bad_alloc();
  return memory;
}

void NativeFree(void* memory, Allocator) { std::free(memory); }

void detail::RefuseIndex(int index, int length) {
  throw IndexOutOfRangeException(fmt::format("Index {} is outside an array of {} elements.", index, length));
}

void CheckRange(int64_t start, int64_t count, int64_t length) {
  if (start < 0 || count < 0 || start + count > length) throw IndexOutOfRangeException();
}

}  // namespace rt
