#include "sub-apps/downloads/modules/ArchiveUnpacker.h"

#include <set>

#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/tasks/Threads.h"
#include "services/zqv/dl/DL.h"

namespace App::Main {

static constexpr int threadCount = 4;

ArchiveUnpacker::ArchiveUnpacker(rt::Ref<rt::Archive> archive, const std::string& folder)
    : _archive(std::move(archive)) {
  const auto& entries = _archive->GetEntries();
  // Of several entries for one file the last one counts, however they spell its path.
  auto fileOf = [&](size_t i) { return rt::Path::GetFullPath(rt::Path::CombineInside(folder, entries[i].name)); };
  std::unordered_map<std::string, size_t> last;
  for (size_t i = 0; i < entries.size(); ++i)
    if (!entries[i].isFolder) last[fileOf(i)] = i;
  for (size_t i = 0; i < entries.size(); ++i) {
    if (entries[i].isFolder || last[fileOf(i)] != i) continue;
    std::string path = rt::Path::CombineInside(folder, entries[i].name);
    _files.push_back({std::move(path)});
    _entries.push_back(i);
  }
}

rt::Task<> ArchiveUnpacker::Run(rt::CancelToken token) {
  co_await rt::RunOnWorker([self = rt::Ref(this)] { self->MakeFolders(); });
  std::vector<rt::Task<>> threads;
  for (int i = 0; i < threadCount; ++i)
    threads.push_back(rt::RunOnWorker([self = rt::Ref(this), token] { self->UnpackNext(token); }));
  for (const rt::Task<>& thread : threads) co_await thread.End();
  for (const rt::Task<>& thread : threads) thread.GetResult();
}

void ArchiveUnpacker::MakeFolders() const {
  std::set<std::string> folders;
  for (const UnzippedFileInfo& file : _files) folders.insert(rt::Path::GetDirectoryName(file.Path));
  for (const std::string& folder : folders) rt::Directory::Create(folder);
}

void ArchiveUnpacker::UnpackNext(const rt::CancelToken& token) {
  std::vector<uint8_t> block(::ZQV::DL::downloadBufferSize);
  try {
    for (size_t file; (file = _next++) < _files.size(); ++_unpacked) Unpack(file, block, token);
  } catch (...) {
    // The others stop too.
    _next = _files.size();
    throw;
  }
}

void ArchiveUnpacker::Unpack(size_t file, std::vector<uint8_t>& block, const rt::CancelToken& token) {
  UnzippedFileInfo& info = _files[file];
  rt::File::Delete(info.Path);
  auto source = _archive->OpenEntry(_entries[file]);
  auto target = rt::New<rt::FileStream>(info.Path, rt::FileMode::Create, rt::FileAccess::Write);
  while (size_t size = source->Read(block)) {
    token.ThrowIfCancelled();
    target->Write(std::span(block).first(size));
    info.Size += int64_t(size);
  }
  target->Close();
}

}  // namespace App::Main
