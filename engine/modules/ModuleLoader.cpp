#include "engine/modules/ModuleLoader.h"

#include <dlfcn.h>
#include <link.h>
#include <sys/mman.h>
#include <unistd.h>

#include "engine/core/Exception.h"
#include "engine/core/ModuleRelease.h"
#include "engine/core/Type.h"
#include "engine/core/TypeRegistry.h"
#include "engine/files/FileHandle.h"
#include "engine/jobs/Jobs.h"
#include "engine/modules/Holders.h"
#include "engine/modules/ModuleImage.h"
#include "engine/tasks/ModuleFrames.h"
#include "engine/tasks/Threads.h"

extern "C" {
extern const char rtStamp[];
void __cxa_finalize(void* dsoHandle);
}

namespace rt {
namespace {

// A module whose code is in memory.
struct Opened {
  Ref<Module> module;
  void* library = nullptr;    // of dlopen
  void* dsoHandle = nullptr;  // under which its static variables wait for their destruction
  CodeRange code;
  std::string file;
};
std::vector<Opened>& All() {
  static auto* all = new std::vector<Opened>;
  return *all;
}

// The module that is being opened: its code reports here first.
Opened* opening = nullptr;

// dlopen takes a library for one that it knows when the paths are equal, and the number of a closed file comes back soon.
// Dots and slashes that mean nothing make each path another.
std::string MakePath(int file) {
  static uint32_t count = 0;
  std::string path = "/proc/self/fd";
  for (uint32_t bits = ++count; bits; bits /= 2) path += bits % 2 ? "/." : "/";
  return path + "/" + std::to_string(file);
}

// The platform's stamp has been checked by then, so a missing function is most likely one that the game only declares.
std::string DescribeOpenError(const std::string& error) {
  constexpr std::string_view kUndefined = "undefined symbol: ";
  const size_t at = error.find(kUndefined);
  if (at == std::string::npos) return " does not fit this platform: " + error;
  return " uses " + Demangle(error.c_str() + at + kUndefined.size()) + ", which is defined nowhere";
}

bool WriteAt(int file, uint64_t place, std::span<const uint8_t> bytes) {
  while (!bytes.empty()) {
    const ssize_t count = pwrite(file, bytes.data(), bytes.size(), place);
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) return false;
    place += count;
    bytes = bytes.subspan(count);
  }
  return true;
}

// None of the module's code runs yet. An error that a static variable throws must not pass through the system's loader,
// which would keep its locks, so that loader is told that there are no initializers.
void Open(Opened& opened, const ModuleImage& image) {
  const std::string& name = opened.module->GetName();
  const FileHandle file = memfd_create(name.c_str(), MFD_CLOEXEC);
  if (file < 0) throw IOException("no file in memory for module " + name + ": " + std::strerror(errno));
  const uint8_t zero[sizeof(uint64_t)] = {};
  if (!WriteAt(file, 0, image.library) || !WriteAt(file, image.initializers.sizePlace, zero))
    throw IOException("module " + name + " does not fit into memory: " + std::strerror(errno));
  opened.library = dlopen(MakePath(file).c_str(), RTLD_NOW | RTLD_LOCAL);
  if (!opened.library) throw FileLoadException("module " + name + DescribeOpenError(dlerror()));
}

// Makes the static variables. What one of them throws is given as a text, since the error's class may go with the module.
std::optional<std::string> Initialize(Opened& opened, const ModuleImage::Initializers& table) {
  link_map* library;
  dlinfo(opened.library, RTLD_DI_LINKMAP, &library);
  using Initializer = void (*)();
  const std::span initializers(reinterpret_cast<const Initializer*>(library->l_addr + table.address),
                               table.size / sizeof(Initializer));
  std::optional<std::string> failure;
  opening = &opened;
  try {
    for (Initializer initialize : initializers) initialize();
  } catch (...) {
    failure = TypeNameOf(std::current_exception()) + ": " + MessageOf(std::current_exception());
  }
  opening = nullptr;
  return failure;
}

bool HasClass(const Module& module, std::string_view name) {
  for (const Type* type : module.GetTypes()) {
    if (type->GetFullName() == name || type->GetName() == name) return true;
  }
  return false;
}

// Work that the module has given to other threads; its jobs live until the main thread has heard of their end.
std::vector<std::string> FindWorkerJobs(const Module& module) {
  std::vector<std::string> lines;
  for (const Ref<Object>& object : module.GetLiveObjects()) {
    if (Is<detail::WorkerJob>(object)) lines.push_back("work on another thread");
  }
  if (HasUnfinishedJobs(module)) lines.push_back("a job that has not finished");
  return lines;
}

void Silence(Module& module) {
  DestroyFramesOf(module);
  module.CutDelegates();
}

// Ends what can be ended of a module, and tells who still needs it.
std::vector<std::string> Dismantle(const Opened& opened, bool searchMemory) {
  Module& module = *opened.module;
  Silence(module);
  module.Unlist();
  std::vector<std::string> holders = FindRunningCalls(opened.code);
  std::ranges::move(FindWorkerJobs(module), std::back_inserter(holders));
  if (!holders.empty()) return holders;

  // As on closing the library. Done before, it takes along the objects that only static variables keep.
  __cxa_finalize(opened.dsoHandle);
  Silence(module);
  holders = module.DescribeLeftovers();
  if (int frames = DestroyFramesOf(module)) holders.push_back(std::to_string(frames) + " tasks or routines under way");
  if (!holders.empty() || !searchMemory) return holders;

  std::vector<const void*> own = module.GetOwnBlocks();
  own.push_back(All().data());
  return FindPointersInto(opened.code, own);
}

}  // namespace

