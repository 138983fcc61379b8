#pragma once
#include <string>
#include <vector>

#include "engine/core/Object.h"
#include "saving/simfs/Format.h"

// Values that name a directory or a file. They may outlive what they name, and the container too.
namespace SimFS {

class FSMan;
class SimDirectory;
class SimFileStream;

enum class SimFSType : uint8_t { File = 1, Directory = 2, Any = 3 };
// Whether listed paths start at the listed directory or at the root.
enum class OutPathKind : uint8_t { Relative, Absolute };
using Names = std::vector<std::string>;

// Stands for whichever directory has its path now.
class SimDirectoryInfo {
 public:
  SimDirectoryInfo() = default;
  SimDirectoryInfo(FSMan& fsMan, SimDirectory* dir);

  // Returns whether this value names a directory. An empty value does not, nor does the root, whose path is empty.
  bool IsValid() const { return !_fsMan.IsNull() && !_fullPath.empty(); }
  const std::string& GetFullPath() const { return _fullPath; }
  std::string GetName() const;
  rt::Ref<SimDirectory> GetDirectory(bool throwIfInvalid = false) const;
  static rt::Ref<SimDirectory> FsManGetDirectory(FSMan& fsMan, std::string_view path);

  Names GetFiles(OutPathKind pathKind, bool topDirectoryOnly, bool throwsIfInvalid) const;
  void GetFiles(Names& fileNames, OutPathKind pathKind, bool topDirectoryOnly, bool throwsIfInvalid) const;
  Names GetDirectories(OutPathKind pathKind, bool topDirectoryOnly, bool throwsIfInvalid) const;
  void GetDirectories(Names& dirNames, OutPathKind pathKind, bool topDirectoryOnly, bool throwsIfInvalid) const;

 private:
  rt::WeakRef<FSMan> _fsMan;
  std::string _fullPath;
  // The directory found last; good only while the manager's tree has this version.
  mutable SimDirectory* _dir = nullptr;
  mutable uint64_t _treeVersion = 0;
};

// A file's name, size and attributes as they were when the value was made.
class SimFileInfo {
 public:
  SimFileInfo() = default;
  SimFileInfo(FSMan& fsMan, std::string_view fileName, SimDirectory& dir, const InodeInfo& inode);

  const std::string& GetName() const { return _fileName; }
  int64_t GetSize() const { return _inode.length; }
  // The view lasts as long as this value.
  Bytes GetAttributes() const { return Bytes(_inode.attributes).first(_attributeSize); }
  rt::Ref<SimDirectory> GetParentDirectory() const { return _dirInfo.GetDirectory(); }
  // These two look the name up again.
  bool GetExists() const;
  rt::Ref<SimFileStream> Open(bool throwsIfInvalid) const;

 private:
  SimDirectoryInfo _dirInfo;
  std::string _fileName;
  InodeData _inode;
  uint8_t _attributeSize = 0;
};

}  // namespace SimFS
