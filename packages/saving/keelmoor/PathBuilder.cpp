/*
 * Keeps a save path as one text beside a list of its segments, each with its byte bounds and the
 * UTF-16 length of the path up to its end. The path ends where the last segment does, so popping
 * only shortens the list and leaves the bytes, which a later push overwrites.
 */
#include "saving/keelmoor/PathBuilder.h"

#include "engine/core/Exception.h"
#include "engine/core/text/Text.h"

namespace Keelmoor {

PathBuilder& PathBuilder::Push(std::string_view segment, Type type) {
  if (segment.empty()) throw rt::ArgumentNullException("segment");
  bool isFirst = IsEmpty();
  if (!isFirst && type != Type::Property && type != Type::Collection)
    throw rt::NotSupportedException("The segment is of an unknown type.");
  // The 1 is for the separator. After "ab", which ends at 2 units, pushing "cde" counts 3 and then
  // 6, so it fits a capacity of 6 but not one of 5.
  int64_t units = isFirst ? 0 : _segments.back().unitsToEnd + 1;
  if (units > _maxLength) throw rt::IndexOutOfRangeException("The save path is full: " + ToString());
  units += rt::LengthInUnits(segment);
  if (units > _maxLength) throw rt::ArgumentException("The segment does not fit the save path " + ToString());

  // The segment may be a view of this very buffer, so it is copied before anything else is written.
  size_t length = AsSpan().size();
  _memory.replace(length, std::string::npos, segment);
  // Shifts the new segment by one byte, and the increment puts its start behind the separator:
  // "ab" and "cde" become "ab.cde", with bounds 3 and 6.
  if (!isFirst) _memory.insert(length++, 1, type == Type::Property ? '.' : '/');
  _segments.push_back({type, length, _memory.size(), units});
  return *this;
}

PathBuilder& PathBuilder::Pop() {
  PopAsSpan();
  return *this;
}

std::string_view PathBuilder::PopAsSpan(Type* type) {
  if (IsEmpty()) throw rt::InvalidOperationException("no more segments");
  std::string_view segment = GetSegmentSpan(-1);
  if (type) *type = _segments.back().type;
  _segments.pop_back();
  return segment;
}

void PathBuilder::CopyTo(PathBuilder& target) const {
  if (!target.IsEmpty()) throw rt::ArgumentException("target PathBuilder is not empty, cannot copy");
  if (target._maxLength < _maxLength) throw rt::ArgumentException("target PathBuilder.MaxLength is shorter");
  target._memory = _memory;
  target._segments = _segments;
}

std::string_view PathBuilder::GetSegmentSpan(int segmentIndex) const {
  if (segmentIndex < 0) segmentIndex += GetSegmentCount();
  if (segmentIndex < 0 || segmentIndex >= GetSegmentCount()) throw rt::ArgumentOutOfRangeException("segmentIndex");
  const PathSegment& segment = _segments[segmentIndex];
  return std::string_view(_memory).substr(segment.start, segment.end - segment.start);
}

}  // namespace Keelmoor
