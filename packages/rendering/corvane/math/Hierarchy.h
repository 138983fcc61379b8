#pragma once
#include "engine/jobs/NativeArray.h"
#include "rendering/corvane/core/Volumes.h"
#include "rendering/corvane/math/Sorting.h"

// Binary trees over N sorted codes, N being a power of two; other counts are an ArgumentException. Nodes 0 to N - 1 are
// the leaves and hold (code, value). The others hold (left child, right child), and node N is the root.
namespace Corvane::Math::BinaryRadixTree {

constexpr uint32_t kNoParent = 0xFFFFFFFF;
constexpr int ComputeTreeCount(int leaf_count) { return 2 * leaf_count - 1; }

namespace CPU {
// Writes the inner nodes and every node's parent. Equal codes are told apart by their places.
rt::JobHandle Execute(Sorting::Pair* tree, uint32_t* parent_tree, int leaf_count, const rt::JobHandle& dependency = {});
}  // namespace CPU

class GPU {
 public:
  static constexpr const char* KERNEL_BUILD = "BuildBinaryRadixTree";
  GPU(rt::Ref<rt::ComputeShader> core, int element_count);
  void Execute(const rt::Ref<rt::GraphicsBuffer>& tree, const rt::Ref<rt::GraphicsBuffer>& parents) const;

 private:
  rt::Ref<rt::ComputeShader> m_Core;
  int m_Kernel, m_ElementCount, m_GroupCount;
};

}  // namespace Corvane::Math::BinaryRadixTree

// Such a tree over boxes, in the Morton order of their centres, which are meant to lie in the unit cube. A leaf's value
// is the index of its box, and every node has the box around its leaves.
namespace Corvane::Math::BoundingVolumeHierarchy {

class CPU {
 public:
  explicit CPU(int element_count);
  CPU(const CPU&) = delete;
  CPU& operator=(const CPU&) = delete;
  ~CPU() { Dispose(); }

  // Complete the handle before reading the result, building again or disposing.
  rt::JobHandle Execute(rt::NativeArray<Box3D> boxes, const rt::JobHandle& dependency = {});
  rt::NativeArray<Sorting::Pair> GetTree() const { return m_Tree; }
  rt::NativeArray<Box3D> GetBoxes() const { return m_Boxes; }
  void Dispose();

 private:
  int m_ElementCount;
  rt::NativeArray<Sorting::Pair> m_Tree;
  rt::NativeArray<Box3D> m_Boxes;
  rt::NativeArray<uint32_t> m_ParentTree, m_Flags;
};

// Takes the counts that Sorting::GPU takes, and is used on the main thread.
class GPU {
 public:
  GPU(rt::Ref<rt::ComputeShader> core, int element_count);

  // The buffer holds six floats for each box.
  void Execute(const rt::Ref<rt::GraphicsBuffer>& boxes);
  const rt::Ref<rt::GraphicsBuffer>& GetTree() const { return m_TreeBuffer; }
  const rt::Ref<rt::GraphicsBuffer>& GetBoxes() const { return m_BoxesBuffer; }
  void Dispose();

 private:
  rt::Ref<rt::ComputeShader> m_Core;
  int m_ElementCount;
  Sorting::GPU m_Sorter;
  BinaryRadixTree::GPU m_RadixTree;
  int m_ComputeKernel, m_InitializeKernel, m_ClearFlagsKernel, m_BuildKernel;
  rt::Ref<rt::GraphicsBuffer> m_TreeBuffer, m_BoxesBuffer, m_ParentTreeBuffer, m_FlagsBuffer;
};

}  // namespace Corvane::Math::BoundingVolumeHierarchy
