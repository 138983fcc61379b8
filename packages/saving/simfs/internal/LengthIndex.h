#pragma once
#include <optional>

#include "saving/simfs/internal/CrudeObjectPool.h"
#include "saving/simfs/internal/RangeList.h"

namespace SimFS {

// Free places by their length: the fragments of a bitmap, or the unused slots of a directory.
class LengthIndex {
 public:
  explicit LengthIndex(IntListPool& pool) : _pool(pool) {}

  void Add(int length, int position);
  // Returns false when there is no place of that length.
  bool Remove(int length, int position);
  // Finds the shortest place that is long enough; among equals, the one added last.
  std::optional<SimpleRange> FindBest(int length) const;
  void Clear();

 private:
  struct FragmentData {
    int length;
    std::vector<int> positions;
  };
  struct IndexComparer {
    int operator()(const FragmentData& x, int length) const { return x.length - length; }
    int operator()(const FragmentData& x, const FragmentData& y) const { return x.length - y.length; }
  };
  void RemoveAt(int index);

  IntListPool& _pool;
  SortedList<FragmentData, IndexComparer> _byLength;
};

}  // namespace SimFS
