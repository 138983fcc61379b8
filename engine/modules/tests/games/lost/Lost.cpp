#include "engine/core/Describe.h"

namespace Hotfix_lost {
void NobodyWroteThis();
class AppBehaviour : public rt::Object {
  RT_OBJECT(AppBehaviour)
  void Start() { NobodyWroteThis(); }
};

RT_CLASS(AppBehaviour, RT_METHOD(Start));

}  // namespace Hotfix_lost
