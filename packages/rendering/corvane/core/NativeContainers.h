#pragma once
#include "engine/core/Exception.h"
#include "engine/jobs/NativeArray.h"

namespace Corvane {

// Frees a block of native memory. Copies refer to the same block, and exactly one of them is disposed.
class MemoryHandle {
 public:
  MemoryHandle() = default;
  MemoryHandle(void* pointer, rt::Allocator allocator) : m_Pointer(pointer), m_Allocator(allocator) {}
  void Dispose() { rt::NativeFree(std::exchange(m_Pointer, nullptr), m_Allocator); }

 private:
  void* m_Pointer = nullptr;
  rt::Allocator m_Allocator = rt::Allocator::None;
};

// Packs records of several types one behind the other into the slots of an array. A push that fails writes nothing.
//
//   builder.Bind(vectors).Push(viewMatrix).Push(cameraPosition);
template <class T>
class NativeArrayBuilder {
 public:
  NativeArrayBuilder& Bind(rt::NativeArray<T> datas) {
    m_Datas = datas;
    m_Index = 0;
    return *this;
  }
  template <class M>
  NativeArrayBuilder& Push(const M& value) {
    return Write(&value, 1);
  }
  template <class M>
  NativeArrayBuilder& Push(const std::vector<M>& values) {
    return Push(values, 0, static_cast<int>(values.size()));
  }
  template <class M>
  NativeArrayBuilder& Push(const std::vector<M>& values, int index, int count) {
    rt::CheckRange(index, count, values.size());
    return Write(values.data() + index, count);
  }

 private:
  template <class M>
  NativeArrayBuilder& Write(const M* values, int count) {
    static_assert(std::is_trivially_copyable_v<M>);
    if (sizeof(M) % m_Size != 0) throw rt::ArgumentException("Type not match.");
    size_t slots = sizeof(M) / m_Size * count;
    rt::CheckRange(m_Index, slots, m_Datas.GetLength());
    if (count > 0) std::memcpy(static_cast<void*>(m_Datas.data() + m_Index), values, sizeof(M) * count);
    m_Index += static_cast<int>(slots);
    return *this;
  }

  static constexpr size_t m_Size = sizeof(T);
  rt::NativeArray<T> m_Datas;
  int m_Index = 0;
};

// Walks a range of an array that somebody else owns:  for (int value; iterator.Next(value);) ...
template <class T>
class NativeIterator {
 public:
  NativeIterator() = default;
  NativeIterator(rt::NativeArray<T> values, int start, int end)
      : m_StartIndex(start), m_CurrentIndex(start), m_EndIndex(end), m_Values(values) {}

  // At the end it returns false and a zeroed value.
  bool Next(T& value) {
    bool hasMore = m_CurrentIndex < m_EndIndex;
    value = hasMore ? m_Values.data()[m_CurrentIndex++] : T{};
    return hasMore;
  }
  void Reset() { m_CurrentIndex = m_StartIndex; }

 private:
  int m_StartIndex = 0, m_CurrentIndex = 0, m_EndIndex = 0;
  rt::NativeArray<T> m_Values;
};

}  // namespace Corvane
