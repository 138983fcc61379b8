#include "engine/audio/internal/SoundDevice.h"

#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>

#include <atomic>
#include <vector>

#include "engine/audio/AudioOutput.h"

namespace rt {
namespace {

constexpr int kMostSources = 512;
constexpr float kLoudest = 16;

ALCdevice* device = nullptr;
ALCcontext* context = nullptr;
bool isOnMachine = false;
std::atomic<int> opening = 0;  // counts the devices; the last holder of a clip may be any thread
std::vector<ALuint> idleSources;

struct ClosesAtExit {
  ~ClosesAtExit() { SoundDevice::Close(); }
} closesAtExit;

bool Begin(ALCdevice* opened, std::vector<ALCint> settings) {
  if (!opened) return false;
  settings.insert(settings.end(), {ALC_MONO_SOURCES, kMostSources, ALC_HRTF_SOFT, ALC_FALSE, 0});
  context = alcCreateContext(opened, settings.data());
  if (!context) return alcCloseDevice(opened), false;
  device = opened;
  alcMakeContextCurrent(context);
  alDistanceModel(AL_NONE);  // sources work out their own roll-off
  return true;
}

void EnsureOpen() {
  if (device) return;
  if (!Begin(alcLoopbackOpenDeviceSOFT(nullptr),
             {ALC_FREQUENCY, AudioOutput::kFrequency, ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT, ALC_FORMAT_TYPE_SOFT,
              ALC_FLOAT_SOFT, ALC_OUTPUT_LIMITER_SOFT, ALC_FALSE}))
    throw InvalidOperationException("the sound mixer cannot be started");
}

}  // namespace

bool SoundDevice::OpenOnMachine() { return isOnMachine = Begin(alcOpenDevice(nullptr), {}); }

void SoundDevice::Close() {
  if (!device) return;
  ++opening;
  idleSources.clear();
  alcMakeContextCurrent(nullptr);
  alcDestroyContext(std::exchange(context, nullptr));
  alcCloseDevice(std::exchange(device, nullptr));
  isOnMachine = false;
}

bool SoundDevice::IsOnMachine() { return isOnMachine; }

bool SoundDevice::IsConnected() {
  ALCint connected = ALC_TRUE;
  alcGetIntegerv(device, ALC_CONNECTED, 1, &connected);
  return connected;
}

void SoundDevice::SetPaused(bool paused) {
  if (isOnMachine) paused ? alcDevicePauseSOFT(device) : alcDeviceResumeSOFT(device);
}

void SoundDevice::Render(float* samples, int moments) {
  EnsureOpen();
  alcRenderSamplesSOFT(device, samples, moments);
}

uint32_t SoundDevice::TakeSource() {
  EnsureOpen();
  ALuint source = 0;
  if (!idleSources.empty()) {
    source = idleSources.back();
    idleSources.pop_back();
    return source;
  }
  alGenSources(1, &source);
  if (!source) return 0;
  alSourcei(source, AL_SOURCE_RELATIVE, AL_TRUE);
  alSourcef(source, AL_MAX_GAIN, kLoudest);
  return source;
}

void SoundDevice::ReturnSource(uint32_t source) {
  if (!device) return;
  alSourceRewind(source);
  alSourcei(source, AL_BUFFER, 0);
  alSourcei(source, AL_LOOPING, AL_FALSE);
  idleSources.push_back(source);
}

std::vector<int16_t> ToShort(std::span<const float> samples) {
  std::vector<int16_t> packed(samples.size());
  std::ranges::transform(samples, packed.begin(),
                         [](float sample) { return int16_t(std::lrint(std::clamp(sample, -1.0f, 1.0f) * 32767)); });
  return packed;
}

ClipBuffer::ClipBuffer(std::span<const int16_t> samples, int channels, int frequency)
    : _opening(opening), _moments(int64_t(samples.size()) / channels) {
  EnsureOpen();
  std::vector<int16_t> pairs;
  if (channels > 2) {
    for (int64_t i = 0; i < _moments; ++i)
      pairs.insert(pairs.end(), {samples[i * channels], samples[i * channels + 1]});
    samples = pairs;
  }
  alGenBuffers(1, &_id);
  alBufferData(_id, channels == 1 ? AL_FORMAT_MONO16 : AL_FORMAT_STEREO16, samples.data(),
               ALsizei(_moments * std::min(channels, 2) * sizeof(int16_t)), frequency);
}

ClipBuffer::~ClipBuffer() {
  if (IsValid()) alDeleteBuffers(1, &_id);
}

bool ClipBuffer::IsValid() const { return _opening == opening; }

}  // namespace rt
