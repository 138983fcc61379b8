#pragma once
#include <array>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/files/FileStream.h"

namespace Kestrum::Nimbo::SimWorld {

// The file under a save container. What is written waits in memory, where reading finds it, until the folder stores all
// that its containers have changed (ContainerFolder.h).
class ContainerFile : public rt::Stream {
  RT_LOCAL_OBJECT(ContainerFile, rt::Stream)
  static constexpr int64_t kPageSize = 1024;
  using Page = std::array<uint8_t, kPageSize>;
  // What turns a file of one length into the next state of the container.
  struct Changes {
    int64_t lengthBefore = 0, length = 0;
    std::map<int64_t, Page> pages = {};
  };

  // Creates the file where it is missing. It waits for nobody: an IOException while somebody else has the file open.
  explicit ContainerFile(const std::string& path);

  // Makes what was written since the last Keep or Drop a part of what is stored next. Returns whether there was anything.
  bool Keep();
  // Forgets what was written since then.
  void Drop();
  // Puts another content in the place of all that there is; where that was longer, zeros follow.
  void Replace(std::span<const uint8_t> content);

  bool HasChanges() const { return !_changes.pages.empty() || _changes.length != _changes.lengthBefore; }
  const Changes& GetChanges() const { return _changes; }
  // Has changes that could not be put into the file yet wait here.
  void TakeChanges(const Changes& changes);
  // The changes have reached the file.
  void OnStored();
  // Puts changes into a file, and waits until they are on the disk. Leaves a file alone that they were not made for.
  static void Put(const Changes& changes, rt::FileStream& file);
  rt::FileStream& GetFile() const { return *_file; }

  bool CanRead() const override { return true; }
  bool CanWrite() const override { return true; }
  bool CanSeek() const override { return true; }
  int64_t GetLength() const override { return _changes.length; }
  void SetLength(int64_t length) override;
  int64_t GetPosition() const override { return _position; }
  void SetPosition(int64_t position) override { _position = position; }
  size_t Read(std::span<uint8_t> buffer) override;
  void Write(std::span<const uint8_t> bytes) override;
  // Does nothing: a container closes its stream when it fails, and is then opened anew over the same file.
  void Close() override {}

 private:
  void ReadFile(int64_t position, std::span<uint8_t> buffer) const;
  Page& Edit(int64_t index);

  rt::Ref<rt::FileStream> _file;
  Changes _changes;
  std::map<int64_t, std::optional<Page>> _undo;  // pages as they were at the last Keep; none where nothing differed
  int64_t _keptLength = 0, _position = 0;
};

}  // namespace Kestrum::Nimbo::SimWorld
