#pragma once
#include <cstdint>
#include <cstring>

namespace rt {

// The function that a virtual call would reach, read from the object's table of virtual functions as the C++ ABI of all
// our platforms lays it out. It tells whether a class overrides a callback, whatever its visibility there, without the
// class having to say so.
template <class C, class R, class... A>
const void* VirtualTarget(const C& object, R (C::*method)(A...)) {
  struct {
    uintptr_t place;
    ptrdiff_t adjustment;
  } parts;
  static_assert(sizeof parts == sizeof method);
  std::memcpy(&parts, &method, sizeof parts);
#if defined(__aarch64__) || defined(__arm__)
  uintptr_t offset = parts.place;
#else
  uintptr_t offset = parts.place - 1;
#endif
  const char* table;
  std::memcpy(&table, static_cast<const void*>(&object), sizeof table);
  const void* function;
  std::memcpy(&function, table + offset, sizeof function);
  return function;
}

}  // namespace rt
