#include "engine/scene/loading/SceneProvider.h"

#include "engine/core/Describe.h"
#include "engine/files/File.h"
#include "engine/files/ScriptFiles.h"

namespace rt {

RT_CLASS(SceneProvider);
RT_CLASS(FolderScenes, RT_BASES(SceneProvider));

std::optional<SceneSource> FolderScenes::Find(std::string_view nameOrPath) {
  std::string path(nameOrPath);
  if (!path.ends_with(kExtension)) path += kExtension;
  // A name is no way out of the folder.
  if (path.starts_with('/') || ("/" + path).find("/../") != std::string::npos) return std::nullopt;
  std::string file = _folder + "/" + path;
  if (!File::Exists(file)) return std::nullopt;
  size_t start = path.rfind('/') + 1;
  return SceneSource{path.substr(start, path.size() - start - kExtension.size()), path,
                     [file] {
                       const ScriptFiles::OwnWork work;
                       return File::ReadAllText(file);
                     },
                     _assets};
}

}  // namespace rt
