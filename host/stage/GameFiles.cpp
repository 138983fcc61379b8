#include "host/stage/GameFiles.h"

#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"

namespace host {

void WriteFiles(const GameFiles& files, const std::string& folder) {
  for (const GameFile& file : files) {
    const std::string path = rt::Path::CombineInside(folder, file.name);
    rt::Directory::Create(rt::Path::GetDirectoryName(path));
    rt::File::WriteAllBytes(path, file.bytes);
  }
}

}  // namespace host
