#include <thread>

#include "engine/assets/AssetReaders.h"
#include "engine/audio/AudioListener.h"
#include "engine/audio/AudioSource.h"
#include "engine/audio/AudioStream.h"
#include "engine/audio/tests/Ear.h"
#include "engine/device/Application.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"

namespace rt {
namespace {

using test::Heard;
using test::Tone;

class Audio : public testing::Test {
 protected:
  Audio() { source->SetClip(New<AudioClip>(Tone(1000, 1))); }
  ~Audio() override {
    SceneManager::Reset();
    Application::Reset();
    EXPECT_EQ(AudioOutput::GetVoiceCount(), 0);
  }
  Heard Listen(double seconds) { return test::Listen(loop, seconds); }
  Heard Settled() { return test::ListenSettled(loop); }

  TestLoop loop;
  Ref<AudioSource> source = New<SceneObject>()->AddComponent<AudioSource>();
};

constexpr size_t kGlide = 48;  // a sound that starts in its middle rises for so long, against clicks

// Each sample tells where it lies.
Sound Ramp(int moments, int from = 0) {
  Sound sound{2, AudioOutput::kFrequency, {}};
  for (int i = from; i < from + moments; ++i) sound.samples.insert(sound.samples.end(), 2, float(i + 1) / 10000);
  return sound;
}
// The places in the ramp that were heard, -1 for silence; only the ends of each run.
std::string Runs(const Heard& heard, size_t skipped = 0) {
  std::string text;
  auto at = [&](size_t i) { return std::lround(heard.samples[i * 2] * 10000) - 1; };
  for (size_t i = skipped, count = heard.samples.size() / 2, begin = skipped; i < count; ++i) {
    if (i + 1 < count && at(i + 1) == (at(i) < 0 ? -1 : at(i) + 1)) continue;
    text += at(i) < 0 ? fmt::format("({}) ", i + 1 - begin) : fmt::format("{}-{} ", at(begin), at(i));
    begin = i + 1;
  }
  return text;
}

TEST_F(Audio, StartsPausesAndEndsToTheSample) {
  source->SetClip(New<AudioClip>(Ramp(1200)));
  source->PlayDelayed(0.0125f);
  EXPECT_TRUE(source->IsPlaying());
  EXPECT_EQ(Runs(Listen(0.02)), "(600) 0-359 ");
  EXPECT_FLOAT_EQ(source->GetTime(), 360 / 48000.0f);
  source->Pause();
  EXPECT_FALSE(source->IsPlaying());
  EXPECT_EQ(Runs(Listen(0.01)), "(480) ");
  source->UnPause();
  Application::SetPaused(true);
  EXPECT_EQ(Runs(Listen(0.01)), "(480) ");
  Application::SetPaused(false);
  EXPECT_EQ(Runs(Listen(0.02), kGlide), "408-1199 (120) ");
  EXPECT_FALSE(source->IsPlaying());
  EXPECT_EQ(source->GetTime(), 0);

  source->PlayDelayed(0.0125f);
  Application::SetPaused(true);
  Time::MoveManualClock(60);  // a phone runs no frames meanwhile
  Application::SetPaused(false);
  EXPECT_EQ(Runs(Listen(0.02)), "(600) 0-359 ");
  source->Stop();

  source->SetLoop(true);
  source->SetTime(0.02f);
  source->Play();
  EXPECT_EQ(Runs(Listen(0.01), kGlide), "1008-1199 0-239 ");
  EXPECT_FLOAT_EQ(source->GetTime(), 0.005f);
  source->Play();
  EXPECT_EQ(Runs(Listen(0.01)), "0-479 ");
  bool changed = false;
  const Action<bool> listener = [&](bool) { changed = true; };
  AudioOutput::ConfigurationChanged.Add(listener);
  AudioOutput::CloseDevice();
  AudioOutput::ConfigurationChanged.Remove(listener);
  EXPECT_TRUE(changed);
  EXPECT_EQ(Runs(Listen(0.01), kGlide), "528-959 ");
}

TEST_F(Audio, FallsSilent) {
  const std::function<void()> ways[] = {
      [&] { source->Stop(); },
      [&] { source->SetClip(nullptr); },
      [&] { source->SetTime(5); },
      [&] { DestroyImmediate(source->GetClip()); },
      [&] { source->GetSceneObject()->SetActive(false); },
      [&] { DestroyImmediate(source->GetSceneObject()); },
      [&] { source->SetClip(New<AudioClip>(Sound())), source->Play(); },
  };
  for (const auto& way : ways) {
    source = New<SceneObject>()->AddComponent<AudioSource>();
    source->SetClip(New<AudioClip>(Tone(1000, 0.2)));
    source->Play();
    source->GetTransform()->SetParent(New<SceneObject>()->GetTransform());
    EXPECT_NEAR(Listen(0.02).At(1000), 1, 1e-3);
    way();
    EXPECT_EQ(Listen(0.01).Peak(), 0) << &way - ways;
    EXPECT_FALSE(source->IsPlaying());
    EXPECT_EQ(source->GetTime(), 0);
  }
}

TEST_F(Audio, LevelsMultiply) {
  auto mixer = New<AudioMixer>();
  mixer->groups = {{"Master", "All"}, {"Master/music", "Music", -20}, {"Master/voice"}};
  ASSERT_EQ(mixer->FindMatchingGroups("Master").size(), 3u);
  EXPECT_FALSE(mixer->SetFloat("", 1));
  EXPECT_EQ(mixer->GetFloat("Music"), -20);
  source->Play();
  source->volume = 0.5f;
  EXPECT_NEAR(Listen(0.01).At(1000), 0.5, 1e-3) << "from the first sample on";
  source->outputGroup = mixer->FindMatchingGroups("music").at(0);
  EXPECT_NEAR(Settled().At(1000), 0.05, 1e-3);
  mixer->SetFloat("All", 32.0412f);
  EXPECT_NEAR(Settled().At(1000), 2, 1e-3);
  AudioListener::SetVolume(0.25f);
  source->PlayOneShot(New<AudioClip>(Tone(300, 1, 2, 22050)), 0.5f);
  Heard both = Settled();
  EXPECT_NEAR(both.At(1000), 0.5, 1e-3);
  EXPECT_NEAR(both.At(300), 0.25, 1e-3);
  source->pitch = 2;
  EXPECT_NEAR(Settled().At(2000), 0.5, 1e-3);
  source->mute = true;
  EXPECT_EQ(Settled().Peak(), 0);
  source->mute = false;
  mixer->SetFloat("Music", AudioMixer::kSilence);
  EXPECT_EQ(Settled().Peak(), 0);
}

TEST_F(Audio, IsHeardFromItsPlace) {
  source->SetClip(New<AudioClip>(Tone(1000, 0.1, 1)));
  source->SetLoop(true);
  source->Play();
  auto ears = New<SceneObject>()->AddComponent<AudioListener>()->GetTransform();
  ears->SetPosition({0, 0, 10});
  ears->SetEulerAngles({0, 90, 0});  // its right is -z
  source->maxDistance = 5;
  using enum AudioRolloffMode;
  const struct {
    float z, blend, pan, spread;
    AudioRolloffMode mode;
    double left, right;
  } cases[] = {{0, 0, -1, 0, Linear, 1, 0},         {9, 1, 0, 0, Linear, 0, 1},
               {14, 1, 0, 0, Logarithmic, 0.25, 0}, {30, 1, 0, 0, Logarithmic, 0.2, 0},
               {13, 1, 0, 0, Linear, 0.5, 0},       {30, 1, 0, 0, Linear, 0, 0},
               {30, 0.5, -1, 0, Linear, 0.5, 0},    {12, 1, 0, 360, Logarithmic, 0, 0.5}};
  for (const auto& c : cases) {
    source->GetTransform()->SetPosition({0, 0, c.z});
    source->spatialBlend = c.blend, source->panStereo = c.pan, source->spread = c.spread, source->rolloffMode = c.mode;
    Heard heard = Settled();
    EXPECT_NEAR(heard.At(1000, 0), c.left, 0.01) << &c - cases;
    EXPECT_NEAR(heard.At(1000, 1), c.right, 0.01) << &c - cases;
  }

  // Coming nearer at a sixth of the speed of sound.
  source->minDistance = 100;
  Heard heard;
  for (int i = 0; i < 4; ++i) {
    source->GetTransform()->SetPosition({0, 0, 50 - 3.43f / 6 * float(i)});
    heard = Listen(0.01);
  }
  EXPECT_NEAR(heard.At(1200, 1), 1, 0.02);
  Settled();
  source->GetTransform()->SetPosition({0, 0, 90});
  EXPECT_NEAR(Listen(0.01).At(1000, 1), 1, 0.02) << "a camera cut, and no flight";
}

TEST_F(Audio, AStreamKnowsWhatWasPlayed) {
  AudioStream stream(2, 48000);
  stream.Write(Ramp(300).samples);
  EXPECT_EQ(Runs(Listen(0.01)), "(480) ");
  stream.Play();
  stream.Write(Ramp(400, 300).samples);
  EXPECT_EQ(Runs(Listen(0.01)), "0-479 ");
  stream.Write(Ramp(500, 700).samples);
  EXPECT_EQ(Runs(Listen(0.01)), "480-959 ");
  stream.Pause();
  EXPECT_EQ(Runs(Listen(0.01)), "(480) ");
  EXPECT_DOUBLE_EQ(stream.GetTime(), 0.02);
  EXPECT_DOUBLE_EQ(stream.GetQueued(), 0.005);
  stream.Play();
  EXPECT_EQ(Runs(Listen(0.02)), "960-1199 (720) ");
  EXPECT_DOUBLE_EQ(stream.GetTime(), 0.025);
  stream.Write(Ramp(1000, 1200).samples);
  EXPECT_EQ(Runs(Listen(0.01)), "1200-1679 ");
  stream.Clear(7);
  stream.Write(Ramp(1000, 5000).samples);
  EXPECT_EQ(Runs(Listen(0.01)), "5000-5479 ");
  EXPECT_DOUBLE_EQ(stream.GetTime(), 7.01);
}

TEST_F(Audio, AStreamOfAnotherFrequencyDoesNotDrift) {
  AudioStream stream(1, 44100);
  stream.Play();
  const Sound piece = Tone(1000, 0.03, 1, 44100);
  for (int frame = 0; frame < 600; ++frame) {
    while (stream.GetQueued() < 0.1) stream.Write(piece.samples);
    loop.Step();
  }
  EXPECT_NEAR(stream.GetTime(), 10, 0.002);
}

TEST_F(Audio, ClipsAreContentAndCopiesPlayOnStart) {
  const std::string type = AssetReaders::GetTypeOfFile("sounds/bell.WAV");
  source->SetClip(Cast<AudioClip>(AssetReaders::Prepare(type, EncodeWav(Tone(500, 0.01)), "bell").make(nullptr)));
  source->SetLoop(true);
  EXPECT_EQ(Listen(0.01).Peak(), 0);
  Copy(source);
  EXPECT_NEAR(Listen(0.05).At(500), 1, 1e-3);
}

TEST_F(Audio, MoreSoundsThanTheMixerHasEndAtOnce) {
  source->volume = 0.001f;
  for (int i = 0; i < 600; ++i) source->PlayOneShot(source->GetClip());
  EXPECT_NEAR(Listen(0.01).At(1000), AudioOutput::GetVoiceCount() * 0.001, 1e-3);
  EXPECT_GE(AudioOutput::GetVoiceCount(), 256);
}

// The library's device that plays into nothing stands in for the machine's, in a process of its own.
TEST(AudioDevice, KeepsItsOwnTimeAndMayBeMissing) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  auto play = [](const char* drivers) {
    setenv("ALSOFT_DRIVERS", drivers, 1);
    TestLoop loop;
    const bool isOpen = AudioOutput::OpenDevice();
    auto source = New<SceneObject>()->AddComponent<AudioSource>();
    source->SetClip(New<AudioClip>(Tone(1000, 0.05)));
    source->Play();
    for (int i = 0; i < 10000 && source->IsPlaying(); ++i) {
      loop.Step(isOpen ? 0 : 0.01);
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    std::_Exit(source->IsPlaying() ? 9 : isOpen);
  };
  EXPECT_EXIT(play("null"), testing::ExitedWithCode(1), "");
  EXPECT_EXIT(play("wave"), testing::ExitedWithCode(0), "");
}

}  // namespace
}  // namespace rt
