/*
 * Turns operations on slash-separated paths into calls on a tree of directories. A path is walked
 * to a Place, the directory that holds the last name, and the work then runs on that Place in the
 * caller's transaction or in one made for the call. Keeping, AllOrNothing and OpenEntry differ in
 * how they end a transaction of their own, so the choice among them decides what survives an
 * error. The public methods mostly resolve their arguments and pass them to these helpers; the
 * lasting state is in the FSMan that the constructor creates.
 */
#include "saving/simfs/Filebase.h"

#include "engine/core/text/Text.h"
#include "engine/files/Directory.h"
#include "engine/files/FileStream.h"
#include "engine/files/Path.h"
#include "saving/simfs/internal/FSMan.h"
#include "saving/simfs/internal/SimDirectory.h"
#include "saving/simfs/internal/SimUtil.h"

namespace SimFS {
namespace {

using Path = Filebase::Path;
using Trans = Filebase::Trans;
using Directory = rt::Ref<SimDirectory>;
using enum ExceptionType;

// Reports what is missing or in the way, if the caller has asked for that.
template <class... Message>
void FailIf(bool throws, ExceptionType type, Message... message) {
  // Simply returns when `throws` is false, so a caller that cannot go on must leave by itself, as
  // in `return FailIf(...)`.
  if (throws) throw SimFSException(type, message...);
}

// Takes at most one slash off each end: "/a/b/" becomes "a/b". A lone "/" is too short to be
// trimmed and stays the name of the root, while "//" loses both slashes and is refused as empty.
Path CheckPath(Path path) {
  if (path.size() >= 2) {
    if (path.starts_with('/')) path.remove_prefix(1);
    if (path.ends_with('/')) path.remove_suffix(1);
  }
  if (path.empty()) throw rt::ArgumentNullException("path");
  return path;
}

// Relies on File and Any being the lowest and highest values of the enum; a new type must lie
// between them.
void CheckType(SimFSType type) {
  if (type < SimFSType::File || type > SimFSType::Any)
    throw rt::NotSupportedException(std::to_string(static_cast<int>(type)));
}

// A name and the directory that holds it, which is absent when the way to it is missing.
struct Place {
  Directory dir;
  // A view into the caller's text and not a copy, so that text must outlive the Place.
  std::string_view name;
  bool created = false;  // the walk had to make a directory
};

// Walks to the directory that holds the path's last name. With a transaction it makes those that are missing.
Place GetParentDirectory(Directory start, Path path, Transaction* creating = nullptr) {
  if (path.empty()) throw rt::ArgumentNullException("path");
  std::array<std::string_view, Filebase::kMaxDepth> segments;
  int count = SimFSExtensions::Split(path, "/", segments, true);
  // For "a/b/c" the name is "c" and the loop below walks "a" and "b". The max keeps the index at 0
  // when the split yields no names.
  Place place{std::move(start), segments[std::max(count - 1, 0)]};
  // Without `creating`, the first missing directory leaves place.dir null and ends the walk. A
  // null start passes through the same way, so callers may hand in the result of a failed lookup.
  for (int i = 0; i < count - 1 && place.dir; ++i) {
    Directory next = place.dir->TryGetDirectory(segments[i]);
    if (!next && creating) {
      next = place.dir->CreateDirectory(*creating, segments[i]);
      place.created = true;
    }
    place.dir = std::move(next);
  }
  return place;
}

// Unlike GetParentDirectory, this resolves the last name too. Without `creating`, anything missing
// on the way or at the end gives null; with it, the walk makes what is missing, so place.dir is
// used without a check.
Directory GetDirectory(Directory root, Path path, Transaction* creating = nullptr) {
  if (path == "/") return root;
  Place place = GetParentDirectory(std::move(root), path, creating);
  if (creating) return place.dir->GetOrCreateDirectory(*creating, place.name);
  return place.dir ? place.dir->TryGetDirectory(place.name) : nullptr;
}

// With Any, a directory or a file will do. The type is checked after the directory, so a missing
// way answers false whatever the type.
bool Has(const Place& place, SimFSType type) {
  if (!place.dir) return false;
  CheckType(type);
  return (type != SimFSType::File && place.dir->HasDirectory(place.name)) ||
         (type != SimFSType::Directory && place.dir->HasFile(place.name));
}

// Runs the work in the caller's transaction or in one of its own, which keeps what was done before an error.
void Keeping(FSMan& fsMan, Trans transaction, auto work) {
  EnsureTransaction guard(std::move(transaction), fsMan);
  try {
    work(*guard.GetValue());
  } catch (...) {
    // Ends the transaction without Complete(false), which is what separates this from
    // AllOrNothing: the steps done before the error are kept.
    guard.Dispose();
    throw;
  }
  // An explicit call, because an error while ending the transaction could not leave a destructor,
  // which is noexcept by default.
  guard.Dispose();
}

// The same, but its own transaction is rolled back after an error or when the work answers false.
void AllOrNothing(FSMan& fsMan, Trans transaction, auto work) {
  EnsureTransaction guard(std::move(transaction), fsMan);
  try {
    // An answer of false undoes the work without raising an error; Dispose below still follows.
    if (!work(*guard.GetValue())) guard.Complete(false);
  } catch (...) {
    guard.Complete(false);
    throw;
  }
  guard.Dispose();
}

void DeleteEntry(FSMan& fsMan, const Place& place, SimFSType type, Trans transaction, bool throws) {
  if (!place.dir) return FailIf(throws, DirectoryNotFound);
  CheckType(type);
  // TryDelete must stay on the left of &&: with `throws` first, a call that does not want errors
  // would skip the deletion itself.
  Keeping(fsMan, transaction,
          [&](Transaction& t) { FailIf(!place.dir->TryDelete(t, place.name, type) && throws, FileNotFound); });
}

// Where a directory and a file share the name, Any picks the directory. Checks on the source come
// before the transaction, so an error about it is raised before the target's directories are made.
void MoveEntry(FSMan& fsMan, const Place& source, SimFSType type, Path targetPath, bool overwrite, Trans transaction,
               bool throws) {
  if (!source.dir) return FailIf(throws, DirectoryNotFound);
  // Settled now, because the way to the target may make a directory of the source's name.
  if (type == SimFSType::Any) type = Has(source, SimFSType::Directory) ? SimFSType::Directory : SimFSType::File;
  FailIf(throws && !Has(source, type), FileNotFound);
  AllOrNothing(fsMan, transaction, [&](Transaction& t) {
    // Missing directories are made in the same transaction as the move, so when the move is
    // refused under `throws`, a transaction of this call's own takes them back too.
    Place target = GetParentDirectory(fsMan.GetRootDirectory(), targetPath, &t);
    bool moved = source.dir->TryMoveChild(t, source.name, *target.dir, target.name, overwrite, type);
    FailIf(!moved && throws, FileAlreadyExists, targetPath);
    return true;
  });
}

// Reads the whole source and closes it before the target is opened. That lets a file be copied
// onto itself, since its bytes are already in memory when the length is set to 0; it also means
// the file has to fit in memory.
void CopyFile(Transaction& transaction, const Place& source, const Place& target) {
  rt::Ref<SimFileStream> from = source.dir->GetFile(nullptr, source.name);
  std::vector<uint8_t> bytes = from->ReadToEnd();
  from->Dispose();
  rt::Ref<SimFileStream> to = target.dir->GetOrCreateFile(transaction, target.name, 1);
  // Without this, a longer old file would keep its tail: 60 bytes written over 100 would leave the
  // last 40 in place.
  to->SetLength(0);
  to->Write(bytes);
  to->Dispose();
}

void CopyDirectory(Transaction& transaction, const Directory& source, const Directory& target) {
  Names files;
  // The list is complete before the first copy is written, so files that land inside the source
  // are not picked up and copied again. The paths are relative, so the same text can be resolved
  // against both directories.
  source->GetFiles(files, OutPathKind::Relative, false);
  // Where one directory holds the other, each file must be read before a copy overwrites it.
  if (source->IsWithin(*target)) std::ranges::sort(files, std::less(), &std::string::size);
  // Copying "a" to "a/b" sends "x" to "a/b/x", which is the source's own "b/x". The longer path
  // therefore goes first. The opposite case, "a/b" to "a", sends "b/x" onto the source's "x" and
  // needs the shorter first. Length is enough to sort by, because the path overwritten differs
  // from the one copied by a fixed prefix.
  if (target->IsWithin(*source)) std::ranges::sort(files, std::greater(), &std::string::size);
  for (const std::string& file : files)
    CopyFile(transaction, GetParentDirectory(source, file), GetParentDirectory(target, file, &transaction));
}

// The source is a file, or without a name the directory itself.
void CopyEntry(FSMan& fsMan, const Place& source, Path targetPath, bool overwrite, Trans transaction, bool throws) {
  // The callers mark a directory by building the Place without a name; a file's Place must
  // therefore have one.
  bool isDir = source.name.empty();
  AllOrNothing(fsMan, transaction, [&](Transaction& t) {
    Place target = GetParentDirectory(fsMan.GetRootDirectory(), targetPath, throws ? nullptr : &t);
    // A walk that may create leaves no gap, so this can fire only under `throws`, where none may
    // be made. From here on target.dir is set.
    FailIf(!target.dir, DirectoryNotFound, targetPath);
    if (!overwrite && Has(target, isDir ? SimFSType::Directory : SimFSType::File)) {
      FailIf(throws, isDir ? DirectoryAlreadyExists : FileAlreadyExists, targetPath);
      // Rolls back the directories that the walk above may have made, so a refused copy leaves no
      // trace in a transaction of its own.
      return false;
    }
    if (isDir)
      CopyDirectory(t, source.dir,
                    throws ? target.dir->GetDirectory(target.name) : target.dir->GetOrCreateDirectory(t, target.name));
    else
      CopyFile(t, source, target);
    return true;
  });
}

// `locate` gets the transaction in which it may create directories, or none, and gives the file's place.
rt::Ref<SimFileStream> OpenEntry(FSMan& fsMan, Path path, OpenFileMode mode, Trans transaction, int fileSize,
                                 bool throws, auto locate) {
  // Reading needs no transaction, so `locate` gets null and creates nothing. The condition below
  // does not look at `throws`, which decides only between an error and null for a missing file.
  if (mode == OpenFileMode::Open) {
    Place place = locate(nullptr);
    FailIf(!place.dir, DirectoryNotFound, path);
    return throws ? place.dir->GetFile(nullptr, place.name) : place.dir->TryGetFile(nullptr, place.name);
  }
  // The transaction is not ended here, because the stream goes on using it after the return.
  // `transaction` is copied and not moved, since the handler below tests it to learn whose
  // transaction this is.
  Trans used = EnsureTransaction(transaction, fsMan, TransactionMode::Temproary).GetValue();
  try {
    Place place = locate(used.Get());
    // The default fileSize of -1 is raised to 1 and gives one block; with blocks of 1024 bytes,
    // 2500 bytes give 3.
    int blocks = SimUtil::Number::IntDivideCeil(std::max(fileSize, 1), fsMan.GetHead().BlockSize);
    rt::Ref<SimFileStream> stream = place.dir->GetOrCreateFile(*used, place.name, blocks);
    // OpenOrCreate matches neither line: it keeps the old content and its stream is not moved to
    // the end.
    if (mode == OpenFileMode::Append) stream->SetPosition(stream->GetLength());
    if (mode == OpenFileMode::Truncate) stream->SetLength(0);
    return stream;
  } catch (...) {
    // A caller's transaction is left alone, because it may hold earlier changes that the caller
    // still wants to keep.
    if (!transaction) used->Complete(false);
    throw;
  }
}

rt::Ref<rt::Stream> OpenContainer(const std::string& path) {
  // A bare file name has no folder part, and then there is nothing to create.
  if (std::string folder = rt::Path::GetDirectoryName(path); !folder.empty()) rt::Directory::Create(folder);
  return rt::New<rt::FileStream>(path, rt::FileMode::OpenOrCreate, rt::FileAccess::ReadWrite,
                                 rt::FileSharing::Exclusive);
}

Bytes BytesOf(std::string_view text) { return {reinterpret_cast<const uint8_t*>(text.data()), text.size()}; }

}  // namespace

Filebase::Filebase(const std::string& filebasePath, uint16_t blockSize, uint8_t attributeSize,
                   const Customizer& customizer)
    : Filebase(OpenContainer(filebasePath), blockSize, attributeSize, customizer) {}

Filebase::Filebase(rt::Ref<rt::Stream> stream, uint16_t blockSize, uint8_t attributeSize, const Customizer& customizer)
    : _fsMan(rt::New<FSMan>(std::move(stream), blockSize, attributeSize, customizer)) {}

Trans Filebase::BeginTransaction(std::string_view friendlyName) {
  return _fsMan->BeginTransaction(TransactionMode::Manual, friendlyName);
}

SimFSType Filebase::Exists(Path path) {
  Place place = GetParentDirectory(_fsMan->GetRootDirectory(), CheckPath(path));
  // Left unset on purpose of HasChild, which fills it in; it is read only after HasChild has
  // answered true.
  bool isDir;
  if (!place.dir || !place.dir->HasChild(place.name, isDir)) return SimFSType::Any;
  return isDir ? SimFSType::Directory : SimFSType::File;
}

bool Filebase::Exists(Path path, SimFSType fsType) { return Exists("/", path, fsType); }

bool Filebase::Exists(Path parentDirPath, Path path, SimFSType fsType) {
  path = CheckPath(path);
  // parentDirPath is not trimmed, so the root must be given as exactly "/", as the overload above
  // does.
  Directory parent = GetDirectory(_fsMan->GetRootDirectory(), parentDirPath);
  return parent && Has(GetParentDirectory(parent, path), fsType);
}

void Filebase::Delete(Path path, SimFSType fsType, Trans transaction, bool throwsIfNotExist) {
  DeleteEntry(*_fsMan, GetParentDirectory(_fsMan->GetRootDirectory(), CheckPath(path)), fsType, transaction,
              throwsIfNotExist);
}

void Filebase::Delete(const SimFileInfo& file, Trans transaction, bool throwsIfNotExist) {
  DeleteEntry(*_fsMan, {file.GetParentDirectory(), file.GetName()}, SimFSType::File, transaction, throwsIfNotExist);
}

void Filebase::Delete(const SimDirectoryInfo& dir, Trans transaction, bool throwsIfNotExist) {
  // With throwsIfNotExist a missing directory is reported by GetDirectory itself; otherwise it
  // gives null and nothing is deleted.
  if (Directory found = dir.GetDirectory(throwsIfNotExist))
    DeleteEntry(*_fsMan, {found->GetParent(), found->GetName()}, SimFSType::Directory, transaction, throwsIfNotExist);
}

void Filebase::Move(Path path, Path targetPath, SimFSType, bool overwrite, Trans transaction, bool throws) {
  MoveEntry(*_fsMan, GetParentDirectory(_fsMan->GetRootDirectory(), CheckPath(path)), SimFSType::Any, targetPath,
            overwrite, transaction, throws);
}

void Filebase::Move(const SimFileInfo& fromInfo, Path targetPath, bool overwrite, Trans transaction, bool throws) {
  if (!fromInfo.GetExists()) return FailIf(throws, FileNotFound, Path(fromInfo.GetName()));
  MoveEntry(*_fsMan, {fromInfo.GetParentDirectory(), fromInfo.GetName()}, SimFSType::File, targetPath, overwrite,
            transaction, throws);
}

void Filebase::Move(const SimDirectoryInfo& fromInfo, Path targetPath, bool overwrite, Trans transaction, bool throws) {
  if (Directory found = fromInfo.GetDirectory(throws))
    MoveEntry(*_fsMan, {found->GetParent(), found->GetName()}, SimFSType::Directory, targetPath, overwrite, transaction,
              throws);
}

void Filebase::Copy(Path path, Path targetPath, bool overwrite, Trans transaction, bool throws) {
  Place source = GetParentDirectory(_fsMan->GetRootDirectory(), path);
  if (!source.dir) return FailIf(throws, DirectoryNotFound, path);
  bool isDir;
  if (!source.dir->HasChild(source.name, isDir)) return FailIf(throws, FileNotFound, path);
  // Rebuilt from the directory alone: the empty name tells CopyEntry to copy a whole directory.
  if (isDir) source = {source.dir->GetDirectory(source.name)};
  CopyEntry(*_fsMan, source, targetPath, overwrite, transaction, throws);
}

void Filebase::Copy(const SimFileInfo& fromInfo, Path targetPath, SimFSType, bool overwrite, Trans transaction,
                    bool throws) {
  if (!fromInfo.GetExists()) return FailIf(throws, FileNotFound, Path(fromInfo.GetName()));
  CopyEntry(*_fsMan, {fromInfo.GetParentDirectory(), fromInfo.GetName()}, targetPath, overwrite, transaction, throws);
}

void Filebase::Copy(const SimDirectoryInfo& dir, Path targetPath, SimFSType, bool overwrite, Trans transaction,
                    bool throws) {
  if (Directory found = dir.GetDirectory(throws))
    CopyEntry(*_fsMan, {found}, targetPath, overwrite, transaction, throws);
}

rt::Ref<SimFileStream> Filebase::OpenFile(Path path, OpenFileMode mode, Trans transaction, int fileSize,
                                          bool throwsIfNotExists) {
  // "/" passes through CheckPath unchanged and GetDirectory takes it for the root, so this is the
  // general form with the root as its base.
  return OpenFile("/", path, mode, std::move(transaction), fileSize, throwsIfNotExists);
}

rt::Ref<SimFileStream> Filebase::OpenFile(const SimDirectoryInfo& parentDir, Path fileName, OpenFileMode mode,
                                          Trans transaction, int fileSize, bool throwsIfNotExists) {
  // A missing parent is an error in all modes, even those that create files. The file name is used
  // as it is and not split at slashes, so `locate` has nothing to make and ignores its
  // transaction.
  Place place{parentDir.GetDirectory(true), fileName};
  return OpenEntry(*_fsMan, fileName, mode, std::move(transaction), fileSize, throwsIfNotExists,
                   [&](Transaction*) { return place; });
}

rt::Ref<SimFileStream> Filebase::OpenFile(Path basePath, Path path, OpenFileMode mode, Trans transaction, int fileSize,
                                          bool throwsIfNotExists) {
  basePath = CheckPath(basePath);
  path = CheckPath(path);
  return OpenEntry(
      *_fsMan, path, mode, std::move(transaction), fileSize, throwsIfNotExists, [&](Transaction* creating) {
        // The base and the rest of the path are walked with the same `creating`, so either both
        // may be filled in or neither. Without it, a missing base ends as a Place without a
        // directory, which OpenEntry reports.
        return GetParentDirectory(GetDirectory(_fsMan->GetRootDirectory(), basePath, creating), path, creating);
      });
}

SimFileInfo Filebase::GetFileInfo(Path path, bool throwsIfDirNotExist) {
  path = CheckPath(path);
  Place place = GetParentDirectory(_fsMan->GetRootDirectory(), path);
  if (Has(place, SimFSType::File)) return place.dir->GetFileInfo(place.name);
  // Despite its name the flag covers a missing file as well, and both cases are reported as
  // FileNotFound.
  FailIf(throwsIfDirNotExist, FileNotFound, path);
  return {};
}

SimDirectoryInfo Filebase::GetDirectoryInfo(Path path, bool throwsIfDirNotExist) {
  path = CheckPath(path);
  Directory dir = GetDirectory(_fsMan->GetRootDirectory(), path);
  FailIf(!dir && throwsIfDirNotExist, DirectoryNotFound, path);
  // A missing directory is passed on as null, so the result can stand for a directory that does
  // not exist.
  return {*_fsMan, dir.Get()};
}

std::vector<uint8_t> Filebase::ReadFileAttributes(Path path, bool throwsIfDirNotExist) {
  return ReadFileAttributes(GetFileInfo(path, throwsIfDirNotExist));
}

std::vector<uint8_t> Filebase::ReadFileAttributes(const SimFileInfo& fi) {
  // A missing file gives an empty list, the same answer as a file without attributes.
  if (!fi.GetExists()) return {};
  return {fi.GetAttributes().begin(), fi.GetAttributes().end()};
}

Names Filebase::GetFiles(Path path, OutPathKind pathKind, bool topDirectoryOnly, bool throwsIfDirNotExist) {
  return GetDirectoryInfo(path, throwsIfDirNotExist).GetFiles(pathKind, topDirectoryOnly, false);
}

void Filebase::GetFiles(Path path, Names& fileNames, OutPathKind pathKind, bool topDirectoryOnly,
                        bool throwsIfDirNotExist) {
  GetDirectoryInfo(path, throwsIfDirNotExist).GetFiles(fileNames, pathKind, topDirectoryOnly, false);
}

Names Filebase::GetDirectories(Path path, OutPathKind pathKind, bool topDirectoryOnly, bool throwsIfDirNotExist) {
  return GetDirectoryInfo(path, throwsIfDirNotExist).GetDirectories(pathKind, topDirectoryOnly, false);
}

void Filebase::GetDirectories(Path path, Names& dirNames, OutPathKind pathKind, bool topDirectoryOnly,
                              bool throwsIfDirNotExist) {
  GetDirectoryInfo(path, throwsIfDirNotExist).GetDirectories(dirNames, pathKind, topDirectoryOnly, false);
}

void Filebase::CreateDirectory(Path path, Trans transaction, bool throwsIfAlreadyExists) {
  Keeping(*_fsMan, transaction, [&](Transaction& t) {
    // This lookup has no transaction and so creates nothing. It must come before the next line,
    // after which the directory exists in either case.
    FailIf(throwsIfAlreadyExists && GetDirectory(_fsMan->GetRootDirectory(), path), DirectoryAlreadyExists);
    GetDirectory(_fsMan->GetRootDirectory(), path, &t);
  });
}

void Filebase::CreateParentDirectory(Path path, Trans transaction, bool throwsIfAlreadyExists) {
  Keeping(*_fsMan, transaction, [&](Transaction& t) {
    // Makes "a" and "a/b" for "a/b/c" but never "c". A path with a single name has nothing to
    // make, so it counts as already existing and fails under throwsIfAlreadyExists.
    bool created = GetParentDirectory(_fsMan->GetRootDirectory(), path, &t).created;
    FailIf(!created && throwsIfAlreadyExists, DirectoryAlreadyExists);
  });
}

void Filebase::ClearDirectory(Path path, Trans transaction, bool throwsIfNotExist) {
  Directory dir = GetDirectory(_fsMan->GetRootDirectory(), path);
  // Settled before Keeping, so a missing directory does not start a transaction.
  if (!dir) return FailIf(throwsIfNotExist, DirectoryNotFound);
  Keeping(*_fsMan, transaction, [&](Transaction& t) { dir->Clear(t); });
}

void Filebase::WriteFile(Path path, OpenFileMode mode, Bytes bytes, Trans transaction) {
  Keeping(*_fsMan, transaction, [&](Transaction& t) {
    // Passing &t makes the stream join the transaction that Keeping holds, so OpenEntry does not
    // create a second one and Keeping does the committing.
    rt::Ref<SimFileStream> stream = OpenFile(path, mode, &t);
    stream->Write(bytes);
    stream->Dispose();
  });
}

void Filebase::WriteAllBytes(Path path, Bytes bytes, Trans transaction) {
  WriteFile(path, OpenFileMode::Truncate, bytes, transaction);
}

void Filebase::WriteAllText(Path path, std::string_view text, Trans transaction) {
  // Without Keeping around it, a call that brings no transaction leaves the commit to the stream's
  // disposal below.
  rt::Ref<SimFileStream> stream = OpenFile(path, OpenFileMode::Truncate, transaction);
  stream->Write(BytesOf(text));
  stream->Dispose();
}

void Filebase::AppendAllText(Path path, std::string_view text, Trans transaction) {
  WriteFile(path, OpenFileMode::Append, BytesOf(text), transaction);
}

std::vector<uint8_t> Filebase::ReadAllBytes(Path path) {
  // Uses the default throwsIfNotExists, so a missing file is an error here and in the text readers
  // built on this, not an empty result.
  rt::Ref<SimFileStream> stream = OpenFile(path, OpenFileMode::Open);
  std::vector<uint8_t> bytes = stream->ReadToEnd();
  stream->Dispose();
  return bytes;
}

std::string Filebase::ReadAllText(Path path) {
  return rt::DecodeText(ReadAllBytes(path));
}

std::vector<std::string> Filebase::ReadAllLine(Path path) { return rt::SplitLines(ReadAllText(path)); }

void Filebase::Backup(const rt::Ref<rt::Stream>& stream, std::span<uint8_t> buffer) { _fsMan->Backup(stream, buffer); }
void Filebase::Flush() { _fsMan->Flush(); }
void Filebase::Dispose() { _fsMan->Dispose(); }
void Filebase::ForceDispose() { _fsMan->ForceDispose(); }
FSMan& Filebase::GetManager() const { return *_fsMan; }

}  // namespace SimFS
