#pragma once
#include "engine/files/Stream.h"

namespace rt {

// A stream over bytes in memory, which grows as it is written.
class MemoryStream : public Stream {
  RT_LOCAL_OBJECT(MemoryStream, Stream)
  MemoryStream() = default;
  explicit MemoryStream(std::vector<uint8_t> bytes) : _bytes(std::move(bytes)) {}

  const std::vector<uint8_t>& GetBytes() const { return _bytes; }
  std::vector<uint8_t> TakeBytes();

  bool CanRead() const override { return true; }
  bool CanWrite() const override { return true; }
  bool CanSeek() const override { return true; }
  int64_t GetLength() const override { return static_cast<int64_t>(_bytes.size()); }
  void SetLength(int64_t length) override;
  int64_t GetPosition() const override { return _position; }
  void SetPosition(int64_t position) override;
  size_t Read(std::span<uint8_t> buffer) override;
  void Write(std::span<const uint8_t> bytes) override;

 private:
  std::vector<uint8_t> _bytes;
  int64_t _position = 0;
};

}  // namespace rt
