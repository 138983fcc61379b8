#include "engine/core/StackTrace.h"

#include <dlfcn.h>
#include <execinfo.h>
#include <fmt/format.h>

#include <mutex>
#include <unordered_map>

#include "engine/core/Exception.h"
#include "engine/core/Module.h"

namespace rt {
namespace {

// By the compiler's form of the name, since the engine's templates lie in whatever library has used them.
bool IsScript(std::string_view name) {
  if (!name.starts_with("_Z")) return false;
  name.remove_prefix(std::min(name.find_first_not_of("_ZNK"), name.size()));
  return !name.starts_with("2rt") && !name.starts_with("St");
}

struct Frame {
  std::string name;  // empty for code without one
  bool isScript = false;
};

// Finding a name searches a whole library's symbols, and the log asks for the same ones with every line. A game's
// addresses are not remembered: the next game gets them.
Frame LookUp(void* address) {
  static auto& lock = *new std::mutex;
  static auto& known = *new std::unordered_map<void*, Frame>;
  const Module& module = Module::OfCode(address);
  const bool stays = !module.IsUnloadable();
  if (std::lock_guard guard(lock); stays && known.contains(address)) return known.at(address);
  Dl_info info;
  if (!dladdr(address, &info)) return {};
  // A game's own functions are hidden. The offset is that of the call, which ends where the address returns to.
  if (!stays && !info.dli_sname)
    return {fmt::format("{}+{:#x}", module.GetName(), uintptr_t(address) - uintptr_t(info.dli_fbase) - 1), true};
  const Frame frame = info.dli_sname ? Frame{Demangle(info.dli_sname), IsScript(info.dli_sname)} : Frame{};
  if (std::lock_guard guard(lock); stays) known.emplace(address, frame);
  return frame;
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
  for (void* address : frames) {
    const Frame frame = LookUp(address);
    if (frame.name.empty() || (mode == StackTraceMode::ScriptOnly && !frame.isScript)) continue;
    if (!text.empty()) text += '\n';
    text += "  at " + frame.name;
  }
  return text;
}

}  // namespace rt
