#pragma once
#include <string>

namespace rt {

// Replaces a file in one step. The new content is written beside it under a name of its own; what was there stays until
// Commit(), whatever fails, also when the process is killed or the power is cut.
//
//   rt::FileReplacement next(path);
//   rt::File::Copy(source, next.GetPath());
//   if (IsSound(next.GetPath())) next.Commit();
//
// What a killed process has left is deleted by the first replacement that a later one makes in the same folder.
class FileReplacement {
 public:
  explicit FileReplacement(std::string target);
  FileReplacement(const FileReplacement&) = delete;
  // Deletes the new content unless it was committed.
  ~FileReplacement();

  // Where to write the new content. No file is there at first.
  const std::string& GetPath() const { return _path; }
  // Puts the new content, which must be closed, in place. The old file moves to `backup` when that is given.
  void Commit(const std::string& backup = {}) { MoveIntoPlace(_path, _target, backup); }

  // Does the same for a complete file of any name: flushes it to the disk, renames it and flushes the folder.
  static void MoveIntoPlace(const std::string& from, const std::string& target, const std::string& backup = {});

 private:
  const std::string _target;
  const std::string _path;
};

}  // namespace rt
