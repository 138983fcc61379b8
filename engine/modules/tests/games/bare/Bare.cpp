#include "engine/core/Describe.h"

namespace Hotfix_bare {
class Helper : public rt::Object {
  RT_OBJECT(Helper)
};
static const rt::Ref<Helper> helper = rt::New<Helper>();
}  // namespace Hotfix_bare

RT_CLASS(Hotfix_bare::Helper);
