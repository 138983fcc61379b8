/*
 * Claims squares in a quadtree stored as a flat array, where the children of node n are 4n + 1 to
 * 4n + 4. Pop collects free nodes of one level, marks each with everything below it, then updates
 * its ancestors. A node is therefore free only while nothing above or below it is claimed.
 */
#include "rendering/corvane/math/QuadTreeUtils.h"

#include "engine/jobs/NativeArray.h"

namespace Corvane::Math::QuadTreeUtils {
namespace {

// kFree has to be 0, because a zeroed array stands for an empty tree.
enum State { kFree, kUsed, kFull };

template <class T>
std::span<T> Cut(std::span<T> all, int start, int length) {
  rt::CheckRange(start, length, all.size());
  return all.subspan(start, length);
}

void Mark(std::span<int> tree, size_t node) {
  // Ends the recursion below the last level that the tree stores.
  if (node >= tree.size()) return;
  tree[node] = kUsed;
  for (int child = 1; child <= 4; ++child) Mark(tree, 4 * node + child);
}

void Refresh(std::span<int> tree, int node) {
  // The shift takes the root's parent, (0 - 1) >> 2, to -1, which ends the climb.
  for (; node >= 0; node = (node - 1) >> 2)
    tree[node] = std::ranges::count(tree.subspan(4 * node + 1, 4), kFree) ? kUsed : kFull;
}

}  // namespace

// Even bits of the index form the column and odd bits the row: index 6, binary 0110, is (2, 1). An
// int holds 16 such pairs.
rt::Vector2Int ComputeOffset(int level, int index) {
  rt::Vector2Int cell;
  for (int digit = 0; digit < std::min(level, 16); ++digit, index >>= 2)
    cell = cell + rt::Vector2Int{(index & 1) << digit, (index >> 1 & 1) << digit};
  return cell;
}

int Pop(std::span<int> indices, int startIndex, int length, int level) {
  int index;
  return Pop(indices, startIndex, length, level, {&index, 1}, 1) ? index : -1;
}

bool Pop(std::span<int> indices, int startIndex, int length, int level, std::span<int> buffer, int bufferLength) {
  std::span<int> tree = Cut(indices, startIndex, length);
  if (bufferLength == 0) return true;
  if (level < 0 || level > 14 || ComputeNodeCount(level) > length) return false;
  // Level 2 takes up nodes 5 to 20; for level 0 the count of level -1 is 0.
  int first = ComputeNodeCount(level - 1), end = ComputeNodeCount(level), taken = 0;
  if (end - first < bufferLength) return false;
  buffer = Cut(buffer, 0, bufferLength);
  for (int node = first; node < end && taken < bufferLength; ++node) {
    if (tree[node] == kFree) buffer[taken++] = node;
  }
  // Nothing has been marked yet, so a failed call leaves the tree as it was.
  if (taken < bufferLength) return false;
  for (int& node : buffer) {
    Mark(tree, node);
    Refresh(tree, (node - 1) >> 2);
    node -= first;
  }
  return true;
}

int GetMergeLevelCount(std::span<const int> indices, int startIndex, int length) {
  std::span<const int> tree = Cut(indices, startIndex, length);
  int count = 0;
  // `first` is the first node of each level: 1, 5, 21. Another cut needs its three siblings free;
  // with only square 3 of level 2 claimed, the result is 1.
  for (size_t first = 1; first + 3 < tree.size(); first = 4 * first + 1, ++count) {
    if (std::ranges::count(tree.subspan(first + 1, 3), kFree) < 3) break;
  }
  return count;
}

}  // namespace Corvane::Math::QuadTreeUtils
