#include "engine/lua/LuaExport.h"

#include "engine/core/text/Text.h"
#include "engine/lua/internal/LuaState.h"

namespace rt {

static constinit const LuaExport* first = nullptr;

LuaExport::LuaExport(const char* path, TypeFn type, const char* only, std::span<const Member> more)
    : _path(path), _type(type), _only(only), _more(more), _next(std::exchange(first, this)) {}

const LuaExport* LuaExport::GetFirst() { return first; }

std::string LuaExport::GetPath() const {
  std::string path = Replace(_path, "::", ".");
  return path.substr(path.find_first_not_of('.'));
}

std::vector<std::string_view> LuaExport::GetNames() const {
  std::vector<std::string_view> names;
  for (std::string_view rest = _only ? _only : ""; !rest.empty();) {
    const size_t end = std::min(rest.find(' '), rest.size());
    if (end > 0) names.push_back(rest.substr(0, end));
    rest.remove_prefix(std::min(end + 1, rest.size()));
  }
  return names;
}

bool LuaExport::Has(const Member& member) const {
  if (member.hidden) return false;
  if (!_only) return true;
  std::string_view name = member.name;
  for (std::string_view wanted : GetNames()) {
    if (name == wanted) return true;
    const bool isAccessor = name.starts_with("Get") || name.starts_with("Set");
    if (isAccessor && name.substr(3) == wanted) return true;
  }
  return false;
}

// Null for a function that is none of a script.
static const LuaHandle* HandleOf(const Ref<Object>& target) {
  return target.IsNull() ? nullptr : LuaState::FindHandle(*target.GetObject());
}

void detail::CallAtLuaEnd(const DelegateBase& function, const void* reason, Action<> call) {
  const Ref<Object> target = function.GetTarget();
  const LuaHandle* handle = HandleOf(target);
  if (!handle) return;
  if (LuaState* state = handle->GetState())
    state->endings.push_back({std::move(call), reason, target});
  else
    call();
}

void detail::DropCallAtLuaEnd(const DelegateBase& function, const void* reason) {
  const Ref<Object> target = function.GetTarget();
  const LuaHandle* handle = HandleOf(target);
  LuaState* state = handle ? handle->GetState() : nullptr;
  if (!state) return;
  auto& endings = state->endings;
  const auto found = std::ranges::find_if(
      endings, [&](const auto& ending) { return ending.reason == reason && ending.function == target; });
  if (found == endings.end()) return;
  const LuaState::Ending dropped = std::move(*found);  // it dies last: what it held may come back here
  endings.erase(found);
}

}  // namespace rt
