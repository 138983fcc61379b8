#include "engine/core/Describe.h"
#include "engine/core/Event.h"
#include "engine/core/Log.h"

namespace Hotfix_hall {

struct Score {
  RT_RECORD(Score)
  int points = 0;
};

class Door : public rt::Object {
  RT_OBJECT(Door)
  void Open() { ++opened; }
  int opened = 0;
};

class AppBehaviour : public rt::Object {
  RT_OBJECT(AppBehaviour)

 private:
  int Start(const std::string& appId, const rt::Box& options) {
    door = rt::New<Door>();
    rt::AddLogListener([](const std::string&, const std::string&, rt::LogType) { door->Open(); });
    rt::Log("started " + appId);
    return ++starts;
  }
  void Destory() {}

  static inline int starts = 0;
  static inline rt::Ref<Door> door;
};

}  // namespace Hotfix_hall

RT_CLASS(Hotfix_hall::Score, RT_FIELD(points));
RT_CLASS(Hotfix_hall::Door, RT_FIELD(opened));
RT_CLASS(Hotfix_hall::AppBehaviour, RT_METHOD(Start).Hidden(), RT_METHOD(Destory).Hidden());
