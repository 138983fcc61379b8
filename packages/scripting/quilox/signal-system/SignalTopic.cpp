/*
 * Checks, splits and joins the texts that address signals. A topic that comes in is trimmed and
 * measured, copied into a pooled buffer and indexed by its slashes, so that segments can be cut
 * out later without a search. A topic that is put together grows segment by segment through
 * BuildTopicChars, from BuildTopic0Alloc as from the builder. Buffers and offsets count bytes, the
 * length limit counts 16-bit units, and the two must not be mixed.
 */
#include "scripting/quilox/signal-system/SignalTopic.h"

#include "engine/core/Exception.h"
#include "engine/core/text/Text.h"
#include "engine/tasks/Pools.h"

namespace Quillfox {
namespace {

// UTF-8 needs at most three bytes for one 16-bit unit, since its four-byte characters take two
// units.
constexpr size_t kMaxBytesPerUnit = 3;

// What means something in a topic.
constexpr std::string_view kSigns = "/+#";
// Returns the character that stands for a sign in a segment.
std::string StandInFor(char sign) { return {'\xEE', '\x80', char(sign | 0x80)}; }

// No text has more units than bytes, so units are counted only above 512 bytes: 512 times "门" is
// 1536 bytes, yet passes with 512 units.
void CheckLength(std::string_view topic) {
  if (topic.size() <= SignalHelper::kMaxLength || rt::LengthInUnits(topic) <= SignalHelper::kMaxLength) return;
  throw rt::IndexOutOfRangeException("topic string is too long, topic length limit is 512 characters(include slashes)");
}

[[noreturn]] void ThrowNoRoom() {
  throw rt::ArgumentException(fmt::format("topic cannot be longer than {}", SignalHelper::kMaxLength));
}

}  // namespace

ZeroAllocTopicString::ZeroAllocTopicString(size_t capacity) : _chars(rt::ArrayPool<char>::Rent(capacity)) {}

std::string_view ZeroAllocTopicString::GetSpan() const {
  if (_chars.empty()) throw rt::ArgumentOutOfRangeException("length");
  return {_chars.data(), _length};
}

// The destructor calls this after an explicit Dispose or a move too, so it must bear a buffer that
// is already given away.
void ZeroAllocTopicString::Dispose() { rt::ArrayPool<char>::Return(std::move(_chars)); }

void ZeroAllocTopicString::Append(std::string_view segment) { SignalHelper::BuildTopicChars(_chars, segment, _length); }

std::string_view SignalHelper::PreprocessTopic(std::string_view topic) {
  std::string_view rest = rt::Trim(topic);
  if (rest.empty()) throw rt::ArgumentNullException("topic");
  // Measures the untrimmed text, so 512 letters and a space are refused.
  CheckLength(topic);
  if (rest.starts_with('/')) rest.remove_prefix(1);
  if (rest.ends_with('/')) rest.remove_suffix(1);
  if (rest.empty()) throw rt::ArgumentException("topic");
  return rest;
}

int SignalHelper::GetSlashPositions(std::string_view topic, std::span<int> positions) {
  size_t count = 0;
  for (size_t at = topic.find('/'); at != topic.npos; at = topic.find('/', at + 1)) {
    if (count == positions.size())
      throw rt::IndexOutOfRangeException(fmt::format("topic的\"/\"数量已经超过最大限定值：{}", count));
    positions[count++] = int(at);
  }
  // Entries after the -1 stay unwritten, so readers must go by the returned number.
  if (count < positions.size()) positions[count] = -1;
  return int(count);
}

std::string_view SignalHelper::GetSegment(std::string_view topic, std::span<const int> positions, int index,
                                          int slashCount) {
  if (index < 0 || index > slashCount) throw rt::ArgumentOutOfRangeException("segmentIndex");
  // With slashes at 1 and 4 in "a/bc/d", segment 1 runs from 2 to 4 and gives "bc".
  size_t start = index == 0 ? 0 : positions[index - 1] + 1;
  size_t end = index == slashCount ? topic.size() : positions[index];
  return topic.substr(start, end - start);
}

void SignalHelper::CheckSegmentValid(std::string_view segment, int index, int segmentCount) {
  if (segment.size() > 1 && segment.find_first_of("+#") != segment.npos)
    throw rt::ArgumentException("+或#字符作为通配符只允许单独存在");
  if (segment == "#" && index < segmentCount - 1) throw rt::ArgumentException("#字符只允许放在topic的末尾");
}

NodeType SignalHelper::GetNodeType(std::string_view segment) {
  return segment == "#" ? NodeType::Hash : segment == "+" ? NodeType::Plus : NodeType::Common;
}

std::string_view SignalHelper::AsSegment(std::string_view text, std::string& room) {
  if (text.find_first_of(kSigns) == text.npos) return text;
  // The result views `room` from here on, so `room` must outlive it. A slash, 0x2F, becomes the
  // bytes EE 80 AF, which is U+E02F.
  room = text;
  for (char sign : kSigns) room = rt::Replace(room, {&sign, 1}, StandInFor(sign));
  return room;
}

std::string SignalHelper::AsText(std::string_view segment) {
  std::string text(segment);
  for (char sign : kSigns) text = rt::Replace(text, StandInFor(sign), {&sign, 1});
  return text;
}

void SignalHelper::CheckArgument(std::string_view argument, std::string_view name) {
  if (argument.empty()) throw rt::ArgumentException(fmt::format("{}的值为空", name));
  if (argument.find('/') != argument.npos) throw rt::ArgumentException(fmt::format("{}不能包含符号\"/\"", name));
}

void SignalHelper::BuildTopicChars(std::span<char> chars, std::string_view segment, size_t& position) {
  // Tested before anything is written, so a refused segment leaves buffer and position as they
  // were.
  if (position + (position > 0) + segment.size() > chars.size()) throw rt::ArgumentOutOfRangeException("chars");
  if (position > 0) chars[position++] = '/';
  position += segment.copy(chars.data() + position, segment.size());
}

std::string SignalHelper::BuildTopic(std::span<const std::string_view> segments) {
  ZeroAllocTopicString topic = BuildTopic0Alloc(segments);
  CheckLength(topic);
  return topic.ToString();
}

ZeroAllocTopicString SignalHelper::BuildTopic0Alloc(std::span<const std::string_view> segments) {
  if (segments.empty()) throw rt::ArgumentOutOfRangeException("segments");
  // One slash fewer than segments: "a", "b", "", "d" need 3 + 3 = 6 bytes for "a/b//d".
  size_t length = segments.size() - 1;
  for (std::string_view segment : segments) length += segment.size();
  ZeroAllocTopicString topic(length);
  for (std::string_view segment : segments) topic.Append(segment);
  return topic;
}

// The whole text goes in as a single segment, slashes included, so offsets found in `normalised`
// hold for the copy.
SignalTopicInfo::SignalTopicInfo(std::string_view normalised)
    : _topic(SignalHelper::BuildTopic0Alloc(normalised)),
      _slashCount(SignalHelper::GetSlashPositions(normalised, _slashPositions)) {}

std::string_view SignalTopicInfo::GetSegment(int segmentIndex) const {
  return SignalHelper::GetSegment(_topic, _slashPositions, segmentIndex, _slashCount);
}

void SignalTopicInfo::ForEachSegments(const rt::Action<std::string_view, int>& callback) const {
  for (int i = 0; i < GetSegmentCount(); ++i) callback(GetSegment(i), i);
}

std::vector<std::string> SignalTopicInfo::ToArray() const { return rt::Split(_topic, "/"); }

// Room for 1536 bytes, so whatever passes the unit limit of AddSegment fits.
SignalTopicBuilder::SignalTopicBuilder() : _topic(SignalHelper::kMaxLength * kMaxBytesPerUnit) {}

// The length is only compared with the limit; it neither sizes the buffer nor caps the topic.
SignalTopicBuilder SignalTopicBuilder::Create(int length) {
  if (length > SignalHelper::kMaxLength) ThrowNoRoom();
  return {};
}

void SignalTopicBuilder::CheckInUse() const {
  if (_position < 0) throw rt::ObjectDisposedException("Quillfox.SignalTopicBuilder");
}

// Counts as BuildTopicChars does, but in units: after 16 times "门", adding "b" gives 16 + 1 + 1 =
// 18, while the buffer holds 50 bytes. The limit is tested first, so a refused segment changes
// nothing.
SignalTopicBuilder& SignalTopicBuilder::AddSegment(std::string_view segment, std::string_view) {
  CheckInUse();
  const int end = _position + int(rt::LengthInUnits(segment)) + (_position > 0);
  if (end > SignalHelper::kMaxLength) ThrowNoRoom();
  _topic.Append(segment);
  _position = end;
  return *this;
}

ZeroAllocTopicString SignalTopicBuilder::Build() {
  CheckInUse();
  _position = -1;
  return std::move(_topic);
}

void SignalTopicBuilder::Release() {
  _position = -1;
  _topic.Dispose();
}

}  // namespace Quillfox
