#include "engine/host/HostApp.h"

#include <mutex>

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/core/StateReset.h"

namespace rt {

const Tag HearsHost{"HearsHost"};

static std::mutex lock;
static Ref<HostApp>& Current() {
  static Ref<HostApp> app;
  return app;
}

Ref<HostApp> HostApp::Get() {
  std::lock_guard guard(lock);
  return Current();
}
void HostApp::Set(Ref<HostApp> app) {
  std::lock_guard guard(lock);
  std::swap(Current(), app);
}

Box JavaClass::CallStatic(const std::string& method, const std::vector<Box>& arguments) const {
  Ref<HostApp> app = HostApp::Get();
  if (app.IsNull()) throw NotSupportedException("there is no host app to call " + _name + "." + method);
  return app->CallStatic(_name, method, arguments);
}

static const StateReset reset(Until::ProcessEnds, [] { HostApp::Set(nullptr); });

RT_CLASS(HostApp);

}  // namespace rt
