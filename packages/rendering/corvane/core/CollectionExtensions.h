#pragma once
#include "engine/core/Exception.h"
#include "engine/jobs/NativeArray.h"
#include "engine/math/Random.h"

// Helpers for ordinary arrays, lists and bytes. A place outside one is an IndexOutOfRangeException.
namespace Corvane {

namespace UnsafeExtension {
// Reads the first bytes of the value as another type.
template <class TTo, class TFrom>
TTo Cast(const TFrom& value) {
  static_assert(sizeof(TTo) <= sizeof(TFrom));
  TTo result;
  std::memcpy(static_cast<void*>(&result), &value, sizeof(TTo));
  return result;
}
}  // namespace UnsafeExtension

namespace GenericArrayExtension {
// Shuffles the elements from `start` to before `end`.
template <class T>
void Random(std::vector<T>& values, int start, int end) {
  if (start < end) rt::CheckRange(start, int64_t{end} - start, values.size());
  for (int i = start; i < end; ++i) std::swap(values[i], values[rt::Random::Range(i, end)]);
}
template <class T>
void Random(std::vector<T>& values, int start = 0) {
  Random(values, start, static_cast<int>(values.size()));
}

// Sees the array, from element `offset` on, as packed records of type M, and returns one of them.
template <class M, class T>
M& GetData(std::vector<T>& values, int offset, int index) {
  rt::CheckRange(offset, 0, values.size());
  rt::CheckRange(index, 1, (values.size() - offset) * sizeof(T) / sizeof(M));
  return reinterpret_cast<M*>(values.data() + offset)[index];
}
template <class M, class T>
M& GetData(std::vector<T>& values, int index) {
  if (index < 0 || (size_t(index) + 1) * sizeof(M) > values.size() * sizeof(T)) {
    throw rt::IndexOutOfRangeException(fmt::format("index({}) and size({}) was out of range length({}) and size({})",
                                                   index, sizeof(M), values.size(), sizeof(T)));
  }
  return reinterpret_cast<M*>(values.data())[index];
}
}  // namespace GenericArrayExtension

namespace Vector4ArrayExtension {
using GenericArrayExtension::GetData;
}

namespace ListExtension {
using GenericArrayExtension::Random;

template <class T>
void Swap(std::vector<T>& list, int index0, int index1) {
  for (int index : {index0, index1}) rt::CheckRange(index, 1, list.size());
  std::swap(list[index0], list[index1]);
}
// The last element takes the place of the removed one.
template <class T>
void UnorderRemoveAt(std::vector<T>& list, int index) {
  Swap(list, index, static_cast<int>(list.size()) - 1);
  list.pop_back();
}
// Searches groups of `step` elements that are sorted by their first one. Returns the group's index, or the complement
// of the index at which it would stand.
template <class T>
int BinarySearch(const std::vector<T>& list, const std::type_identity_t<T>& value, int step) {
  int low = 0, high = step > 0 ? static_cast<int>(list.size()) / step - 1 : -1;
  while (low <= high) {
    int middle = low + (high - low) / 2;
    auto order = value <=> list[middle * step];
    if (order == 0) return middle;
    order < 0 ? high = middle - 1 : low = middle + 1;
  }
  return ~low;
}
}  // namespace ListExtension

namespace ByteArrayExtension {
// Writes the value at the byte `index` and returns its size.
template <class T>
int CopyFrom(std::span<uint8_t> bytes, const T& value, int index) {
  rt::CheckRange(index, sizeof(T), bytes.size());
  std::memcpy(bytes.data() + index, &value, sizeof(T));
  return sizeof(T);
}
template <class T>
T Convert(std::span<const uint8_t> bytes, int offset) {
  rt::CheckRange(offset, sizeof(T), bytes.size());
  T value;
  std::memcpy(static_cast<void*>(&value), bytes.data() + offset, sizeof(T));
  return value;
}
// These two copy as many bytes as the smaller side has. The elements are an ordinary or a native array.
void CopyFrom(std::span<uint8_t> bytes, const auto& elements) {
  size_t count = std::min(bytes.size(), elements.size() * sizeof(*elements.data()));
  std::copy_n(reinterpret_cast<const uint8_t*>(elements.data()), count, bytes.data());
}
void CopyTo(std::span<const uint8_t> bytes, auto& elements) {
  CopyFrom({reinterpret_cast<uint8_t*>(elements.data()), elements.size() * sizeof(*elements.data())}, bytes);
}
}  // namespace ByteArrayExtension

}  // namespace Corvane
