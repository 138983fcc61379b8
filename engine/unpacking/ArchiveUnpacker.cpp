#include "engine/unpacking/ArchiveUnpacker.h"

#include <set>

#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/tasks/Threads.h"

namespace rt {

static constexpr size_t blockSize = 81920;
// What a game needs never packs that small: an archive that does is to fill the disk.
static constexpr int64_t mostGrowth = 100, harmlessSize = 10'000'000;

ArchiveUnpacker::ArchiveUnpacker(Ref<Archive> archive, const std::string& folder, const Placement& place)
    : _archive(std::move(archive)), _folder(folder) {
  const auto& entries = _archive->GetEntries();
  std::vector<std::string> paths(entries.size());
  // Of several entries for one file the last one counts, however they spell its path.
  std::unordered_map<std::string, size_t> last;
  for (size_t i = 0; i < entries.size(); ++i) {
    if (entries[i].isFolder) continue;
    const std::string name = place ? place(entries[i].name) : entries[i].name;
    if (place && name.empty()) continue;
    paths[i] = Path::CombineInside(folder, name);
    last[Path::GetFullPath(paths[i])] = i;
  }
  int64_t size = 0, packedSize = 0;
  for (size_t i = 0; i < entries.size(); ++i) {
    if (paths[i].empty() || last[Path::GetFullPath(paths[i])] != i) continue;
    _files.push_back({std::move(paths[i])});
    _entries.push_back(i);
    size += entries[i].size;
    packedSize += entries[i].packedSize;
  }
  if (size > harmlessSize && size / mostGrowth > packedSize)
    throw IOException(_archive->GetPath() + " would unpack to " + std::to_string(size) + " bytes");
}

Task<> ArchiveUnpacker::Run(CancelToken token, int threadCount) {
  co_await RunOnWorker([self = Ref(this)] { self->MakeFolders(); }, token);
  std::vector<Task<>> threads;
  for (int i = 0; i < threadCount; ++i)
    threads.push_back(RunOnWorker([self = Ref(this), token] { self->UnpackNext(token); }));
  for (const Task<>& thread : threads) co_await thread.End();
  for (const Task<>& thread : threads) thread.GetResult();
  // Whoever asked notes next that the files are there.
  if (!_files.empty()) co_await RunOnWorker([self = Ref(this)] { Directory::Flush(self->_folder); });
}

void ArchiveUnpacker::MakeFolders() const {
  std::set<std::string> folders;
  for (const UnzippedFileInfo& file : _files) folders.insert(Path::GetDirectoryName(file.Path));
  for (const std::string& folder : folders) Directory::Create(folder);
}

void ArchiveUnpacker::UnpackNext(const CancelToken& token) {
  std::vector<uint8_t> block(blockSize);
  try {
    for (size_t file; (file = _next++) < _files.size(); ++_unpacked) Unpack(file, block, token);
  } catch (...) {
    // The others stop too.
    _next = _files.size();
    throw;
  }
}

void ArchiveUnpacker::Unpack(size_t file, std::vector<uint8_t>& block, const CancelToken& token) {
  token.ThrowIfCancelled();
  UnzippedFileInfo& info = _files[file];
  File::Delete(info.Path);
  auto source = _archive->OpenEntry(_entries[file]);
  auto target = New<FileStream>(info.Path, FileMode::Create, FileAccess::Write);
  while (size_t size = source->Read(block)) {
    token.ThrowIfCancelled();
    target->Write(std::span(block).first(size));
    info.Size += int64_t(size);
  }
  target->Close();
}

}  // namespace rt
