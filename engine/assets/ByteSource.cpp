#include "engine/assets/ByteSource.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "engine/core/Exception.h"
#include "engine/core/Type.h"
#include "engine/files/Directory.h"
#include "engine/files/FileAddress.h"
#include "engine/files/FileError.h"
#include "engine/files/FileHandle.h"
#include "engine/files/Path.h"
#include "engine/files/ScriptFiles.h"
#include "engine/files/ZipArchive.h"

namespace rt {
namespace {

class FileSource : public ByteSource {
 public:
  // A negative size reaches to the file's end.
  FileSource(const std::string& path, int64_t start, int64_t size)
      : ByteSource(size), _start(start) {
    ScriptFiles::CheckOpening(path, ScriptFiles::Use::Read);
    _file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    struct stat info;
    if (_file < 0 || (size < 0 && fstat(_file, &info) != 0)) ThrowFileError(errno, path);
    if (size < 0 && !S_ISREG(info.st_mode)) ThrowFileError(S_ISDIR(info.st_mode) ? EISDIR : EINVAL, path);
    if (size < 0) _size = info.st_size;
  }

  ByteView Read(int64_t offset, size_t size, Bytes& buffer) const override {
    buffer.resize(size);
    for (size_t done = 0; done < size;) {
      ssize_t count = pread(_file, buffer.data() + done, size - done, _start + offset + int64_t(done));
      if (count < 0 && errno == EINTR) continue;
      if (count < 0) throw IOException(strerror(errno));
      if (count == 0) throw EndOfStreamException("the file has become shorter");
      done += size_t(count);
    }
    return buffer;
  }

 private:
  FileHandle _file;
  int64_t _start;
};

class MemorySource : public ByteSource {
 public:
  explicit MemorySource(Bytes bytes) : ByteSource(int64_t(bytes.size())), _bytes(std::move(bytes)) {}
  ByteView Read(int64_t offset, size_t size, Bytes&) const override {
    if (offset < 0 || offset > _size || size > size_t(_size - offset)) throw EndOfStreamException();
    return {_bytes.data() + offset, size};
  }

 private:
  Bytes _bytes;
};

class StreamSource : public ByteSource {
 public:
  explicit StreamSource(const Ref<Stream>& stream) : ByteSource(stream->GetLength()), _stream(stream) {}
  ~StreamSource() override { _stream->Close(); }
  ByteView Read(int64_t offset, size_t size, Bytes& buffer) const override {
    std::lock_guard guard(_lock);
    buffer.resize(size);
    _stream->SetPosition(offset);
    _stream->ReadExactly(buffer);
    return buffer;
  }

 private:
  Ref<Stream> _stream;
  mutable std::mutex _lock;
};

}  // namespace

std::unique_ptr<ByteSource> ByteSource::Open(const std::string& address) {
  FileAddress file(address);
  if (file.GetEntry().empty()) return std::make_unique<FileSource>(file.GetPath(), 0, -1);
  if (Directory::Exists(file.GetPath())) {
    return std::make_unique<FileSource>(Path::CombineInside(file.GetPath(), file.GetEntry()), 0, -1);
  }
  Ref<Archive> archive = Archive::OpenShared(file.GetPath());
  auto index = archive->Find(file.GetEntry());
  if (!index) throw FileNotFoundException("Could not find '" + file.GetEntry() + "' in '" + file.GetPath() + "'");
  if (auto zip = Cast<ZipArchive>(archive)) {
    if (auto start = zip->GetPlainStart(*index)) {
      return std::make_unique<FileSource>(file.GetPath(), *start, archive->GetEntries()[*index].size);
    }
  }
  return Of(archive->ReadEntry(*index));
}

std::unique_ptr<ByteSource> ByteSource::Of(Bytes bytes) { return std::make_unique<MemorySource>(std::move(bytes)); }

std::unique_ptr<ByteSource> ByteSource::Of(const Ref<Stream>& stream) {
  if (stream->CanSeek()) return std::make_unique<StreamSource>(stream);
  Bytes bytes = stream->ReadToEnd();
  stream->Close();
  return Of(std::move(bytes));
}

}  // namespace rt
