#include "host/stage/Remains.h"

#include <filesystem>
#include <fstream>

#include "engine/core/Module.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Text.h"
#include "engine/scene/SceneManager.h"

namespace host {

Remains::Remains() : objects(rt::Object::GetLiveCount()), modules(rt::Module::All().size()) {
  for (const auto& open : std::filesystem::directory_iterator("/proc/self/fd")) {
    // The graphics driver fills its cache on a thread of its own, whenever it likes.
    std::error_code isClosed;
    const std::string path = std::filesystem::read_symlink(open, isClosed);
    files += !isClosed && path.find("mesa_shader_cache") == path.npos;
  }
  for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
    std::ifstream children(thread.path() / "children");
    for (int64_t id; children >> id;) ++processes;
  }
  for (const auto& root : rt::SceneManager::GetAllRoots()) sceneObjects.push_back(root->GetName());
  std::ifstream maps("/proc/self/maps");
  for (std::string line; std::getline(maps, line);) mappedCode += line.find("memfd:") != line.npos;
}

std::string Remains::Describe() const {
  return rt::Format("{0} objects, {1} files, {2} child processes, {3} modules, {4} pieces of code, in the scenes: {5}",
                    objects, files, processes, modules, mappedCode, rt::Join(", ", sceneObjects));
}

int CountThreads() {
  int count = 0;
  for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
    std::ifstream file(thread.path() / "comm");
    std::string name;
    // Our own workers, and those that write the graphics driver's cache.
    count += std::getline(file, name) && name != "worker" && name.find("disk$") == name.npos;
  }
  return count;
}

}  // namespace host
