/*
 * Supplies entry classes that the tests select by app id: one that starts after a wait, one that
 * throws, one without methods and one in the plain namespace. The registrations at the end let the
 * methods be found by name.
 */
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/tasks/Delay.h"

// One entry class for each app id that the tests load this code under.
namespace Hotfix_quay {

// Belongs to the loaded image, so it begins at 0 with each load.
int started = 0;

class AppBehaviour : public rt::Object {
  RT_OBJECT(AppBehaviour)

 private:
  rt::Task<> Start(std::string appId, rt::Box options) {
    // The wait lets a test look at the domain before its start is done.
    co_await rt::Delay(0.1, rt::Clock::Scaled);
    ++started;
    rt::Log("quay starts for " + appId + " with " + options.ToString());
  }
  void Destory() { rt::Log("quay ends after " + std::to_string(started) + " start"); }
};

}  // namespace Hotfix_quay

namespace Hotfix_quay_fails {
// Start is no coroutine, so its exception leaves the call itself and not a returned task.
class AppBehaviour : public rt::Object {
  RT_OBJECT(AppBehaviour)
  rt::Task<> Start(std::string, rt::Box) { throw rt::Exception("no water"); }
  void Destory() { throw rt::Exception("still no water"); }
};
}  // namespace Hotfix_quay_fails

namespace Hotfix_quay_empty {
class AppBehaviour : public rt::Object {
  RT_OBJECT(AppBehaviour)
};
}  // namespace Hotfix_quay_empty

namespace Hotfix {
class AppBehaviour : public rt::Object {
  RT_OBJECT(AppBehaviour)
  void Start(std::string appId, rt::Box) { rt::Log("plain start for " + appId); }
  void Destory() {}
};
}  // namespace Hotfix

// Both methods are private and registered as hidden, and the tests still expect them to run.
RT_CLASS(Hotfix_quay::AppBehaviour, RT_METHOD(Start).Hidden(), RT_METHOD(Destory).Hidden());
RT_CLASS(Hotfix_quay_fails::AppBehaviour, RT_METHOD(Start), RT_METHOD(Destory));
RT_CLASS(Hotfix_quay_empty::AppBehaviour);
RT_CLASS(Hotfix::AppBehaviour, RT_METHOD(Start), RT_METHOD(Destory));
