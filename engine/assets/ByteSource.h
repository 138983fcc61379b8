#pragma once
#include <memory>

#include "engine/crypto/Bytes.h"
#include "engine/files/Stream.h"

namespace rt {

// Bytes to read from any place, by several threads at a time: a file or a part of one, a stream, memory.
class ByteSource {
 public:
  virtual ~ByteSource() = default;
  int64_t GetSize() const { return _size; }
  // All that is asked for, or an IOException. What lies in memory is shown where it is, the rest goes into the buffer.
  virtual ByteView Read(int64_t offset, size_t size, Bytes& buffer) const = 0;

  // A path, "file://…" or "jar:file://…!/assets/…". In a package an entry that is not packed is read where it lies.
  static std::unique_ptr<ByteSource> Open(const std::string& address);
  static std::unique_ptr<ByteSource> Of(Bytes bytes);
  // The stream ends with the source.
  static std::unique_ptr<ByteSource> Of(const Ref<Stream>& stream);

 protected:
  explicit ByteSource(int64_t size) : _size(size) {}
  int64_t _size;
};

}  // namespace rt
