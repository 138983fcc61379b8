#pragma once
#include "engine/tasks/Task.h"

namespace Kestrum::App::Util {

// Copies and moves single files, also out of the application package, which itself is read-only.
class KSFileUtility {
 public:
  // Tells whether the path lies inside the package: it has "!/assets/" in it.
  static bool IsStreamingAssetPath(std::string_view path);
  // Makes the folder with its parents. Throws NotSupportedException for one inside the package.
  static void CreateDirectory(const std::string& path);
  // Makes the target's folder and replaces the target in one step. On any failure the task fails and the target stays
  // as it was. Without `isAsync` the task has ended on return; with it the bytes are moved by a worker.
  static rt::Task<> CopyOrMoveFile(std::string from, std::string to, bool isCopy, bool isAsync);
};

}  // namespace Kestrum::App::Util
