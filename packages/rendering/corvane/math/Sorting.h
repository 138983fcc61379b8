#pragma once
#include "engine/graphics/ComputeShader.h"
#include "engine/jobs/Jobs.h"

// Sorts pairs by rising key, with one job or on the graphics device.
namespace Corvane::Math::Sorting {

// The key is x, the value y.
struct Pair {
  uint32_t x = 0, y = 0;
  bool operator==(const Pair&) const = default;
};

// Where rt::Resources finds the library's own kernels for the sort and the trees.
constexpr const char* kKernelsPath = "Corvane/Hierarchy";

namespace CPU {

// A quicksort in place; pairs with equal keys end in no certain order.
struct FastSortJob {
  Pair* pairs;
  int count;
  void Execute() const;
};

// Returns the dependency itself when there is nothing to sort.
rt::JobHandle Execute(Pair* pairs, int element_count, const rt::JobHandle& dependency = {});

}  // namespace CPU

// A radix sort of a fixed number of pairs, which keeps the order of equal keys. It is used on the main thread.
class GPU {
 public:
  static constexpr const char *KERNEL_CLEAR = "RSClear", *KERNEL_COMPUTE = "RSCompute", *KERNEL_SWEEP_UP = "RSSweepUp",
                              *KERNEL_SWEEP_SET = "RSSweepSet", *KERNEL_SWEEP_DOWN = "RSSweepDown",
                              *KERNEL_APPLY = "RSApply";

  // The count is a power of two from 128 to, on most devices, 262,144; others are an ArgumentException.
  GPU(rt::Ref<rt::ComputeShader> core, int element_count);
  // Sorts the buffer's first pairs by the low 16 bits of their keys, or by all 32.
  void Execute(const rt::Ref<rt::GraphicsBuffer>& buffer, bool full_bits);
  void Dispose();

 private:
  rt::Ref<rt::ComputeShader> m_Core;
  int m_ClearKernel, m_ComputeKernel, m_SweepUpKernel, m_SweepSetKernel, m_SweepDownKernel, m_ApplyKernel;
  int m_ElementCount, m_StepCount, m_PassCount;
  rt::Ref<rt::GraphicsBuffer> m_TempBuffer, m_LocalSumBuffer, m_BlockSumBuffer;
};

}  // namespace Corvane::Math::Sorting
