#include "services/zqv/InitUtil.h"

#include "engine/core/Log.h"
#include "foundation/union-sampler/TimeSampler.h"
#include "services/zqv/Bootstrapper.h"

namespace ZQV {

bool InitUtil::Start(bool& initialized, const char* moduleName) {
  auto scope = ::Kestrum::Zaziv::Sampler::TimeSampler::Get(std::string("ZQV模块初始化. ") + moduleName);
  initialized = Bootstrapper::Execute(moduleName);
  scope->Dispose();
  return initialized;
}

void InitUtil::ReportNull(const char* moduleName, const char* fieldName) {
  rt::LogError(std::string(moduleName) + "模块虽已经初始化完毕，但是" + fieldName + "的值依然是Null，请检查!");
}

}  // namespace ZQV
