#pragma once
#include <span>
#include <vector>

#include "engine/graphics/GraphicsResource.h"

namespace rt {

// Memory on the device for shaders: constants, structured records or indices. The content lives there alone; what is
// written here waits until the device next uses the buffer.
class GraphicsBuffer : public GraphicsResource {
  RT_OBJECT(GraphicsBuffer)
  enum class Target : uint8_t { Constant, Structured, Index };

  // Stride is the size of one element in bytes.
  GraphicsBuffer(Target target, int count, int stride);

  Target GetTarget() const { return _target; }
  int GetCount() const { return _count; }
  int GetStride() const { return _stride; }
  size_t GetSize() const { return static_cast<size_t>(_count) * _stride; }

  template <class T>
  void SetData(std::span<const T> elements, size_t byteOffset = 0) {
    SetBytes({reinterpret_cast<const uint8_t*>(elements.data()), elements.size_bytes()}, byteOffset);
  }
  template <class T>
  void SetData(const std::vector<T>& elements, size_t byteOffset = 0) {
    SetData(std::span<const T>(elements), byteOffset);
  }
  void SetBytes(std::span<const uint8_t> bytes, size_t byteOffset = 0);
  // ArgumentOutOfRangeException for what would lie outside the buffer.
  void CheckRange(size_t byteOffset, size_t size) const;

  // For the device: what waits to be written, in order.
  struct Write {
    size_t offset;
    std::vector<uint8_t> bytes;
  };
  std::vector<Write> TakeWrites() { return std::exchange(_writes, {}); }

 private:
  const Target _target;
  const int _count, _stride;
  std::vector<Write> _writes;
};

}  // namespace rt
