#pragma once
#include <fmt/core.h>

#include <bit>
#include <climits>
#include <cstring>
#include <span>
#include <string>
#include <vector>

#include "saving/simfs/SimFSException.h"

// Small helpers that the whole file system shares.
namespace SimFS {

template <class... Args>
[[noreturn]] void Fail(ExceptionType type, fmt::format_string<Args...> text, Args&&... args) {
  throw SimFSException(type, fmt::format(text, std::forward<Args>(args)...));
}

static_assert(std::endian::native == std::endian::little);
template <class T>
T LoadNumber(std::span<const uint8_t> image, size_t at) {
  T value;
  std::memcpy(&value, &image[at], sizeof value);
  return value;
}
template <class T>
void StoreNumber(std::span<uint8_t> image, size_t at, T value) {
  std::memcpy(&image[at], &value, sizeof value);
}

namespace SimUtil::Number {
// Rounds `v` up to a power of two. Returns 0 for zero and for values above 2^31.
inline uint32_t NextPowerOf2(uint32_t v) { return v == 0 || v > 1u << 31 ? 0 : std::bit_ceil(v); }
inline int BitLength(uint32_t n) { return static_cast<int>(std::bit_width(n)); }
inline int Log2(uint32_t v) { return BitLength(v | 1) - 1; }
inline int IntDivideCeil(int dividend, int divisor) {
  return static_cast<int>((int64_t{dividend} + divisor - 1) / divisor);
}
inline int NextMultipleOf(int value, int of) { return of * IntDivideCeil(value, of); }

int Max(const auto& items, auto selector) {
  int max = INT_MIN;
  for (const auto& item : items) max = std::max<int>(max, selector(item));
  return max;
}
// Wraps around at 32 bits.
int Sum(const auto& items, auto selector) {
  uint32_t sum = 0;
  for (const auto& item : items) sum += selector(item);
  return static_cast<int>(sum);
}
}  // namespace SimUtil::Number

namespace SimUtil::Path {
// Gives this thread's scratch list of segments, emptied.
std::vector<std::string_view>& GetPathSegmentsHolder();
// Joins the segments and the file name, which may be empty, with slashes.
std::string BuildPath(std::span<const std::string_view> basePaths, std::string_view fileName);
}  // namespace SimUtil::Path

namespace SimFSExtensions {
// Fills `ranges` with the parts between the separators and returns their number. A separator at the very end starts no
// further part; more parts than there is room for are an IndexOutOfRangeException.
int Split(std::string_view chars, std::string_view spliter, std::span<std::string_view> ranges,
          bool removeEmptySegments = false);
}  // namespace SimFSExtensions

namespace SimLog {
void Info(std::string_view text);
void Info(const rt::Object& object);
}  // namespace SimLog

}  // namespace SimFS
