#include "services-2d/util/Bootstrapper.h"

#include <unordered_map>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"

namespace Kestrum::App::Util {

RT_CLASS(IBootstrapper, RT_METHOD(Execute));

namespace {

std::unordered_map<std::string, rt::Ref<IBootstrapper>> _dict;
const rt::StateReset reset(rt::Until::ProcessEnds, &Bootstrapper::ClearEverything);

}  // namespace

void Bootstrapper::AddBootstrapper(const std::string& moduleName, rt::Ref<IBootstrapper> bootstrapper) {
  _dict[moduleName] = std::move(bootstrapper);
}

bool Bootstrapper::Execute(const std::string& moduleName) {
  auto found = _dict.find(moduleName);
  if (found == _dict.end()) {
    rt::LogError("无法找到名为" + moduleName + "的bootstrapper!");
    return false;
  }
  bool succeeded = false;
  rt::Guarded([&, bootstrapper = found->second] {
    bootstrapper->Execute();
    succeeded = true;
  });
  return succeeded;
}

void Bootstrapper::ClearEverything() { std::exchange(_dict, {}); }

bool InitUtil::CheckInit(bool& initialized, const std::string& moduleName) {
  if (!initialized) initialized = Bootstrapper::Execute(moduleName);
  return initialized;
}

void InitUtil::ReportNull(const std::string& moduleName, const std::string& fieldName) {
  rt::LogError(moduleName + "模块虽已经初始化完毕，但是" + fieldName + "的值依然是Null，请检查!");
}

}  // namespace Kestrum::App::Util
