#include "app-3d/hotfix-core/mvc/CoreFacade.h"
#include "engine/core/Describe.h"

namespace Hotfix::Core {

RT_CLASS(Notifier);
RT_CLASS(Proxy, RT_BASES(Notifier));
RT_CLASS(Mediator, RT_BASES(Notifier));
RT_CLASS(Command, RT_BASES(Notifier));

void Notifier::SendNotification(const std::string& name, rt::Box body, const std::string& type) {
  if (auto facade = GetFacade()) facade->SendNotification(name, std::move(body), type);
}

}  // namespace Hotfix::Core
