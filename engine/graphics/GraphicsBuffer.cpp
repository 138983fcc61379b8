/*
 * Queues copies of the bytes written to a buffer until TakeWrites() hands them over.
 */
#include "engine/graphics/GraphicsBuffer.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"

namespace rt {

GraphicsBuffer::GraphicsBuffer(Target target, int count, int stride) : _target(target), _count(count), _stride(stride) {
  if (count < 1) throw ArgumentOutOfRangeException("count");
  if (stride < 1) throw ArgumentOutOfRangeException("stride");
}

void GraphicsBuffer::CheckRange(size_t byteOffset, size_t size) const {
  // Subtracts because a sum could wrap around. With 64 bytes, 8 at offset 60 are refused, as 8 >
  // 4.
  if (byteOffset > GetSize() || size > GetSize() - byteOffset) throw ArgumentOutOfRangeException("byteOffset");
}

void GraphicsBuffer::SetBytes(std::span<const uint8_t> bytes, size_t byteOffset) {
  CheckRange(byteOffset, bytes.size());
  // A write of full size can only start at 0, so it covers all earlier ones.
  if (bytes.size() == GetSize()) _writes.clear();
  _writes.push_back({byteOffset, {bytes.begin(), bytes.end()}});
}

RT_CLASS(GraphicsBuffer, RT_BASES(GraphicsResource));

}  // namespace rt
