#include "games-2d/framework/GameUtility.h"

#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Text.h"
#include "engine/device/Application.h"
#include "engine/device/Device.h"
#include "engine/device/Input.h"
#include "engine/device/Screen.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/FileReplacement.h"
#include "engine/files/Path.h"
#include "engine/lua/LuaExport.h"
#include "engine/render/Camera.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/events/EventSystem.h"
#include "engine/ui/events/GraphicRaycaster.h"
#include "games-2d/framework/ErrorLogger.h"
#include "games-2d/framework/Global.h"
#include "services-2d/host-bridge/NativeProtocol.h"
#include "services-2d/util/TimeUtilities.h"

namespace {

using Kestrum::Framework::Utilities::GameUtility;

// To have nothing to write is a failure like any other.
template <auto Write, class Content>
bool WriteGiven(std::string path, std::optional<Content> content) {
  if (content) return Write(path, *content);
  rt::LogError("There is nothing to write into " + path);
  return false;
}

}  // namespace

#define FUNCTION(Name) RT_FUNCTION(Name, &::Kestrum::Framework::Utilities::GameUtility::Name)
#define WRITING(Name, Content) RT_FUNCTION(Name, (&WriteGiven<&GameUtility::Name, GameUtility::Content>))
RT_LUA_FUNCTIONS(Kestrum::Framework::Utilities::GameUtility, FUNCTION(FormatToEnginePath),
                 FUNCTION(FormatToSysFilePath), FUNCTION(Normalize), FUNCTION(FullPathToAssetPath),
                 FUNCTION(GetFileExtension), FUNCTION(FindChildRecursion),
                 RT_FUNCTION(GetSpecifyFilesInFolder,
                             [](std::string path, std::optional<std::vector<std::string>> extensions, bool exclude) {
                               return Self::GetSpecifyFilesInFolder(path, extensions, exclude);
                             }),
                 RT_FUNCTION(GetSpecifyFilesInFolder,
                             [](std::string path, std::string pattern) {
                               return Self::GetSpecifyFilesInFolder(path, pattern);
                             }),
                 FUNCTION(GetAllFilesInFolder), FUNCTION(GetAllDirsInFolder), FUNCTION(CheckFileAndCreateDirWhenNeeded),
                 FUNCTION(CheckDirAndCreateWhenNeeded), FUNCTION(DeleteDirectory), WRITING(SafeWriteAllBytes, Bytes),
                 WRITING(SafeWriteAllLines, Texts), FUNCTION(SafeWriteAllText), WRITING(AppendAllLines, Texts),
                 FUNCTION(SafeReadAllBytes), FUNCTION(SafeReadAllLines), FUNCTION(SafeReadAllText),
                 FUNCTION(SafeClearDir), FUNCTION(SafeDeleteDir), FUNCTION(SafeDeleteFile), FUNCTION(SafeRenameFile),
                 FUNCTION(SafeCopyFile), FUNCTION(GetPlatform), FUNCTION(IsMobile), FUNCTION(GetInternet),
                 FUNCTION(NeverSleep), FUNCTION(GetTimeStamp), FUNCTION(IsPointerOverSceneObject),
                 // Scripts get the object alone, or nil.
                 RT_FUNCTION(GetPointerOverSceneObject,
                             [] {
                               rt::Ref<rt::SceneObject> object;
                               Self::GetPointerOverSceneObject(object);
                               return object;
                             }),
                 FUNCTION(GetRootCanvas), FUNCTION(GetMaxCanvasSortingOrder), FUNCTION(AddMaxSortingOrderCanvas),
                 FUNCTION(WaitForDebugConnection),
                 RT_FUNCTION(GetAssetsFolderName, [] { return std::string(Self::AssetsFolderName); }),
                 RT_FUNCTION(GetWinSeparator, [] { return std::string(1, Self::WinSeparator); }),
                 RT_FUNCTION(GetUnixSeparator, [] { return std::string(1, Self::UnixSeparator); }));
#undef FUNCTION
#undef WRITING

