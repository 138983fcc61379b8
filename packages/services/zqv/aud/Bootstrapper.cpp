#include "services/zqv/Bootstrapper.h"

#include "services/zqv/ModuleSteps.h"
#include "services/zqv/aud/AudioLoaders.h"
#include "services/zqv/aud/internal/master/AudioMaster.h"

namespace ZQV::Impl::Aud {

struct Bootstrapper {
  static void Execute() {
    if (!::ZQV::Aud::GetAudioManager()) ::ZQV::Aud::TrySetAudioChannelManager(rt::New<Master::AudioMaster>());
    // A sub-app that runs already is past the stage at which it would bind the loader.
    const bool isInSubApp = !Default::ResourceAudioLoader::GetCurrentSubAppId().empty();
    ::ZQV::Aud::TrySetAudioLoader(
        rt::New<Default::DefaultAudioLoader>(nullptr, isInSubApp ? "" : ::ZQV::Bootstrapper::AppId));
  }
};

struct Cleaner {
  static void Execute() { ::ZQV::Aud::ClearEverything(); }
};

static const ModuleSteps steps("Aud", Bootstrapper::Execute, Cleaner::Execute);

}  // namespace ZQV::Impl::Aud
