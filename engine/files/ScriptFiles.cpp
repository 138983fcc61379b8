#include "engine/files/ScriptFiles.h"

#include <filesystem>

#include "engine/core/Exception.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/files/AppFolders.h"
#include "engine/files/FileAddress.h"
#include "engine/files/Path.h"

namespace rt {
namespace {

std::vector<std::string> given;
const StateReset reset(Until::ProcessEnds, [] { given.clear(); });

// Makes the path absolute and follows its links, as far as it exists. Returns none for what names no file.
std::string Resolve(const std::string& path) {
  if (path.empty() || path.find('\0') != std::string::npos) return {};
  std::error_code error;
  std::string resolved = std::filesystem::weakly_canonical(std::filesystem::absolute(path, error), error);
  if (error) return {};
  if (resolved.ends_with('/')) resolved.pop_back();
  return resolved;
}

bool LiesIn(const std::string& path, const std::string& folder) {
  const std::string wanted = Resolve(path), root = Resolve(folder);
  return !root.empty() && (wanted + "/").starts_with(root + "/");
}

}  // namespace

void ScriptFiles::SetGiven(std::vector<std::string> filesAndFolders) { given = std::move(filesAndFolders); }

bool ScriptFiles::IsCode(const std::string& path) { return ToLower(path).ends_with(".dll.bytes"); }

void ScriptFiles::CheckPath(const std::string& path) {
  if (IsCode(Resolve(path))) throw UnauthorizedAccessException("'" + path + "' is code");
  if (LiesIn(path, AppFolders::GetPersistentData()) || LiesIn(path, AppFolders::GetTemporaryCache())) return;
  for (const std::string& folder : given) {
    if (LiesIn(path, folder)) return;
  }
  throw UnauthorizedAccessException("'" + path + "' lies outside the app's folders");
}

void ScriptFiles::CheckAddress(const std::string& address) {
  if (!FileAddress::IsFile(address)) return;
  const FileAddress file(address);
  // A package may be a folder, and a link in it lead out of it.
  const std::string path = Path::Combine(file.GetPath(), file.GetEntry());
  if (!LiesIn(path, FileAddress(AppFolders::GetStreamingAssets()).GetPath())) CheckPath(path);
}

}  // namespace rt
