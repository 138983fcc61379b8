#pragma once
#include "services/zqv/aud/internal/master/AudioPlaybackInfo.h"

// What plays several sounds as one, or counts the beats of one. Each player is a component on an object of its own.
namespace ZQV::Impl::Aud::Master {

rt::Ref<Aud::IAudioMultiTrack> MakeMultiTrackAudio(rt::Ref<AudioChannel> channel, const Aud::PlayList& list,
                                                   rt::Ref<Aud::MultiTrackOptions> options);
rt::Ref<Aud::ISequencePlaybackInfo> MakeSequenceAudio(rt::Ref<AudioChannel> channel, const Aud::PlayList& list);
AudioChannel::Tempo MakeTempoAudio(const Aud::Playback& playback, float bpm, float meterType, Aud::TempoType tempoType);

}  // namespace ZQV::Impl::Aud::Master
