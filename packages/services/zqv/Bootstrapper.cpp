#include "services/zqv/Bootstrapper.h"

#include <optional>
#include <unordered_map>

#include "engine/core/Log.h"
#include "engine/core/StateReset.h"

namespace ZQV {

namespace {
std::optional<std::unordered_map<std::string, rt::Action<>>> _actions;
}

void Bootstrapper::Add(const std::string& name, rt::Action<> action) {
  if (!_actions) _actions.emplace();
  if (_actions->contains(name)) rt::LogWarning("重复添加启动器：" + name);
  (*_actions)[name] = std::move(action);
}

bool Bootstrapper::Execute(const std::string& name) {
  if (!_actions) {
    rt::LogError("没有初始化，无法执行启动器: " + name);
    return false;
  }
  auto found = _actions->find(name);
  if (found == _actions->end()) {
    rt::LogError("[3D] ZQV. Bootstrapper 失败: 无法找到名为" + name + "的bootstrapper!");
    return false;
  }
  rt::Log("[3D] ZQV. Bootstrapper Execute: " + name);
  try {
    rt::Action<> action = found->second;  // it may change the table
    action();
  } catch (...) {
    rt::LogException(std::current_exception());
    return false;
  }
  rt::Log("[3D] ZQV. Bootstrapper Success: " + name);
  return true;
}

void Bootstrapper::ClearEverything() { _actions.reset(); }

static const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  Bootstrapper::ClearEverything();
  Bootstrapper::AppId.clear();
});

}  // namespace ZQV
