#pragma once
#include <span>

#include "engine/core/Exception.h"
#include "engine/tasks/Pools.h"

namespace SimFS {

// Owns an array of the shared pool until it is disposed or destroyed. With exactSize it shows only the elements that
// were asked for, otherwise the whole array, which may be longer.
template <class T>
class BufferHolder {
 public:
  BufferHolder() = default;
  BufferHolder(int minSize, bool exactSize) : _count(minSize), _exactSize(exactSize) {
    if (minSize < 1) throw rt::ArgumentException("minSize");
    _buffer = rt::ArrayPool<T>::Rent(minSize);
  }
  BufferHolder(BufferHolder&&) = default;
  BufferHolder& operator=(BufferHolder other) noexcept {
    _buffer.swap(other._buffer);
    _begin = other._begin;
    _count = other._count;
    _exactSize = other._exactSize;
    return *this;
  }
  ~BufferHolder() {
    if (IsValid()) Dispose();
  }

  bool IsValid() const { return !_buffer.empty(); }
  int GetLength() const { return static_cast<int>(GetSpan().size()); }
  std::span<T> GetRaw() { return _buffer; }
  std::span<T> GetSpan() { return InUse(std::span(_buffer)); }
  std::span<const T> GetSpan() const { return InUse(std::span(_buffer)); }

  // Hands the array over to a holder of the given part, which is counted in the whole array.
  BufferHolder Slice(int begin, int count) {
    if (begin < 0 || begin >= std::ssize(_buffer)) throw rt::ArgumentOutOfRangeException("begin");
    if (count < 0 || count > std::ssize(_buffer) - begin) throw rt::ArgumentOutOfRangeException("count");
    _begin = begin;
    _count = count;
    return std::move(*this);
  }
  void Dispose() {
    if (!IsValid()) throw rt::ObjectDisposedException("BufferHolder");
    rt::ArrayPool<T>::Return(std::move(_buffer));
  }

 private:
  auto InUse(auto whole) const { return _exactSize && IsValid() ? whole.subspan(_begin, _count) : whole; }

  std::vector<T> _buffer;
  int _begin = 0, _count = 0;
  bool _exactSize = false;
};

}  // namespace SimFS
