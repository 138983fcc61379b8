// Links, but cannot be loaded.
#include "engine/core/Describe.h"

namespace Hotfix_hollow {
class AppBehaviour : public rt::Object {
  RT_OBJECT(AppBehaviour)
  void ShowCount();
};
}  // namespace Hotfix_hollow

RT_CLASS(Hotfix_hollow::AppBehaviour, RT_METHOD(ShowCount));
