#include "rendering/corvane/math/Sorting.h"

#include "rendering/corvane/core/GraphicsInfo.h"
#include "rendering/corvane/math/internal/KernelWork.h"

namespace Corvane::Math::Sorting {
namespace {

const rt::PropertyId ID_PAIRS = "RS_Pairs", ID_SORTED_PAIRS = "RS_SortedPairs", ID_BLOCK_SUM = "RS_BlockSum",
                     ID_LOCAL_PREFIX_SUM = "RS_LocalPrefixSum", ID_THREAD_OFFSET = "RS_ThreadOffset",
                     ID_THREAD_GROUP_OFFSET = "RS_ThreadGroupOffset", ID_RADIX_SHIFT = "RS_RadixShift",
                     ID_BLOCK_COUNT = "RS_BlockCount", ID_BLOCK_SUM_SIZE = "RS_BlockSumSize",
                     ID_BLOCK_SUM_BATCH_SIZE = "RS_BlockSumBatchSize", ID_BLOCK_SUM_OFFSET = "RS_BlockSumOffset";

// Moves the pairs with keys below the limit to the front and the last pair behind them, and returns where that went.
// Every pair is swapped, because a branch on random keys costs more than the swap.
int Partition(Pair* pairs, int left, int right, uint64_t limit) {
  for (int j = left; j < right; ++j) {
    Pair pair = pairs[j];
    pairs[j] = pairs[left];
    pairs[left] = pair;
    left += pair.x < limit;
  }
  std::swap(pairs[left], pairs[right]);
  return left;
}

}  // namespace

void CPU::FastSortJob::Execute() const {
  struct Range {
    int left, right;
  };
  // The smaller part is sorted first, so each entry is at most half of the one below it.
  Range stack[33] = {{0, count - 1}};
  for (int depth = 1; depth > 0;) {
    auto [left, right] = stack[--depth];
    if (left >= right) continue;
    std::swap(pairs[left + (right - left) / 2], pairs[right]);
    uint64_t pivot = pairs[right].x;
    // No key in the range is below the one before it. A pivot equal to that one finishes all its equals at once;
    // without this, many equal keys would take quadratic time.
    if (left > 0 && pairs[left - 1].x == pivot) {
      stack[depth++] = {Partition(pairs, left, right, pivot + 1) + 1, right};
      continue;
    }
    int at = Partition(pairs, left, right, pivot);
    Range smaller{left, at - 1}, larger{at + 1, right};
    if (at - left > right - at) std::swap(smaller, larger);
    stack[depth++] = larger;
    stack[depth++] = smaller;
  }
}

rt::JobHandle CPU::Execute(Pair* pairs, int element_count, const rt::JobHandle& dependency) {
  return pairs && element_count > 1 ? rt::Schedule(FastSortJob{pairs, element_count}, dependency) : dependency;
}

GPU::GPU(rt::Ref<rt::ComputeShader> core, int element_count) : m_Core(core), m_ElementCount(element_count) {
  internal::CheckElementCount(element_count);
  if (element_count > 262144 && !GraphicsInfo::Get().IsDirectX)
    throw rt::ArgumentException("the buffer count is too large. the maximum buffer count on non-DX is 262144.");
  m_ClearKernel = internal::NeedKernel(core, KERNEL_CLEAR);
  m_ComputeKernel = internal::NeedKernel(core, KERNEL_COMPUTE);
  m_SweepUpKernel = internal::NeedKernel(core, KERNEL_SWEEP_UP);
  m_SweepSetKernel = internal::NeedKernel(core, KERNEL_SWEEP_SET);
  m_SweepDownKernel = internal::NeedKernel(core, KERNEL_SWEEP_DOWN);
  m_ApplyKernel = internal::NeedKernel(core, KERNEL_APPLY);
  m_StepCount = std::max(element_count / 16384, 1);
  m_PassCount = std::bit_width(unsigned(element_count));
  m_TempBuffer = internal::NewBuffer(element_count, sizeof(Pair));
  m_LocalSumBuffer = internal::NewBuffer(element_count, 4);
  m_BlockSumBuffer = internal::NewBuffer(2 * element_count, 4);
}

void GPU::Execute(const rt::Ref<rt::GraphicsBuffer>& buffer, bool full_bits) {
  if (!m_Core) return;
  if (!m_TempBuffer) throw rt::ObjectDisposedException("The sorter is disposed.");
  if (buffer->GetCount() < m_ElementCount || buffer->GetStride() != sizeof(Pair))
    throw rt::ArgumentException("the format of this buffer is not supported.");

  internal::KernelWork work(m_Core);
  rt::Ref<rt::GraphicsBuffer> in = buffer, out = m_TempBuffer;
  // Work that does not fill one group in each step goes out whole.
  auto run = [&](int kernel, int threads) {
    int steps = threads >= internal::kGroupSize * m_StepCount ? m_StepCount : 1;
    int groups = internal::GroupsFor(threads / steps);
    for (int step = 0; step < steps; ++step) {
      work.Set(ID_THREAD_OFFSET, step * groups * internal::kGroupSize);
      work.Set(ID_THREAD_GROUP_OFFSET, step * groups);
      work.Dispatch(kernel, groups,
                    {{ID_PAIRS, in},
                     {ID_SORTED_PAIRS, out},
                     {ID_BLOCK_SUM, m_BlockSumBuffer},
                     {ID_LOCAL_PREFIX_SUM, m_LocalSumBuffer}});
    }
  };
  auto sweep = [&](int kernel, int level) {
    work.Set(ID_BLOCK_SUM_BATCH_SIZE, m_ElementCount >> level);
    work.Set(ID_BLOCK_SUM_OFFSET, 1 << level);
    run(kernel, m_ElementCount >> level);
  };
  work.Set(ID_BLOCK_COUNT, m_ElementCount / internal::kGroupSize);
  work.Set(ID_BLOCK_SUM_SIZE, 2 * m_ElementCount);
  for (int shift = 0; shift < (full_bits ? 32 : 16); shift += 8) {
    work.Set(ID_RADIX_SHIFT, shift);
    run(m_ClearKernel, 2 * m_ElementCount);
    run(m_ComputeKernel, m_ElementCount);
    for (int level = 0; level < m_PassCount; ++level) sweep(m_SweepUpKernel, level);
    run(m_SweepSetKernel, 1);
    for (int level = m_PassCount - 1; level >= 0; --level) sweep(m_SweepDownKernel, level);
    run(m_ApplyKernel, m_ElementCount);
    std::swap(in, out);
  }
  work.Submit();
}

void GPU::Dispose() { internal::ReleaseBuffers({&m_TempBuffer, &m_LocalSumBuffer, &m_BlockSumBuffer}); }

}  // namespace Corvane::Math::Sorting
