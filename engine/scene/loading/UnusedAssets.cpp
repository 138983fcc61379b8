#include "engine/scene/loading/UnusedAssets.h"

#include "engine/tasks/Threads.h"

namespace rt {
namespace {

class Release : public AsyncOperation {
  RT_LOCAL_OBJECT(Release, AsyncOperation)
  void Run() {
    UnusedAssets::Releasing.Raise();
    Complete();
  }
};
Ref<Release> next;

void Run() { std::exchange(next, nullptr)->Run(); }

}  // namespace

Event<> UnusedAssets::Releasing;

Ref<AsyncOperation> UnusedAssets::ReleaseAsync() {
  if (!next) {
    next = New<Release>();
    PostToMainThread(&Run);
  }
  return next;
}

}  // namespace rt
