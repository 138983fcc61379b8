#include "foundation/union/natives/NativeReflect.h"

#include "engine/core/Exception.h"
#include "engine/core/Log.h"
#include "engine/host/HostApp.h"
#include "foundation/union-sampler/TimeSampler.h"

namespace Kestrum::Zaziv::Natives {

rt::Box NativeReflect::CallStatic(const std::string& method, const std::vector<rt::Box>& args) {
  static const rt::JavaClass javaClass("com.vosset.kestrum.engine.EngineMessageManager");
  bool labelled = !args.empty() && !args[0].IsEmpty();
  Sampler::TimeSampler::Begin(method, labelled ? method + ", " + args[0].ToString() : method);
  try {
    rt::Box result = javaClass.CallStatic(method, args);
    Sampler::TimeSampler::End(method);
    return result;
  } catch (...) {
    Sampler::TimeSampler::End(method);
    rt::LogError("[NativeReflect] invoke method: " + method);
    rt::LogException(std::current_exception());
    throw;
  }
}

std::string NativeReflect::OpenProtocol(const std::string& protocol) {
  return CallStatic("sendMessage", {"openProtocol", protocol}).GetOr(std::string());
}

}  // namespace Kestrum::Zaziv::Natives
