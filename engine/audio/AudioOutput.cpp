#include "engine/audio/AudioOutput.h"

#include "engine/audio/internal/SoundDevice.h"
#include "engine/audio/internal/Voice.h"
#include "engine/core/StateReset.h"
#include "engine/device/Application.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Time.h"

namespace rt {
namespace {

constexpr int64_t kBlock = 2048;  // moments that are mixed at a time
double leftOver = 0;              // the part of a moment that the last frame was longer

void MixIntoMemory(int64_t moments) {
  static float block[kBlock * 2];
  while (moments > 0) {
    const bool isSilent = Application::IsPaused() || Voice::GetCount() == 0;
    if (isSilent && AudioOutput::Mixed.IsEmpty()) return;
    int64_t count = std::min(moments, kBlock);
    if (isSilent) {
      std::fill_n(block, count * 2, 0.0f);
    } else {
      count = std::min(count, Voice::PrepareAll());
      SoundDevice::Render(block, int(count));
      Voice::FollowAll(count);
    }
    moments -= count;
    AudioOutput::Mixed.Raise({block, size_t(count * 2)});
  }
}

bool Reopen(bool onMachine) {
  const bool wasOnMachine = SoundDevice::IsOnMachine();
  Voice::LeaveDeviceAll();
  SoundDevice::Close();
  const bool isOnMachine = onMachine && SoundDevice::OpenOnMachine();
  AudioOutput::ConfigurationChanged.Raise(wasOnMachine || isOnMachine);
  return isOnMachine;
}

void Step() {
  const double exact = leftOver + double(Time::GetUnscaledDeltaTime()) * AudioOutput::kFrequency;
  const int64_t moments = std::llround(exact);
  leftOver = exact - double(moments);
  if (!SoundDevice::IsOnMachine()) return MixIntoMemory(moments);
  if (!SoundDevice::IsConnected()) Reopen(true);
  if (Application::IsPaused()) return;
  Voice::FollowAll(moments);
  Voice::PrepareAll();
}

// A paused app may run no frames.
void OnPause(bool paused) { SoundDevice::SetPaused(paused); }

const MainLoop::OwnStep loopStep(MainLoop::kEarlyUpdate, "Input", {"Audio", &Step});
const StateReset reset(Until::ProcessEnds, [] { leftOver = 0; });

}  // namespace

Event<std::span<const float>> AudioOutput::Mixed;
Event<bool> AudioOutput::ConfigurationChanged;

bool AudioOutput::OpenDevice() {
  Application::onPause.Remove(&OnPause);
  Application::onPause.Add(&OnPause);
  return Reopen(true);
}

void AudioOutput::CloseDevice() {
  Application::onPause.Remove(&OnPause);
  Reopen(false);
}

void AudioOutput::Reset() { Reopen(SoundDevice::IsOnMachine()); }

int AudioOutput::GetVoiceCount() { return Voice::GetCount(); }

}  // namespace rt
