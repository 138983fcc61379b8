#pragma once
#include <string>
#include <vector>

#include "engine/tasks/Task.h"

namespace Kestrum::Nimbo::SubAppSys {

// Holds a folder's mark while its content is replaced or deleted, however long that takes:
//
//   FolderChange change(folder);
//   Unpack(archive, folder);
//   change.Finish();                 only a finished change takes the mark away
//
// What a failure or the end of the process leaves behind stays marked, and counts as broken.
class FolderChange {
 public:
  explicit FolderChange(std::string folder);
  ~FolderChange();
  FolderChange(const FolderChange&) = delete;
  void Finish();
  // Removes the folder with all that belongs to the sub-app, the mark last. A folder that is the root of all, or holds
  // the app's data or another sub-app besides, stays, with everything else in it.
  void DeleteFolder();
  // The same on a worker thread. The folder may be filled again as soon as the task ends.
  static rt::Task<> DeleteFolderAsync(std::string folder);

  // What lies directly in a folder and belongs to the sub-app there, without the mark.
  static std::vector<std::string> GetContent(const std::string& folder);
  // Returns whether the folder is being changed. Any thread may ask.
  static bool IsGoingOn(const std::string& folder);

 private:
  const std::string _folder;
  const std::vector<std::string> _shared;  // found on the main thread, since the deletion may run on another
};

}  // namespace Kestrum::Nimbo::SubAppSys
