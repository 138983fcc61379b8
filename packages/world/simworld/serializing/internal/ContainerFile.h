#pragma once
#include <array>
#include <functional>
#include <map>
#include <optional>

#include "engine/files/FileStream.h"

namespace Kestrum::Nimbo::SimWorld {

// The file under a save container. What is written waits in memory until Apply() puts it into the file as a whole: a
// process that is killed at any moment leaves a file with all of it or with nothing of it.
//
//   auto file = rt::New<ContainerFile>(path);      // waits for nobody: an IOException while somebody else has it open
//   auto files = rt::New<SimFS::Filebase>(file);
//   transaction->Commit();  file->Keep();          // or file->Drop(), where the commit stopped half-way
//   file->Apply();
//
// Apply writes the changed pages to "<path>.journal" first, with a checksum. Opening the file again finishes what a
// killed process had begun, or keeps it in memory while the disk is full; a journal that is not complete was never
// begun to be applied, and is dropped.
class ContainerFile : public rt::Stream {
  RT_LOCAL_OBJECT(ContainerFile, rt::Stream)
  // Creates the file and its folder where they are missing.
  explicit ContainerFile(const std::string& path);
  // Lets whoever replaces the file drop the journal, which belongs to the old content.
  static std::string GetJournalPath(const std::string& path) { return path + ".journal"; }

  // Makes what was written since the last Keep or Drop a part of the next Apply. Returns whether there was anything.
  bool Keep();
  // Forgets what was written since then.
  void Drop();
  // Returns whether Apply has something to do.
  bool HasChanges() const { return !_pages.empty() || _length != _fileLength; }
  // When it fails, as on a full disk, the changes go on waiting, and reading still finds them.
  void Apply();
  // Ends the use of the file. What was not applied is lost.
  void End();

  bool CanRead() const override { return true; }
  bool CanWrite() const override { return true; }
  bool CanSeek() const override { return true; }
  int64_t GetLength() const override { return _length; }
  void SetLength(int64_t length) override;
  int64_t GetPosition() const override { return _position; }
  void SetPosition(int64_t position) override { _position = position; }
  size_t Read(std::span<uint8_t> buffer) override;
  void Write(std::span<const uint8_t> bytes) override;
  // Does nothing: a container closes its stream when it fails, and is then opened anew over the same file.
  void Close() override {}

 private:
  static constexpr int64_t kPageSize = 1024;
  static constexpr int64_t kEntrySize = sizeof(int64_t) + kPageSize;  // of the journal: a page's index and its bytes
  using Page = std::array<uint8_t, kPageSize>;

  void ReadFile(int64_t position, std::span<uint8_t> buffer) const;
  Page& Edit(int64_t index);
  std::vector<uint8_t> MakeJournal() const;
  // Returns the entries of a complete journal, and the length of the container that it makes; else nothing.
  std::vector<uint8_t> ReadJournal(int64_t& length) const;
  static void ForEachPage(std::span<const uint8_t> journal,
                          const std::function<void(int64_t index, std::span<const uint8_t> bytes)>& call);
  void FinishJournal();
  // Has the pages wait in memory, as the disk has no room for them.
  void TakeJournal();

  rt::Ref<rt::FileStream> _file, _journal;
  std::map<int64_t, Page> _pages;                // what differs from the file, by page
  std::map<int64_t, std::optional<Page>> _undo;  // the same as it was at the last Keep; none where nothing differed
  int64_t _length = 0, _lengthBefore = 0, _fileLength = 0, _position = 0;
  bool _isHalfApplied = false;
};

}  // namespace Kestrum::Nimbo::SimWorld
