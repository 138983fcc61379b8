#include "app-3d/hotfix-core/mvc/BaseCommand.h"

#include "engine/core/Describe.h"

namespace Hotfix::Core {

RT_CLASS(BaseCommand, RT_BASES(Command));

Args ArgsOf(const Notification& notification) { return notification.body.GetOr(Args()); }

}  // namespace Hotfix::Core
