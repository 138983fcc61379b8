#pragma once
#include <array>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/Delegate.h"

// Topics address signals: segments with "/" between them, as in "Quilox/Radio/door/basic". In a topic that is listened
// to, the segment "+" stands for any one segment, and a last segment "#" for one or more. Limits count 16-bit units.
namespace Quillfox {

enum class NodeType { Common = 0, Hash = 1, Plus = 2 };

// A topic in a buffer of a pool, for those who emit often. The buffer goes back with Dispose or with the object, so a
// temporary that is handed to the bus is released after the call.
class ZeroAllocTopicString {
 public:
  ZeroAllocTopicString(ZeroAllocTopicString&&) = default;
  ~ZeroAllocTopicString() { Dispose(); }

  // Throws ArgumentOutOfRangeException once the topic is disposed.
  std::string_view GetSpan() const;
  operator std::string_view() const { return GetSpan(); }
  std::string ToString() const { return std::string(GetSpan()); }
  void Dispose();

 private:
  friend class SignalHelper;
  friend class SignalTopicBuilder;
  explicit ZeroAllocTopicString(size_t capacity);
  void Append(std::string_view segment);

  std::vector<char> _chars;
  size_t _length = 0;
};

class SignalHelper {
 public:
  static constexpr int kMaxLength = 512;
  static constexpr int kMaxSlashes = 16;

  // Returns the topic without white space around it, and without one leading and one trailing slash. Throws when it
  // is too long or nothing is left.
  static std::string_view PreprocessTopic(std::string_view topic);
  // Writes where the slashes are, then -1 if there is room, and returns their number. Throws when they do not fit.
  static int GetSlashPositions(std::string_view topic, std::span<int> positions);
  static std::string_view GetSegment(std::string_view topic, std::span<const int> positions, int index, int slashCount);
  // Throws when a wildcard is not a whole segment, or "#" not the last one.
  static void CheckSegmentValid(std::string_view segment, int index, int segmentCount);
  static NodeType GetNodeType(std::string_view segment);
  // Throws when a text that is to become a segment is empty or holds a slash.
  static void CheckArgument(std::string_view argument, std::string_view name);
  // Returns an author's text as one segment: each slash and wildcard in it becomes a private character, U+E000 and its
  // own code. `room` holds the segment if there was any.
  static std::string_view AsSegment(std::string_view text, std::string& room);
  // Returns the text that has become this segment.
  static std::string AsText(std::string_view segment);

  // Appends the segment at `position`, after a slash unless nothing has been written yet, and moves `position` on.
  static void BuildTopicChars(std::span<char> chars, std::string_view segment, size_t& position);
  // Join the segments with slashes. Only BuildTopic refuses a result that is too long for the bus.
  static std::string BuildTopic(std::span<const std::string_view> segments);
  static ZeroAllocTopicString BuildTopic0Alloc(std::span<const std::string_view> segments);
  template <std::convertible_to<std::string_view>... S>
  static std::string BuildTopic(const S&... segments) {
    return BuildTopic(std::array{std::string_view(segments)...});
  }
  template <std::convertible_to<std::string_view>... S>
  static ZeroAllocTopicString BuildTopic0Alloc(const S&... segments) {
    return BuildTopic0Alloc(std::array{std::string_view(segments)...});
  }
};

// A parsed topic with its own copy of the text. The one that a listener is handed is good until the listener returns.
class SignalTopicInfo {
 public:
  static SignalTopicInfo Get(std::string_view topic) { return SignalTopicInfo(SignalHelper::PreprocessTopic(topic)); }

  int GetSegmentCount() const { return _slashCount + 1; }
  std::string_view GetSpan() const { return _topic; }
  operator std::string_view() const { return _topic; }
  std::string_view GetSegment(int segmentIndex) const;
  void ForEachSegments(const rt::Action<std::string_view, int>& callback) const;
  std::vector<std::string> ToArray() const;
  std::string ToString() const { return _topic.ToString(); }
  void Dispose() { _topic.Dispose(); }

 private:
  explicit SignalTopicInfo(std::string_view normalised);

  ZeroAllocTopicString _topic;
  std::array<int, SignalHelper::kMaxSlashes> _slashPositions;
  int _slashCount;
};

// Puts a topic together segment by segment. What is too long for the bus is refused. After Build, BuildString or
// Release it is of no more use.
//
//   auto topic = SignalTopicBuilder::Create(12).AddSegment("Quilox").AddSegment("Radio").Build();
class SignalTopicBuilder {
 public:
  static SignalTopicBuilder Create(int length);
  // The name only tells the reader of the call what the segment is.
  SignalTopicBuilder& AddSegment(std::string_view segment, std::string_view segmentName = {});
  ZeroAllocTopicString Build();
  std::string BuildString() { return Build().ToString(); }
  void Release();

 private:
  SignalTopicBuilder();
  void CheckInUse() const;

  ZeroAllocTopicString _topic;
  int _position = 0;  // in 16-bit units; -1 after its use
};

}  // namespace Quillfox
