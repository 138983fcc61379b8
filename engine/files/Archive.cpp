#include "engine/files/Archive.h"

#include <sys/stat.h>

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/files/ScriptFiles.h"
#include "engine/files/ZipArchive.h"

namespace rt {

RT_CLASS(Archive);

namespace {

// A folder mounted in place of a zip file. Its list is that of the moment it was opened.
class FolderArchive : public Archive {
  RT_LOCAL_OBJECT(FolderArchive, Archive)
  using Archive::OpenEntry;
  explicit FolderArchive(const std::string& path) : Archive(path) {
    std::vector<ArchiveEntry> entries;
    for (const std::string& file : Directory::GetFiles(path, "*", Directory::Search::AllBelow)) {
      int64_t size = File::GetSize(file);
      entries.push_back({file.substr(path.size() + !path.ends_with('/')), false, size, size});
    }
    SetEntries(std::move(entries));
  }
  Ref<Stream> OpenEntry(size_t index) const override {
    const ScriptFiles::OwnWork work(_isOwnWork);
    return File::OpenRead(Path::Combine(GetPath(), EntryAt(index).name));
  }

 private:
  // Whoever has opened a folder of his own may read it later, as with an open file.
  const bool _isOwnWork = ScriptFiles::OwnWork::IsGoingOn();
};

struct Shared {
  Ref<Archive> archive;
  struct stat info;
};
constexpr size_t MaxShared = 16;
std::mutex sharedLock;
std::deque<Shared> shared;

bool SameFile(const struct stat& a, const struct stat& b) {
  return a.st_dev == b.st_dev && a.st_ino == b.st_ino && a.st_size == b.st_size &&
         a.st_mtim.tv_sec == b.st_mtim.tv_sec && a.st_mtim.tv_nsec == b.st_mtim.tv_nsec;
}

}  // namespace

Ref<Archive> Archive::Open(const std::string& path) {
  if (Directory::Exists(path)) return New<FolderArchive>(path);
  return New<ZipArchive>(path);
}

Ref<Archive> Archive::OpenShared(const std::string& path) {
  ScriptFiles::CheckOpening(path, ScriptFiles::Use::Read);
  struct stat info;
  // What is missing or a folder is not worth keeping; Open tells what is wrong.
  if (stat(path.c_str(), &info) != 0 || S_ISDIR(info.st_mode)) return Open(path);
  std::lock_guard lock(sharedLock);
  auto known =
      std::ranges::find(shared, path, [](const Shared& one) -> const std::string& { return one.archive->GetPath(); });
  if (known != shared.end() && SameFile(known->info, info)) return known->archive;
  if (known != shared.end()) shared.erase(known);
  Ref<Archive> archive = Open(path);
  if (shared.size() == MaxShared) shared.pop_front();
  shared.push_back({archive, info});
  return archive;
}

void Archive::CloseShared() {
  std::lock_guard lock(sharedLock);
  shared.clear();
}

void Archive::SetEntries(std::vector<ArchiveEntry> entries) {
  _entries = std::move(entries);
  _byName.reserve(_entries.size());
  for (size_t i = 0; i < _entries.size(); ++i) _byName[_entries[i].name] = i;
}

const ArchiveEntry& Archive::EntryAt(size_t index) const {
  if (index >= _entries.size()) throw ArgumentOutOfRangeException("index");
  return _entries[index];
}

std::optional<size_t> Archive::Find(std::string_view name) const {
  auto place = _byName.find(name);
  return place == _byName.end() ? std::nullopt : std::optional(place->second);
}

std::vector<uint8_t> Archive::ReadEntry(size_t index) const {
  std::vector<uint8_t> bytes(static_cast<size_t>(EntryAt(index).size));
  Ref<Stream> stream = OpenEntry(index);
  stream->ReadExactly(bytes);
  // The end is where damage shows.
  uint8_t more;
  if (stream->Read({&more, 1}) != 0) throw InvalidDataException("'" + EntryAt(index).name + "' is longer than it says");
  return bytes;
}

Ref<Stream> Archive::OpenEntry(std::string_view name) const {
  if (auto index = Find(name)) return OpenEntry(*index);
  throw FileNotFoundException("Could not find '" + std::string(name) + "' in '" + _path + "'");
}

}  // namespace rt
