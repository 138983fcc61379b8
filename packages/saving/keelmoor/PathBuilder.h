#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace Keelmoor {

// The save path that an action stands at, as in "root1.Entities/12.Transform". Segments are taken as they are, also
// with separators in them. The views that it gives are good until the next push.
class PathBuilder {
 public:
  // A Property follows a '.', a segment of a Collection a '/'.
  enum class Type : int32_t { Property = 0, Collection = 1 };
  static constexpr int defaultMaxLength = 1024;

  // Pops its segment when it ends.
  class [[nodiscard]] PushScope {
   public:
    explicit PushScope(PathBuilder& builder) : _pb(builder) {}
    PushScope(const PushScope&) = delete;
    ~PushScope() {
      if (!_pb.IsEmpty()) _pb.Pop();
    }

   private:
    PathBuilder& _pb;
  };

  // The capacity counts UTF-16 units.
  explicit PathBuilder(int maxLength = defaultMaxLength) : _maxLength(maxLength) {}

  bool IsEmpty() const { return _segments.empty(); }
  int GetSegmentCount() const { return static_cast<int>(_segments.size()); }
  int GetMaxLength() const { return _maxLength; }

  // Fails for a segment that is empty or does not fit, and then leaves the path as it was.
  PathBuilder& Push(std::string_view segment, Type type);
  PushScope UsePush(std::string_view segment, Type type) { return PushScope(Push(segment, type)); }
  PathBuilder& Pop();
  std::string_view PopAsSpan(Type* type = nullptr);
  std::string PopString(Type* type = nullptr) { return std::string(PopAsSpan(type)); }
  void Clear() { _segments.clear(); }
  // The target must be empty, and of no smaller capacity.
  void CopyTo(PathBuilder& target) const;

  std::string_view AsSpan() const { return {_memory.data(), IsEmpty() ? 0 : _segments.back().end}; }
  std::string ToString() const { return std::string(AsSpan()); }
  // A negative index counts from the end: -1 is the last segment.
  std::string_view GetSegmentSpan(int segmentIndex) const;
  std::string GetSegmentString(int segmentIndex) const { return std::string(GetSegmentSpan(segmentIndex)); }

  bool operator==(const PathBuilder& other) const { return AsSpan() == other.AsSpan(); }
  size_t GetHashCode() const { return std::hash<std::string_view>()(AsSpan()); }

 private:
  struct PathSegment {
    Type type;
    size_t start, end;  // These count bytes.
    int64_t unitsToEnd;
  };

  int _maxLength;
  std::string _memory;
  std::vector<PathSegment> _segments;
};

}  // namespace Keelmoor
