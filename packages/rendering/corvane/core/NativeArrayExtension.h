#pragma once
#include "engine/math/SeededRandom.h"
#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/core/NativeContainers.h"

// Sizing, copying and shuffling of native arrays. A range that leaves its array is an IndexOutOfRangeException, and
// nothing has changed then.
namespace Corvane::NativeArrayExtension {

template <class... T>
void Release(rt::NativeArray<T>&... arrays) {
  (arrays.Dispose(), ...);
}

// These two check nothing.
template <class T>
T& RefValue(const rt::NativeArray<T>& array, int index) {
  return array.data()[index];
}
template <class T>
T* Pointer(const rt::NativeArray<T>& array) {
  return array.data();
}

template <class T>
void Copy(const rt::NativeArray<T>& source, const rt::NativeArray<T>& destination, int sourceIndex,
          int destinationIndex, int count) {
  if (count <= 0) return;
  rt::CheckRange(sourceIndex, count, source.GetLength());
  rt::CheckRange(destinationIndex, count, destination.GetLength());
  std::memmove(destination.data() + destinationIndex, source.data() + sourceIndex, sizeof(T) * count);
}
template <class T>
void Copy(const rt::NativeArray<T>& source, const rt::NativeArray<T>& destination) {
  Copy(source, destination, 0, 0, source.GetLength());
}

// Gives the array exactly this length, without keeping its contents, and tells whether it had another.
template <class T>
bool Ensure(rt::NativeArray<T>& array, int length, rt::Allocator allocator,
            rt::NativeArrayOptions options = rt::NativeArrayOptions::ClearMemory) {
  if (array.GetLength() == length) return false;
  std::exchange(array, length > 0 ? rt::NativeArray<T>(length, allocator, options) : rt::NativeArray<T>()).Dispose();
  return true;
}

// Grows a shorter array to this length and tells whether it did. The elements are kept unless `ignore` is set.
template <class T>
bool Expand(rt::NativeArray<T>& array, int length, rt::Allocator allocator,
            rt::NativeArrayOptions options = rt::NativeArrayOptions::ClearMemory, bool ignore = false) {
  if (array.GetLength() >= length) return false;
  rt::NativeArray<T> grown(length, allocator, options);
  if (!ignore) Copy(array, grown);
  std::exchange(array, grown).Dispose();
  return true;
}

// Appends to an array of which `count` elements are in use, and grows it when it is full.
template <class T>
void Add(rt::NativeArray<T>& array, int& count, std::type_identity_t<T> value, rt::Allocator allocator) {
  int capacity = array.GetLength();
  rt::CheckRange(0, count, capacity);
  if (count == capacity)
    Expand(array, capacity + (capacity < 10 ? 4 : capacity / 2), allocator, rt::NativeArrayOptions::UninitializedMemory);
  array[count++] = value;
}

template <class T>
void Clear(const rt::NativeArray<T>& array) {
  if (array.GetLength() > 0) std::memset(static_cast<void*>(array.data()), 0, sizeof(T) * array.size());
}

template <class T>
void SwapElement(const rt::NativeArray<T>& array, int index0, int index1) {
  std::swap(array[index0], array[index1]);
}
template <class T>
void SwapElements(const rt::NativeArray<T>& array, int index0, int index1, int count) {
  if (count <= 0) return;
  rt::CheckRange(index0, count, array.GetLength());
  rt::CheckRange(index1, count, array.GetLength());
  for (int k = 0; k < count; ++k) SwapElement(array, index0 + k, index1 + k);
}

// Shuffles, alike for equal seeds. Seed 0 changes nothing.
template <class T>
void Random(const rt::NativeArray<T>& array, uint32_t seed) {
  rt::SeededRandom random(seed);
  for (int i = 0, n = array.GetLength(); i < n; ++i)
    SwapElement(array, i, std::min(static_cast<int>(float(n - i) * random.NextFloat() + float(i)), n - 1));
}

// The handle takes over the duty of freeing the array.
template <class T>
MemoryHandle CreateHandle(const rt::NativeArray<T>& array, rt::Allocator allocator) {
  return {array.data(), allocator};
}

struct CopyJob {
  const std::byte* source;
  std::byte* destination;
  int64_t totalBytes, bytesPerJob;
  void Execute(int i) const {
    int64_t start = i * bytesPerJob;
    if (start < totalBytes) std::memcpy(destination + start, source + start, std::min(bytesPerJob, totalBytes - start));
  }
};

template <class T>
rt::JobHandle CopyAsync(const rt::NativeArray<T>& source, const rt::NativeArray<T>& destination, int sourceIndex,
                        int destinationIndex, int count, const rt::JobHandle& dependency = {}) {
  if (count <= 0) return dependency;
  rt::CheckRange(sourceIndex, count, source.GetLength());
  rt::CheckRange(destinationIndex, count, destination.GetLength());
  int slices = ApplicationInfo::GetProcessorCount();
  int64_t bytes = sizeof(T) * count;
  CopyJob job{reinterpret_cast<const std::byte*>(source.data() + sourceIndex),
              reinterpret_cast<std::byte*>(destination.data() + destinationIndex), bytes, bytes / slices + 1};
  return rt::ScheduleParallel(job, slices, 1, dependency);
}
template <class T>
rt::JobHandle CopyAsync(const rt::NativeArray<T>& source, const rt::NativeArray<T>& destination,
                        const rt::JobHandle& dependency = {}) {
  return CopyAsync(source, destination, 0, 0, source.GetLength(), dependency);
}

template <class T>
struct SetJob {
  rt::NativeArray<T> array;
  int startIndex;
  T value;
  void Execute(int i) const { array.data()[startIndex + i] = value; }
};

template <class T>
rt::JobHandle SetValuesAsync(const rt::NativeArray<T>& array, int startIndex, int count, std::type_identity_t<T> value,
                             const rt::JobHandle& dependency = {}) {
  rt::CheckRange(startIndex, std::max(count, 0), array.GetLength());
  return Core::ScheduleParallel(SetJob<T>{array, startIndex, value}, count, dependency);
}

}  // namespace Corvane::NativeArrayExtension

namespace Corvane::NativeSliceExtension {

// Steps by the size of an element, so it is for dense slices alone. It checks nothing.
template <class T>
T& RefValue(const rt::NativeSlice<T>& slice, int index) {
  return slice.GetPointer()[index];
}

}  // namespace Corvane::NativeSliceExtension
