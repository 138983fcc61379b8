#pragma once
#include <string>

namespace rt {

// Replaces a folder with all its content in one step. What was there stays until Commit(), whatever fails, also when
// the process is killed. One replacement of a folder at a time.
//
//   rt::FolderReplacement next(folder);
//   Unpack(archive, next.GetPath());
//   next.Commit();
//
// The new content lies one level deeper than the folder, so that nobody who lists its neighbours takes it for one of
// them. What a killed process has left there is deleted by the next replacement of the same folder.
class FolderReplacement {
 public:
  explicit FolderReplacement(const std::string& target);
  FolderReplacement(const FolderReplacement&) = delete;
  // Deletes the content that is not in place: the old one after a commit, else the new one.
  ~FolderReplacement();

  // Returns the folder for the new content, which is empty at first.
  const std::string& GetPath() const { return _path; }
  void Commit();

 private:
  std::string _target;
  std::string _path;
};

}  // namespace rt
