/*
 * Turns numbers, headers and texts into bytes and back. The writer appends through a pointer into
 * a vector that is resized ahead of need, and the reader moves a pointer that Take keeps within
 * the data. Counts take four bytes, while union tags and member lengths take one byte where they
 * are small and more where they are not. The sign of a text's first number tells UTF-8 from
 * UTF-16. Malformed texts are mended on both sides, so that what comes out is valid.
 */
#include "saving/stowbin-hybrid/internal/Wire.h"

#include "engine/core/text/Text.h"

namespace Stowbin::Internal {
namespace {

// The first byte of a number that does not fit into it tells what follows.
enum class Code : uint8_t { Int64 = 0x80, UInt64, Int32, UInt32, Int16, UInt16, Int8, UInt8 };
// Smaller tags are the byte itself; this value announces two more bytes. Tag 300 becomes FA 2C 01.
constexpr uint8_t kWideTag = 250;

// Collects the bits of eight bytes at a time. A byte outside ASCII has its top bit set, which
// survives the OR and is caught by the mask at the end.
bool IsAscii(std::string_view text) {
  uint64_t bits = 0;
  size_t i = 0;
  for (uint64_t word; i + sizeof word <= text.size(); i += sizeof word) {
    std::memcpy(&word, text.data() + i, sizeof word);
    bits |= word;
  }
  for (; i < text.size(); ++i) bits |= uint8_t(text[i]);
  return (bits & 0x8080808080808080) == 0;
}

// Returns the length in 16-bit units, or none where the text has a malformed sequence or half of a pair.
std::optional<size_t> MeasureValid(std::string_view text) {
  size_t units = 0;
  for (const char *at = text.data(), *end = at + text.size(); at != end;) {
    const char* start = at;
    char32_t c = rt::NextCharacter(at, end);
    // The replacement character after a single byte means that the decoder met a malformed
    // sequence. A genuine U+FFFD takes three bytes and passes.
    if ((c == 0xFFFD && at == start + 1) || (c >= 0xD800 && c < 0xE000)) return std::nullopt;
    units += c > 0xFFFF ? 2 : 1;
  }
  return units;
}

// The result passes MeasureValid, so PutText calls itself at most once for a text.
std::string Mend(std::string_view text) {
  std::string mended;
  for (const char *at = text.data(), *end = at + text.size(); at != end;) {
    char32_t c = rt::NextCharacter(at, end);
    rt::AppendCharacter(mended, c >= 0xD800 && c < 0xE000 ? 0xFFFD : c);
  }
  return mended;
}

int32_t ToInt32(size_t size) {
  if (size > INT32_MAX) Fail("a value is too large to be written");
  return int32_t(size);
}

}  // namespace

void Fail(std::string message) { throw StowbinSerializationException(std::move(message)); }

ServiceProvider* Pass::GetReferenceKeeper() const {
  ServiceProvider* provider = _options ? _options->serviceProvider.Get() : nullptr;
  return provider && provider->KeepsReferences() ? provider : nullptr;
}

// The sum runs over the whole pass, not over one collection: 65536 items pass and one more fails.
void Pass::CountItemsWithoutBytes(size_t count) {
  _itemsWithoutBytes += count;
  if (_itemsWithoutBytes > kMaxItemsWithoutBytes) Fail("too many references to engine objects outside a context");
}

void Writer::Grow(size_t size) {
  // Noted as an offset, because resizing may move the bytes and leave _at dangling.
  size_t position = GetPosition();
  // Resizing clears, so only a little of a large vector's spare room is taken at a time.
  size_t wanted = position + std::max({size, position - _kept, size_t(256)});
  // Asks for as much again as this writer has added, but stops at the capacity while the request
  // fits. With 1000 bytes added to an empty vector of capacity 1500, 10 more bytes grow it to 1500
  // and not to 2000.
  _bytes.resize(position + size <= _bytes.capacity() ? std::min(wanted, _bytes.capacity()) : wanted);
  _at = _bytes.data() + position;
  _end = _bytes.data() + _bytes.size();
}

void Writer::PutCount(size_t count) { Put(ToInt32(count)); }

void Writer::PutUnionTag(uint16_t tag) {
  if (tag < kWideTag) return Put(uint8_t(tag));
  Put(kWideTag);
  Put(tag);
}

void Writer::PutText(std::string_view text) {
  if (text.empty()) return PutCount(0);
  // In ASCII each byte is one 16-bit unit, so the slower measuring is skipped.
  std::optional<size_t> units = IsAscii(text) ? text.size() : MeasureValid(text);
  if (!units) {
    ++_mendedTexts;
    return PutText(Mend(text));
  }
  if (!_options || _options->stringEncoding == StringEncoding::Utf8) return PutUtf8(text, *units);
  PutCount(*units);
  std::memcpy(Append(2 * *units), rt::ToUtf16(text).data(), 2 * *units);
}

void Writer::PutUtf8(std::string_view text, size_t units) {
  // The complement of a size of 1 or more is at most -2, which keeps it apart from 0 for empty and
  // -1 for absent. "abc" gives -4, then 3, then its bytes.
  const int32_t header[] = {~ToInt32(text.size()), int32_t(units)};
  uint8_t* to = Append(sizeof header + text.size());
  std::memcpy(to, header, sizeof header);
  std::memcpy(to + sizeof header, text.data(), text.size());
}

size_t Writer::FillInLongLength(size_t position, size_t length) {
  int32_t number = ToInt32(length);
  size_t width = number <= INT16_MAX ? 2 : 4;
  // Has to be measured before Append moves the position, while the address below has to be taken
  // after it, as Append may move the memory.
  size_t behind = GetPosition() - position - 1;
  Append(width);
  uint8_t* place = _bytes.data() + position;
  std::memmove(place + 1 + width, place + 1, behind);
  // A length of 200 becomes 84 C8 00 in place of the one byte, and what follows moves by 2.
  place[0] = uint8_t(width == 2 ? Code::Int16 : Code::Int32);
  std::memcpy(place + 1, &number, width);
  return width;
}

bool Reader::TakeAbsentCount() {
  if (Take<int32_t>() == kAbsentCount) return true;
  // Goes back over the count, so that TakeCount can read it next.
  _at -= sizeof(int32_t);
  return false;
}

size_t Reader::TakeCount() {
  auto count = Take<int32_t>();
  if (count < kAbsentCount) Fail("a collection has a negative count");
  return std::max(count, 0);
}

uint32_t Reader::TakeLongLength(int8_t code) {
  // Codes run from -128 to -121. Another negative byte matches no case, keeps its own value here
  // and fails below as a negative length.
  int64_t length = code;
  switch (Code(code)) {
    case Code::UInt8:
      length = Take<uint8_t>();
      break;
    case Code::Int8:
      length = Take<int8_t>();
      break;
    case Code::UInt16:
      length = Take<uint16_t>();
      break;
    case Code::Int16:
      length = Take<int16_t>();
      break;
    case Code::UInt32:
      length = Take<uint32_t>();
      break;
    case Code::Int32:
      length = Take<int32_t>();
      break;
    case Code::UInt64:
      // Capped so that a huge unsigned number is reported as an overflow and does not turn
      // negative.
      length = std::min<uint64_t>(Take<uint64_t>(), INT64_MAX);
      break;
    case Code::Int64:
      length = Take<int64_t>();
      break;
  }
  if (length < 0) Fail("a member has a negative length");
  if (length > INT32_MAX) Fail("the length of a member overflows");
  return uint32_t(length);
}

std::optional<uint16_t> Reader::TakeUnionTag() {
  auto first = Take<uint8_t>();
  if (first > kWideTag) return std::nullopt;
  return first == kWideTag ? Take<uint16_t>() : first;
}

void Reader::TakeText(std::string& text) {
  auto header = Take<int32_t>();
  if (header == 0 || header == kAbsentCount) return text.clear();
  if (header > 0) {
    // Taken before the string is made, so a count beyond the data fails without allocating for it.
    const uint8_t* from = Take(2 * size_t(header));
    std::u16string units(header, 0);
    std::memcpy(units.data(), from, 2 * units.size());
    text = Mend(rt::ToUtf8(units));
    return;
  }
  int64_t units = Take<int32_t>();
  // The unit count serves this check alone; the size in the header decides how much is taken.
  if (units > 3 * int64_t(GetRemaining()) + 3) Fail("a text claims more characters than the data can hold");
  size_t size = ~header;
  std::string_view bytes(reinterpret_cast<const char*>(Take(size)), size);
  if (IsAscii(bytes) || MeasureValid(bytes)) {
    text = bytes;
  } else {
    text = Mend(bytes);
  }
}

std::string Reader::Locate(std::string_view message) const {
  return fmt::format("{} (at byte {} of {})", message, GetPosition(), _end - _start);
}

// Qualified, because the plain name would find this method again and never end.
void Reader::Fail(std::string_view message) const { Internal::Fail(Locate(message)); }

}  // namespace Stowbin::Internal
