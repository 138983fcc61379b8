/*
 * Keeps a sorted list of intervals in which neighbours are merged when they touch, and cuts or
 * splits one on removal. Both changes check for refusal first, then report the old intervals,
 * change the list and report the new ones, so that a listener can mirror the list.
 */
#include "saving/simfs/internal/RangeList.h"

namespace SimFS {

static void Report(const RangeList::Callback& callback, SimpleRange range) {
  if (callback) callback(range.start, range.length);
}

void RangeList::SetCallbacks(Callback onRangeDestruct, Callback onRangeRebuild) {
  _onRangeDestruct = std::move(onRangeDestruct);
  _onRangeRebuild = std::move(onRangeRebuild);
}

RangeList::AddResult RangeList::AddRange(SimpleRange range) {
  int boundary = std::numeric_limits<int>::max();
  return AddRange(range, boundary);
}

RangeList::AddResult RangeList::AddRange(SimpleRange range, int& outerBoundary) {
  int next = ~IndexOf(range.start), start = range.start;
  // Summed in 64 bits, so that a range past the largest int is refused below instead of wrapping
  // around.
  int64_t end = int64_t{start} + range.length;
  if (IsInRange(start) || (next < GetCount() && _ranges[next].start < end)) return AddResult::AlreadyMerged;

  // The intervals from `first` up to `last` are the neighbours that it swallows.
  int first = next, last = next;
  if (next > 0 && _ranges[next - 1].GetEnd() == start) start = _ranges[--first].start;
  if (next < GetCount() && _ranges[next].start == end) end = _ranges[last++].GetEnd();
  if (end > outerBoundary)
    throw rt::InvalidOperationException(fmt::format("the range: {}~{} is outside the boundary", start, end));

  SimpleRange merged{start, static_cast<int>(end - start)};
  bool absorbed = end == outerBoundary;
  if (first == last && !absorbed) {
    Insert(merged);
    return AddResult::Created;
  }
  for (int i = first; i < last; ++i) Report(_onRangeDestruct, _ranges[i]);
  // One neighbour stays to be overwritten, unless the boundary absorbs everything. With 0~4 and
  // 6~8 listed, adding 4~6 removes one interval and turns the other into 0~8.
  for (int surplus = last - first - !absorbed; surplus > 0; --surplus) _ranges.RemoveAt(first);
  if (absorbed) {
    outerBoundary = start;
  } else {
    _ranges.DangerouslySetIndex(first, merged);
    Report(_onRangeRebuild, merged);
  }
  return AddResult::Merged;
}

RangeList::RemoveResult RangeList::RemoveRange(SimpleRange range) {
  int index = IndexHolding(range.start), end = range.GetEnd();
  if (index < 0) return RemoveResult::NoChange;
  if (index + 1 < GetCount() && end >= _ranges[index + 1].start)
    throw rt::NotSupportedException("cross range remove is not supported");

  SimpleRange old = _ranges[index];
  _ranges.RemoveAt(index);
  Report(_onRangeDestruct, old);
  // Taking 13~17 out of 10~20 leaves the head 10~13 and the tail 17~20, which counts as a split.
  bool head = range.start > old.start, tail = end < old.GetEnd();
  if (head) Insert({old.start, range.start - old.start});
  if (tail) Insert({end, old.GetEnd() - end});
  return head && tail ? RemoveResult::Splited : head || tail ? RemoveResult::Shrinked : RemoveResult::Removed;
}

int RangeList::IndexHolding(int x) const {
  int index = IndexOf(x);
  if (index >= 0) return index;
  // The complement is where x would be inserted, so only the interval before it can hold x.
  index = ~index - 1;
  return index >= 0 && x < _ranges[index].GetEnd() ? index : -1;
}

void RangeList::Insert(SimpleRange range) {
  _ranges.Add(range);
  Report(_onRangeRebuild, range);
}

}  // namespace SimFS
