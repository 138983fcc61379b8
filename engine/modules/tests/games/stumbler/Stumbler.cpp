#include "engine/core/Describe.h"
#include "engine/core/Exception.h"

namespace Hotfix_stumbler {
class AppBehaviour : public rt::Object {
  RT_OBJECT(AppBehaviour)
};
using rt::Exception;
RT_EXCEPTION(StumbleException, Exception);

RT_CLASS(AppBehaviour);

}  // namespace Hotfix_stumbler

static const auto made = rt::New<Hotfix_stumbler::AppBehaviour>();
static const int neverMade = []() -> int { throw Hotfix_stumbler::StumbleException("over the doorstep"); }();
