#pragma once
#include <cstdint>
#include <span>
#include <vector>

#include "engine/core/Object.h"

namespace rt {

enum class SeekOrigin { Begin, Current, End };

// A row of bytes to read or write: a file, memory, an archive's entry, an answer that still arrives. What a kind cannot
// do throws a NotSupportedException.
class Stream : public Object {
  RT_OBJECT(Stream)

  virtual bool CanRead() const { return false; }
  virtual bool CanWrite() const { return false; }
  virtual bool CanSeek() const { return false; }

  virtual int64_t GetLength() const;
  virtual void SetLength(int64_t length);
  virtual int64_t GetPosition() const;
  virtual void SetPosition(int64_t position);
  int64_t Seek(int64_t offset, SeekOrigin origin);

  // Gives at least one byte unless the end is reached, and may give fewer than there is room for.
  virtual size_t Read(std::span<uint8_t> buffer);
  virtual void Write(std::span<const uint8_t> bytes);
  virtual void Flush() {}
  // A closed stream is no longer used; closing twice is allowed. Streams that nobody closed end with their last Ref.
  virtual void Close() {}

  // Fills the whole buffer or throws an EndOfStreamException.
  void ReadExactly(std::span<uint8_t> buffer);
  // From the position to the end.
  std::vector<uint8_t> ReadToEnd();
  void CopyTo(Stream& target, size_t bufferSize = 81920);
};

}  // namespace rt
