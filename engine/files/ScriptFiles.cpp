#include "engine/files/ScriptFiles.h"

#include <algorithm>
#include <climits>
#include <filesystem>
#include <memory>
#include <mutex>

#include "engine/core/Exception.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Letters.h"
#include "engine/core/text/Text.h"
#include "engine/files/AppFolders.h"
#include "engine/files/FolderReplacement.h"
#include "engine/files/Path.h"

namespace rt {
namespace {

namespace fs = std::filesystem;

// Each 3D game has one in its folder.
constexpr const char* kStructure = "app.struct.json";

// The saves of 3D games, also while those of all children go over to the first one (SaveStart.cpp). Each child has a
// folder with its own.
constexpr std::string_view kSaves[] = {AppFolders::kSaves, "appdata.heir", "appdata.partial", "appdata.taken"};

// By another way to its folder, or with what the app adds to names, a longer path may be too long for the system. Then
// nobody could delete it.
constexpr size_t kLongestPath = PATH_MAX - NAME_MAX;

// Makes the path absolute and follows its links, as far as it exists. Returns none for what names no file.
std::string Resolve(const std::string& path) {
  if (path.empty() || path.find('\0') != std::string::npos) return {};
  std::error_code error;
  std::string resolved = fs::weakly_canonical(fs::absolute(path, error), error);
  if (error) return {};
  if (resolved.ends_with('/')) resolved.pop_back();
  return resolved;
}

// The folders and files that are open to a 2D game, found once: to look at storage takes long.
struct Places {
  explicit Places(const std::vector<std::string>& given = {}) {
    for (const std::string& each : given) {
      if (each.empty()) continue;
      roots.push_back(Resolve(each));
      // An update of it is made elsewhere, and takes its name, which may have been that of a link.
      const std::string next = FolderReplacement::GetPathFor(each), place = Path::GetDirectoryName(next);
      for (const std::string& folder : {place, Path::GetDirectoryName(place)})
        roots.push_back(Path::Combine(Resolve(folder), Path::GetFileName(next)));
    }
  }
  const std::string data = Resolve(AppFolders::GetPersistentData()), cache = Resolve(AppFolders::GetTemporaryCache());
  const std::string package = Path::GetDirectoryName(Resolve(AppFolders::GetData()));  // with its other parts
  std::vector<std::string> roots{data, cache};
};

std::mutex lock;
std::shared_ptr<const Places> places;  // none while no 2D game plays
const StateReset reset(Until::ProcessEnds, [] { ScriptFiles::SetGiven({}); });
thread_local bool isOwnWork = false;

std::shared_ptr<const Places> GetPlaces() {
  const std::lock_guard guard(lock);
  return places;
}

// Whether it is code, a 3D game, or an entry of the persistent data or the cache that the app believes.
bool IsAppsOwn(const std::string& path, const Places& open) {
  const std::string name = FoldFileName(Path::GetFileName(path)), folder = Path::GetDirectoryName(path);
  const auto isNamed = [&](std::string_view own) { return EqualsIgnoringCase(name, own); };
  std::error_code error;
  return ScriptFiles::IsCode(name) || isNamed(kStructure) || fs::exists(path + "/" + kStructure, error) ||
         ((folder == open.data || folder == open.cache) && std::ranges::any_of(AppFolders::kOwn, isNamed)) ||
         ((folder == open.data || Path::GetDirectoryName(folder) == open.data) && std::ranges::any_of(kSaves, isNamed));
}

bool IsOpen(const std::string& path, ScriptFiles::Use use, const Places& open) {
  const std::string wanted = Resolve(path);
  if (use == ScriptFiles::Use::Change && wanted.size() > kLongestPath) return false;
  const auto liesIn = [&](const std::string& root) { return !root.empty() && (wanted + "/").starts_with(root + "/"); };
  if (use == ScriptFiles::Use::Read && liesIn(open.package)) return true;
  return std::ranges::any_of(open.roots, [&](const std::string& root) {
    if (!liesIn(root)) return false;
    std::string place = wanted;
    while (place.size() > root.size() && !IsAppsOwn(place, open)) place = Path::GetDirectoryName(place);
    return place.size() == root.size();
  });
}

[[noreturn]] void Refuse(const std::string& path) {
  throw UnauthorizedAccessException("'" + path + "' is no file of a 2D game");
}

}  // namespace

ScriptFiles::OwnWork::OwnWork(bool isOwn) : _before(std::exchange(isOwnWork, isOwn)) {}
ScriptFiles::OwnWork::~OwnWork() { isOwnWork = _before; }
bool ScriptFiles::OwnWork::IsGoingOn() { return isOwnWork; }

void ScriptFiles::SetGiven(std::vector<std::string> filesAndFolders) {
  auto next = filesAndFolders.empty() ? nullptr : std::make_shared<const Places>(filesAndFolders);
  const std::lock_guard guard(lock);
  places = std::move(next);
}

bool ScriptFiles::IsCode(const std::string& path) { return FoldFileName(path).ends_with(".dll.bytes"); }

void ScriptFiles::CheckPath(const std::string& path, Use use) {
  const std::shared_ptr<const Places> open = GetPlaces();
  if (!IsOpen(path, use, open ? *open : Places())) Refuse(path);
}

bool ScriptFiles::MayOpen(const std::string& path, Use use) {
  const std::shared_ptr<const Places> open = isOwnWork ? nullptr : GetPlaces();
  return !open || IsOpen(path, use, *open);
}

void ScriptFiles::CheckOpening(const std::string& path, Use use) {
  if (!MayOpen(path, use)) Refuse(path);
}

void ScriptFiles::CheckTree(const std::string& folder) {
  const std::shared_ptr<const Places> open = isOwnWork ? nullptr : GetPlaces();
  if (!open) return;
  CheckPath(folder);
  std::error_code error;
  for (fs::recursive_directory_iterator entry(Resolve(folder), error), end; entry != end; entry.increment(error))
    if (IsAppsOwn(entry->path(), *open)) Refuse(entry->path());
}

}  // namespace rt
