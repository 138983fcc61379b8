/*
 * Replaces the program's global new and delete to count allocations, sets how malloc keeps memory,
 * and then runs the benchmarks through Comparisons.
 */
#include <malloc.h>

#include <cstdlib>
#include <new>

#include "benchmarks/Allocations.h"
#include "benchmarks/Comparisons.h"
#include "benchmarks/FreshProcess.h"

// One count for each thread: Count gives only what the calling thread has allocated.
static thread_local int64_t allocationCount = 0;

int64_t Allocations::Count() { return allocationCount; }

void* operator new(size_t size) {
  ++allocationCount;
  if (void* memory = std::malloc(size)) return memory;
  throw std::bad_alloc();
}
void* operator new(size_t size, std::align_val_t alignment) {
  ++allocationCount;
  size_t step = static_cast<size_t>(alignment);
  // The size is rounded up to a multiple of the alignment, as aligned_alloc wants it: 100 bytes at
  // 64 become 128.
  if (void* memory = std::aligned_alloc(step, (size + step - 1) / step * step)) return memory;
  throw std::bad_alloc();
}
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, size_t) noexcept { std::free(memory); }
void operator delete(void* memory, std::align_val_t) noexcept { std::free(memory); }
void operator delete(void* memory, size_t, std::align_val_t) noexcept { std::free(memory); }

int main(int argc, char** argv) {
  // Memory is kept as the app keeps it from the moment its graphics device opens.
  mallopt(M_MMAP_THRESHOLD, 1 << 30);
  mallopt(M_TRIM_THRESHOLD, 1 << 30);
  mallopt(M_TOP_PAD, 32 << 20);
  if (FreshProcess::Enter(argc, argv)) return 0;
  benchmark::Initialize(&argc, argv);
  Comparisons::Run();
}
