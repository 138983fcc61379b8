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

  // Returns where the new content of a folder lies: "games/.replacing/isle" for "games/isle".
  static std::string GetPathFor(const std::string& target);
  // Returns the folder for the new content, which is empty at first.
  const std::string& GetPath() const { return _path; }
  // Puts a file of another folder here too, under a path within this one: as a second name of the same bytes. Returns
  // false where the storage cannot do that.
  bool Link(const std::string& file, const std::string& path) const;
  void Commit();

 private:
  const std::string _target;
  const std::string _path;
};

}  // namespace rt
