#include "engine/core/Describe.h"

namespace Hotfix_lost {
void NobodyWroteThis();
class AppBehaviour : public rt::Object {
  RT_OBJECT(AppBehaviour)
  void Start() { NobodyWroteThis(); }
};
}  // namespace Hotfix_lost

RT_CLASS(Hotfix_lost::AppBehaviour, RT_METHOD(Start));
