#pragma once
#include <atomic>
#include <functional>

#include "engine/files/Archive.h"
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Task.h"

namespace rt {

// A file that was written while unpacking.
struct UnzippedFileInfo {
  std::string Path;
  int64_t Size = 0;
};

// Unpacks an archive into a folder, on several threads. Existing files are replaced.
//
//   auto unpacker = New<ArchiveUnpacker>(archive, folder);
//   co_await unpacker->Run(token);
class ArchiveUnpacker : public Object {
  RT_LOCAL_OBJECT(ArchiveUnpacker)
  // Gives the path below the folder for the name of an entry, or an empty one to leave the entry out.
  using Placement = std::function<std::string(const std::string& name)>;

  // An IOException for an archive with an entry that would lie outside the folder, or with little that unpacks to very
  // much: nothing of it is written.
  ArchiveUnpacker(Ref<Archive> archive, const std::string& folder, const Placement& place = nullptr);

  // When it ends, in whatever way, no file is being written any more; when it ends well, all are safe from a power cut.
  // With a token that is cancelled already it changes nothing.
  Task<> Run(CancelToken token, int threadCount = 4);
  // Returns the number of files in the archive, not counting folders.
  int32_t GetFileCount() const { return int32_t(_files.size()); }
  // Returns how many files are unpacked so far. Any thread may ask.
  int32_t GetUnpackedCount() const { return _unpacked; }
  // Returns the files in the archive's order.
  const std::vector<UnzippedFileInfo>& GetFiles() const { return _files; }

 private:
  void MakeFolders() const;
  void UnpackNext(const CancelToken& token);
  void Unpack(size_t file, std::vector<uint8_t>& block, const CancelToken& token);

  const Ref<Archive> _archive;
  const std::string _folder;
  std::vector<UnzippedFileInfo> _files;
  std::vector<size_t> _entries;  // of the files
  std::atomic<size_t> _next = 0;
  std::atomic<int32_t> _unpacked = 0;
};

}  // namespace rt
