/*
 * Turns a remembered path back into the live directory or file it names. A directory value keeps
 * its path, a raw pointer and the tree version that pointer was found under; a lookup reuses the
 * pointer while the version still matches and otherwise walks the path from the root. File values
 * hold such a directory value for their parent, so their lookups take the same route.
 */
#include "saving/simfs/SimInfo.h"

#include "saving/simfs/internal/FSMan.h"
#include "saving/simfs/internal/SimDirectory.h"
#include "saving/simfs/internal/SimUtil.h"

namespace SimFS {

SimDirectoryInfo::SimDirectoryInfo(FSMan& fsMan, SimDirectory* dir) : _dir(dir), _treeVersion(fsMan.treeVersion) {
  // Without a directory the value stays empty: no manager is set, so GetDirectory finds nothing
  // and IsValid returns false.
  if (!dir) return;
  _fsMan = &fsMan;
  _fullPath = dir->BuildFullName();
}

// Fails with DirectoryNotFound when the directory is gone, because a null result could not be
// dereferenced.
std::string SimDirectoryInfo::GetName() const { return GetDirectory(true)->GetName(); }

rt::Ref<SimDirectory> SimDirectoryInfo::GetDirectory(bool throwIfInvalid) const {
  rt::Ref<SimDirectory> dir;
  if (rt::Ref<FSMan> fsMan = _fsMan.Lock(); fsMan && fsMan->IsLoaded()) {
    // The raw pointer does not keep its directory alive, so the version must be compared before
    // the pointer is used. A null pointer is not taken as an answer and leads to a new walk.
    dir = _dir && _treeVersion == fsMan->treeVersion ? _dir : FsManGetDirectory(*fsMan, _fullPath);
    _dir = dir.Get();
    _treeVersion = fsMan->treeVersion;
  }
  if (!dir && throwIfInvalid) Fail(ExceptionType::DirectoryNotFound, "directory: {} doesn't exist anymore!", _fullPath);
  return dir;
}

// Moves can take a directory deeper than a caller's path may reach, so this walk has no limit.
rt::Ref<SimDirectory> SimDirectoryInfo::FsManGetDirectory(FSMan& fsMan, std::string_view path) {
  rt::Ref<SimDirectory> dir = fsMan.GetRootDirectory();
  while (dir && !path.empty()) {
    // Empty names are skipped, so "a//b" gives "a", then "", then "b". For the last name no slash
    // follows, and the min keeps remove_prefix from cutting one character more than the path has.
    std::string_view name = path.substr(0, path.find('/'));
    if (!name.empty()) dir = dir->TryGetDirectory(name);
    path.remove_prefix(std::min(name.size() + 1, path.size()));
  }
  return dir;
}

Names SimDirectoryInfo::GetFiles(OutPathKind pathKind, bool topDirectoryOnly, bool throwsIfInvalid) const {
  Names names;
  GetFiles(names, pathKind, topDirectoryOnly, throwsIfInvalid);
  return names;
}

void SimDirectoryInfo::GetFiles(Names& fileNames, OutPathKind pathKind, bool topDirectoryOnly,
                                bool throwsIfInvalid) const {
  if (auto dir = GetDirectory(throwsIfInvalid)) dir->GetFiles(fileNames, pathKind, topDirectoryOnly);
}

Names SimDirectoryInfo::GetDirectories(OutPathKind pathKind, bool topDirectoryOnly, bool throwsIfInvalid) const {
  Names names;
  GetDirectories(names, pathKind, topDirectoryOnly, throwsIfInvalid);
  return names;
}

void SimDirectoryInfo::GetDirectories(Names& dirNames, OutPathKind pathKind, bool topDirectoryOnly,
                                      bool throwsIfInvalid) const {
  if (auto dir = GetDirectory(throwsIfInvalid)) dir->GetDirectories(dirNames, pathKind, topDirectoryOnly);
}

SimFileInfo::SimFileInfo(FSMan& fsMan, std::string_view fileName, SimDirectory& dir, const InodeInfo& inode)
    : _dirInfo(fsMan, &dir), _fileName(fileName), _inode(inode.data), _attributeSize(fsMan.GetHead().AttributeSize) {
  inode.ThrowsIfNotValid();
  if (fileName.empty()) throw rt::ArgumentNullException("fileName");
}

bool SimFileInfo::GetExists() const {
  rt::Ref<SimDirectory> dir = GetParentDirectory();
  return dir && dir->HasFile(_fileName);
}

rt::Ref<SimFileStream> SimFileInfo::Open(bool throwsIfInvalid) const {
  if (GetExists()) return GetParentDirectory()->GetFile(nullptr, _fileName);
  if (throwsIfInvalid) throw SimFSException(ExceptionType::FileNotFound, _fileName);
  return nullptr;
}

}  // namespace SimFS
