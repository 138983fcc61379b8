#include "engine/modules/ModuleLoader.h"

#include <dlfcn.h>
#include <link.h>
#include <sys/mman.h>
#include <unistd.h>

#include "engine/core/Exception.h"
#include "engine/core/Type.h"
#include "engine/core/TypeRegistry.h"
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
};
std::vector<Opened>& All() {
  static auto* all = new std::vector<Opened>;
  return *all;
}

// Where the library that an address lies in is mapped; empty when there is none.
CodeRange FindLibrary(const void* address) {
  struct Search {
    const char* address;
    CodeRange found;
  } search{static_cast<const char*>(address), {}};
  dl_iterate_phdr(
      [](dl_phdr_info* info, size_t, void* data) {
        auto* search = static_cast<Search*>(data);
        CodeRange range{reinterpret_cast<const char*>(UINTPTR_MAX), nullptr};
        for (int i = 0; i < info->dlpi_phnum; ++i) {
          const ElfW(Phdr)& segment = info->dlpi_phdr[i];
          if (segment.p_type != PT_LOAD) continue;
          auto* start = reinterpret_cast<const char*>(info->dlpi_addr + segment.p_vaddr);
          range = {std::min(range.start, start), std::max(range.end, start + segment.p_memsz)};
        }
        if (!range.Contains(search->address)) return 0;
        search->found = range;
        return 1;
      },
      &search);
  return search.found;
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

void* Open(std::span<const uint8_t> library, const std::string& name) {
  int file = memfd_create(name.c_str(), MFD_CLOEXEC);
  if (file < 0) throw IOException("no file in memory for module " + name + ": " + std::strerror(errno));
  for (size_t written = 0; written < library.size();) {
    ssize_t count = write(file, library.data() + written, library.size() - written);
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) {
      std::string reason = std::strerror(errno);
      close(file);
      throw IOException("module " + name + " does not fit into memory: " + reason);
    }
    written += count;
  }
  void* handle = dlopen(MakePath(file).c_str(), RTLD_NOW | RTLD_LOCAL);
  std::string error = handle ? "" : dlerror();
  close(file);
  if (!handle) throw FileLoadException("module " + name + " does not fit this platform: " + error);
  return handle;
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

Ref<Module> ModuleLoader::Load(std::span<const uint8_t> bytes) {
  ModuleImage image = ModuleImage::Read(bytes);
  const std::string& name = image.info.name;
  if (image.stamp != rtStamp)
    throw FileLoadException("module " + name + " was built for another platform: " + image.stamp + ", not " + rtStamp);

  // What had to stay behind earlier may have been released since.
  for (const Opened& left : std::vector(All())) {
    if (!left.module) Unload(left.module);
  }

  Opened opened{.module = New<Module>(image.info)};
  Opened* outer = std::exchange(opening, &opened);
  try {
    opened.library = Open(image.library, name);
  } catch (...) {
    opening = outer;
    throw;
  }
  opening = outer;
  if (!opened.dsoHandle) {
    dlclose(opened.library);
    throw InvalidDataException("module " + name + " does not report to the platform");
  }
  All().push_back(opened);
  opened.module->List();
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

  std::vector<std::string> holders = Dismantle(opened, options.searchMemory);
  if (holders.empty()) {
    std::erase_if(All(), [&](const Opened& each) { return each.module == module; });
    opened.module->Leave();
    dlclose(opened.library);
    if (FindLibrary(opened.code.start).start == opened.code.start)
      holders.push_back("the system's loader, as for a thread_local with a destructor");
  }
  bool succeeded = holders.empty();
  if (!options.listHolders) holders.clear();
  return UnloadReport{succeeded, std::move(holders)};
}

// Called by the module itself, before its static variables are made.
void EnterModule(void* dsoHandle) {
  opening->dsoHandle = dsoHandle;
  opening->code = FindLibrary(dsoHandle);
  opening->module->Enter(opening->code.start, opening->code.end);
}

}  // namespace rt
