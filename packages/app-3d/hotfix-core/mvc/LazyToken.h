#pragma once
#include "engine/tasks/CancelToken.h"

namespace Hotfix::Core {

// Ends what an object has started, once that object or the running game ends. The token is made when somebody asks.
class LazyToken {
 public:
  // After the owner's end: one that is cancelled, and the complaint in the log. Some owners have the log tell of the
  // cancelling as well, with the place that it came from.
  rt::CancelToken Get(bool isOwnerDestroyed, const std::string& complaint, bool tellsOfCancel = false);
  void Cancel();
  void Dispose();

 private:
  rt::Ref<rt::CancelSource> _source;
};

}  // namespace Hotfix::Core
