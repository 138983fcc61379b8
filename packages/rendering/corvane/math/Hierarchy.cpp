/*
 * Builds a tree of bounding boxes, by jobs or by compute shader. Box centres become Morton codes,
 * sorting them puts near boxes side by side, a binary radix tree is laid over the sorted codes,
 * and boxes are then fitted from the leaves up. For n leaves, both share one numbering: leaves are
 * 0 to n - 1, inner nodes follow, and the root is n. A leaf's pair holds its code and the index of
 * its source box, an inner node's pair its two children. Each stage needs the finished result of
 * the one before.
 */
#include "rendering/corvane/math/Hierarchy.h"

#include <cfloat>

#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/core/VectorExtensions.h"
#include "rendering/corvane/math/internal/KernelWork.h"

namespace Corvane::Math::BinaryRadixTree {
namespace {

constexpr const char* kWrongLeafCount = "the leaf count must be a power of 2.";

// Finds the leaves below one inner node, and where they split between its children.
struct BuildJob {
  Sorting::Pair* tree;
  uint32_t* parent_tree;
  int leaf_count;

  int SharedBits(int i, int j) const {
    // -1 is less than any real count, even 0, so a search ends at the edge of the array.
    if (j < 0 || j >= leaf_count) return -1;
    // The index follows the code as lower bits, so equal codes still differ: leaves 2 and 3 with
    // the same code share 63 bits.
    return std::countl_zero(uint64_t(tree[i].x ^ tree[j].x) << 32 | uint32_t(i ^ j));
  }
  // Returns how many leaves after i, going in the direction, share more than so many bits with it.
  int Reach(int i, int direction, int bits) const {
    // Doubles the limit until it fails, then halves the step to find the exact length. For a reach
    // of 5, limits 2 and 4 hold and 8 fails; step 4 is taken, 2 is not, 1 is. This relies on the
    // codes being sorted, since shared bits then only fall with distance.
    int limit = 2, length = 0;
    while (SharedBits(i, i + limit * direction) > bits) limit *= 2;
    for (int step = limit / 2; step > 0; step /= 2) {
      if (SharedBits(i, i + (length + step) * direction) > bits) length += step;
    }
    return length;
  }
  // Leaf i is one end of the node's range, which extends towards the neighbour sharing more bits.
  // With codes 0, 1, 2, 3, node 0 reaches leaf 3 and splits after leaf 1, so entry 4 becomes {5,
  // 6}; node 1 runs back to leaf 0, so entry 5 becomes {0, 1}.
  void Execute(int i) const {
    int direction = SharedBits(i, i + 1) > SharedBits(i, i - 1) ? 1 : -1;
    int j = i + Reach(i, direction, SharedBits(i, i - direction)) * direction;
    // The split is the last leaf of the left child. Going backwards, the reach ends on the first
    // leaf of the right child, hence the step of -1.
    int split = i + Reach(i, direction, SharedBits(i, j)) * direction + std::min(direction, 0);
    // A child that covers one leaf is that leaf; otherwise it is the inner node numbered after the
    // split, moved up by the leaf count.
    uint32_t left = split + (std::min(i, j) == split ? 0 : leaf_count);
    uint32_t right = split + 1 + (std::max(i, j) == split + 1 ? 0 : leaf_count);
    tree[leaf_count + i] = {left, right};
    // Each node has just one parent, so parallel runs write to different entries.
    parent_tree[left] = parent_tree[right] = leaf_count + i;
    if (i == 0) parent_tree[leaf_count] = kNoParent;
  }
};

}  // namespace

rt::JobHandle CPU::Execute(Sorting::Pair* tree, uint32_t* parent_tree, int leaf_count,
                           const rt::JobHandle& dependency) {
  if (!internal::IsPowerOfTwo(leaf_count)) throw rt::ArgumentException(kWrongLeafCount);
  // A single leaf has no inner node and is itself the root.
  if (leaf_count == 1) return rt::Schedule([=] { parent_tree[0] = kNoParent; }, dependency);
  return Core::ScheduleParallel(BuildJob{tree, parent_tree, leaf_count}, leaf_count - 1, dependency);
}

GPU::GPU(rt::Ref<rt::ComputeShader> core, int element_count) : m_Core(core), m_ElementCount(element_count) {
  if (element_count < 2 || !internal::IsPowerOfTwo(element_count)) throw rt::ArgumentException(kWrongLeafCount);
  m_Kernel = internal::NeedKernel(core, KERNEL_BUILD);
  m_GroupCount = internal::GroupsFor(element_count);
}

void GPU::Execute(const rt::Ref<rt::GraphicsBuffer>& tree, const rt::Ref<rt::GraphicsBuffer>& parents) const {
  if (!m_Core) return;
  tree->CheckRange(0, ComputeTreeCount(m_ElementCount) * sizeof(Sorting::Pair));
  parents->CheckRange(0, ComputeTreeCount(m_ElementCount) * sizeof(uint32_t));
  internal::KernelWork work(m_Core);
  work.Set("BRT_ElementCount", m_ElementCount);
  work.Dispatch(m_Kernel, m_GroupCount, {{"BRT_Tree", tree}, {"BRT_ParentTree", parents}});
  work.Submit();
}

}  // namespace Corvane::Math::BinaryRadixTree

