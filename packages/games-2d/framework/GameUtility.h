#pragma once
#include "engine/core/Enum.h"
#include "engine/scene/SceneObject.h"
#include "engine/tasks/Task.h"

namespace rt {
class Canvas;
}

namespace Kestrum::Framework::Utilities {

// Many small services for the 2D framework and the games' scripts. Main thread only.
//
// The functions that begin with Safe, and AppendAllLines, log what fails and answer false or none; those that write
// make the missing folders, and give the file its whole new content or leave it as it was.
//
// Files and folders are only reached where rt::ScriptFiles allows it: the others throw, or fail in the way of the
// family.
class GameUtility {
 public:
  using Bytes = std::vector<uint8_t>;
  using Texts = std::vector<std::string>;

  static constexpr const char* AssetsFolderName = "Assets";
  static constexpr char WinSeparator = '\\';
  static constexpr char UnixSeparator = '/';

  // These turn all separators into slashes, into backslashes, and into those of the platform.
  static std::string FormatToEnginePath(std::string path);
  static std::string FormatToSysFilePath(std::string path);
  static std::string Normalize(std::string path) { return FormatToEnginePath(std::move(path)); }
  // Turns a path inside the app's data folder into one that begins with "Assets". Returns none for any other path.
  static std::optional<std::string> FullPathToAssetPath(const std::string& fullPath);
  // Returns the ending with its dot, in lower case.
  static std::string GetFileExtension(const std::string& path);
  // Returns the first transform of that name below the parent: a child, then what lies below it, then the next child.
  static rt::Ref<rt::Transform> FindChildRecursion(const rt::Ref<rt::Transform>& parent, const std::string& name);

  // These list the files of a folder and of all below it, and nothing for an empty path. The endings (".png") are the
  // only ones to be listed, or with `exclude` the only ones to be left out.
  static std::optional<Texts> GetSpecifyFilesInFolder(const std::string& path, const std::optional<Texts>& extensions,
                                                      bool exclude);
  static std::optional<Texts> GetSpecifyFilesInFolder(const std::string& path, const std::string& pattern);
  static std::optional<Texts> GetAllFilesInFolder(const std::string& path);
  static Texts GetAllDirsInFolder(const std::string& path);

  static void CheckFileAndCreateDirWhenNeeded(const std::string& filePath);
  static void CheckDirAndCreateWhenNeeded(const std::string& folderPath);
  // Deletes the folder with all in it. Throws when there is none.
  static void DeleteDirectory(const std::string& path);

  static bool SafeWriteAllBytes(const std::string& path, const Bytes& bytes);
  static bool SafeWriteAllLines(const std::string& path, const Texts& lines);
  static bool SafeWriteAllText(const std::string& path, const std::string& text);
  static bool AppendAllLines(const std::string& path, const Texts& lines);
  static std::optional<Bytes> SafeReadAllBytes(const std::string& path);
  static std::optional<Texts> SafeReadAllLines(const std::string& path);
  static std::optional<std::string> SafeReadAllText(const std::string& path);
  // Makes the folder, or empties it.
  static bool SafeClearDir(const std::string& path);
  // These two also return true when there was nothing to delete.
  static bool SafeDeleteDir(const std::string& path);
  static bool SafeDeleteFile(const std::string& path);
  // Replaces what stands at the new path. Returns true for a missing file too, and false for an empty path.
  static bool SafeRenameFile(const std::string& from, const std::string& to);
  static bool SafeCopyFile(const std::string& from, const std::string& to);

  // Returns "Android", "IOS", "OSX" or "Windows"; the last stands for all others.
  static std::string GetPlatform();
  static bool IsMobile();
  // Returns 0 without a network, 1 for the carrier's and 2 for a local one.
  static int GetInternet();
  static void NeverSleep();
  // Returns the seconds since 1970, in UTC.
  static std::string GetTimeStamp();

  // Tells whether the first finger is over an element of a canvas. Without a finger it is not.
  static bool IsPointerOverSceneObject();
  // Finds the foremost object under the first finger, under the same condition.
  static bool GetPointerOverSceneObject(rt::Ref<rt::SceneObject>& result);

  // Returns the canvas that new elements belong on: the topmost overlay without a parent; only where there is none, the
  // one whose camera draws last.
  static rt::Ref<rt::Canvas> GetRootCanvas();
  // Returns the highest order among the enabled canvases, inactive ones too; without any, the lowest int.
  static int GetMaxCanvasSortingOrder();
  // Brings the object in front of all canvases, and lets pointers reach it.
  static void AddMaxSortingOrderCanvas(const rt::Ref<rt::SceneObject>& object);

  // Reports an event in the game's life to the host, and to the log and the crash log by its name.
  template <class T>
  requires std::is_enum_v<T>
  static void GameStatus(T status) { SendGameStatus(static_cast<int>(status), rt::EnumName(status)); }
  // Game managers await it before they start a game's code. It has always ended.
  static rt::Task<> WaitForDebugConnection() { return rt::Task<>::Completed(); }

 private:
  static void SendGameStatus(int status, const std::string& name);
};

}  // namespace Kestrum::Framework::Utilities
