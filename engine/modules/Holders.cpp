#include "engine/modules/Holders.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <link.h>
#include <unistd.h>
#include <unwind.h>

#include <cstdio>

#include "engine/core/Exception.h"
#include "engine/files/FileHandle.h"

#if __has_feature(address_sanitizer)
#include <sanitizer/allocator_interface.h>
#include <sanitizer/asan_interface.h>
#endif

namespace rt {
namespace {

// "rt::Type::Invoke(...)", or "hall.so+0x4a20" for the functions of a game, which have no names at run time.
std::string NameOfCode(const void* address) {
  Dl_info info;
  if (!dladdr(address, &info)) return "unknown code";
  if (info.dli_sname) return Demangle(info.dli_sname);
  std::string_view file = info.dli_fname;
  return fmt::format("{}+{:#x}", file.substr(file.rfind('/') + 1),
                     static_cast<const char*>(address) - static_cast<char*>(info.dli_fbase));
}

}  // namespace

std::vector<std::string> FindRunningCalls(const CodeRange& code) {
  struct Search {
    const CodeRange& code;
    std::vector<std::string> lines;
  } search{code, {}};
  _Unwind_Backtrace(
      [](_Unwind_Context* context, void* data) {
        auto* search = static_cast<Search*>(data);
        auto* address = reinterpret_cast<const void*>(_Unwind_GetIP(context));
        if (search->code.Contains(address)) search->lines.push_back("a running call of " + NameOfCode(address));
        return _URC_NO_REASON;
      },
      &search);
  return search.lines;
}

#if __has_feature(address_sanitizer)
namespace {

struct Region {
  uintptr_t start;
  uintptr_t end;
};

// The next region that the process can write to, without the sanitizer's own map of memory.
bool ReadRegion(std::FILE* maps, Region& region) {
  size_t scale, offset;
  __asan_get_shadow_mapping(&scale, &offset);
  const uintptr_t shadowSize = uintptr_t{1} << (47 - scale);
  char line[512], rights[5];
  while (std::fgets(line, sizeof line, maps)) {
    if (std::sscanf(line, "%lx-%lx %4s", &region.start, &region.end, rights) != 3) continue;
    bool shadow = region.start < offset + shadowSize && region.end > offset;
    if (rights[1] == 'w' && rights[3] == 'p' && !shadow) return true;
  }
  return false;
}

// The first segment of a library has its constants between two tables: that of the relocations, which is for the loader
// alone, and that of the calls, which is for errors on their way up.
struct FirstSegment {
  CodeRange constants;
  const char* end;

  explicit FirstSegment(const CodeRange& code) {
    dl_find_object library;
    _dl_find_object(const_cast<char*>(code.start), &library);
    constants = {code.start, static_cast<const char*>(library.dlfo_eh_frame)};
    for (const ElfW(Dyn)* entry = library.dlfo_link_map->l_ld; entry->d_tag != DT_NULL; ++entry) {
      if (entry->d_tag == DT_JMPREL) constants.start += reinterpret_cast<const char*>(entry->d_un.d_ptr) - code.start;
      if (entry->d_tag == DT_PLTRELSZ) constants.start += entry->d_un.d_val;
    }
    const auto* header = reinterpret_cast<const ElfW(Ehdr)*>(code.start);
    const auto* segment = reinterpret_cast<const ElfW(Phdr)*>(code.start + header->e_phoff);
    while (segment->p_type != PT_LOAD) ++segment;
    end = code.start + segment->p_memsz;
  }
};

// Functions are referred to by their first address, and nobody refers to those tables. Other numbers only look like
// addresses, or are left over from calls in memory that nobody has written.
bool IsReference(const char* target, const CodeRange& code) {
  const void* function = _Unwind_FindEnclosingFunction(const_cast<char*>(target) + 1);
  if (code.Contains(function)) return function == target;
  const FirstSegment first(code);
  return target >= first.end || first.constants.Contains(target);
}

// The system's loader and C library keep their own account of what is loaded. The graphics driver is never handed
// a game's addresses, but its blocks have old numbers in them that may look like some.
bool IsSystem(const Dl_info& info) {
  return std::ranges::any_of(std::array{"/ld-linux", "/libc.so", "_dri.so", "/libLLVM"},
                             [&](const char* name) { return std::strstr(info.dli_fname, name); });
}

const char* EndOf(const void* block) { return static_cast<const char*>(block) + __sanitizer_get_allocated_size(block); }

// Who made a heap block, the innermost first: "rt::AddLogListener(...) < Hall::Start()". Empty for the system.
std::string DescribeMaker(const void* block) {
  void* frames[12];
  int thread;
  size_t count = __asan_get_alloc_stack(const_cast<void*>(block), frames, std::size(frames), &thread);
  std::string text;
  int named = 0;
  for (size_t i = 1; i < count && named < 3; ++i) {
    Dl_info info;
    if (!dladdr(frames[i], &info)) continue;
    if (i == 1 && IsSystem(info)) return {};
    std::string name = NameOfCode(frames[i]);
    if (name.find("std::") < name.find('(')) continue;
    text += (named++ ? " < " : "") + name;
  }
  return text.empty() ? "unknown code" : text;
}

// Variables of a library or program; empty for the system's and for other memory.
std::string DescribeVariable(const void* place) {
  Dl_info info;
  if (!dladdr(place, &info) || IsSystem(info)) return {};
  return (info.dli_sname ? Demangle(info.dli_sname) : "a variable") + " of " + info.dli_fname;
}

}  // namespace

std::vector<std::string> FindPointersInto(const CodeRange& code, const std::vector<const void*>& ignored) {
  // Only the loader's accounts refer to the very start, which is the header of the file.
  const uintptr_t low = reinterpret_cast<uintptr_t>(code.start) + 1;
  const uintptr_t size = code.end - code.start - 1;
  static uintptr_t buffer[1 << 15];
  std::vector<std::string> lines;
  auto examine = [&](const void* place, uintptr_t value) {
    if (code.Contains(place) || (place >= buffer && place < std::end(buffer))) return;
    if (!IsReference(reinterpret_cast<char*>(value), code)) return;
    const void* block = __sanitizer_get_allocated_begin(place);
    if (block && std::ranges::find(ignored, block) != ignored.end()) return;
    // Behind a block's end lies what an earlier one has left.
    if (block && static_cast<const char*>(place) + sizeof value > EndOf(block)) return;
    std::string holder = block ? DescribeMaker(block) : DescribeVariable(place);
    if (holder.empty()) return;
    if (block) holder = fmt::format("{} bytes made by {}", __sanitizer_get_allocated_size(block), holder);
    lines.push_back(holder + " for " + NameOfCode(reinterpret_cast<void*>(value)));
  };
  std::FILE* maps = std::fopen("/proc/self/maps", "r");
  const FileHandle memory = open("/proc/self/mem", O_RDONLY | O_CLOEXEC);
  for (Region region; ReadRegion(maps, region);) {
    for (uintptr_t at = region.start; at < region.end; at += sizeof buffer) {
      ssize_t count = pread(memory, buffer, std::min(sizeof buffer, region.end - at), at);
      if (count <= 0) break;
      for (size_t i = 0; i < count / sizeof(uintptr_t); ++i) {
        if (buffer[i] - low < size) examine(reinterpret_cast<uintptr_t*>(at) + i, buffer[i]);
      }
    }
  }
  std::fclose(maps);
  return lines;
}

#else
std::vector<std::string> FindPointersInto(const CodeRange&, const std::vector<const void*>&) { return {}; }
#endif

}  // namespace rt
