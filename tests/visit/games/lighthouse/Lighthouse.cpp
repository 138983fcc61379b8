#include "engine/core/Describe.h"
#include "engine/tasks/TaskSource.h"

// Resident code of the isle, which never gets ready.
namespace Hotfix {

class AppBehaviour : public rt::Object {
  RT_OBJECT(AppBehaviour)

 private:
  rt::Task<> Start(std::string, rt::Box) { co_await rt::TaskSource<>().GetTask(); }
  void Destory() {}
};

RT_CLASS(AppBehaviour, RT_METHOD(Start).Hidden(), RT_METHOD(Destory).Hidden());

}  // namespace Hotfix