namespace Corvane::Math::BoundingVolumeHierarchy {
namespace {

const rt::PropertyId ID_BOXES = "_Boxes", ID_RW_BOXES = "_RWBoxes", ID_RW_MORTONS = "_RWMortons",
                     ID_MORTONS = "_Mortons", ID_ELEMENT_COUNT = "_ElementCount", ID_FLAGS = "_Flags",
                     ID_PARENT_TREE = "_ParentTree";
constexpr const char* kTooFewBoxes = "the length of boxes array is too few.";

// A centre outside the unit cube takes the nearest cell.
uint32_t MortonOf(const Box3D& box) {
  return Vector3Extension::ToMorton(Min(rt::Vector3::One(), Max({}, box.GetCenter())));
}

// Climbs from a leaf. Of two children, the one that arrives last finds both boxes done, fits their parent and goes on.
struct BuildJob {
  Box3D* boxes;
  const Sorting::Pair* tree;
  const uint32_t* parent_tree;
  uint32_t* flags;
  int element_count;

  void Execute(int leaf) const {
    // A single leaf has no parent, so the loop does not run.
    for (uint32_t node = parent_tree[leaf]; node != BinaryRadixTree::kNoParent; node = parent_tree[node]) {
      // The flags must be 0 at the start. Acquire and release ordering lets the second child see
      // the box written on the other branch before it merges both.
      if (std::atomic_ref(flags[node - element_count]).fetch_add(1, std::memory_order_acq_rel) == 0) return;
      Box3D box({FLT_MAX, FLT_MAX, FLT_MAX}, {-FLT_MAX, -FLT_MAX, -FLT_MAX});  // From here no NaN can enter.
      box.Merge(boxes[tree[node].x]);
      box.Merge(boxes[tree[node].y]);
      boxes[node] = box;
    }
  }
};

}  // namespace

CPU::CPU(int element_count) : m_ElementCount(element_count) {
  if (!internal::IsPowerOfTwo(element_count)) throw rt::ArgumentException("the buffer count must be a power of 2.");
  int nodes = BinaryRadixTree::ComputeTreeCount(element_count);
  m_Tree = {nodes, rt::Allocator::Persistent};
  m_Boxes = {nodes, rt::Allocator::Persistent};
  m_ParentTree = {nodes, rt::Allocator::Persistent};
  // One flag for each inner node, found by the node's number less the element count.
  m_Flags = {element_count - 1, rt::Allocator::Persistent};
}

// The jobs hold raw pointers, so neither the given boxes nor this object's arrays may be disposed
// before the returned handle completes. Runs also share these arrays and must not overlap.
rt::JobHandle CPU::Execute(rt::NativeArray<Box3D> boxes, const rt::JobHandle& dependency) {
  if (!m_Tree.IsCreated()) throw rt::ObjectDisposedException("The hierarchy is disposed.");
  if (boxes.GetLength() < m_ElementCount) throw rt::IndexOutOfRangeException(kTooFewBoxes);
  const int count = m_ElementCount;
  Sorting::Pair* tree = m_Tree.data();
  Box3D *raw = boxes.data(), *sorted = m_Boxes.data();
  uint32_t* flags = m_Flags.data();
  auto computeMortons = [=](int i) { tree[i] = {MortonOf(raw[i]), uint32_t(i)}; };
  rt::JobHandle handle = Core::ScheduleParallel(computeMortons, count, dependency);
  handle = Sorting::CPU::Execute(tree, count, handle);
  // Puts the boxes in leaf order; tree[i].y still leads back to the source.
  handle = Core::ScheduleParallel([=](int i) { sorted[i] = raw[tree[i].y]; }, count, handle);
  handle = BinaryRadixTree::CPU::Execute(tree, m_ParentTree.data(), count, handle);
  // A finished build leaves 2 in each flag, so they are cleared for every run.
  handle = Core::ScheduleParallel([=](int i) { flags[i] = 0; }, count - 1, handle);
  return Core::ScheduleParallel(BuildJob{sorted, tree, m_ParentTree.data(), flags, count}, count, handle);
}

void CPU::Dispose() {
  m_Tree.Dispose();
  m_Boxes.Dispose();
  m_ParentTree.Dispose();
  m_Flags.Dispose();
}

GPU::GPU(rt::Ref<rt::ComputeShader> core, int element_count)
    : m_Core(core),
      m_ElementCount(element_count),
      m_Sorter(core, element_count),
      m_RadixTree(core, element_count),
      m_ComputeKernel(internal::NeedKernel(core, "ComputeMortons")),
      m_InitializeKernel(internal::NeedKernel(core, "InitializeBoxes")),
      m_ClearFlagsKernel(internal::NeedKernel(core, "ClearFlags")),
      m_BuildKernel(internal::NeedKernel(core, "Build")) {
  int nodes = BinaryRadixTree::ComputeTreeCount(element_count);
  m_TreeBuffer = internal::NewBuffer(nodes, sizeof(Sorting::Pair));
  // Six values of 4 bytes for each node's box.
  m_BoxesBuffer = internal::NewBuffer(6 * nodes, 4);
  m_ParentTreeBuffer = internal::NewBuffer(nodes, 4);
  m_FlagsBuffer = internal::NewBuffer(element_count - 1, 4);
}

void GPU::Execute(const rt::Ref<rt::GraphicsBuffer>& boxes) {
  if (!m_Core) return;
  if (!m_TreeBuffer) throw rt::ObjectDisposedException("The hierarchy is disposed.");
  if (boxes->GetSize() < m_ElementCount * sizeof(Box3D)) throw rt::IndexOutOfRangeException(kTooFewBoxes);
  const int groups = internal::GroupsFor(m_ElementCount);
  internal::KernelWork codes(m_Core), fit(m_Core);
  codes.Dispatch(m_ComputeKernel, groups, {{ID_BOXES, boxes}, {ID_RW_MORTONS, m_TreeBuffer}});
  // The sorter and the radix tree submit work of their own, so the codes have to be submitted
  // before them and the fitting after them.
  codes.Submit();
  m_Sorter.Execute(m_TreeBuffer, true);
  m_RadixTree.Execute(m_TreeBuffer, m_ParentTreeBuffer);
  fit.Set(ID_ELEMENT_COUNT, m_ElementCount);
  fit.Dispatch(m_InitializeKernel, 2 * groups,
               {{ID_BOXES, boxes}, {ID_RW_BOXES, m_BoxesBuffer}, {ID_MORTONS, m_TreeBuffer}});
  // Clearing comes before the build, which counts arrivals in these flags.
  fit.Dispatch(m_ClearFlagsKernel, groups, {{ID_FLAGS, m_FlagsBuffer}});
  fit.Dispatch(m_BuildKernel, groups,
               {{ID_RW_BOXES, m_BoxesBuffer}, {ID_PARENT_TREE, m_ParentTreeBuffer}, {ID_FLAGS, m_FlagsBuffer}});
  fit.Submit();
}

// The radix tree is left out because it only works on buffers passed to it.
void GPU::Dispose() {
  m_Sorter.Dispose();
  internal::ReleaseBuffers({&m_TreeBuffer, &m_BoxesBuffer, &m_ParentTreeBuffer, &m_FlagsBuffer});
}

}  // namespace Corvane::Math::BoundingVolumeHierarchy
