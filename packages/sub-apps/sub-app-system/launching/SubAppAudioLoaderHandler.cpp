#include "services/zqv/aud/AudioLoaders.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace Kestrum::Nimbo::SubAppSys {
namespace {

using ZQV::Impl::Aud::Default::ResourceAudioLoader;

// Turns an audio loader to the content of the sub-app that starts. The loader may be a game's, so it is not kept.
class SubAppAudioLoaderHandler : public rt::Object, public ISubAppStageHandler {
  RT_LOCAL_OBJECT(SubAppAudioLoaderHandler, ISubAppStageHandler)
  explicit SubAppAudioLoaderHandler(const rt::Ref<ResourceAudioLoader>& loader) : _loader(loader) {}
  SubAppStageValue GetStage() const override { return SubAppStageValue::Starting; }
  void Handle(const rt::Ref<SubApp>&) override {
    if (auto loader = _loader.Lock()) loader->BindToCurrentSubApp();
  }

 private:
  const rt::WeakRef<ResourceAudioLoader> _loader;
};

void AddHandler(const rt::Ref<ResourceAudioLoader>& loader) {
  SubAppSystem::AddGlobalStageHandler(rt::New<SubAppAudioLoaderHandler>(loader));
}
const bool isEntered = (ResourceAudioLoader::AddStageHandler = &AddHandler);

}  // namespace
}  // namespace Kestrum::Nimbo::SubAppSys
