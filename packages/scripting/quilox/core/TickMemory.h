#pragma once
#include <array>
#include <cstdint>

#include "engine/core/Object.h"

namespace Quillfox {

// The places in memory that a unit's tick is expected to read. They hang on each other, from the unit through its
// instruction to the variables and their sources, and with thousands of units the processor would wait for each in
// turn: so the runner asks for them all a few units ahead. Nothing is read through these addresses, and one that is out
// of date does no harm.
class TickMemory {
 public:
  TickMemory() { _distances.fill(int32_t(-kFar)); }
  // Notes where these fields lie. Once it is full, further ones are dropped.
  template <class... T>
  void Add(const T&... fields) {
    (AddAddress(&fields), ...);
  }
  void AddAddress(const void* address) {
    const intptr_t line = reinterpret_cast<intptr_t>(address) / kCacheLine * kWordsPerLine;
    if (_count == 0) _firstLine = line;
    const intptr_t distance = line - _firstLine;
    if (_count == _distances.size() || distance < -kFar || distance >= kFar) return;
    const auto note = int32_t(distance - kFar);
    for (uint8_t i = 0; i < _count; ++i) {
      if (_distances[i] == note) return;
    }
    _distances[_count++] = note;
  }
  // Notes all of an object whose fields are private.
  template <class T>
  void AddWhole(const T& object) {
    const char* start = reinterpret_cast<const char*>(&object);
    for (size_t offset = 0; offset < sizeof object; offset += kCacheLine) AddAddress(start + offset);
    AddAddress(start + sizeof object - 1);
  }
  // Notes the head of an object that the tick takes a Ref to: its counts lie right in front of it.
  void AddHeld(const rt::Object* object) {
    if (!object) return;
    AddAddress(reinterpret_cast<const char*>(object) - sizeof(rt::detail::Counts));
    AddAddress(object + 1);
  }

  // Asks for an object that lies in a row of its kind.
  template <class T>
  static void Prefetch(const T& object) {
    for (size_t offset = 0; offset < sizeof object; offset += kCacheLine)
      __builtin_prefetch(reinterpret_cast<const char*>(&object) + offset);
  }
  // Always as many: the processor would guess the end of a loop wrongly whose length differs from unit to unit, and that
  // takes longer than to ask for the first line again.
  void Prefetch() const {
    const auto* start = reinterpret_cast<const int64_t*>((_firstLine + kFar) * kWord);
    for (int32_t distance : _distances) __builtin_prefetch(start + distance);
  }

 private:
  static constexpr intptr_t kCacheLine = 64, kWord = sizeof(int64_t), kWordsPerLine = kCacheLine / kWord;
  static constexpr intptr_t kFar = intptr_t{1} << 30;

  // The cache lines are kept as distances from the first, in words, which takes half the room of addresses. Less kFar
  // they are all negative: two positive numbers side by side can look like an address in a game's code, which could
  // then not be unloaded.
  intptr_t _firstLine = 0;
  uint8_t _count = 0;
  std::array<int32_t, 27> _distances;  // no padding behind it
};

// An instruction or a value source whose step reads more than its variables and its own head, such as a child.
class IStepMemory : public rt::Interface {
  RT_INTERFACE(IStepMemory)
  // Notes what a step reads. It must change nothing, and so cannot ask a variable for its value.
  virtual void NoteStepMemory(TickMemory& memory) = 0;
};

}  // namespace Quillfox
