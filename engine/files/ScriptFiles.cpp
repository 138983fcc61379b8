#include "engine/files/ScriptFiles.h"

#include <algorithm>
#include <filesystem>
#include <mutex>

#include "engine/core/Exception.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Letters.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Path.h"

namespace rt {
namespace {

namespace fs = std::filesystem;

// Each 3D game has one in its folder.
constexpr const char* kStructure = "app.struct.json";

std::mutex lock;
std::vector<std::string> given;  // empty while no 2D game plays
const StateReset reset([] { ScriptFiles::SetGiven({}); });
thread_local bool isOwnWork = false;

std::vector<std::string> GetGiven() {
  const std::lock_guard guard(lock);
  return given;
}
bool IsHeld() { return !isOwnWork && !GetGiven().empty(); }

// Makes the path absolute and follows its links, as far as it exists. Returns none for what names no file.
std::string Resolve(const std::string& path) {
  if (path.empty() || path.find('\0') != std::string::npos) return {};
  std::error_code error;
  std::string resolved = fs::weakly_canonical(fs::absolute(path, error), error);
  if (error) return {};
  if (resolved.ends_with('/')) resolved.pop_back();
  return resolved;
}

// Whether it is code, a 3D game, or an entry of the persistent data that the app believes.
bool IsAppsOwn(const std::string& path, const std::string& data) {
  const std::string name = FoldFileName(Path::GetFileName(path)), folder = Path::GetDirectoryName(path);
  const auto isNamed = [&](std::string_view own) { return name == FoldFileName(own); };
  std::error_code error;
  return ScriptFiles::IsCode(name) || isNamed(kStructure) || fs::exists(path + "/" + kStructure, error) ||
         (folder == data && std::ranges::any_of(AppFolders::kOwn, isNamed)) ||
         (isNamed(AppFolders::kSaves) && Path::GetDirectoryName(folder) == data);
}

[[noreturn]] void Refuse(const std::string& path) {
  throw UnauthorizedAccessException("'" + path + "' is no file of a 2D game");
}

}  // namespace

ScriptFiles::OwnWork::OwnWork(bool isOwn) : _before(std::exchange(isOwnWork, isOwn)) {}
ScriptFiles::OwnWork::~OwnWork() { isOwnWork = _before; }
bool ScriptFiles::OwnWork::IsGoingOn() { return isOwnWork; }

void ScriptFiles::SetGiven(std::vector<std::string> filesAndFolders) {
  const std::lock_guard guard(lock);
  given = std::move(filesAndFolders);
}

bool ScriptFiles::IsCode(const std::string& path) { return FoldFileName(path).ends_with(".dll.bytes"); }

void ScriptFiles::CheckPath(const std::string& path, Use use) {
  const std::string wanted = Resolve(path), data = Resolve(AppFolders::GetPersistentData());
  std::vector<std::string> roots = GetGiven();
  roots.insert(roots.end(), {data, AppFolders::GetTemporaryCache()});
  // With the package's other parts.
  if (use == Use::Read) roots.push_back(Path::GetDirectoryName(AppFolders::GetData()));
  for (const std::string& each : roots) {
    const std::string root = Resolve(each);
    if (root.empty() || !(wanted + "/").starts_with(root + "/")) continue;
    std::string place = wanted;
    while (place.size() > root.size() && !IsAppsOwn(place, data)) place = Path::GetDirectoryName(place);
    if (place.size() == root.size()) return;
  }
  Refuse(path);
}

void ScriptFiles::CheckOpening(const std::string& path, Use use) {
  if (IsHeld()) CheckPath(path, use);
}

void ScriptFiles::CheckTree(const std::string& folder) {
  if (!IsHeld()) return;
  CheckPath(folder);
  const std::string data = Resolve(AppFolders::GetPersistentData());
  std::error_code error;
  for (fs::recursive_directory_iterator entry(Resolve(folder), error), end; entry != end; entry.increment(error))
    if (IsAppsOwn(entry->path(), data)) Refuse(entry->path());
}

}  // namespace rt
