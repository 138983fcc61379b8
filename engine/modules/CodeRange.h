#pragma once

namespace rt {

// Where a library is mapped, from its first segment to the end of its last.
struct CodeRange {
  const char* start = nullptr;
  const char* end = nullptr;
  bool Contains(const void* address) const { return address >= start && address < end; }
};

}  // namespace rt
