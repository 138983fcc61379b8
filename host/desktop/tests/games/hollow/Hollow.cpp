// Links, but cannot be loaded.
#include "engine/core/Describe.h"

namespace Hotfix_hollow {
class AppBehaviour : public rt::Object {
  RT_OBJECT(AppBehaviour)
  void ShowCount();
};

RT_CLASS(AppBehaviour, RT_METHOD(ShowCount));

}  // namespace Hotfix_hollow
