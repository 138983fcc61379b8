/*
 * Gives the tests a game with an end method but no start method.
 */
#include "engine/core/Describe.h"
#include "engine/core/Log.h"

namespace Hotfix_quay_pier {
class AppBehaviour : public rt::Object {
  RT_OBJECT(AppBehaviour)
  void Destory() { rt::Log("pier ends"); }
};

RT_CLASS(AppBehaviour, RT_METHOD(Destory));

}  // namespace Hotfix_quay_pier
