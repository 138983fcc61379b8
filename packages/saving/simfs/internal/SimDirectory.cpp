/*
 * Keeps the names of one directory as slots in a stream, and finds, lists, creates, moves and
 * deletes what they lead to. LoadInfo only opens the stream; the slots are read on first use, and
 * the name maps and the index of free slots are derived from them. Slots change in memory after
 * the transaction has been told their former state. SaveChanges later writes the changed ones, or
 * RevertChanges restores them. Loaded directories form a tree in which a change marks the
 * ancestors too, so that a walk from the root finds it.
 */
#include "saving/simfs/internal/SimDirectory.h"

#include "engine/core/text/Text.h"
#include "saving/simfs/internal/FSMan.h"
#include "saving/simfs/internal/SimUtil.h"

namespace SimFS {

// The content starts with the entry count in these four bytes. The slots follow back to back, each
// as long as its entryLength, so the place of a slot is the sum of those before it.
constexpr int kCountSize = sizeof(int32_t);

static void ThrowsIfNameIsInvalid(std::string_view name) {
  if (name.empty()) throw SimFSException(ExceptionType::InvalidNameOrPath, "name");
  for (char invalid : SimDirectory::InvalidChars)
    if (name.find(invalid) != name.npos) throw SimFSException(ExceptionType::InvalidNameOrPath, name);
  // The limit is on units, not bytes. They are counted only for a name of more than 255 bytes.
  if (name.size() > 255 && rt::LengthInUnits(name) > 255) throw rt::ArgumentOutOfRangeException("dirNameis too long");
}

// Fails for a name that no slot can hold.
static DirectoryEntryData NewSlotFor(std::string_view name) {
  int length = static_cast<int>(name.size());
  return {DirectoryEntryData::GetEntryLength(length), length, -1, InodeUsage::Unused};
}

// Loading

void SimDirectory::LoadInfo(FSMan& fsMan, SimDirectory* parent, const InodeInfo& inode, std::string_view name,
                            int childEntryIndex) {
  // Only the root may lack a parent, and it is told by its name.
  if (!parent && name != ROOT_DIR_NAME) throw rt::ArgumentNullException("parent");
  inode.ThrowsIfNotValid();
  if (inode.data.usage != InodeUsage::Directory)
    Fail(ExceptionType::InvalidDirectory, "inode: {} is not a directory", inode.globalIndex);
  // Opened without a transaction, because SaveChanges lends one just for its writes. A failure
  // here comes before the directory is counted as loaded.
  _stream = fsMan.LoadFileStream(inode, nullptr, nullptr);
  _fsMan = &fsMan;
  _parent = parent;
  _name = name;
  _childIndex = childEntryIndex;
  _inodeGlobalIndex = inode.globalIndex;
  _deleted = false;
  const NameComparer& comparer = fsMan.GetCustomizer().NameComparer;
  // The customizer's comparer decides whether two spellings are one name, for lookups as well as
  // for the duplicate check in IndexEntries.
  _files = _dirs = NameMap(0, NameHash{comparer.Hash}, NameEquals{comparer.Equals});
  ++fsMan.loadedDirectories;
}

void SimDirectory::ThrowsIfNotValid() const {
  // Delete unloads a directory as well as marking it, so the mark is asked first to give the more
  // exact error.
  if (_deleted) throw SimFSException(ExceptionType::DirectoryAlreadyDeleted);
  if (!IsValid()) throw SimFSException(ExceptionType::DirectoryAlreadyDisposed);
}

// Reads the slots on first use. A failed reading leaves _initialized false, and the next call
// starts over, which works because ReadEntries and IndexEntries clear what they fill.
void SimDirectory::TryInitialize() {
  ThrowsIfNotValid();
  if (_initialized) return;
  BufferHolder<uint8_t> content;
  // An empty stream leaves the content empty, which ReadEntries takes as a directory without
  // slots.
  if (int length = static_cast<int>(_stream->GetLength())) content = {length, true};
  _stream->SetPosition(0);
  _stream->ReadExactly(content.GetSpan());
  try {
    ReadEntries(content.GetSpan());
    IndexEntries();
  } catch (const rt::Exception& error) {
    auto known = dynamic_cast<const SimFSException*>(&error);
    if (known && known->GetExceptionType() == ExceptionType::InvalidDirectory) throw;
    // A stored name that no caller may use is damage, and no mistake of the caller.
    throw SimFSException(ExceptionType::InvalidDirectory, error.GetMessage(), std::current_exception());
  }
  _initialized = true;
}

void SimDirectory::ReadEntries(Bytes content) {
  _entries.clear();
  _names.clear();
  if (content.empty()) return;
  auto failUnless = [](bool sound) {
    if (!sound) Fail(ExceptionType::InvalidDirectory, "directory length and entry count don't match.");
  };
  failUnless(content.size() >= kCountSize);
  int count = LoadNumber<int32_t>(content, 0);
  // A slot is never taken out again, so only a lost page says that there is none.
  failUnless(count > 0 || (count == 0 && content.size() == kCountSize));
  // The count reserves nothing in advance; slots are added one by one, and the first that gives no
  // positive length ends the reading with an error.
  for (content = content.subspan(kCountSize); GetCount() < count;) {
    int length = DirectoryEntryData::ReadFromBuffer(content, _entries.emplace_back(), _names.emplace_back());
    failUnless(length > 0);
    content = content.subspan(length);
  }
}

// Rebuilds everything that is derived from _entries and _names. It runs after reading, after a
// revert, and with no entries when the directory goes back to the pool.
void SimDirectory::IndexEntries() {
  _files.clear();
  _dirs.clear();
  _unusedEntries.Clear();
  _contentLength = kCountSize;
  for (int i = 0; i < GetCount(); ++i) {
    const DirectoryEntryData& entry = _entries[i];
    _contentLength += entry.entryLength;
    if (entry.IsFree()) {
      entry.ThrowsIfNotEmpty();
      _unusedEntries.Add(entry.entryLength, i);
      continue;
    }
    entry.ThrowsIfNotValid();
    ThrowsIfNameIsInvalid(_names[i]);
    // Files and directories have separate maps, so one of each may share a name, but two of a kind
    // may not.
    if (!MapOf(entry).emplace(_names[i], i).second)
      throw rt::ArgumentException("An item with the same key has already been added. Key: " + _names[i]);
    // Two names would write into one file, and each lose what the other has written.
    const std::pair slot(_inodeGlobalIndex, i);
    // emplace leaves an earlier owner in place, so this fails only for a different slot. Indexing
    // the same slot again, as after a revert, passes.
    if (_fsMan->namedInodes.emplace(entry.inodeGlobalIndex, slot).first->second != slot)
      Fail(ExceptionType::InvalidDirectory, "{} leads to what has another name too", BuildFullName(_names[i]));
  }
}

// Checks the inode at each use, so that an entry whose usage disagrees with it is caught before
// anything is opened through it.
InodeInfo SimDirectory::GetInodeAt(int index) const {
  InodeInfo inode = _fsMan->GetInode(_entries[index].inodeGlobalIndex);
  inode.ThrowsIfNotValid();
  if (inode.data.usage != _entries[index].usage)
    Fail(ExceptionType::InvalidDirectory, "entry: {} and its inode differ in usage", BuildFullName(_names[index]));
  return inode;
}

rt::Ref<SimDirectory> SimDirectory::LoadSubDirectory(int index) {
  // While a directory is loaded, each caller gets the same object and so sees the same unsaved
  // changes.
  if (auto loaded = _loadedDirectories.find(index); loaded != _loadedDirectories.end()) return loaded->second;
  rt::Ref<SimDirectory> dir = GetUnshared(_fsMan->GetPooling().DirectoryPool);
  dir->LoadInfo(*_fsMan, this, GetInodeAt(index), _names[index], index);
  // Must come before the trimming: IsInUse finds the new directory through this map, and the
  // reference held here keeps it and its ancestors from being unloaded.
  _loadedDirectories.emplace(index, dir);
  if (_fsMan->loadedDirectories > _fsMan->GetCustomizer().MaxCachedDirectoires) dir->TrimLoadedDirectories();
  return dir;
}

// Unloading

void SimDirectory::UnloadSubDirectory(int index) {
  // The extracted node still holds the child while it unloads. The change mark below must go too,
  // because SaveChanges fails for a marked child that is not loaded.
  if (auto node = _loadedDirectories.extract(index)) node.mapped()->Unload();
  if (_transactionData) _transactionData->childrenChanges.erase(index);
}

// Drops unsaved changes, so callers must have saved, reverted or given them up. Children go first
// and the stream is closed, because InPool refuses a directory that still has either.
void SimDirectory::Unload() {
  while (!_loadedDirectories.empty()) UnloadSubDirectory(_loadedDirectories.begin()->first);
  DisposeTransactionData();
  _stream->ClearTransaction();
  std::exchange(_stream, nullptr)->Close();
  --_fsMan->loadedDirectories;
  ++_fsMan->treeVersion;
  // Comes last, since InPool clears _fsMan.
  _fsMan->GetPooling().DirectoryPool.Return(this);
}

void SimDirectory::InPool() {
  if (!_loadedDirectories.empty())
    Fail(ExceptionType::InvalidDirectory, "should first dispose all loaded Directories, then InPool");
  if (_stream) Fail(ExceptionType::InvalidDirectory, "should first dispose self stream, then InPool");
  // Empty content clears the slots, and indexing them then resets the maps and gives the position
  // lists back. _deleted is left alone until LoadInfo, so an old handle still tells of the
  // deletion.
  ReadEntries({});
  IndexEntries();
  _fsMan = nullptr;
  _parent = nullptr;
  _initialized = false;
}

// A reference beside the one in the parent's map counts as use, and so does an unsaved change,
// which unloading would lose. One such directory keeps all its ancestors loaded.
bool SimDirectory::IsInUse() const {
  return IsDirty() || IsShared() ||
         std::ranges::any_of(_loadedDirectories, [](const auto& child) { return child.second->IsInUse(); });
}

// Unloads a tenth of the limit beside the way from the root to here, starting where most hang in its upper half.
void SimDirectory::TrimLoadedDirectories() {
  std::vector<SimDirectory*> path;
  for (SimDirectory* dir = this; dir; dir = dir->_parent) path.push_back(dir);
  std::ranges::reverse(path);
  // With five directories on the way the search starts at index 2 and goes up to the root; on a
  // tie the deeper one stays.
  size_t pivot = path.size() / 2;
  for (size_t i = pivot; i-- > 0;)
    if (path[i]->_loadedDirectories.size() > path[pivot]->_loadedDirectories.size()) pivot = i;

  // With a limit of 100 and 101 loaded, the goal is 91. Limits below 20 aim at one less. Unloading
  // takes whole subtrees, so the count may fall below the goal.
  int goal = _fsMan->loadedDirectories - std::max(_fsMan->GetCustomizer().MaxCachedDirectoires / 10, 1);
  for (size_t i = pivot; i + 1 < path.size(); ++i) {
    auto& loaded = path[i]->_loadedDirectories;
    // The iterator moves on before its child is unloaded, because unloading takes that element out
    // of the map.
    for (auto next = loaded.begin(); next != loaded.end() && _fsMan->loadedDirectories > goal;)
      if (auto child = next++; !child->second->IsInUse()) path[i]->UnloadSubDirectory(child->first);
  }
}

// Names

bool SimDirectory::IsWithin(const SimDirectory& other) const {
  return this == &other || (_parent && _parent->IsWithin(other));
}

// The segments are views into the names of the directories, so they must be used before one of
// these is renamed or unloaded. The root adds nothing.
void SimDirectory::GetFullNameSegments(std::vector<std::string_view>& segments) const {
  if (!_parent) return;
  _parent->GetFullNameSegments(segments);
  segments.push_back(_name);
}

std::string SimDirectory::BuildFullName(std::string_view childName) const {
  auto& segments = SimUtil::Path::GetPathSegmentsHolder();
  GetFullNameSegments(segments);
  return SimUtil::Path::BuildPath(segments, childName);
}

// Gives the slot index, or -1. It stays valid until the entry is deleted or moved, because slots
// never shift. Among all kinds a directory wins over a file of the same name.
int SimDirectory::Find(std::string_view name, SimFSType kind) {
  ThrowsIfNotValid();
  ThrowsIfNameIsInvalid(name);
  TryInitialize();
  if (kind != SimFSType::File)
    if (auto found = _dirs.find(name); found != _dirs.end()) return found->second;
  if (kind != SimFSType::Directory)
    if (auto found = _files.find(name); found != _files.end()) return found->second;
  return -1;
}

bool SimDirectory::HasChild(std::string_view name, bool& isDir) {
  int index = Find(name, SimFSType::Any);
  isDir = index >= 0 && _entries[index].IsDirectory();
  return index >= 0;
}

// Files and sub-directories

rt::Ref<SimFileStream> SimDirectory::TryGetFile(rt::Ref<Transaction> transaction, std::string_view name) {
  int index = Find(name, SimFSType::File);
  return index < 0 ? nullptr : _fsMan->LoadFileStream(GetInodeAt(index), std::move(transaction), this);
}

rt::Ref<SimFileStream> SimDirectory::GetFile(rt::Ref<Transaction> transaction, std::string_view name) {
  if (auto stream = TryGetFile(std::move(transaction), name)) return stream;
  throw SimFSException(ExceptionType::FileNotFound, name);
}

rt::Ref<SimFileStream> SimDirectory::CreateFile(Transaction& transaction, std::string_view name, int blockCount) {
  if (HasFile(name)) throw SimFSException(ExceptionType::FileAlreadyExists, name);
  // The count is only a wish: what one extent cannot hold is allocated when it is written.
  int index =
      CreateEntry(transaction, name, InodeUsage::NormalFile, std::min(blockCount, BlockPointerData::MAX_BLOCKS));
  return _fsMan->LoadFileStream(GetInodeAt(index), &transaction, this);
}

rt::Ref<SimFileStream> SimDirectory::GetOrCreateFile(Transaction& transaction, std::string_view name, int blockCount) {
  if (auto stream = TryGetFile(&transaction, name)) return stream;
  return CreateFile(transaction, name, blockCount);
}

std::optional<SimFileInfo> SimDirectory::TryGetFileInfo(std::string_view name) {
  int index = Find(name, SimFSType::File);
  if (index < 0) return std::nullopt;
  return SimFileInfo(*_fsMan, _names[index], *this, GetInodeAt(index));
}

SimFileInfo SimDirectory::GetFileInfo(std::string_view name) {
  if (auto info = TryGetFileInfo(name)) return *info;
  throw SimFSException(ExceptionType::FileNotFound, name);
}

rt::Ref<SimDirectory> SimDirectory::TryGetDirectory(std::string_view name) {
  int index = Find(name, SimFSType::Directory);
  return index < 0 ? nullptr : LoadSubDirectory(index);
}

rt::Ref<SimDirectory> SimDirectory::GetDirectory(std::string_view name) {
  if (auto dir = TryGetDirectory(name)) return dir;
  throw SimFSException(ExceptionType::DirectoryNotFound, name);
}

rt::Ref<SimDirectory> SimDirectory::CreateDirectory(Transaction& transaction, std::string_view name) {
  if (HasDirectory(name)) throw SimFSException(ExceptionType::DirectoryAlreadyExists, name);
  return LoadSubDirectory(CreateEntry(transaction, name, InodeUsage::Directory, 1));
}

rt::Ref<SimDirectory> SimDirectory::GetOrCreateDirectory(Transaction& transaction, std::string_view name) {
  if (auto dir = TryGetDirectory(name)) return dir;
  return CreateDirectory(transaction, name);
}

// Listing

struct SimDirectory::Listing {
  Names& output;
  SimFSType kind;
  bool descend;
  // The way to the directory being listed; GetAllChildren pushes and pops it as it descends.
  std::vector<std::string_view> segments;
};

void SimDirectory::GetFiles(Names& output, OutPathKind pathKind, bool topDirectoryOnly) {
  List(output, SimFSType::File, pathKind, topDirectoryOnly);
}

void SimDirectory::GetDirectories(Names& output, OutPathKind pathKind, bool topDirectoryOnly) {
  List(output, SimFSType::Directory, pathKind, topDirectoryOnly);
}

void SimDirectory::List(Names& output, SimFSType kind, OutPathKind pathKind, bool topDirectoryOnly) {
  Listing listing{output, kind, !topDirectoryOnly};
  // Otherwise the segments start empty, and the paths begin below this directory.
  if (pathKind == OutPathKind::Absolute) GetFullNameSegments(listing.segments);
  GetAllChildren(listing);
}

// Visits the sub-directories before the files, so files from deeper levels come out ahead of those
// that lie directly here.
void SimDirectory::GetAllChildren(Listing& listing) {
  TryInitialize();
  auto add = [&](int index) { listing.output.push_back(SimUtil::Path::BuildPath(listing.segments, _names[index])); };
  for (int i = 0; i < GetCount(); ++i) {
    if (!_entries[i].IsDirectory()) continue;
    if (listing.kind == SimFSType::Directory) add(i);
    if (!listing.descend) continue;
    listing.segments.push_back(_names[i]);
    // The temporary reference keeps the child in use during the whole descent, so that trimming
    // further down passes over it.
    LoadSubDirectory(i)->GetAllChildren(listing);
    listing.segments.pop_back();
  }
  if (listing.kind != SimFSType::File) return;
  for (int i = 0; i < GetCount(); ++i)
    if (!_entries[i].IsFree() && !_entries[i].IsDirectory()) add(i);
}

// Changing entries. Whatever can be refused is refused before the first change, because the caller may still commit.

void SimDirectory::ThrowsIfNoRoomFor(std::string_view name) const {
  // A name needs either a free slot that is long enough or space at the end within the largest
  // file size.
  int length = NewSlotFor(name).entryLength;
  if (!_unusedEntries.FindBest(length) && _contentLength + length > _fsMan->GetMaxFileSize())
    Fail(ExceptionType::FileTooLarge, "directory: {} has no room for another name", BuildFullName());
}

void SimDirectory::ThrowsIfFileIsOpen(int index) const {
  if (!_entries[index].IsDirectory() && _fsMan->IsFileOpen(_entries[index].inodeGlobalIndex))
    Fail(ExceptionType::UnableToDeleteFile, "file: {} is still open", BuildFullName(_names[index]));
}

// Goes through the whole tree below the entry before anything is deleted, so that an open file
// deep down cannot stop a deletion halfway.
void SimDirectory::ThrowsIfAnyIsOpen(int index) {
  ThrowsIfFileIsOpen(index);
  if (_entries[index].IsDirectory()) LoadSubDirectory(index)->ThrowsIfAnyIsOpen();
}

void SimDirectory::ThrowsIfAnyIsOpen() {
  TryInitialize();
  for (int i = 0; i < GetCount(); ++i)
    if (!_entries[i].IsFree()) ThrowsIfAnyIsOpen(i);
}

int SimDirectory::CreateEntry(Transaction& transaction, std::string_view name, InodeUsage usage, int blockCount) {
  ThrowsIfNoRoomFor(name);
  transaction.ClaimChanges(*_fsMan);
  // The inode comes before the entry, so a container without room fails while the slots are still
  // untouched. At least one block is asked for.
  InodeInfo inode = _fsMan->AllocateInodeNear(transaction, _inodeGlobalIndex, usage, std::max(blockCount, 1));
  return AddEntry(transaction, name, inode.globalIndex, usage);
}

// Expects that room and name have been checked. It takes the best free slot or appends one;
// _contentLength grows only for an appended slot, since a reused one keeps its length.
int SimDirectory::AddEntry(Transaction& transaction, std::string_view name, int inode, InodeUsage usage) {
  DirectoryEntryData slot = NewSlotFor(name);
  // The count must be recorded before the list grows, because a revert cuts the list back to it.
  transaction.DirectoryBeforeChange(*this, GetCount());
  int index = GetCount();
  if (auto unused = _unusedEntries.FindBest(slot.entryLength)) {
    // Here start is the index of a slot, not an offset in the stream.
    index = unused->start;
    _unusedEntries.Remove(unused->length, index);
  } else {
    _entries.push_back(slot);
    _names.emplace_back();
    _contentLength += slot.entryLength;
  }
  // Recorded after a new slot has been appended, so that its former state has the same length,
  // which RevertEntryChanges insists on.
  transaction.DirectoryBeforeChange(*this, index, _entries[index], {});
  _entries[index] = _entries[index].ReUse(slot.nameLength, inode, usage);
  _names[index] = name;
  MapOf(_entries[index]).emplace(name, index);
  _fsMan->namedInodes[inode] = {_inodeGlobalIndex, index};
  return index;
}

bool SimDirectory::TryDelete(Transaction& transaction, std::string_view name, SimFSType kind) {
  int index = Find(name, kind);
  if (index < 0) return false;
  ThrowsIfAnyIsOpen(index);
  Delete(transaction, index);
  return true;
}

void SimDirectory::Clear(Transaction& transaction) {
  ThrowsIfAnyIsOpen();
  DeleteAll(transaction);
}

void SimDirectory::DeleteAll(Transaction& transaction) {
  TryInitialize();
  for (bool directories : {true, false})
    for (int i = 0; i < GetCount(); ++i)
      if (!_entries[i].IsFree() && _entries[i].IsDirectory() == directories) Delete(transaction, i);
}

// Deletes without asking for open files; TryDelete, Clear and TryMoveChild do that first. What
// lies below a directory goes before the directory's own inode.
void SimDirectory::Delete(Transaction& transaction, int index) {
  int inode = GetInodeAt(index).globalIndex;
  transaction.ClaimChanges(*_fsMan);
  if (_entries[index].IsDirectory()) {
    // This reference outlives the unloading, so that the mark can still be set for those who hold
    // the directory.
    rt::Ref<SimDirectory> dir = LoadSubDirectory(index);
    dir->DeleteAll(transaction);
    UnloadSubDirectory(index);
    dir->_deleted = true;
  }
  _fsMan->FreeInode(transaction, inode);
  DeleteEntryInternal(transaction, index);
}

void SimDirectory::DeleteEntryInternal(Transaction& transaction, int index) {
  DirectoryEntryData& entry = _entries[index];
  transaction.DirectoryBeforeChange(*this, GetCount());
  // Entry and name are recorded while they are intact. The map and namedInodes also need the old
  // entry, so Free comes after them; the slot then waits for reuse.
  transaction.DirectoryBeforeChange(*this, index, entry, _names[index]);
  MapOf(entry).erase(_names[index]);
  _names[index].clear();
  _fsMan->namedInodes.erase(entry.inodeGlobalIndex);
  entry = entry.Free();
  _unusedEntries.Add(entry.entryLength, index);
}

bool SimDirectory::TryMoveChild(Transaction& transaction, std::string_view name, SimDirectory& targetDir,
                                std::string_view targetName, bool overwrite, SimFSType kind) {
  int index = Find(name, kind);
  if (index < 0) return false;
  // Only an entry of the same kind is replaced; a file and a directory can stand side by side
  // under one name.
  int replaced = targetDir.Find(targetName, _entries[index].IsDirectory() ? SimFSType::Directory : SimFSType::File);
  if (replaced >= 0 && !overwrite) return false;
  if (&targetDir == this && replaced == index) {
    // Onto itself; only the spelling can change.
    if (_names[index] == targetName) return true;
    // Otherwise the entry would be deleted as its own replacement. With a comparer that ignores
    // case, this is how "a.txt" becomes "A.txt".
    replaced = -1;
  }
  ThrowsIfFileIsOpen(index);
  if (replaced >= 0) targetDir.ThrowsIfAnyIsOpen(replaced);
  ThrowsIfMoveWouldLose(index, targetDir, replaced);
  // MoveEntry frees the old slot before it adds the new entry, so a rename that fits there needs
  // no other room.
  bool fitsItsOwnSlot = &targetDir == this && NewSlotFor(targetName).entryLength <= _entries[index].entryLength;
  if (replaced < 0 && !fitsItsOwnSlot) targetDir.ThrowsIfNoRoomFor(targetName);

  transaction.ClaimChanges(*targetDir._fsMan);
  transaction.ClaimChanges(*_fsMan);
  if (replaced >= 0) targetDir.Delete(transaction, replaced);
  // Copied, because targetName may point into a name that the move clears or replaces.
  MoveEntry(transaction, index, targetDir, std::string(targetName));
  return true;
}

void SimDirectory::ThrowsIfMoveWouldLose(int index, const SimDirectory& targetDir, int replaced) const {
  // Looking at loaded directories is enough: a directory at hand has its ancestors loaded too. A
  // slot of -1 is never found. Moving /a into /a/b fails the first test, moving /a/b onto /a the
  // second.
  auto liesIn = [](const SimDirectory& dir, const SimDirectory& parent, int slot) {
    auto loaded = parent._loadedDirectories.find(slot);
    return loaded != parent._loadedDirectories.end() && dir.IsWithin(*loaded->second);
  };
  if (liesIn(targetDir, *this, index))
    Fail(ExceptionType::InvalidOperation, "cannot move: {} into itself", BuildFullName(_names[index]));
  if (liesIn(*this, targetDir, replaced))
    Fail(ExceptionType::InvalidOperation, "cannot move: {} onto a directory that holds it",
         BuildFullName(_names[index]));
}

// A loaded directory moves along, with its changes and with what is loaded below it.
void SimDirectory::MoveEntry(Transaction& transaction, int index, SimDirectory& targetDir,
                             std::string_view targetName) {
  // Copied before the slot is freed, because the new entry needs its inode and usage.
  DirectoryEntryData entry = _entries[index];
  DeleteEntryInternal(transaction, index);
  int targetIndex = targetDir.AddEntry(transaction, targetName, entry.inodeGlobalIndex, entry.usage);
  auto loaded = _loadedDirectories.extract(index);
  if (!loaded) return;
  // The mark under the old slot would make SaveChanges look for a child that is gone.
  _transactionData->childrenChanges.erase(index);
  SimDirectory& dir = *loaded.mapped();
  dir._parent = &targetDir;
  dir._name = targetName;
  // Changing the key of the extracted node moves the loaded directory without making a new one.
  dir._childIndex = loaded.key() = targetIndex;
  targetDir._loadedDirectories.insert(std::move(loaded));
  // Its changes must be listed under the new parent and slot, or SaveChanges would not reach them.
  if (dir.IsDirty()) dir.MarkChanged();
  ++_fsMan->treeVersion;
}

// Saving and reverting

DirectoryTransactionData& SimDirectory::MarkChanged() {
  // Climbs only until a parent already lists this child: such a parent is dirty itself and was
  // listed further up when it was marked.
  if (_parent && !(_parent->IsDirty() && _parent->_transactionData->childrenChanges.contains(_childIndex)))
    _parent->MarkChanged().childrenChanges.insert(_childIndex);
  if (!_transactionData) _transactionData = _fsMan->GetPooling().TransactionPooling.DirTransDataPool.Get();
  return *_transactionData;
}

void SimDirectory::DisposeTransactionData() {
  if (_transactionData) _fsMan->GetPooling().TransactionPooling.DirTransDataPool.Return(std::move(_transactionData));
}

void SimDirectory::SaveChanges(Transaction& transaction, RangeList& dirtyEntries) {
  if (!IsDirty()) return;
  for (int index : _transactionData->childrenChanges) {
    auto child = _loadedDirectories.find(index);
    if (child == _loadedDirectories.end())
      Fail(ExceptionType::DirectoryNotFound, "cannot apply changes to index: {} of dir: {}", index, BuildFullName());
    // Children use the same scratch list, so it is cleared only after them.
    child->second->SaveChanges(transaction, dirtyEntries);
  }
  dirtyEntries.Clear();
  // Neighbouring slots merge into one range: changes to 2, 3 and 7 give 2~4 and 7~8, and so two
  // runs of writing.
  for (const auto& [index, before] : _transactionData->entryChanges) dirtyEntries.AddRange({index, 1});
  if (dirtyEntries.GetCount() > 0) {
    _stream->WithTransaction(&transaction);
    WriteEntries(dirtyEntries);
    _stream->ClearTransaction();
  }
  DisposeTransactionData();
}

// The ranges must be sorted, as the stream is passed once from front to back. The count is written
// each time, since slots may have been appended.
void SimDirectory::WriteEntries(const RangeList& dirtyEntries) {
  std::array<uint8_t, kCountSize> count;
  StoreNumber<int32_t>(count, 0, GetCount());
  _stream->SetPosition(0);
  _stream->Write(count);
  int index = 0;
  for (SimpleRange range : dirtyEntries) {
    // The position is always the start of slot `index`. For 2~4 and 7~8 the lengths of 0 and 1 are
    // skipped, then those of 4 to 6.
    int64_t offset = _stream->GetPosition();
    while (index < range.start) offset += _entries[index++].entryLength;
    _stream->SetPosition(offset);
    for (; index < range.GetEnd(); ++index) {
      // Zeroed for each slot, so that a short name in a longer reused slot is not followed by
      // bytes of an earlier one.
      std::array<uint8_t, DirectoryEntryData::SIZE_MAX_> slot{};
      DirectoryEntryData::WriteToBuffer(slot, _entries[index], _names[index]);
      _stream->Write(std::span(slot).first(_entries[index].entryLength));
    }
  }
}

void SimDirectory::RevertChanges() {
  if (!IsDirty()) return;
  // Children come first, because reverting the entries here may unload them, and their records
  // with them, before namedInodes is put right.
  for (auto& [index, child] : _loadedDirectories) child->RevertChanges();
  // A negative count means that only something below has changed.
  if (_transactionData->originEntryCount >= 0) RevertEntryChanges(*_transactionData);
  DisposeTransactionData();
}

// Directories in changed slots are unloaded; those that come back are read anew from the container.
void SimDirectory::RevertEntryChanges(const DirectoryTransactionData& record) {
  // Appended slots have records as well; they are restored to unused here and cut off by the
  // resize.
  for (const auto& [index, before] : record.entryChanges) {
    if (before.EntryData.entryLength != _entries[index].entryLength)
      Fail(ExceptionType::InternalError, "directory entry length doesn't match");
    UnloadSubDirectory(index);
    // What comes back may have its name elsewhere, until that is reverted too.
    if (auto named = _fsMan->namedInodes.find(_entries[index].inodeGlobalIndex);
        named != _fsMan->namedInodes.end() && named->second == std::pair(_inodeGlobalIndex, index))
      _fsMan->namedInodes.erase(named);
    // The inode that comes back may still be listed under the place it was moved to. Removing that
    // lets IndexEntries register it here again without a conflict.
    _fsMan->namedInodes.erase(before.EntryData.inodeGlobalIndex);
    _entries[index] = before.EntryData;
    _names[index] = before.Name;
  }
  _entries.resize(record.originEntryCount);
  _names.resize(record.originEntryCount);
  IndexEntries();
}

}  // namespace SimFS