namespace Kestrum::Framework::Utilities {
namespace {

std::string Replace(std::string text, char from, char to) {
  std::ranges::replace(text, from, to);
  return text;
}

// Returns what the call returns, or a false or empty result when it fails. The format takes the paths, then the error.
template <class F, class... Paths>
auto Try(std::string_view errorFormat, F call, const Paths&... paths) -> decltype(call()) {
  try {
    return call();
  } catch (...) {
    rt::LogError(rt::Format(errorFormat, paths..., rt::MessageOf(std::current_exception())));
    return {};
  }
}

template <class F>
bool Write(const std::string& path, std::string_view errorFormat, F write) {
  if (path.empty()) return false;
  auto call = [&] {
    GameUtility::CheckFileAndCreateDirWhenNeeded(path);
    write();
    return true;
  };
  return Try(errorFormat, call, path);
}

template <class F>
auto Read(const std::string& path, std::string_view errorFormat, F read) -> std::optional<decltype(read(path))> {
  if (path.empty() || !rt::File::Exists(path)) return {};
  auto call = [&] {
    return std::optional(read(path));
  };
  return Try(errorFormat, call, path);
}

std::vector<rt::Ref<rt::Canvas>> FindEnabledCanvases() {
  std::vector<rt::Ref<rt::Canvas>> all = rt::SceneManager::FindComponents<rt::Canvas>(true);
  std::erase_if(all, [](const rt::Ref<rt::Canvas>& canvas) { return !canvas->GetEnabled(); });
  return all;
}

}  // namespace

std::string GameUtility::FormatToEnginePath(std::string path) { return Replace(std::move(path), '\\', '/'); }
std::string GameUtility::FormatToSysFilePath(std::string path) { return Replace(std::move(path), '/', '\\'); }

std::optional<std::string> GameUtility::FullPathToAssetPath(const std::string& fullPath) {
  const std::string path = FormatToEnginePath(fullPath);
  const std::string& root = rt::AppFolders::GetData();
  if (root.empty() || !(path == root || path.starts_with(root + "/"))) return {};
  return AssetsFolderName + path.substr(root.size());
}

std::string GameUtility::GetFileExtension(const std::string& path) { return rt::ToLower(rt::Path::GetExtension(path)); }

rt::Ref<rt::Transform> GameUtility::FindChildRecursion(const rt::Ref<rt::Transform>& parent, const std::string& name) {
  for (const rt::Ref<rt::Transform>& child : parent->GetChildren()) {
    if (child->GetName() == name) return child;
    if (rt::Ref<rt::Transform> found = FindChildRecursion(child, name)) return found;
  }
  return nullptr;
}

std::optional<GameUtility::Texts> GameUtility::GetSpecifyFilesInFolder(const std::string& path,
                                                                       const std::optional<Texts>& extensions,
                                                                       bool exclude) {
  std::optional<Texts> files = GetSpecifyFilesInFolder(path, "*");
  if (!files || !extensions) return files;
  std::erase_if(*files, [&](const std::string& file) {
    const bool isNamed = std::ranges::find(*extensions, GetFileExtension(file)) != extensions->end();
    return isNamed == exclude;
  });
  return files;
}

std::optional<GameUtility::Texts> GameUtility::GetSpecifyFilesInFolder(const std::string& path,
                                                                       const std::string& pattern) {
  if (path.empty()) return {};
  // "*.*" stands for all files, also those without an ending.
  return rt::Directory::GetFiles(path, pattern == "*.*" ? "*" : pattern, rt::Directory::Search::AllBelow);
}

std::optional<GameUtility::Texts> GameUtility::GetAllFilesInFolder(const std::string& path) {
  return GetSpecifyFilesInFolder(path, {}, false);
}

GameUtility::Texts GameUtility::GetAllDirsInFolder(const std::string& path) {
  return rt::Directory::GetDirectories(path, "*", rt::Directory::Search::AllBelow);
}

void GameUtility::CheckFileAndCreateDirWhenNeeded(const std::string& filePath) {
  CheckDirAndCreateWhenNeeded(rt::Path::GetDirectoryName(filePath));
}

void GameUtility::CheckDirAndCreateWhenNeeded(const std::string& folderPath) {
  if (folderPath.empty()) return;
  rt::Directory::Create(folderPath);
}

void GameUtility::DeleteDirectory(const std::string& path) {
  if (!rt::Directory::Delete(path)) throw rt::DirectoryNotFoundException("Could not find the folder '" + path + "'");
}

bool GameUtility::SafeWriteAllBytes(const std::string& path, const Bytes& bytes) {
  if (path.empty()) return false;
  try {
    CheckFileAndCreateDirWhenNeeded(path);
    rt::File::ReplaceAllBytes(path, bytes);
    return true;
  } catch (const rt::Exception& error) {
    const std::string& message = error.GetMessage();
    if (rt::StartsWithIgnoringCase(message, "Disk Full"))
      rt::LogWarning(message + "\n" + error.GetStackTrace());
    else
      rt::LogError(rt::Format("SafeWriteAllBytes failed! path = {0} with err = {1}", path, message));
    return false;
  }
}

bool GameUtility::SafeWriteAllLines(const std::string& path, const Texts& lines) {
  return Write(path, "SafeWriteAllLines failed! path = {0} with err = {1}", [&] {
    std::string text;
    for (const std::string& line : lines) text += line + "\n";
    rt::File::ReplaceAllText(path, text);
  });
}

bool GameUtility::SafeWriteAllText(const std::string& path, const std::string& text) {
  return Write(path, "SafeWriteAllText failed! path = {0} with err = {1}",
               [&] { rt::File::ReplaceAllText(path, text); });
}

bool GameUtility::AppendAllLines(const std::string& path, const Texts& lines) {
  return Write(path, "AppendAllLines failed! path = {0} with err = {1}",
               [&] { rt::File::AppendAllLines(path, lines); });
}

std::optional<GameUtility::Bytes> GameUtility::SafeReadAllBytes(const std::string& path) {
  return Read(path, "SafeReadAllBytes failed! path = {0} with err = {1}", &rt::File::ReadAllBytes);
}
std::optional<GameUtility::Texts> GameUtility::SafeReadAllLines(const std::string& path) {
  return Read(path, "SafeReadAllLines failed! path = {0} with err = {1}", &rt::File::ReadAllLines);
}
std::optional<std::string> GameUtility::SafeReadAllText(const std::string& path) {
  return Read(path, "SafeReadAllText failed! path = {0} with err = {1}", &rt::File::ReadAllText);
}

bool GameUtility::SafeClearDir(const std::string& path) {
  if (path.empty()) return true;
  auto clear = [&] {
    rt::Directory::Delete(path);
    rt::Directory::Create(path);
    return true;
  };
  return Try("SafeClearDir failed! path = {0} with err = {1}", clear, path);
}

bool GameUtility::SafeDeleteDir(const std::string& path) {
  if (path.empty()) return true;
  auto remove = [&] { return rt::Directory::Delete(path), true; };
  return Try("SafeDeleteDir failed! path = {0} with err: {1}", remove, path);
}

bool GameUtility::SafeDeleteFile(const std::string& path) {
  if (path.empty()) return true;
  auto remove = [&] { return rt::File::Delete(path), true; };
  return Try("SafeDeleteFile failed! path = {0} with err: {1}", remove, path);
}

bool GameUtility::SafeRenameFile(const std::string& from, const std::string& to) {
  if (from.empty()) return false;
  auto rename = [&] {
    if (rt::File::Exists(from)) rt::File::Move(from, to, true);
    return true;
  };
  return Try("SafeRenameFile failed! path = {0} with err: {1}", rename, from);
}

bool GameUtility::SafeCopyFile(const std::string& from, const std::string& to) {
  if (from.empty() || !rt::File::Exists(from)) return false;
  auto copy = [&] {
    CheckFileAndCreateDirWhenNeeded(to);
    rt::FileReplacement next(to);
    rt::File::Copy(from, next.GetPath());
    next.Commit();
    return true;
  };
  return Try("SafeCopyFile failed! formFile = {0}, toFile = {1}, with err = {2}", copy, from, to);
}

std::string GameUtility::GetPlatform() {
  switch (rt::Application::Get().platform) {
    case rt::Platform::Android:
      return "Android";
    case rt::Platform::IPhone:
      return "IOS";
    default:
#ifdef __APPLE__
      return "OSX";
#else
      return "Windows";
#endif
  }
}

bool GameUtility::IsMobile() { return rt::Application::Get().platform != rt::Platform::Desktop; }
int GameUtility::GetInternet() { return static_cast<int>(rt::Device::Get().reachability); }
void GameUtility::NeverSleep() { rt::Screen::Get().sleepTimeout = rt::Screen::kNeverSleep; }
std::string GameUtility::GetTimeStamp() { return std::to_string(TimeUtilities::GetUtcNowTimeStamp()); }

bool GameUtility::IsPointerOverSceneObject() {
  const rt::Ref<rt::EventSystem> system = rt::EventSystem::GetCurrent();
  return system && rt::Input::GetTouchCount() > 0 && system->IsPointerOverObject(rt::Input::GetTouch(0).fingerId);
}

bool GameUtility::GetPointerOverSceneObject(rt::Ref<rt::SceneObject>& result) {
  result = nullptr;
  if (!IsPointerOverSceneObject()) return false;
  const rt::Ref<rt::EventSystem> system = rt::EventSystem::GetCurrent();
  auto pointer = rt::New<rt::PointerEventData>(system);
  pointer->position = rt::Input::GetTouch(0).position;
  std::vector<rt::RaycastResult> hits;
  system->RaycastAll(pointer, hits);
  if (!hits.empty()) result = hits.front().object;
  return !hits.empty();
}

rt::Ref<rt::Canvas> GameUtility::GetRootCanvas() {
  std::vector<rt::Ref<rt::Canvas>> roots = FindEnabledCanvases();
  std::erase_if(roots, [](const auto& canvas) { return bool(canvas->GetTransform()->GetParent()); });
  auto isOverlay = [](const rt::Ref<rt::Canvas>& canvas) { return canvas->GetMode() == rt::CanvasMode::Overlay; };
  // The first of several equal ones stays.
  rt::Ref<rt::Canvas> best;
  if (std::ranges::any_of(roots, isOverlay)) {
    for (const rt::Ref<rt::Canvas>& canvas : roots) {
      if (isOverlay(canvas) && (!best || canvas->GetSortingOrder() > best->GetSortingOrder())) best = canvas;
    }
  } else {
    for (const rt::Ref<rt::Canvas>& canvas : roots) {
      const rt::Ref<rt::Camera>& camera = canvas->GetWorldCamera();
      if (camera && (!best || camera->GetDepth() > best->GetWorldCamera()->GetDepth())) best = canvas;
    }
  }
  return best;
}

int GameUtility::GetMaxCanvasSortingOrder() {
  int highest = std::numeric_limits<int>::min();
  for (const rt::Ref<rt::Canvas>& canvas : FindEnabledCanvases())
    highest = std::max(highest, canvas->GetSortingOrder());
  return highest;
}

void GameUtility::AddMaxSortingOrderCanvas(const rt::Ref<rt::SceneObject>& object) {
  auto canvas = object->GetOrAddComponent<rt::Canvas>();
  canvas->SetOverrideSorting(true);
  canvas->SetSortingOrder(GetMaxCanvasSortingOrder() + 1);
  object->GetOrAddComponent<rt::GraphicRaycaster>();
}

void GameUtility::SendGameStatus(int status, const std::string& name) {
  ::Kestrum::Modules::Native::NativeProtocol::GameStatus(status);
  const std::string line = "GameStatus:" + name;
  rt::Log(line);
  if (App::Global::ErrorLogger) App::Global::ErrorLogger->WriteLog(line, false);
}

}  // namespace Kestrum::Framework::Utilities
