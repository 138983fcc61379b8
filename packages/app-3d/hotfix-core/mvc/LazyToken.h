#pragma once
#include "engine/tasks/CancelToken.h"

namespace Hotfix::Core {

// Ends what an object has started, once that object or the running game ends. The token is made when somebody asks.
class LazyToken {
 public:
  // Returns the owner's token, making it at first use. After the owner's end it logs the complaint and returns a
  // cancelled token. With `tellsOfCancel` the cancelling is logged too, with the place that it came from.
  rt::CancelToken Get(bool isOwnerDestroyed, const std::string& complaint, bool tellsOfCancel = false);
  // Cancels the token, also one that is asked for later.
  void Cancel();
  void Dispose();

 private:
  rt::Ref<rt::CancelSource> _source;
  bool _isOver = false;
};

}  // namespace Hotfix::Core
