/*
 * Compares folders as text and picks unused file names. Nothing is created or reserved, so a name
 * is free only as of the moment the folder was listed.
 */
#include "rendering/corvane/data/FilePathUtils.h"

#include <fmt/format.h>

#include <set>

#include "engine/files/Directory.h"
#include "engine/files/Path.h"

namespace Corvane::Data::FilePathUtils {

bool IsBaseOf(std::string_view child, std::string_view parent) {
  auto asFolder = [](std::string_view path) {
    const std::string full = rt::Path::GetFullPath(path);
    // The closing slash keeps "/a/b" from passing as a base of "/a/bc". The root "/" has it
    // already.
    return full.ends_with('/') ? full : full + '/';
  };
  return !child.empty() && !parent.empty() && asFolder(child).starts_with(asFolder(parent));
}

std::string GetFileName(const std::string& folder, std::string_view name, std::string_view extension) {
  std::set<std::string> taken;
  for (const std::string& path : rt::Directory::GetFiles(folder)) taken.insert(rt::Path::GetFileName(path));
  std::string candidate = fmt::format("{}.{}", name, extension);
  for (int counter = 0; taken.contains(candidate); ++counter)
    candidate = fmt::format("{} {}.{}", name, counter, extension);
  return candidate;
}

}  // namespace Corvane::Data::FilePathUtils
