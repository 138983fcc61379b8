#include "app-3d/hotfix-core/mvc/BaseCommand.h"

#include "engine/core/Describe.h"

RT_CLASS(Hotfix::Core::BaseCommand, RT_BASES(rt::mvc::Command));

namespace Hotfix::Core {

Args ArgsOf(const rt::mvc::Notification& notification) { return notification.body.GetOr(Args()); }

}  // namespace Hotfix::Core
