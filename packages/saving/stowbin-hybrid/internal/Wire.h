#pragma once
#include <bit>
#include <cstring>
#include <optional>
#include <string>
#include <string_view>

#include "saving/stowbin-hybrid/StowbinSerializer.h"

// The smallest pieces of the format: numbers, headers and texts.
namespace Stowbin::Internal {

static_assert(std::endian::native == std::endian::little, "numbers are copied as they lie in memory");

// Stands for the header of a record or a union value that is absent.
constexpr uint8_t kAbsent = 255;
// Stands for the count of a collection or a text that is absent.
constexpr int32_t kAbsentCount = -1;
constexpr int kMaxSlots = 249;

// Throws StowbinSerializationException.
[[noreturn]] void Fail(std::string message);

// What one write and one read have in common. Their limits are the same, so that what was written can be read.
class Pass {
 public:
  // One more record inside the others, for as long as this lives. Ends cycles, and data that would exhaust the stack.
  class Nesting {
   public:
    explicit Nesting(Pass& pass) : _pass(pass) {
      if (++_pass._depth > kMaxDepth) Fail("records are nested too deeply");
    }
    ~Nesting() { --_pass._depth; }

   private:
    Pass& _pass;
  };

  // Who keeps references to engine objects; null where they take no bytes.
  ServiceProvider* GetReferenceKeeper() const;
  // Items without bytes are not bounded by the size of the data, so they have a bound of their own.
  void CountItemsWithoutBytes(size_t count);

 protected:
  explicit Pass(const SerializerOptions* options) : _options(options) {}
  const SerializerOptions* _options;

 private:
  static constexpr int kMaxDepth = 200;
  static constexpr size_t kMaxItemsWithoutBytes = 65536;
  int _depth = 0;
  size_t _itemsWithoutBytes = 0;
};

// Appends to a vector, and takes everything back at its end unless Keep was called.
class Writer : public Pass {
 public:
  Writer(std::vector<uint8_t>& bytes, const SerializerOptions* options)
      : Pass(options), _bytes(bytes), _kept(bytes.size()), _at(bytes.data() + _kept), _end(_at) {}
  ~Writer() { _bytes.resize(_kept); }
  Writer(const Writer&) = delete;
  void Keep() { _kept = GetPosition(); }

  size_t GetPosition() const { return _at - _bytes.data(); }
  // Returns room for that many bytes, which stays good until the next call.
  uint8_t* Append(size_t size) {
    if (size > size_t(_end - _at)) Grow(size);
    return std::exchange(_at, _at + size);
  }
  template <class T>
  void Put(T number) {
    std::memcpy(Append(sizeof number), &number, sizeof number);
  }
  void PutCount(size_t count);
  void PutUnionTag(uint16_t tag);
  void PutText(std::string_view text);
  // Writes a length over the one byte that was left for it, and returns by how much that moved the bytes behind it.
  size_t FillInLength(size_t position, size_t length) {
    if (length > INT8_MAX) return FillInLongLength(position, length);
    _bytes[position] = uint8_t(length);
    return 0;
  }
  // How many texts so far were not valid and had characters replaced.
  size_t GetMendedTexts() const { return _mendedTexts; }

 private:
  void Grow(size_t size);
  size_t FillInLongLength(size_t position, size_t length);
  void PutUtf8(std::string_view text, size_t units);

  std::vector<uint8_t>& _bytes;
  size_t _kept;
  uint8_t* _at;
  uint8_t* _end;
  size_t _mendedTexts = 0;
};

// Every call fails rather than go past the end of the data.
class Reader : public Pass {
 public:
  Reader(std::span<const uint8_t> bytes, const SerializerOptions* options)
      : Pass(options), _start(bytes.data()), _at(_start), _end(_start + bytes.size()) {}

  size_t GetPosition() const { return _at - _start; }
  size_t GetRemaining() const { return _end - _at; }
  void Require(size_t size) const {
    if (size > GetRemaining()) Fail(fmt::format("the data ends too early: {} bytes are needed", size));
  }
  const uint8_t* Take(size_t size) {
    if (size > GetRemaining()) [[unlikely]]
      Require(size);
    return std::exchange(_at, _at + size);
  }
  template <class T>
  T Take() {
    T number;
    std::memcpy(&number, Take(sizeof number), sizeof number);
    return number;
  }
  // Takes the header of an absent collection or text, if that is what comes next.
  bool TakeAbsentCount();
  // An absent collection counts as an empty one.
  size_t TakeCount();
  uint32_t TakeLength() {
    auto first = Take<int8_t>();
    return first >= 0 ? first : TakeLongLength(first);
  }
  std::optional<uint16_t> TakeUnionTag();
  // An absent text counts as an empty one.
  void TakeText(std::string& text);
  // Adds the position to the message.
  [[noreturn]] void Fail(std::string_view message) const;
  // Returns the message with the reader's position behind it.
  std::string Locate(std::string_view message) const;

 private:
  uint32_t TakeLongLength(int8_t code);

  const uint8_t* _start;
  const uint8_t* _at;
  const uint8_t* _end;
};

}  // namespace Stowbin::Internal
