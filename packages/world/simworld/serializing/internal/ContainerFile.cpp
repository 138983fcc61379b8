/*
 * Lays a container's writes over its file as whole changed pages in memory. Reads merge the two,
 * so they see a write before it reaches the disk. Keep makes the present state the one that Drop
 * goes back to. Put carries a set of changes into a file, and OnStored then forgets the pages, as
 * reads find the same bytes in the file.
 */
#include "world/simworld/serializing/internal/ContainerFile.h"

#include <algorithm>
#include <cstring>

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"

namespace Kestrum::Nimbo::SimWorld {

ContainerFile::ContainerFile(const std::string& path)
    : _file(rt::New<rt::FileStream>(path, rt::FileMode::OpenOrCreate, rt::FileAccess::ReadWrite,
                                    rt::FileSharing::Exclusive)) {
  _changes.length = _changes.lengthBefore = _keptLength = _file->GetLength();
}

void ContainerFile::ReadFile(int64_t position, std::span<uint8_t> buffer) const {
  _file->SetPosition(position);
  while (size_t count = buffer.empty() ? 0 : _file->Read(buffer)) buffer = buffer.subspan(count);
  // What lies past the file's end reads as zeros, so a page beyond it starts out blank.
  std::ranges::fill(buffer, 0);
}

// Only the first edit of a page since the last Keep notes how to undo it: a copy if the page was
// already changed, else an empty entry, which has Drop erase the page so that the file shows
// through again.
ContainerFile::Page& ContainerFile::Edit(int64_t index) {
  auto [page, isNew] = _changes.pages.try_emplace(index);
  auto [undo, isFirst] = _undo.try_emplace(index);
  if (isFirst && !isNew) undo->second = page->second;
  if (isNew) {
    try {
      ReadFile(index * kPageSize, page->second);
    } catch (...) {
      _changes.pages.erase(page);
      throw;
    }
  }
  return page->second;
}

bool ContainerFile::Keep() {
  bool isChanged = !_undo.empty() || _changes.length != _keptLength;
  _undo.clear();
  _keptLength = _changes.length;
  return isChanged;
}

// The position stays where the dropped writes had moved it.
void ContainerFile::Drop() {
  for (const auto& [index, page] : _undo) {
    if (page)
      _changes.pages[index] = *page;
    else
      _changes.pages.erase(index);
  }
  _undo.clear();
  _changes.length = _keptLength;
}

void ContainerFile::Replace(std::span<const uint8_t> content) {
  try {
    SetPosition(0);
    Write(content);
    // The length cannot shrink, so zeros cover the old rest: 4000 bytes put over 10000 are
    // followed by 6000 zeros.
    Write(std::vector<uint8_t>(size_t(std::max<int64_t>(GetLength() - _position, 0))));
  } catch (...) {
    Drop();
    throw;
  }
}

void ContainerFile::TakeChanges(const Changes& changes) {
  // A shorter file is not the one that they were made for.
  if (_file->GetLength() < changes.lengthBefore) return;
  _changes.pages = changes.pages;
  // The file may be longer already, if an earlier Put was cut short after it had set the length.
  _changes.length = _keptLength = std::max(changes.length, _changes.length);
}

// Forgets edits made since the stored set was taken as well, so none may come in between.
void ContainerFile::OnStored() {
  _changes.pages.clear();
  _changes.lengthBefore = _changes.length;
}

void ContainerFile::Put(const Changes& changes, rt::FileStream& file) {
  if (file.GetLength() < changes.lengthBefore) return;
  if (file.GetLength() < changes.length) file.SetLength(changes.length);
  for (const auto& [index, page] : changes.pages) {
    file.SetPosition(index * kPageSize);
    // The last page is cut at the length: with two and a half pages, page 2 writes half of itself.
    file.Write(std::span(page).first(size_t(std::min(kPageSize, changes.length - index * kPageSize))));
  }
  file.FlushToDisk();
}

void ContainerFile::SetLength(int64_t length) {
  // Containers only grow, so no page needs to be cut.
  if (length < _changes.length) throw rt::NotSupportedException("A container cannot shrink.");
  _changes.length = length;
}

size_t ContainerFile::Read(std::span<uint8_t> buffer) {
  size_t count = std::clamp<int64_t>(GetLength() - _position, 0, std::ssize(buffer));
  buffer = buffer.first(count);
  while (!buffer.empty()) {
    int64_t index = _position / kPageSize, start = _position % kPageSize;
    auto part = buffer.first(std::min<size_t>(buffer.size(), kPageSize - start));
    auto page = _changes.pages.lower_bound(index);
    if (page != _changes.pages.end() && page->first == index) {
      std::memcpy(part.data(), page->second.data() + start, part.size());
    } else {
      // All up to the next changed page comes from the file at once.
      int64_t end = page == _changes.pages.end() ? GetLength() : page->first * kPageSize;
      // From the start of page 2, with page 5 the next changed one, up to three pages are read in
      // one go.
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
  _changes.length = std::max(_changes.length, _position);
}

}  // namespace Kestrum::Nimbo::SimWorld
