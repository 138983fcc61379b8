#include "services-2d/base/Singleton.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/scene/KeepForApp.h"
#include "services-2d/base/CoroutineTool.h"
#include "services-2d/base/IStartup.h"

namespace Kestrum::Framework::Base {

RT_CLASS(IStartup, RT_METHOD(Startup));
RT_CLASS(IAsyncStartup, RT_METHOD(AsyncStartup));
RT_CLASS(Kestrum::Framework::Base::Singleton::IManager, RT_METHOD(Init));
RT_CLASS(Tools::CoroutineTool, RT_BASES(rt::Behaviour), RT_METHOD(GetInstance));

}  // namespace Kestrum::Framework::Base

namespace Kestrum::Framework::Base::Singleton::detail {
namespace {

std::vector<rt::Action<>> releases;

const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  for (const rt::Action<>& release : std::exchange(releases, {})) release();
});

}  // namespace

void RememberRelease(rt::Action<> release) {
  if (std::ranges::find(releases, release) == releases.end()) releases.push_back(std::move(release));
}

void PlaceUnderBoot(const rt::Ref<rt::SceneObject>& object) {
  // Not looked up by its name: a game may call one of its own things "Boot", and that goes with its scene.
  static rt::WeakRef<rt::SceneObject> made;
  rt::Ref<rt::SceneObject> boot = made.Lock();
  if (!boot || !boot->GetActiveInHierarchy()) {
    made = boot = rt::New<rt::SceneObject>("Boot");
    rt::KeepForApp(boot);
  }
  if (object) object->GetTransform()->SetParent(boot->GetTransform());
}

}  // namespace Kestrum::Framework::Base::Singleton::detail
