#pragma once
#include <functional>

#include "saving/simfs/internal/SortedList.h"

namespace SimFS {

struct SimpleRange {
  int GetEnd() const { return start + length; }
  bool operator==(const SimpleRange&) const = default;

  int start = 0;
  int length = 0;
};

// A set of integers as sorted intervals that neither overlap nor touch. A refused change leaves everything as it was.
class RangeList {
 public:
  enum class AddResult { Created, Merged, AlreadyMerged };
  enum class RemoveResult { NoChange, Removed, Shrinked, Splited };
  using Callback = std::function<void(int start, int length)>;

  // The first hears of each interval before it goes or changes, the second of each that is listed in a new extent.
  void SetCallbacks(Callback onRangeDestruct, Callback onRangeRebuild);

  // An interval that overlaps a listed one changes nothing. One that reaches the outer boundary is not listed: the
  // boundary moves down to its start.
  AddResult AddRange(SimpleRange range, int& outerBoundary);
  AddResult AddRange(SimpleRange range);
  // Cuts from the one interval that holds the range's start.
  RemoveResult RemoveRange(SimpleRange range);
  void Clear() { _ranges.Clear(); }
  void TrimExcess(int capacity) { _ranges.TrimExcess(capacity); }

  bool IsInRange(int x) const { return IndexHolding(x) >= 0; }
  int IndexOf(int start) const { return _ranges.IndexOf({start, 0}, false); }
  int IndexOf(SimpleRange range) const { return _ranges.IndexOf(range, true); }
  int GetCount() const { return _ranges.GetCount(); }
  SimpleRange operator[](int index) const { return _ranges[index]; }
  auto begin() const { return _ranges.begin(); }
  auto end() const { return _ranges.end(); }

 private:
  struct RangeComparer {
    int operator()(SimpleRange x, SimpleRange y) const { return DefaultOrder()(x.start, y.start); }
  };
  int IndexHolding(int x) const;
  void Insert(SimpleRange range);

  SortedList<SimpleRange, RangeComparer> _ranges;
  Callback _onRangeDestruct, _onRangeRebuild;
};

}  // namespace SimFS
