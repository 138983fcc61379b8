#include "stand-ins/GameFiles.h"

#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"

namespace rt {

void WriteFiles(const GameFiles& files, const std::string& folder) {
  for (const GameFile& file : files) {
    const std::string path = Path::CombineInside(folder, file.name);
    Directory::Create(Path::GetDirectoryName(path));
    File::WriteAllBytes(path, file.bytes);
  }
}

}  // namespace rt
