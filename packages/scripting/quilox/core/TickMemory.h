#pragma once
#include <array>
#include <cstdint>

namespace Quillfox {

// The places in memory that a unit's tick is expected to read. They hang on each other, from the unit through its
// instruction to the variables and their sources, and with thousands of units the processor would wait for each in
// turn: so the runner asks for them all a few units ahead. Nothing is read through these addresses, and one that is out
// of date does no harm.
class TickMemory {
 public:
  // Notes where these fields lie. Once it is full, further ones are dropped.
  template <class... T>
  void Add(const T&... fields) {
    (AddAddress(&fields), ...);
  }
  void AddAddress(const void* address) {
    uintptr_t line = reinterpret_cast<uintptr_t>(address) / kCacheLine * kCacheLine;
    for (uint8_t i = 0; i < _count; ++i) {
      if (_lines[i] == line) return;
    }
    if (_count < _lines.size()) _lines[_count++] = line;
  }

  void Prefetch() const {
    for (uint8_t i = 0; i < _count; ++i) __builtin_prefetch(reinterpret_cast<const void*>(_lines[i]));
  }

 private:
  static constexpr uintptr_t kCacheLine = 64;

  uint8_t _count = 0;
  std::array<uintptr_t, 16> _lines{};
};

}  // namespace Quillfox
