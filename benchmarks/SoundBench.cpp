/*
 * Compares the cost of 32 looping voices played through the Aud facade and the main loop with that
 * of OpenAL mixing as many directly. Both sides start from MakeTone and handle a sixtieth of a
 * second per round. The facade's benchmark works on shared static state, namely the clock, the
 * main loop and the channels, and clears it again before it returns.
 */
#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>

#include "benchmarks/Allocations.h"
#include "benchmarks/Comparisons.h"
#include "engine/audio/AudioOutput.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Time.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/aud/Aud.h"

// One frame of 32 looping voices: the main loop, drawing aside, with the facade's playbacks, against the mixing
// library alone.
namespace {

using ZQV::Aud;
constexpr int kVoices = 32;
constexpr int kMoments = rt::AudioOutput::kFrequency / 60;

rt::Sound MakeTone() {
  rt::Sound sound{2, 44100, std::vector<float>(2 * 44100)};
  // i / 2 gives both channels of a moment the same value. At a height of 0.02, 32 voices in step
  // add up to 0.64, which stays below full scale.
  for (size_t i = 0; i < sound.samples.size(); ++i) sound.samples[i] = 0.02f * std::sin(float(i / 2) * 0.06f);
  return sound;
}

void MixVoicesWithOpenAL(benchmark::State& state) {
  rt::AudioOutput::CloseDevice();
  // A loopback device renders into memory when asked, so no sound card sets the pace.
  ALCdevice* device = alcLoopbackOpenDeviceSOFT(nullptr);
  // Pairs of a name and a value, ended by a zero. Channels and type must match `block`, which
  // holds two floats a moment.
  const ALCint settings[] = {ALC_FREQUENCY,
                             rt::AudioOutput::kFrequency,
                             ALC_FORMAT_CHANNELS_SOFT,
                             ALC_STEREO_SOFT,
                             ALC_FORMAT_TYPE_SOFT,
                             ALC_FLOAT_SOFT,
                             ALC_OUTPUT_LIMITER_SOFT,
                             ALC_FALSE,
                             0};
  ALCcontext* context = alcCreateContext(device, settings);
  alcMakeContextCurrent(context);
  const rt::Sound tone = MakeTone();
  const std::vector<uint8_t> wav = rt::EncodeWav(tone);  // 16 bits a sample, as clips are kept
  // The samples begin after a header of 44 bytes, which would otherwise be played as sound.
  constexpr size_t kHead = 44;
  ALuint buffer, sources[kVoices];
  alGenBuffers(1, &buffer);
  alBufferData(buffer, AL_FORMAT_STEREO16, wav.data() + kHead, ALsizei(wav.size() - kHead), tone.frequency);
  alGenSources(kVoices, sources);
  for (ALuint source : sources) {
    alSourcei(source, AL_BUFFER, ALint(buffer));
    alSourcei(source, AL_LOOPING, AL_TRUE);
  }
  alSourcePlayv(kVoices, sources);
  float block[kMoments * 2];
  for (auto _ : state) alcRenderSamplesSOFT(device, block, kMoments);
  // A context must not be current when it is destroyed, and the device is closed after its
  // context.
  alcMakeContextCurrent(nullptr);
  alcDestroyContext(context);
  alcCloseDevice(device);
}
BENCHMARK(MixVoicesWithOpenAL)->Unit(benchmark::kMicrosecond);

void MixVoicesThroughTheFacade(benchmark::State& state) {
  rt::Time::UseManualClock(true);
  rt::MainLoop::Reset();
  rt::MainLoop::Remove(rt::MainLoop::kPostLateUpdate, "Render");
  ZQV::Impl::ModuleSteps::AddStarts();
  const auto clip = rt::New<rt::AudioClip>(MakeTone());
  const auto options = rt::New<Aud::PlayOptions>();
  options->Loop = true;
  // Multiple lets the same clip sound 32 times at once, which the count of voices confirms after
  // the loop.
  options->PlayPolicy = Aud::PlayPolicy::Multiple;
  for (int i = 0; i < kVoices; ++i) Aud::GetChannel("bench.sound")->Play("tone", clip, options);
  auto frame = [] {
    rt::Time::MoveManualClock(1.0 / 60);
    rt::MainLoop::RunFrame();
  };
  for (int i = 0; i < 3; ++i) frame();
  {
    Allocations allocations(state);
    for (auto _ : state) frame();
  }
  if (rt::AudioOutput::GetVoiceCount() != kVoices) state.SkipWithError("the voices do not play");
  ZQV::Impl::Cleaner::Execute();
  ZQV::Bootstrapper::ClearEverything();
  rt::SceneManager::Reset();
  rt::Time::UseManualClock(false);
  rt::MainLoop::Reset();
}
BENCHMARK(MixVoicesThroughTheFacade)->Unit(benchmark::kMicrosecond);

const Comparisons comparisons{
    {"a frame with 32 voices", "MixVoicesThroughTheFacade", "OpenAL alone", "MixVoicesWithOpenAL", 1.2},
};

}  // namespace
