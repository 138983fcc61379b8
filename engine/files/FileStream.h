#pragma once
#include <string>

#include "engine/files/FileHandle.h"
#include "engine/files/Stream.h"

namespace rt {

enum class FileMode {
  Open,          // must exist
  OpenOrCreate,  // kept when it exists
  Create,        // emptied when it exists
  CreateNew,     // must not exist
  Append,        // kept when it exists; every write goes to the end
};
enum class FileAccess { Read, Write, ReadWrite };
// Nobody, in this process or another, can open, delete or replace a file while it is held exclusively: they get an
// IOException that speaks of sharing.
enum class FileSharing { Shared, Exclusive };

// An open file, unbuffered. One thread at a time.
class FileStream : public Stream {
  RT_LOCAL_OBJECT(FileStream, Stream)
  // With writeThrough every write returns only when the bytes are on the disk.
  FileStream(const std::string& path, FileMode mode, FileAccess access, FileSharing sharing = FileSharing::Shared,
             bool writeThrough = false);

  const std::string& GetPath() const { return _path; }
  bool CanRead() const override { return _file >= 0 && _access != FileAccess::Write; }
  bool CanWrite() const override { return _file >= 0 && _access != FileAccess::Read; }
  bool CanSeek() const override { return _file >= 0; }
  int64_t GetLength() const override;
  void SetLength(int64_t length) override;
  int64_t GetPosition() const override { return _position; }
  void SetPosition(int64_t position) override;
  size_t Read(std::span<uint8_t> buffer) override;
  void Write(std::span<const uint8_t> bytes) override;
  // Waits until everything written has reached the disk, not only the system's memory.
  void FlushToDisk();
  void Close() override { _file = {}; }

 private:
  void CheckOpen() const;
  std::string _path;
  FileHandle _file;
  FileAccess _access;
  bool _append;
  int64_t _position = 0;
};

}  // namespace rt
