#include "engine/files/Stream.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"

namespace rt {

RT_CLASS(Stream);

int64_t Stream::GetLength() const { throw NotSupportedException("This stream does not know its length"); }
void Stream::SetLength(int64_t) { throw NotSupportedException("This stream's length is fixed"); }
int64_t Stream::GetPosition() const { throw NotSupportedException("This stream has no position"); }
void Stream::SetPosition(int64_t) { throw NotSupportedException("This stream cannot seek"); }
size_t Stream::Read(std::span<uint8_t>) { throw NotSupportedException("This stream cannot be read"); }
void Stream::Write(std::span<const uint8_t>) { throw NotSupportedException("This stream cannot be written"); }

int64_t Stream::Seek(int64_t offset, SeekOrigin origin) {
  int64_t start = origin == SeekOrigin::Begin ? 0 : origin == SeekOrigin::Current ? GetPosition() : GetLength();
  int64_t position;
  if (__builtin_add_overflow(start, offset, &position) || position < 0)
    throw IOException("A position before the start of a stream was asked for");
  SetPosition(position);
  return position;
}

void Stream::ReadExactly(std::span<uint8_t> buffer) {
  while (!buffer.empty()) {
    size_t count = Read(buffer);
    if (count == 0) throw EndOfStreamException("The stream ended " + std::to_string(buffer.size()) + " bytes early");
    buffer = buffer.subspan(count);
  }
}

std::vector<uint8_t> Stream::ReadToEnd() {
  std::vector<uint8_t> bytes;
  if (CanSeek()) bytes.resize(static_cast<size_t>(std::max<int64_t>(GetLength() - GetPosition(), 0)));
  size_t filled = 0;
  while (true) {
    if (filled == bytes.size()) {
      // Most streams end here; one byte more tells.
      uint8_t next;
      if (Read({&next, 1}) == 0) return bytes;
      bytes.resize(std::max<size_t>(filled * 2, 4096));
      bytes[filled++] = next;
    }
    size_t count = Read(std::span(bytes).subspan(filled));
    filled += count;
    if (count == 0) {
      bytes.resize(filled);
      return bytes;
    }
  }
}

void Stream::CopyTo(Stream& target, size_t bufferSize) {
  std::vector<uint8_t> buffer(bufferSize);
  while (size_t count = Read(buffer)) target.Write(std::span(buffer).first(count));
}

}  // namespace rt
