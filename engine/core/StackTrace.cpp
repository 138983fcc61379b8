#include "engine/core/StackTrace.h"

#include <dlfcn.h>
#include <execinfo.h>

#include "engine/core/Exception.h"

namespace rt {
namespace {

// By the compiler's form of the name, since the engine's templates lie in whatever library has used them.
bool IsScript(std::string_view name) {
  if (!name.starts_with("_Z")) return false;
  name.remove_prefix(std::min(name.find_first_not_of("_ZNK"), name.size()));
  return !name.starts_with("2rt") && !name.starts_with("St");
}

}  // namespace

[[gnu::noinline]] std::string GetCurrentStackTrace(StackTraceMode mode) {
  if (mode == StackTraceMode::None) return {};
  void* frames[32];
  const std::span<void* const> taken(frames, backtrace(frames, std::size(frames)));
  // The caller's frame is not at a fixed place: sanitizers put one of their own in front.
  return DescribeFrames({std::ranges::find(taken, __builtin_return_address(0)), taken.end()}, mode);
}

std::string DescribeFrames(std::span<void* const> frames, StackTraceMode mode) {
  std::string text;
  if (mode == StackTraceMode::None) return text;
  for (void* frame : frames) {
    Dl_info info;
    if (!dladdr(frame, &info) || !info.dli_sname) continue;
    if (mode == StackTraceMode::ScriptOnly && !IsScript(info.dli_sname)) continue;
    if (!text.empty()) text += '\n';
    text += "  at " + Demangle(info.dli_sname);
  }
  return text;
}

}  // namespace rt
