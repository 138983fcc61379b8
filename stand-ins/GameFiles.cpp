/*
 * Copies a folder tree into memory and back, with each name kept relative to the folder.
 */
#include "stand-ins/GameFiles.h"

#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"

namespace rt {

GameFiles ReadFiles(const std::string& folder) {
  GameFiles files;
  // The added 1 skips the separator, so the folder comes without a trailing one: "/g/a/b" below
  // "/g" becomes "a/b".
  for (const std::string& path : Directory::GetFiles(folder, "*", Directory::Search::AllBelow))
    files.push_back({path.substr(folder.size() + 1), File::ReadAllBytes(path)});
  return files;
}

void WriteFiles(const GameFiles& files, const std::string& folder) {
  for (const GameFile& file : files) {
    const std::string path = Path::CombineInside(folder, file.name);
    Directory::Create(Path::GetDirectoryName(path));
    File::WriteAllBytes(path, file.bytes);
  }
}

}  // namespace rt
