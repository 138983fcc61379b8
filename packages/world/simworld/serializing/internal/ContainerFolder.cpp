/*
 * Stores the changes of several container files as one step. StoreNow gathers them in
 * `_unfinished`, WriteJournal puts them on the disk under one checksum, and FinishJournal then
 * writes them into the files and empties the journal. Open goes the second half of that way for
 * what ReadJournal and ReadOwnJournal have found. While `_unfinished` has entries their journals
 * must stay, since the files may have only a part of them.
 */
#include "world/simworld/serializing/internal/ContainerFolder.h"

#include <algorithm>
#include <cstring>

#include "engine/core/Exception.h"
#include "engine/crypto/Hash.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"

namespace Kestrum::Nimbo::SimWorld {
namespace {

using Bytes = std::vector<uint8_t>;
using Changes = ContainerFile::Changes;

// The journal: this head, then for each container the length of its name, its name and its changes.
struct JournalHead {
  // Tells the shared journal from a container's own one, where IsSound is asked for "SWCJ".
  char mark[4] = {'S', 'W', 'C', 'F'};
  uint32_t checksum = 0;  // of all that follows
  int64_t size = 0;       // of what follows the head
};
// The first 8 bytes, mark and checksum, are not summed; the size is. In a container's own journal
// the changes begin right here, without a size.
constexpr size_t kBeforeChecked = offsetof(JournalHead, size);

// The changes of one container, followed for each page by its index and its bytes.
struct ChangesHead {
  // Goes to the disk byte for byte, so the order and the width of these fields are part of the
  // format.
  int64_t pages, lengthBefore, length;
};
constexpr int64_t kPageEntrySize = sizeof(int64_t) + ContainerFile::kPageSize;

void Put(Bytes& bytes, const void* data, size_t size) {
  auto first = static_cast<const uint8_t*>(data);
  bytes.insert(bytes.end(), first, first + size);
}

// TakeChanges reads in this same order. Two pages take 24 + 2 * (8 + 1024) = 2088 bytes.
void PutChanges(Bytes& bytes, const Changes& changes) {
  ChangesHead head{std::ssize(changes.pages), changes.lengthBefore, changes.length};
  Put(bytes, &head, sizeof head);
  for (const auto& [index, page] : changes.pages) {
    Put(bytes, &index, sizeof index);
    Put(bytes, page.data(), page.size());
  }
}

// Cuts what it has read off the front of `bytes`, so that calls in a row walk through the journal.
void Take(std::span<const uint8_t>& bytes, void* data, size_t size) {
  if (bytes.size() < size) throw rt::InvalidDataException("A journal ends too early.");
  std::memcpy(data, bytes.data(), size);
  bytes = bytes.subspan(size);
}

Changes TakeChanges(std::span<const uint8_t>& bytes) {
  ChangesHead head;
  Take(bytes, &head, sizeof head);
  Changes changes{head.lengthBefore, head.length};
  for (int64_t i = 0; i < head.pages; ++i) {
    int64_t index;
    Take(bytes, &index, sizeof index);
    Take(bytes, changes.pages[index].data(), ContainerFile::kPageSize);
  }
  return changes;
}

// Needs at least the 8 bytes that it leaves out, else the unsigned difference wraps around.
uint32_t ChecksumOf(std::span<const uint8_t> journal) {
  return rt::Crc32({journal.data() + kBeforeChecked, journal.size() - kBeforeChecked});
}

// The journal has to be cut to its exact size before, as bytes behind it would change the sum.
bool IsSound(std::span<const uint8_t> journal, const char* mark) {
  uint32_t checksum;
  std::memcpy(&checksum, journal.data() + offsetof(JournalHead, checksum), sizeof checksum);
  return std::memcmp(journal.data(), mark, 4) == 0 && checksum == ChecksumOf(journal);
}

}  // namespace

ContainerFolder::ContainerFolder(std::string path, rt::Ref<::Keelmoor::AsyncIO> asyncIO)
    : _path(std::move(path)), _asyncIO(std::move(asyncIO)) {
  ReadJournal();
}

void ContainerFolder::OpenJournal() {
  if (_journal && rt::File::Exists(_journal->GetPath())) return;  // else somebody has cleared the folder
  // This mode leaves an old content in place, which ReadJournal is about to read.
  _journal = rt::New<rt::FileStream>(PathOf("containers.journal"), rt::FileMode::OpenOrCreate, rt::FileAccess::ReadWrite);
}

void ContainerFolder::Dispose() {
  for (const OpenFile& open : std::exchange(_open, {})) open.file->GetFile().Close();
  if (!_journal) return;
  _journal->Close();
  // A complete journal must survive: the files under it may be half written.
  if (_unfinished.empty()) rt::Guarded([this] { rt::File::Delete(_journal->GetPath()); });
}

// Only fills `_unfinished`; the files are written by a later FinishJournal. An emptied, torn or
// foreign journal adds nothing.
void ContainerFolder::ReadJournal() {
  if (!rt::File::Exists(PathOf("containers.journal"))) return;
  // Without one that is there, nothing may be opened: the files under it may be half written.
  OpenJournal();
  _journal->SetPosition(0);
  Bytes journal = _journal->ReadToEnd();
  JournalHead head;
  if (journal.size() < sizeof head) return;
  std::memcpy(&head, journal.data(), sizeof head);
  // Compares with what is left after the head, so that nothing is added to a number that may be
  // anything.
  if (head.size < 0 || head.size > std::ssize(journal) - int64_t(sizeof head)) return;
  // The file can be longer than the journal in it, because WriteJournal starts at 0 and does not
  // cut off what an earlier, failed try left behind.
  journal.resize(sizeof head + head.size);
  if (!IsSound(journal, JournalHead().mark)) return;
  for (auto rest = std::span<const uint8_t>(journal).subspan(sizeof head); !rest.empty();) {
    uint32_t length = 0;
    Take(rest, &length, sizeof length);
    // The smaller number keeps a wrong length from making a huge string; Take then throws before
    // it copies.
    std::string name(std::min<size_t>(length, rest.size()), 0);
    Take(rest, name.data(), length);
    _unfinished.push_back({name, TakeChanges(rest)});
  }
}

void ContainerFolder::ReadOwnJournal(const std::string& name) {
  const std::string path = PathOf(name) + ".journal";
  if (!rt::File::Exists(path)) return;
  Bytes journal = rt::File::ReadAllBytes(path);
  ChangesHead head;
  if (journal.size() >= kBeforeChecked + sizeof head) {
    std::memcpy(&head, journal.data() + kBeforeChecked, sizeof head);
    // No size is stored here, so it follows from the number of pages: with two, 8 + 24 + 2 * 1032
    // = 2096 bytes.
    const int64_t size = kBeforeChecked + sizeof head + head.pages * kPageEntrySize;
    if (head.pages >= 0 && head.pages <= std::ssize(journal) && size <= std::ssize(journal)) {
      journal.resize(size);
      auto changes = std::span<const uint8_t>(journal).subspan(kBeforeChecked);
      // Leaves the file on the disk. FinishJournal deletes it by its path, once the changes are in
      // the container.
      if (IsSound(journal, "SWCJ")) return _unfinished.push_back({name, TakeChanges(changes), path});
    }
  }
  rt::File::Delete(path);
}

// Can be repeated: when a Put throws, neither the journal nor `_unfinished` has been touched, and
// the next call begins with the first entry again.
void ContainerFolder::FinishJournal() {
  for (const Entry& entry : _unfinished) {
    auto open = std::ranges::find(_open, entry.name, &OpenFile::name);
    const std::string path = PathOf(entry.name);
    // A file that is missing is made only for changes that start from length 0, as those of a new
    // container do. Other changes need the old content, and are passed over without it.
    if (open != _open.end())
      ContainerFile::Put(entry.changes, open->file->GetFile());
    else if (entry.changes.lengthBefore == 0 || rt::File::Exists(path))
      ContainerFile::Put(entry.changes, *rt::New<rt::FileStream>(path, rt::FileMode::OpenOrCreate,
                                                                 rt::FileAccess::ReadWrite, rt::FileSharing::Exclusive));
  }
  // Only now, as each Put has waited for the disk. The stream stays open for the next store.
  if (_journal) _journal->SetLength(0);
  for (const Entry& entry : std::exchange(_unfinished, {}))
    if (!entry.ownJournal.empty()) rt::File::Delete(entry.ownJournal);
}

rt::Ref<ContainerFile> ContainerFolder::Open(const std::string& name) {
  // A container that was closed with changes still waiting is in the list, so its file is given
  // out again together with them.
  auto waiting = std::ranges::find_if(_open, [&](const OpenFile& open) { return !open.isInUse && open.name == name; });
  if (waiting != _open.end()) {
    waiting->isInUse = true;
    return waiting->file;
  }
  rt::Directory::Create(rt::Path::GetDirectoryName(PathOf(name)));
  // Another process may have written here since all was closed.
  if (_open.empty() && _unfinished.empty()) ReadJournal();
  // An entry stays when FinishJournal fails. Reading the container's own journal again at the next
  // try would add it twice.
  const bool isKnown = std::ranges::find(_unfinished, name, &Entry::name) != _unfinished.end();
  if (!isKnown) ReadOwnJournal(name);
  try {
    FinishJournal();
  } catch (const rt::IOException&) {
    // The disk is still full. The file's part waits in memory.
  }
  // Comes after FinishJournal, which may have to open the same file exclusively for itself.
  auto file = rt::New<ContainerFile>(PathOf(name));
  for (const Entry& entry : _unfinished)
    if (entry.name == name) file->TakeChanges(entry.changes);
  _open.push_back({name, file});
  return file;
}

void ContainerFolder::Close(const rt::Ref<ContainerFile>& file) {
  file->Drop();
  for (OpenFile& open : _open)
    if (open.file == file) open.isInUse = false;
  CloseUnused();
}

void ContainerFolder::CloseUnused() {
  // The test also closes the stream, which works because erase_if asks once for each element.
  std::erase_if(_open, [](const OpenFile& open) {
    const bool isDone = !open.isInUse && !open.file->HasChanges();
    if (isDone) open.file->GetFile().Close();
    return isDone;
  });
}

void ContainerFolder::Abandon(const std::string& name) {
  // Must succeed before the file is let go: an entry left here would later bring old pages to
  // whatever has taken the file's place. Changes that are in no journal yet are given up.
  FinishJournal();
  std::erase_if(_open, [&](const OpenFile& open) {
    const bool isAbandoned = !open.isInUse && open.name == name;
    if (isAbandoned) open.file->GetFile().Close();
    return isAbandoned;
  });
}

void ContainerFolder::WriteJournal() {
  // Leaves room for the head, whose size is known only at the end.
  Bytes journal(sizeof(JournalHead));
  for (const Entry& entry : _unfinished) {
    const auto length = uint32_t(entry.name.size());
    Put(journal, &length, sizeof length);
    Put(journal, entry.name.data(), length);
    PutChanges(journal, entry.changes);
  }
  JournalHead head;
  // One page of "hall.smfs" makes 4 + 9 + 24 + 1032 = 1069.
  head.size = std::ssize(journal) - int64_t(sizeof head);
  std::memcpy(journal.data(), &head, sizeof head);
  // The sum covers the size, so the head is copied in once before it, and once more with the sum.
  head.checksum = ChecksumOf(journal);
  std::memcpy(journal.data(), &head, sizeof head);
  OpenJournal();
  _journal->SetPosition(0);
  _journal->Write(journal);
  // The journal has to be on the disk before FinishJournal changes the first file.
  _journal->FlushToDisk();
}

void ContainerFolder::StoreNow() {
  // What stopped half-way is finished first: until then its journal is all that makes the files whole.
  if (!_unfinished.empty()) FinishJournal();
  for (const OpenFile& open : _open)
    if (open.file->HasChanges()) _unfinished.push_back({open.name, open.file->GetChanges()});
  if (_unfinished.empty()) return;
  // A failure here has touched no container. The files keep their changes, and the next call
  // gathers them again.
  try {
    WriteJournal();
  } catch (...) {
    // It was never begun to be applied.
    _unfinished.clear();
    throw;
  }
  // When this throws, OnStored is not reached, and the entries wait for the next call.
  FinishJournal();
  for (const OpenFile& open : _open) open.file->OnStored();
  CloseUnused();
}

bool ContainerFolder::Store() {
  if (_holders > 0) return false;
  StoreAtLast();
  return true;
}

void ContainerFolder::StoreAtLast() {
  // Reset before the work, so that changes kept while it runs can queue another store.
  _isStoringQueued = false;
  try {
    StoreNow();
    _hasFailed = false;
  } catch (...) {
    _hasFailed = true;
    rt::Guarded([&, error = std::current_exception()] { StoringFailed.Raise(error); });
    throw;
  }
}

void ContainerFolder::QueueStoring() {
  // Of many calls before the next store, only the one that finds the flag unset queues anything.
  if (!_isStoringQueued.exchange(true)) StoreAsync().Forget();
}

rt::Task<> ContainerFolder::StoreAsync() {
  for (bool isStored = false; !isStored;) {
    // Each turn queues a new job, until one is not held back. The job's own reference keeps the
    // folder alive while it waits in the queue.
    auto job = rt::New<::Keelmoor::AsyncJob>(::Keelmoor::AsyncJob::Key{this, "Store"},
                                             [self = rt::Ref(this)] { return rt::Box(self->Store()); });
    job->usesLiveState = false;
    job->letsSavesPass = true;
    auto task = job->GetTask();
    _asyncIO->QueueJob(std::move(job));
    const rt::Box result = co_await task;
    isStored = result.Get<bool>();
  }
}

void ContainerFolder::RetryStoring() {
  if (_hasFailed) QueueStoring();
}

}  // namespace Kestrum::Nimbo::SimWorld
