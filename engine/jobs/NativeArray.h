#pragma once
#include <atomic>
#include <cstring>
#include <span>
#include <type_traits>

namespace rt {

// How long memory is meant to live: within one call, until some jobs are complete, or for as long as its owner likes.
// Memory of every kind is freed by its owner.
enum class Allocator { None, Temp, TempJob, Persistent };
enum class NativeArrayOptions { UninitializedMemory = 0, ClearMemory = 1 };

// Raw memory, never null. Any thread may call these.
void* NativeAllocate(size_t bytes, size_t alignment, Allocator allocator);
void NativeFree(void* memory, Allocator allocator);

// Adds to a counter that jobs share, and returns what it held before.
inline int AtomicAdd(int& counter, int amount) {
  return std::atomic_ref(counter).fetch_add(amount, std::memory_order_relaxed);
}

namespace detail {
[[noreturn]] void RefuseIndex(int index, int length);
}
// Throws an IndexOutOfRangeException unless `count` elements from `start` on lie within `length`.
void CheckRange(int64_t start, int64_t count, int64_t length);

// Elements of a fixed number in raw memory, for jobs. Like a pointer, a copy shares the elements and a const one can
// still write them. Exactly one of the copies is disposed; the others must not be used after that.
template <class T>
class NativeArray {
  static_assert(std::is_trivially_copyable_v<T>);

 public:
  NativeArray() = default;
  NativeArray(int length, Allocator allocator, NativeArrayOptions options = NativeArrayOptions::ClearMemory)
      : _length(length), _allocator(allocator) {
    CheckRange(0, length, length);
    _data = static_cast<T*>(NativeAllocate(sizeof(T) * length, alignof(T), allocator));
    if (options == NativeArrayOptions::ClearMemory) std::memset(static_cast<void*>(_data), 0, sizeof(T) * length);
  }
  // Copies the elements into new memory.
  NativeArray(std::span<const T> elements, Allocator allocator)
      : NativeArray(static_cast<int>(elements.size()), allocator, NativeArrayOptions::UninitializedMemory) {
    if (!elements.empty()) std::memcpy(_data, elements.data(), elements.size_bytes());
  }

  bool IsCreated() const { return _data; }
  int GetLength() const { return _length; }
  // Frees the memory. It does nothing to an array that is not created.
  void Dispose() {
    NativeFree(_data, _allocator);
    *this = {};
  }

  // Throws an IndexOutOfRangeException outside the array; data() is the way without checks.
  T& operator[](int index) const {
    if (static_cast<unsigned>(index) >= static_cast<unsigned>(_length)) detail::RefuseIndex(index, _length);
    return _data[index];
  }
  T* data() const { return _data; }
  size_t size() const { return _length; }
  T* begin() const { return _data; }
  T* end() const { return _data + _length; }

 private:
  T* _data = nullptr;
  int _length = 0;
  Allocator _allocator = Allocator::None;
};

// A native array that is disposed when its scope ends. Jobs take it as a plain NativeArray, and are complete by then.
template <class T>
class ScopedArray : public NativeArray<T> {
 public:
  explicit ScopedArray(int length, NativeArrayOptions options = NativeArrayOptions::ClearMemory)
      : NativeArray<T>(length, Allocator::TempJob, options) {}
  explicit ScopedArray(NativeArray<T> owned) : NativeArray<T>(owned) {}
  ScopedArray(const ScopedArray&) = delete;
  ScopedArray& operator=(const ScopedArray&) = delete;
  ~ScopedArray() { this->Dispose(); }
  // Hands the memory to the caller, who disposes it.
  NativeArray<T> Keep() { return std::exchange<NativeArray<T>>(*this, {}); }
};

// A view of a range of a native array, or of one member of each of its elements. It owns nothing.
template <class T>
class NativeSlice {
 public:
  NativeSlice() = default;
  NativeSlice(const NativeArray<T>& array) : NativeSlice(array, 0, array.GetLength()) {}
  NativeSlice(const NativeArray<T>& array, int start, int length) : _length(length) {
    CheckRange(start, length, array.GetLength());
    _first = reinterpret_cast<std::byte*>(array.data() + start);
  }
  // Views the U that lies `byteOffset` bytes into each element.
  template <class U>
  NativeSlice<U> WithStride(int byteOffset) const {
    CheckRange(byteOffset, sizeof(U), sizeof(T));
    NativeSlice<U> members;
    members._first = _first ? _first + byteOffset : nullptr;
    members._stride = _stride;
    members._length = _length;
    return members;
  }

  int GetLength() const { return _length; }
  // The distance from one element to the next, in bytes.
  int GetStride() const { return _stride; }
  T* GetPointer() const { return reinterpret_cast<T*>(_first); }
  T& operator[](int index) const {
    if (static_cast<unsigned>(index) >= static_cast<unsigned>(_length)) detail::RefuseIndex(index, _length);
    return *reinterpret_cast<T*>(_first + static_cast<size_t>(index) * _stride);
  }

 private:
  template <class>
  friend class NativeSlice;
  std::byte* _first = nullptr;
  int _stride = sizeof(T), _length = 0;
};

}  // namespace rt
