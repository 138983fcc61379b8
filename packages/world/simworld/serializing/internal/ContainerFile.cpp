#include "world/simworld/serializing/internal/ContainerFile.h"

#include <algorithm>
#include <cstring>

#include "engine/core/Exception.h"
#include "engine/crypto/Hash.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"

namespace Kestrum::Nimbo::SimWorld {
namespace {

// The journal: this head, then for each page its index and its bytes.
struct JournalHead {
  char mark[4] = {'S', 'W', 'C', 'J'};
  uint32_t checksum = 0;  // of all that follows
  int64_t pages = 0;
  int64_t lengthBefore = 0, length = 0;  // of the container
};
constexpr size_t kBeforeChecked = offsetof(JournalHead, pages);

uint32_t ChecksumOf(std::span<const uint8_t> journal) {
  return rt::Crc32({journal.data() + kBeforeChecked, journal.size() - kBeforeChecked});
}

}  // namespace

ContainerFile::ContainerFile(const std::string& path) {
  if (std::string folder = rt::Path::GetDirectoryName(path); !folder.empty()) rt::Directory::Create(folder);
  _file =
      rt::New<rt::FileStream>(path, rt::FileMode::OpenOrCreate, rt::FileAccess::ReadWrite, rt::FileSharing::Exclusive);
  _journal = rt::New<rt::FileStream>(GetJournalPath(path), rt::FileMode::OpenOrCreate, rt::FileAccess::ReadWrite);
  try {
    FinishJournal();
  } catch (const rt::IOException&) {
    TakeJournal();
  }
  _length = _lengthBefore = std::max(_length, _fileLength);
}

void ContainerFile::End() {
  if (!_file->CanRead()) return;
  _journal->Close();
  // A complete journal must survive: the file under it may be half written.
  if (!_isHalfApplied) rt::File::Delete(_journal->GetPath());
  _file->Close();
}

void ContainerFile::ReadFile(int64_t position, std::span<uint8_t> buffer) const {
  _file->SetPosition(position);
  while (size_t count = buffer.empty() ? 0 : _file->Read(buffer)) buffer = buffer.subspan(count);
  std::ranges::fill(buffer, 0);
}

ContainerFile::Page& ContainerFile::Edit(int64_t index) {
  auto [page, isNew] = _pages.try_emplace(index);
  auto [undo, isFirst] = _undo.try_emplace(index);
  if (isFirst && !isNew) undo->second = page->second;
  if (isNew) {
    try {
      ReadFile(index * kPageSize, page->second);
    } catch (...) {
      _pages.erase(page);
      throw;
    }
  }
  return page->second;
}

bool ContainerFile::Keep() {
  bool isChanged = !_undo.empty() || _length != _lengthBefore;
  _undo.clear();
  _lengthBefore = _length;
  return isChanged;
}

void ContainerFile::Drop() {
  for (const auto& [index, page] : _undo) {
    if (page)
      _pages[index] = *page;
    else
      _pages.erase(index);
  }
  _undo.clear();
  _length = _lengthBefore;
}

void ContainerFile::SetLength(int64_t length) {
  // Containers only grow, so no page needs to be cut.
  if (length < _length) throw rt::NotSupportedException("A container cannot shrink.");
  _length = length;
}

size_t ContainerFile::Read(std::span<uint8_t> buffer) {
  size_t count = std::clamp<int64_t>(_length - _position, 0, std::ssize(buffer));
  buffer = buffer.first(count);
  while (!buffer.empty()) {
    int64_t index = _position / kPageSize, start = _position % kPageSize;
    auto part = buffer.first(std::min<size_t>(buffer.size(), kPageSize - start));
    auto page = _pages.lower_bound(index);
    if (page != _pages.end() && page->first == index) {
      std::memcpy(part.data(), page->second.data() + start, part.size());
    } else {
      // All up to the next changed page comes from the file at once.
      int64_t end = page == _pages.end() ? _length : page->first * kPageSize;
      part = buffer.first(std::min<int64_t>(std::ssize(buffer), end - _position));
      ReadFile(_position, part);
    }
    _position += std::ssize(part);
    buffer = buffer.subspan(part.size());
  }
  return count;
}

void ContainerFile::Write(std::span<const uint8_t> bytes) {
  while (!bytes.empty()) {
    int64_t start = _position % kPageSize;
    auto part = bytes.first(std::min<size_t>(bytes.size(), kPageSize - start));
    std::memcpy(Edit(_position / kPageSize).data() + start, part.data(), part.size());
    _position += std::ssize(part);
    bytes = bytes.subspan(part.size());
  }
  _length = std::max(_length, _position);
}

std::vector<uint8_t> ContainerFile::MakeJournal() const {
  std::vector<uint8_t> journal(sizeof(JournalHead));
  journal.reserve(journal.size() + _pages.size() * (sizeof(int64_t) + kPageSize));
  for (const auto& [index, page] : _pages) {
    auto number = reinterpret_cast<const uint8_t*>(&index);
    journal.insert(journal.end(), number, number + sizeof index);
    journal.insert(journal.end(), page.begin(), page.end());
  }
  JournalHead head;
  head.pages = std::ssize(_pages);
  head.lengthBefore = _fileLength;
  head.length = _length;
  std::memcpy(journal.data(), &head, sizeof head);
  head.checksum = ChecksumOf(journal);
  std::memcpy(journal.data(), &head, sizeof head);
  return journal;
}

void ContainerFile::Apply() {
  // What stopped half-way is finished first: until then its journal is all that makes the file whole.
  if (_isHalfApplied) FinishJournal();
  if (!HasChanges()) return;
  _journal->SetPosition(0);
  _journal->Write(MakeJournal());
  _journal->FlushToDisk();
  _isHalfApplied = true;
  FinishJournal();
  _pages.clear();
}

void ContainerFile::ForEachPage(std::span<const uint8_t> journal,
                                const std::function<void(int64_t index, std::span<const uint8_t> bytes)>& call) {
  for (const uint8_t* at = journal.data(); at != journal.data() + journal.size(); at += kEntrySize) {
    int64_t index;
    std::memcpy(&index, at, sizeof index);
    call(index, {at + sizeof index, size_t(kPageSize)});
  }
}

std::vector<uint8_t> ContainerFile::ReadJournal(int64_t& length) const {
  _journal->SetPosition(0);
  std::vector<uint8_t> journal = _journal->ReadToEnd();
  JournalHead head, valid;
  if (journal.size() < sizeof head) return {};
  std::memcpy(&head, journal.data(), sizeof head);
  const int64_t room = (std::ssize(journal) - int64_t(sizeof head)) / kEntrySize;
  if (std::memcmp(head.mark, valid.mark, sizeof head.mark) != 0 || head.pages < 0 || head.pages > room) return {};
  // An earlier journal may have been longer.
  journal.resize(sizeof head + head.pages * kEntrySize);
  // A shorter file is not the one that the journal was written for.
  if (head.checksum != ChecksumOf(journal) || _file->GetLength() < head.lengthBefore) return {};
  length = head.length;
  journal.erase(journal.begin(), journal.begin() + sizeof head);
  return journal;
}

void ContainerFile::FinishJournal() {
  int64_t length = 0;
  const std::vector<uint8_t> journal = ReadJournal(length);
  if (_file->GetLength() < length) _file->SetLength(length);
  ForEachPage(journal, [&](int64_t index, std::span<const uint8_t> bytes) {
    _file->SetPosition(index * kPageSize);
    _file->Write(bytes.first(size_t(std::min(kPageSize, length - index * kPageSize))));
  });
  if (length > 0) _file->FlushToDisk();
  _journal->SetLength(0);
  _fileLength = _file->GetLength();
  _isHalfApplied = false;
}

void ContainerFile::TakeJournal() {
  ForEachPage(ReadJournal(_length),
              [&](int64_t index, std::span<const uint8_t> bytes) { std::ranges::copy(bytes, _pages[index].begin()); });
  _fileLength = _file->GetLength();
  _isHalfApplied = true;
}

}  // namespace Kestrum::Nimbo::SimWorld
