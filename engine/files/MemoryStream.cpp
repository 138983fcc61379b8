#include "engine/files/MemoryStream.h"

#include "engine/core/Exception.h"
#include "engine/core/Type.h"

namespace rt {

std::vector<uint8_t> MemoryStream::TakeBytes() {
  _position = 0;
  return std::exchange(_bytes, {});
}

void MemoryStream::SetLength(int64_t length) {
  if (length < 0) throw ArgumentOutOfRangeException("length");
  _bytes.resize(static_cast<size_t>(length));
  _position = std::min(_position, length);
}

void MemoryStream::SetPosition(int64_t position) {
  if (position < 0) throw ArgumentOutOfRangeException("position");
  _position = position;
}

size_t MemoryStream::Read(std::span<uint8_t> buffer) {
  size_t start = std::min(static_cast<size_t>(_position), _bytes.size());
  size_t count = std::min(buffer.size(), _bytes.size() - start);
  std::copy_n(_bytes.begin() + start, count, buffer.begin());
  _position += static_cast<int64_t>(count);
  return count;
}

void MemoryStream::Write(std::span<const uint8_t> bytes) {
  size_t end = static_cast<size_t>(_position) + bytes.size();
  if (end > _bytes.size()) _bytes.resize(end);
  std::copy(bytes.begin(), bytes.end(), _bytes.begin() + _position);
  _position = static_cast<int64_t>(end);
}

}  // namespace rt
