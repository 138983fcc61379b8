#pragma once
#include <memory>
#include <string>
#include <string_view>

namespace rt {

enum class Kind : uint8_t;

// Puts JSON text together piece by piece; commas, brackets and blanks are the caller's.
class JsonWriter {
 public:
  JsonWriter() = default;
  ~JsonWriter() { std::free(_start); }
  JsonWriter(const JsonWriter&) = delete;

  void Raw(char c) {
    Reserve(1);
    *_at++ = c;
  }
  void Raw(std::string_view text) {
    Reserve(text.size());
    std::memcpy(_at, text.data(), text.size());
    _at += text.size();
  }
  void Integer(int64_t value);
  void Unsigned(uint64_t value);
  // The fewest digits that read back to the same number, always with a point. Infinity becomes a number too large to
  // hold, NaN null.
  void Real(double value);
  void Real(float value);
  // A described truth value or number in its own form; false, and nothing written, for every other kind.
  bool Number(Kind kind, const void* value);
  // Between quotes and escaped; what lies beyond ASCII too if asked, as 16-bit units.
  void Text(std::string_view text, bool escapeAll = false);

  std::string_view GetText() const { return {_start, _at}; }
  // Takes back what was written last.
  void CutTo(size_t size) { _at = _start + size; }

 private:
  void Reserve(size_t size) {
    if (static_cast<size_t>(_end - _at) < size) [[unlikely]]
      Grow(size);
  }
  void Grow(size_t size);
  template <class T>
  void WriteReal(T value);

  char *_start = nullptr, *_at = nullptr, *_end = nullptr;
};

}  // namespace rt
