#include "engine/core/Describe.h"

namespace Hotfix_bare {
class Helper : public rt::Object {
  RT_OBJECT(Helper)
};
static const rt::Ref<Helper> helper = rt::New<Helper>();

RT_CLASS(Helper);

}  // namespace Hotfix_bare