Ref<Module> ModuleLoader::Load(std::span<const uint8_t> bytes, const std::string& source) {
  ModuleImage image = ModuleImage::Read(bytes, source);
  const std::string& name = image.info.name;
  if (image.stamp != rtStamp)
    throw FileLoadException("module " + name + " was built for another platform: " + image.stamp + ", not " + rtStamp);

  // What had to stay behind earlier may have been released since.
  std::vector<Ref<Module>> left;
  for (const Opened& opened : All()) {
    if (!opened.module) left.push_back(opened.module);
  }
  for (const Ref<Module>& module : left) Unload(module);

  Opened opened{.module = New<Module>(image.info), .file = image.file};
  Open(opened, image);
  const std::optional<std::string> failure = Initialize(opened, image.initializers);
  if (!opened.dsoHandle) {
    dlclose(opened.library);
    throw InvalidDataException("module " + name + " does not report to the platform");
  }
  All().push_back(opened);
  opened.module->List();
  if (failure) {
    Unload(opened.module, {.searchMemory = false});
    throw FileLoadException("module " + name + " failed to make its static variables: " + *failure);
  }
  if (!HasClass(*opened.module, image.entryClass)) {
    Unload(opened.module, {.searchMemory = false});
    throw InvalidDataException("module " + name + " lacks its entry class " + image.entryClass);
  }
  return opened.module;
}

std::optional<ModuleLoader::UnloadReport> ModuleLoader::Unload(const Ref<Module>& module, UnloadOptions options) {
  auto found = std::find_if(All().begin(), All().end(), [&](const Opened& opened) { return opened.module == module; });
  if (found == All().end()) return {};
  Opened opened = *found;

  ModuleRelease::RunAll(*opened.module);
  std::vector<std::string> holders = Dismantle(opened, options.searchMemory);
  if (holders.empty()) {
    std::erase_if(All(), [&](const Opened& each) { return each.module == module; });
    opened.module->Leave();
    dlclose(opened.library);
    dl_find_object remaining;
    if (_dl_find_object(opened.dsoHandle, &remaining) == 0)
      holders.push_back("the system's loader, as for a thread_local with a destructor");
  }
  const bool succeeded = holders.empty();
  return UnloadReport{succeeded, std::move(holders)};
}

// Called by the module itself, before its static variables are made.
void EnterModule(void* dsoHandle) {
  dl_find_object library;
  if (!opening || _dl_find_object(dsoHandle, &library) != 0) return;
  opening->dsoHandle = dsoHandle;
  opening->code = {static_cast<char*>(library.dlfo_map_start), static_cast<char*>(library.dlfo_map_end)};
  opening->module->Enter(opening->code.start, opening->code.end);
  // Error reports look for the names of functions in the file that the loader knows the library by.
  std::free(std::exchange(library.dlfo_link_map->l_name, strdup(opening->file.c_str())));
}

}  // namespace rt
