#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/core/Module.h"

namespace rt {

// Takes games' code into the process and out again. Main thread only.
//
//   Ref<Module> hall = ModuleLoader::Load(bytes);            // of hall.dll.bytes, as app_game() makes it
//   Ref<Object> entry = hall->FindType("Hotfix.AppBehaviour")->Make();
//   ...
//   entry = nullptr;
//   auto report = ModuleLoader::Unload(hall);
//
// Static state of a module is fresh at every load.
class ModuleLoader {
 public:
  // The image is checked before any of its code runs. InvalidDataException when it is damaged or lacks its metadata or
  // its entry class, FileLoadException when it does not fit this platform; nothing stays loaded then. Errors name
  // the module, or where it is too damaged for that, `source`: the file that the bytes are from.
  static Ref<Module> Load(std::span<const uint8_t> image, const std::string& source = "this");

  struct UnloadOptions {
    // Looks through the heap and all global variables for addresses of the module when nothing else refers to it. Only
    // builds with the address sanitizer can do so, since others cannot tell freed memory from used memory.
    bool searchMemory = true;
  };
  struct UnloadReport {
    bool succeeded = false;
    std::vector<std::string> holders;  // a line for each that still refers to the module
  };
  // Runs the ModuleReleases, ends the module's tasks and routines, silences delegates into it, destroys its static
  // variables and forgets its types. Its memory goes when nobody refers to it any more; else it stays, which costs its
  // size, and unloading it once more tries again. A module that has a call under way is left as it is. No report for a module that is not loaded.
  static std::optional<UnloadReport> Unload(const Ref<Module>& module, UnloadOptions options);
  static std::optional<UnloadReport> Unload(const Ref<Module>& module) { return Unload(module, UnloadOptions()); }
};

}  // namespace rt
