#pragma once
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "engine/core/Module.h"
#include "engine/scene/SceneManager.h"

// What a game that is over must not have left behind.
struct Remains {
  int64_t objects = rt::Object::GetLiveCount();
  int64_t files = 0;
  size_t modules = rt::Module::All().size();
  std::vector<std::string> sceneObjects;
  int mappedCode = 0;

  Remains() {
    for (const auto& open : std::filesystem::directory_iterator("/proc/self/fd")) {
      // The graphics driver fills its cache on a thread of its own, whenever it likes.
      std::error_code isClosed;
      const std::string path = std::filesystem::read_symlink(open, isClosed);
      files += !isClosed && path.find("mesa_shader_cache") == path.npos;
    }
    for (const auto& root : rt::SceneManager::GetAllRoots()) sceneObjects.push_back(root->GetName());
    std::ifstream maps("/proc/self/maps");
    for (std::string line; std::getline(maps, line);) mappedCode += line.find("memfd:") != line.npos;
  }
  bool operator==(const Remains&) const = default;
  friend void PrintTo(const Remains& r, std::ostream* out) {
    *out << r.objects << " objects, " << r.files << " files, " << r.modules << " modules, " << r.mappedCode
         << " pieces of code, " << testing::PrintToString(r.sceneObjects);
  }
};
