#include "services/zqv/Bootstrapper.h"

#include "engine/core/ModuleRelease.h"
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

// Games bring loaders of their own.
static const rt::ModuleRelease release([](const rt::Module& module) {
  using ::ZQV::Aud;
  const auto goes = rt::IsOf(module);
  const bool losesDefault = goes(Aud::GetDefaultAudioLoader());
  if (losesDefault) Aud::SetDefaultAudioLoader(nullptr);
  // Before the service has started there is nothing else, and its start brings a loader.
  const auto manager = Aud::GetAudioManager();
  if (!manager) return;
  for (const auto& channel : Aud::Channels(manager->GetChannels()))
    if (goes(channel->GetLoader())) manager->Remove(channel);
  if (losesDefault) Bootstrapper::Execute();
});

struct Cleaner {
  static void Execute() { ::ZQV::Aud::ClearEverything(); }
};

static const ModuleSteps steps("Aud", Bootstrapper::Execute, Cleaner::Execute);

}  // namespace ZQV::Impl::Aud
