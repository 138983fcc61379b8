#pragma once
#include "app-3d/hotfix-core/mvc/Notifier.h"

namespace Hotfix::Core {

// What a notification carries: SendNotification("Buy", Args{7, "pear"}).
using Args = std::vector<rt::Box>;
// Returns the arguments in the notification's body, or none when the body is of another kind.
Args ArgsOf(const Notification& notification);

class BaseCommand : public Command {
  RT_OBJECT(BaseCommand)
 public:
  void Execute(const Notification& notification) override { OnExecute(notification.name, ArgsOf(notification)); }
  virtual void OnExecute(const std::string& name, const Args& args) {}
};

}  // namespace Hotfix::Core
