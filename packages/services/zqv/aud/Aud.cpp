#include "services/zqv/aud/Aud.h"

#include "engine/core/Describe.h"
#include "services/zqv/ModuleSteps.h"

RT_CLASS(ZQV::Aud::IAudioChannel);
RT_CLASS(ZQV::Aud::IAudioChannelManager);
RT_CLASS(ZQV::Aud::IAudioPlaybackInfo);

namespace ZQV {

namespace {
rt::Ref<Aud::IAudioChannelManager> _manager;
const Impl::ModuleSteps steps("Aud", [] {}, Aud::ClearEverything);
}  // namespace

Aud::Channels Aud::GetChannels() { return _manager ? _manager->GetChannels() : Channels(); }
void Aud::RemoveChannel(const rt::Ref<IAudioChannel>& channel) {
  if (_manager) _manager->Remove(channel);
}
void Aud::SetGroupVolume(const std::string& group, float volume) {
  if (_manager) _manager->SetGroupVolume(group, volume);
}

void Aud::SetInstance(rt::Ref<IAudioChannelManager> manager) { _manager = std::move(manager); }
void Aud::ClearEverything() {
  _manager = nullptr;
  GlobalEvents::OnAudioPlaysAction = nullptr;
}

}  // namespace ZQV
