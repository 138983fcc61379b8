#pragma once
#include <unordered_map>

#include "saving/simfs/Customizer.h"
#include "saving/simfs/SimFileStream.h"
#include "saving/simfs/internal/LengthIndex.h"
#include "saving/simfs/internal/TransactionRecords.h"

namespace SimFS {

// A loaded directory. It reads its slots when first asked and at a commit writes back those that changed. A file and a
// sub-directory may share a name; where the kind is open, the directory is meant.
//
// Loaded sub-directories hang from their parent. When there are too many, those are unloaded that have no changes and
// to which nobody holds a Ref.
class SimDirectory : public rt::Object {
  RT_LOCAL_OBJECT(SimDirectory)
  static constexpr std::string_view ROOT_DIR_NAME = "^r";
  static constexpr std::string_view InvalidChars{"\0/", 2};

  explicit SimDirectory(IntListPool& pool) : _unusedEntries(pool) {}

  const std::string& GetName() const { return _name; }
  rt::Ref<SimDirectory> GetParent() const { return _parent; }
  int GetIndex() const { return _childIndex; }
  bool IsValid() const { return _fsMan != nullptr; }
  bool IsDirty() const { return _transactionData != nullptr; }
  // Tells whether this is the other directory or lies below it.
  bool IsWithin(const SimDirectory& other) const;
  InodeInfo GetInodeInfo() const { return _stream->GetInodeInfo(); }
  void ThrowsIfNotValid() const;
  void GetFullNameSegments(std::vector<std::string_view>& segments) const;
  // Gives the path from the root to the child, or to this directory itself.
  std::string BuildFullName(std::string_view childName = {}) const;

  bool HasChild(std::string_view name, bool& isDir);
  bool HasFile(std::string_view name) { return Find(name, SimFSType::File) >= 0; }
  bool HasDirectory(std::string_view name) { return Find(name, SimFSType::Directory) >= 0; }

  // Without a transaction the stream can only read. The Try forms give nothing where the others fail.
  rt::Ref<SimFileStream> GetFile(rt::Ref<Transaction> transaction, std::string_view name);
  rt::Ref<SimFileStream> TryGetFile(rt::Ref<Transaction> transaction, std::string_view name);
  rt::Ref<SimFileStream> CreateFile(Transaction& transaction, std::string_view name, int blockCount);
  rt::Ref<SimFileStream> GetOrCreateFile(Transaction& transaction, std::string_view name, int blockCount);
  SimFileInfo GetFileInfo(std::string_view name);
  std::optional<SimFileInfo> TryGetFileInfo(std::string_view name);

  rt::Ref<SimDirectory> GetDirectory(std::string_view name);
  rt::Ref<SimDirectory> TryGetDirectory(std::string_view name);
  rt::Ref<SimDirectory> CreateDirectory(Transaction& transaction, std::string_view name);
  rt::Ref<SimDirectory> GetOrCreateDirectory(Transaction& transaction, std::string_view name);

  // These add to the list, in the order of the slots; a directory's own files come after those below it.
  void GetFiles(Names& output, OutPathKind pathKind, bool topDirectoryOnly);
  void GetDirectories(Names& output, OutPathKind pathKind, bool topDirectoryOnly);

  bool TryDelete(Transaction& transaction, std::string_view name, SimFSType kind);
  bool TryDeleteFile(Transaction& t, std::string_view name) { return TryDelete(t, name, SimFSType::File); }
  bool TryDeleteDirectory(Transaction& t, std::string_view name) { return TryDelete(t, name, SimFSType::Directory); }
  bool TryDeleteChild(Transaction& t, std::string_view name) { return TryDelete(t, name, SimFSType::Any); }
  void Clear(Transaction& transaction);
  // Returns false when there is no such child, or when one of its kind has the target's name and must not be replaced.
  // It refuses to move a directory into itself or onto one that holds it.
  bool TryMoveChild(Transaction& transaction, std::string_view name, SimDirectory& targetDir,
                    std::string_view targetName, bool overwrite, SimFSType kind = SimFSType::Any);

  // The rest is called by the manager, its pool and the transaction that holds changes.
  using rt::Object::IsShared;
  void LoadInfo(FSMan& fsMan, SimDirectory* parent, const InodeInfo& inode, std::string_view name, int childEntryIndex);
  // Gives this directory's record, and marks the way to it from the root.
  DirectoryTransactionData& MarkChanged();
  // These two handle the changed sub-directories first.
  void SaveChanges(Transaction& transaction, RangeList& dirtyEntries);
  void RevertChanges();
  // Returns this directory and those loaded below it to the pool, whatever changes they have.
  void Unload();
  void InPool();

 private:
  struct NameHash {
    using is_transparent = void;
    size_t operator()(std::string_view name) const { return hash(name); }
    size_t (*hash)(std::string_view);
  };
  struct NameEquals {
    using is_transparent = void;
    bool operator()(std::string_view a, std::string_view b) const { return equals(a, b); }
    bool (*equals)(std::string_view, std::string_view);
  };
  using NameMap = std::unordered_map<std::string, int, NameHash, NameEquals>;
  struct Listing;

  int GetCount() const { return static_cast<int>(_entries.size()); }
  NameMap& MapOf(const DirectoryEntryData& entry) { return entry.IsDirectory() ? _dirs : _files; }
  void TryInitialize();
  void ReadEntries(Bytes content);
  void IndexEntries();
  // Gives the slot of the name, or -1.
  int Find(std::string_view name, SimFSType kind);
  InodeInfo GetInodeAt(int index) const;
  rt::Ref<SimDirectory> LoadSubDirectory(int index);
  void UnloadSubDirectory(int index);
  void List(Names& output, SimFSType kind, OutPathKind pathKind, bool topDirectoryOnly);
  void GetAllChildren(Listing& listing);

  void ThrowsIfNoRoomFor(std::string_view name) const;
  void ThrowsIfFileIsOpen(int index) const;
  void ThrowsIfAnyIsOpen();           // below this directory
  void ThrowsIfAnyIsOpen(int index);  // the file, or one below the directory
  int CreateEntry(Transaction& transaction, std::string_view name, InodeUsage usage, int blockCount);
  int AddEntry(Transaction& transaction, std::string_view name, int inode, InodeUsage usage);
  // Whoever calls these has seen to it that no file there is open.
  void Delete(Transaction& transaction, int index);
  void DeleteAll(Transaction& transaction);
  void DeleteEntryInternal(Transaction& transaction, int index);
  void ThrowsIfMoveWouldLose(int index, const SimDirectory& targetDir, int replaced) const;
  void MoveEntry(Transaction& transaction, int index, SimDirectory& targetDir, std::string_view targetName);

  void WriteEntries(const RangeList& dirtyEntries);
  void RevertEntryChanges(const DirectoryTransactionData& record);
  void DisposeTransactionData();
  void TrimLoadedDirectories();
  bool IsInUse() const;

  FSMan* _fsMan = nullptr;
  SimDirectory* _parent = nullptr;
  std::string _name;
  int _childIndex = 0;
  int _inodeGlobalIndex = -1;
  // Held open, so that no inode is loaded as two directories and a damaged tree cannot run in a circle.
  rt::Ref<SimFileStream> _stream;
  bool _initialized = false;
  bool _deleted = false;
  std::vector<DirectoryEntryData> _entries;
  Names _names;
  int _contentLength = 0;
  NameMap _files, _dirs;
  LengthIndex _unusedEntries;
  std::map<int, rt::Ref<SimDirectory>> _loadedDirectories;  // by slot
  std::unique_ptr<DirectoryTransactionData> _transactionData;
};

}  // namespace SimFS
