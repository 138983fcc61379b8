#include <random>

#include "engine/audio/tests/Ear.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Delay.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/EaseEvaluatorManager.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/aud/internal/master/SimpleAudioObjectPool.h"
#include "services/zqv/aud/tests/Tones.h"
#include "tests/support/LogCapture.h"

namespace aud_test {

using Kestrum::Zaziv::DidavUrezi;
using rt::New;
using rt::Ref;
using test::Heard;
using ZQV::Aud;
using ZQV::Impl::Aud::Master::SimpleAudioObjectPool;
using Policy = Aud::PlayPolicy;

Ref<Aud::PlayOptions> Fades(float in, float out) {
  auto options = New<Aud::PlayOptions>();
  options->FadeOptions = New<Aud::FadeOptions>(in, out);
  return options;
}

class Sound : public testing::Test {
 protected:
  Sound() {
    ZQV::Impl::ModuleSteps::AddStarts();
    ZQV::Bootstrapper::Add("Sys", [] {});
    Aud::SetAudioLoader(tones);
    channel = Aud::GetChannel("hall.sound");
  }
  // Whatever a test leaves playing ends with the service.
  ~Sound() override {
    Aud::ClearEverything();
    EXPECT_EQ(rt::AudioOutput::GetVoiceCount(), 0);
    EXPECT_FALSE(rt::SceneManager::FindComponent<rt::AudioSource>(true));
    rt::SceneManager::Reset();
    DidavUrezi::BgmVolume = DidavUrezi::SoundVolume = 1;
  }
  Heard Listen(double seconds) { return test::Listen(loop, seconds); }
  Heard Settled() { return test::ListenSettled(loop); }
  // The amplitude of a tone, so much later.
  double After(double seconds, double hertz) { return Listen(seconds - 0.01), Listen(0.01).At(hertz); }
  Aud::Playback Counted(Aud::Playback playback) {
    playback->GetPlaybackComplete()->AddListener([this](Aud::Playback) { ++completions; });
    return playback;
  }
  static int CountIdle() { return rt::SceneObject::Find("[AudioMasterGlobalPool]")->GetTransform()->GetChildCount(); }

  rt::TestLoop loop;
  rt::LogCapture log;
  const Ref<Tones> tones = New<Tones>();
  Ref<Aud::IAudioChannel> channel;
  int completions = 0;
};

TEST_F(Sound, VolumesOfChannelAndMixerMultiply) {
  channel->SetVolume(0.5f);
  channel->Play("500", true);
  Aud::GetChannel("hall.bgm")->Play("700", true);
  Aud::GetChannel("hall.BGM")->Play("900", true);
  EXPECT_NEAR(Listen(0.01).At(500), 0.5, 1e-3);
  Aud::SetSoundVolume(0.5f);
  Aud::SetBgmVolume(-1);
  Aud::SetMasterVolume(0);
  Heard heard = Settled();
  EXPECT_NEAR(heard.At(500), 0.25, 1e-3);
  EXPECT_NEAR(heard.At(700), 0, 1e-5);
  EXPECT_NEAR(heard.At(900), 1, 1e-3) << "in no group";
  Aud::RemoveChannel("hall.BGM");
  channel->SetVolume(1.5f);
  EXPECT_NEAR(Settled().At(500), 0.5, 1e-3);
  channel->SetMute(true);
  channel->Play("300", Policy::Multiple);
  EXPECT_EQ(Settled().Peak(), 0);

  // The next app finds the mixer as it was shipped, and starts at the host's volumes.
  Aud::ClearEverything();
  Aud::SetAudioLoader(tones);
  DidavUrezi::BgmVolume = 0.3f;
  ASSERT_TRUE(Aud::GetChannel("hall.bgm")->Play("700")->GetSource()->outputGroup);
  EXPECT_NEAR(Settled().At(700), 0.3, 1e-3);
  EXPECT_THROW(channel->Play("500"), rt::ObjectDisposedException);
}

// A parent's slider, a channel, the sound itself and its fades: whoever changes one of them leaves the others alone.
TEST_F(Sound, WhatIsHeardIsTheProductOfAllVolumes) {
  std::mt19937 random(5);
  auto below = [&](int count) { return int(random() % count); };
  auto volume = [&] { return std::array{0.0f, 0.2f, 0.5f, 1.0f}[below(4)]; };
  struct Voice {
    Ref<Aud::IAudioChannel> channel;
    int hertz;
    Aud::Playback playback;
    float own = 1, fadedTo = 1;
    bool isMuted = false, isPaused = false;
  };
  Voice voices[] = {{Aud::GetChannel("hall.bgm"), 500}, {channel, 700}, {channel, 900}};
  for (int round = 0; round < 1000; ++round) {
    SCOPED_TRACE(round);
    Voice& voice = voices[below(3)];
    if (!voice.playback || below(20) == 0) {
      const bool fades = below(2);
      auto options = fades ? Fades(0.01f * float(below(3)), 0.01f) : New<Aud::PlayOptions>();
      if (fades) options->FadeOptions->FadeInVolume = volume();
      options->Loop = true, options->PlayPolicy = Policy::Multiple;
      if (voice.playback) voice.playback->Dispose();
      voice.playback = voice.channel->Play(std::to_string(voice.hertz), options);
      voice.own = 1, voice.fadedTo = fades ? options->FadeOptions->FadeInVolume : 1;
      voice.isMuted = voice.isPaused = false;
    }
    switch (below(8)) {
      case 0:
        DidavUrezi::BgmVolume = below(4) ? volume() : -1;
        break;
      case 1:
        DidavUrezi::SoundVolume = below(4) ? volume() : -1;
        break;
      case 2:
        voice.channel->SetVolume(volume());
        break;
      case 3:
        voice.channel->SetPercentVolume(volume());
        break;
      case 4:
        voice.channel->SetMute(below(2));
        break;
      case 5:
        voice.playback->SetVolume(voice.own = volume());
        break;
      case 6:
        voice.playback->SetMute(voice.isMuted = below(2));
        break;
      case 7:
        (voice.isPaused = !voice.isPaused) ? voice.playback->Pause(below(2)) : voice.playback->UnPause();
        break;
    }
    Listen(0.02);
    const Heard heard = Settled();
    for (const Voice& each : voices) {
      if (!each.playback) continue;
      const bool isMusic = each.hertz == 500 && DidavUrezi::BgmVolume >= 0;
      const float host = isMusic ? DidavUrezi::BgmVolume : DidavUrezi::SoundVolume;
      const bool isSilent = each.isMuted || each.isPaused || each.channel->GetMute();
      const float product = (host < 0 ? 1 : host) * each.channel->GetVolume() * each.channel->GetPercentVolume() *
                            each.own * each.fadedTo;
      ASSERT_NEAR(heard.At(each.hertz), isSilent ? 0 : product, 2e-3) << each.hertz;
    }
  }
}

TEST_F(Sound, TwoPlaysGiveWhatThePolicySays) {
  using enum Aud::MaxNumPlayStrategy;
  // The first play is "500" at half volume, with priority 5.
  const struct {
    Policy policy;
    const char* second;
    double at500, at700;
    int priority = 0, most = 0;
    Aud::MaxNumPlayStrategy strategy = StopOldest;
  } cases[] = {
      {Policy::Default, "500", 0.5, 0},
      {Policy::IgnoreFromAny, "700", 0.5, 0},
      {Policy::IgnoreFromSameKey, "500", 0.5, 0},
      {Policy::IgnoreFromSameKey, "700", 0, 1},
      {Policy::Interrupt, "500", 1, 0},
      {Policy::Priority, "700", 0, 1, 3},
      {Policy::Priority, "700", 0.5, 0, 5},
      {Policy::Multiple, "500", 1.5, 0},
      {Policy::Multiple, "500", 1, 0, 0, 1},
      {Policy::Multiple, "500", 0.5, 0, 0, 1, PreventNewest},
      {Policy::Multiple, "700", 0.5, 1, 0, 1, PreventNewest},
      {Policy::MultipleIgnoreSameKey, "500", 0.5, 0},
      {Policy::MultipleIgnoreSameKey, "700", 0.5, 1},
      {Policy::MultipleInterruptFromSameKey, "500", 1, 0},
      {Policy::MultipleInterruptFromSameKey, "700", 0.5, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    auto options = New<Aud::PlayOptions>();
    options->PlayPolicy = c.policy, options->Priority = 5;
    options->MaxNumAllowed = int16_t(c.most), options->MaxNumPlayStrategy = c.strategy;
    channel->Play("500", options)->SetVolume(0.5f);
    EXPECT_NE(options->PlayPolicy, Policy::Default);
    Listen(0.02);
    options->Priority = c.priority;
    const Aud::Playback second = channel->Play(c.second, options);
    const Heard heard = Listen(0.02);
    EXPECT_NEAR(heard.At(500), c.at500, 1e-3);
    EXPECT_NEAR(heard.At(700), c.at700, 1e-3);
    EXPECT_EQ(rt::IsError<Aud::AudioNotAbleToPlayException>(second->GetException()), c.at500 + c.at700 == 0.5);
    channel->Purge();
    Listen(0.01);
  }
  EXPECT_EQ(CountIdle(), 2);
  EXPECT_EQ(rt::MessageOf(channel->Play("a/b")->GetException()), "[a/b]");
  EXPECT_THROW(Aud::GetChannel("other", true, nullptr, Policy::Default), rt::ArgumentException);
}

TEST_F(Sound, FadesInAndOutAndReturnsToThePool) {
  DidavUrezi::SoundVolume = 0.8f;
  const Aud::Playback playback = Counted(channel->Play("500 2", Fades(0.4f, 0.5f)));
  const Ref<rt::AudioSource> source = playback->GetSource();
  EXPECT_NEAR(After(0.2, 500), 0.4, 0.04);
  EXPECT_NEAR(After(1.3, 500), 0.8, 1e-3);
  EXPECT_NEAR(After(0.25, 500), 0.4, 0.02);
  EXPECT_NEAR(After(0.24, 500), 0.02, 0.02);
  EXPECT_EQ(completions, 0);
  Listen(0.03);
  EXPECT_EQ(completions, 1);
  EXPECT_TRUE(playback->GetDisposed() && channel->GetAudioList().empty() && !channel->GetCurrentAudio());
  EXPECT_EQ(CountIdle(), 1);
  EXPECT_EQ(channel->Play("700")->GetSource(), source);
  EXPECT_NEAR(After(0.01, 700), 0.8, 1e-3);
}

TEST_F(Sound, AFadeFollowsTheHostAndHaltsInAPause) {
  const Aud::Playback playback = channel->Play("500 2", Fades(0.4f, 0.5f));
  Listen(0.2);
  DidavUrezi::SoundVolume = 0.5f;
  EXPECT_NEAR(After(0.3, 500), 0.5, 1e-3);
  EXPECT_NEAR(After(1.2, 500), 0.3, 0.02);
  playback->Pause(true);
  Listen(1);
  playback->UnPause();
  EXPECT_NEAR(After(0.05, 500), 0.27, 0.03);
}

TEST_F(Sound, ADelayedSoundFadesWhileItIsHeard) {
  for (const auto& options : {Fades(0.4f, 0), Fades(0, 0.4f)}) {
    options->Delay = 1;
    channel->Play("500 0.4", options);
    EXPECT_NEAR(After(1.2, 500), 0.5, 0.05);
    Listen(0.3);
  }
  auto later = New<Aud::PlayOptions>();
  later->Delay = 1;
  channel->PlayMultiTrack(Aud::KeyList{{"700 9", later}});
  EXPECT_NEAR(After(1.5, 700), 0.5, 0.05);
}

TEST_F(Sound, MusicFallsSilentWhileTheGamesTimeRests) {
  const Aud::Playback music = channel->Play("500 9", Fades(0.1f, 0.4f));
  const auto tracks = Aud::GetChannel("hall.bgm")->PlayMultiTrack(Aud::KeyList{{"700 9", nullptr}});
  Listen(1.5);
  rt::Time::SetTimeScale(0);
  channel->Pause();
  tracks->Pause();
  EXPECT_NEAR(After(0.2, 500), 0.5, 0.05);
  Listen(1);
  EXPECT_EQ(rt::AudioOutput::GetVoiceCount(), 0);
}

struct Square : rt::Object, ZQV::IEaseEvaluator {
  RT_LOCAL_OBJECT(Square, ZQV::IEaseEvaluator)
  bool CanEvaluate(const rt::Box& ease) const override { return ease == rt::Box("square"); }
  float Evaluate(const rt::Box&, float from, float to, float t) const override { return rt::Lerp(from, to, t * t); }
};

TEST_F(Sound, PausesAndStopsAlongTheEase) {
  ZQV::EaseEvaluatorManager::Add(New<Square>());
  auto options = Fades(0, 0.4f);
  options->FadeOptions->FadeOutOption = "square";
  const Aud::Playback playback = Counted(channel->Play("500 5", options));
  channel->Pause();
  EXPECT_NEAR(After(0.2, 500), 0.77, 0.025);
  channel->UnPause();
  EXPECT_NEAR(After(0.3, 500), 1, 1e-3) << "the pause was taken back in time";
  channel->Pause();
  Listen(0.5);
  rt::AudioOutput::CloseDevice();
  channel->Play("700", Policy::Multiple);
  EXPECT_NEAR(After(0.1, 700), 1, 1e-3);
  EXPECT_NEAR(playback->GetSource()->GetTime(), 0.9, 0.015);
  channel->UnPause();
  rt::AudioOutput::CloseDevice();
  EXPECT_NEAR(After(0.1, 500), 1, 1e-3);
  EXPECT_NEAR(playback->GetSource()->GetTime(), 1, 0.015);

  channel->StopAll();
  EXPECT_NEAR(After(0.2, 500), 0.77, 0.025);
  EXPECT_EQ(completions, 0);
  Listen(0.22);
  EXPECT_EQ(completions, 1);
  Counted(channel->Play("500", options))->Stop(true, false);
  EXPECT_EQ(Listen(0.02).Peak(), 0);
  EXPECT_TRUE(completions == 1 && channel->GetAudioList().empty());
}

TEST_F(Sound, EachCompletionIsHeardOnceByEveryListener) {
  const Aud::Playback kept = Counted(channel->Play("500 0.05"));
  kept->SetAutoDispose(false);
  Listen(0.2);
  kept->Restart(0.1f);
  EXPECT_EQ(Listen(0.1).Peak(), 0);
  EXPECT_NEAR(Listen(0.05).At(500), 1, 1e-3);
  EXPECT_EQ(completions, 2);

  const Aud::Playback first = channel->Play("700 0.05", Aud::ReleasePolicy::Smart);
  first->GetPlaybackComplete()->AddListener([this](Aud::Playback) { channel->Play("900"); });
  Counted(first);
  EXPECT_NEAR(After(0.1, 900), 1, 1e-3);
  EXPECT_EQ(completions, 3);
  EXPECT_EQ(tones->calls, "release 700 0.05;");
  EXPECT_TRUE(channel->Play("500 0")->GetDisposed() && channel->GetAudioList().empty());
}

TEST_F(Sound, WhoeverHearsOfItsEndMayPlayItAgain) {
  for (Policy policy : {Policy::IgnoreFromSameKey, Policy::IgnoreFromAny, Policy::MultipleIgnoreSameKey}) {
    SCOPED_TRACE(int(policy));
    completions = 0;
    std::function<void()> play = [&] {
      channel->Play("500 0.05", policy)->GetPlaybackComplete()->AddListener([&](Aud::Playback) {
        if (++completions < 3) play();
      });
    };
    play();
    Listen(0.3);
    EXPECT_EQ(completions, 3);
    EXPECT_TRUE(channel->GetAudioList().empty());
  }
}

TEST_F(Sound, WhatWasStoppedMayPlayAgainAtOnce) {
  for (float fadeOut : {0.0f, 0.5f}) {
    SCOPED_TRACE(fadeOut);
    completions = 0;
    const Aud::Playback first = Counted(channel->Play("500", Fades(0, fadeOut)));
    Listen(0.02);
    first->Stop();
    if (fadeOut > 0) Listen(0.1);
    channel->Play("500", Fades(0, fadeOut));
    EXPECT_NEAR(Settled().At(500), 1, 1e-3);
    EXPECT_EQ(completions, fadeOut > 0 ? 0 : 1) << "a fade is cut off by what replaces it";
    channel->Purge();
  }
}

TEST_F(Sound, OnlyCrossSceneSoundsOutliveTheirScene) {
  auto crossing = New<Aud::PlayOptions>();
  crossing->CrossScene = true, crossing->PlayPolicy = Policy::Multiple;
  const Aud::Playback local = channel->Play("300"), marked = channel->Play("500", Policy::Multiple);
  marked->MarkAsCrossSceneAudio();
  auto cancel = New<rt::CancelSource>();
  auto late = channel->PlayAsync("700", rt::CancelToken()), cancelled = channel->PlayAsync("700", cancel->GetToken());
  auto welcome = channel->PlayAsync("900", crossing, rt::CancelToken());
  cancel->Cancel();
  rt::SceneManager::LoadScene("__Empty__");
  Listen(0.02);
  rt::SceneManager::LoadScene("__Loading__");
  const Heard heard = Settled();
  for (int hertz : {300, 500, 700, 900}) EXPECT_NEAR(heard.At(hertz), hertz == 500 || hertz == 900, 1e-3) << hertz;
  EXPECT_TRUE(local->GetDisposed());
  EXPECT_EQ(rt::MessageOf(late.GetResult()->GetException()), "音频[700]加载过程中场景已切换，取消播放。");
  EXPECT_THROW(cancelled.GetResult(), rt::OperationCanceledException);
  marked->Dispose();
  EXPECT_EQ(tones->calls, "mark 500;unmark 500;");
}

TEST_F(Sound, LayersAndSequencesThatCrossScenesCanBeSteeredInTheNextOne) {
  auto crossing = New<Aud::PlayOptions>();
  crossing->Loop = crossing->CrossScene = true;
  const auto tracks = channel->PlayMultiTrack(Aud::KeyList{{"500", crossing}, {"700", crossing}});
  auto once = New<Aud::PlayOptions>();
  once->CrossScene = true;
  channel->PlaySequence(Aud::KeyList{{"300 1", once}, {"900", crossing}});
  Listen(0.5);
  rt::SceneManager::LoadScene("__Empty__");
  Listen(0.2);
  ASSERT_TRUE(tracks);
  tracks->SwitchTrack(1);
  Listen(1.5);
  const Heard heard = Settled();
  for (int hertz : {300, 500, 700, 900}) EXPECT_NEAR(heard.At(hertz), hertz >= 700, 1e-3) << hertz;
}

TEST_F(Sound, WhatStartsOnARemovedChannelEndsWithTheService) {
  auto crossing = New<Aud::PlayOptions>();
  crossing->CrossScene = crossing->Loop = true;
  channel->PlayAsync("500", crossing, rt::CancelToken()).Forget();
  Aud::RemoveChannel(std::exchange(channel, nullptr));
  EXPECT_NEAR(Settled().At(500), 1, 1e-3);
  Aud::ClearEverything();
  EXPECT_EQ(Settled().Peak(), 0);
}

TEST_F(Sound, APreloadPlaysAgainOnItsOwnSourceAtItsTarget) {
  EXPECT_EQ(rt::MessageOf(Aud::PreloadAudio("")->GetException()), "key不能为空");
  EXPECT_FALSE(channel->Play(Aud::PreloadAudio("none")));
  auto preload = Aud::PreloadAudio("500", true);
  auto options = New<Aud::PlayOptions>();
  options->SpacialSettings = {New<rt::SceneObject>()->GetTransform(), 1, 0, 180, {}, 1, 100};
  options->SpacialSettings.Target->SetPosition({4, 0, 0});
  for (Policy policy : {Policy::Interrupt, Policy::Interrupt, Policy::Multiple}) {
    options->PlayPolicy = policy;
    EXPECT_EQ(channel->Play(preload, options)->GetSource(), preload->GetSource());
    EXPECT_NEAR(Settled().At(500), 0.25, 1e-3);
    EXPECT_EQ(channel->GetAudioList().size(), 1u);
  }
  // Somebody may set the reach alone.
  options->SpacialSettings = {
      .Target = options->SpacialSettings.Target, .SpatialBlend = 1, .Spread = 180, .MaxDistance = 20};
  channel->Play(preload, options);
  EXPECT_NEAR(Settled().At(500), 0.25, 1e-3);
  preload->Dispose();
  EXPECT_EQ(Settled().Peak(), 0);
  EXPECT_TRUE(channel->GetAudioList().empty());
}

TEST_F(Sound, OnAHiddenObjectItHoldsNothingBackAndCanBeStoppedAndPaused) {
  auto playAt = [&](const Ref<rt::SceneObject>& duck, Policy policy) {
    auto options = New<Aud::PlayOptions>();
    options->PlayPolicy = policy, options->MaxNumAllowed = 1;
    options->MaxNumPlayStrategy = Aud::MaxNumPlayStrategy::PreventNewest;
    options->SpacialSettings.Target = duck->GetTransform();
    return Counted(channel->Play("500", options));
  };
  for (Policy policy : {Policy::IgnoreFromSameKey, Policy::IgnoreFromAny, Policy::Priority, Policy::Multiple,
                        Policy::MultipleIgnoreSameKey}) {
    SCOPED_TRACE(int(policy));
    const auto hidden = New<rt::SceneObject>(), seen = New<rt::SceneObject>();
    playAt(hidden, policy);
    Listen(0.02);
    hidden->SetActive(false);
    playAt(seen, policy);
    EXPECT_NEAR(Settled().At(500), 1, 1e-3);
    channel->Purge();
  }

  const auto duck = New<rt::SceneObject>();
  playAt(duck, Policy::Interrupt);
  duck->SetActive(false);
  channel->StopAll();
  EXPECT_EQ(completions, 1);
  EXPECT_TRUE(channel->GetAudioList().empty());
  duck->SetActive(true);
  EXPECT_EQ(Settled().Peak(), 0);

  playAt(duck, Policy::Interrupt);
  channel->Pause();
  duck->SetActive(false);
  duck->SetActive(true);
  EXPECT_EQ(Settled().Peak(), 0);
  channel->UnPause();
  EXPECT_NEAR(Settled().At(500), 1, 1e-3);
}

TEST_F(Sound, ThePoolKeepsItsLimits) {
  auto pool = New<SimpleAudioObjectPool>("toys", 2, 3);
  const auto parent = rt::SceneObject::Find("[SimpleAudioObjectPool(toys)]")->GetTransform();
  for (bool expands : {false, true}) {
    pool->AutoExpand = expands;
    for (const auto& object : {pool->Get(), pool->Get(), pool->Get(), pool->Get()}) pool->Set(object);
    EXPECT_EQ(parent->GetChildCount(), 0);
    loop.Step();
    EXPECT_EQ(parent->GetChildCount(), expands ? 3 : 2);
    EXPECT_EQ(log.Contains("缓存池溢出!"), expands);
  }
  pool->Set(pool->Get([](const Ref<rt::SceneObject>&) { return false; }));
  EXPECT_TRUE(log.Contains("无法从池中选中适合的对象"));
  EXPECT_EQ(parent->GetChildCount(), 3);
  pool->Dispose();
  EXPECT_THROW(pool->Get(), rt::ObjectDisposedException);
  loop.Step();
  EXPECT_FALSE(parent);
}

TEST_F(Sound, TracksCrossFadeInStep) {
  auto player = channel->PlayMultiTrack(Aud::KeyList{{"500 9", Fades(5, 5)}, {"none", nullptr}, {"700 9", nullptr}});
  auto expect = [&](double later, double at500, double at700) {
    Listen(later - 0.01);
    const Heard heard = Listen(0.01);
    EXPECT_NEAR(heard.At(500), at500, 0.03) << rt::Time::GetTime();
    EXPECT_NEAR(heard.At(700), at700, 0.03) << rt::Time::GetTime();
  };
  auto positionOf = [&](int track) { return channel->GetAudioList().at(track)->GetSource()->GetTime(); };
  expect(0.5, 0.5, 0);
  player->SwitchTrack(2);
  expect(0.25, 0.5, 0.25);
  expect(0.5, 0.25, 0.75);
  expect(0.3, 0, 1);
  EXPECT_EQ(positionOf(0), positionOf(1));
  channel->SetVolume(0.8f);
  expect(0.05, 0, 0.8);
  channel->SetVolume(1);
  player->SetVolume(0.5f);
  expect(0.03, 0, 0.5);
  for (bool immediate : {false, true}) {
    player->Pause(immediate);
    expect(0.5, 0, immediate ? 0 : 0.25);
    Listen(0.6);
    EXPECT_EQ(rt::AudioOutput::GetVoiceCount(), 0);
    player->UnPause();
    expect(1.1, 0, 0.5);
  }
  channel->GetAudioList()[1]->GetSource()->SetTime(2);
  player->SyncTracks();
  Listen(0.1);
  EXPECT_TRUE(positionOf(0) == 2.1f && positionOf(1) == 2.1f);
  player->Stop();
  expect(1.1, 0, 0);
  player->Restart();
  expect(0.5, 0, 0.25);
  EXPECT_EQ(positionOf(0), 0.5f);
  player->Stop(true);
  expect(0.05, 0, 0);
  player->Play();
  expect(1.1, 0, 0.5);
  player->Dispose();
  Listen(0.01);
  EXPECT_TRUE(!player && CountIdle() == 2);

  auto abrupt = New<Aud::MultiTrackOptions>();
  abrupt->fadeDuration = 0;
  const auto clip = tones->Load("500", "", false), other = tones->Load("700", "", false);
  channel->PlayMultiTrack(Aud::ClipList{{"a", clip, nullptr}, {"b", other, nullptr}}, abrupt)->SwitchTrack(1);
  expect(0.03, 0, 1);
}

TEST_F(Sound, ASequencePlaysInOrder) {
  using enum Aud::SequenceStopStrategy;
  const std::pair<std::optional<Aud::SequenceStopStrategy>, const char*> cases[] = {{std::nullopt, ".333555777...."},
                                                                                    {PlayLastSound, ".33.777......."},
                                                                                    {StopImmeditate, ".33..........."},
                                                                                    {Normal, ".33..........."}};
  for (const auto& [strategy, expected] : cases) {
    auto player = channel->PlaySequence(Aud::KeyList{{"300 0.03", {}}, {"500 0.03", {}}, {"700 0.03", {}}});
    std::string heard;
    while (heard.size() < 14) {
      if (strategy && heard.size() == 3) player->StopSequence(*strategy);
      const Heard frame = Listen(0.01);
      heard += frame.At(300) > 0.9 ? '3' : frame.At(500) > 0.9 ? '5' : frame.At(700) > 0.9 ? '7' : '.';
    }
    EXPECT_EQ(heard, expected);
    EXPECT_TRUE(!player && player->GetDisposed());
  }
  auto gapped = channel->PlaySequence(Aud::KeyList{{"missing", {}}, {"300 0.03", {}}, {"missing", {}}});
  EXPECT_NEAR(After(0.02, 300), 1, 1e-3) << "a word may have no sound in the child's language";
  Listen(0.05);
  EXPECT_FALSE(gapped);
  channel->PlaySequence(Aud::KeyList{{"300 0.03", {}}})->StopSequence(Normal);
  EXPECT_EQ(Listen(0.1).Peak(), 0);
}

TEST_F(Sound, BeatsKeepTimeThroughAMinute) {
  // A click on every beat, at 132 beats a minute.
  rt::Sound clicks{1, 22050, std::vector<float>(60 * 22050)};
  for (int beat = 1; beat < 132; ++beat) clicks.samples[beat * 60 * 22050 / 132] = 1;
  const auto clip = New<rt::AudioClip>(clicks);
  auto player = channel->PlayWithTempo("clicks", clip, nullptr, 132);
  rt::AudioRecorder recorder;
  std::vector<int> beats;
  player->GetOnTempo()->AddListener([&](int beat) {
    beats.push_back(beat);
    const std::vector<float> heard = recorder.Take().samples;
    const double sinceClick = double(heard.end() - std::ranges::max_element(heard)) / 2 / 48000;
    EXPECT_TRUE(sinceClick > 0.059 && sinceClick < 0.061 + 1.0 / 60) << beat << ": " << sinceClick;
  });
  loop.Pass(60.1);
  EXPECT_TRUE(beats.size() == 131 && beats.back() == 131 && !player);

  player = channel->PlayWithTempo("clicks", clip, nullptr, 120, 4, Aud::TempoType::EveryBar);
  player->GetOnTempo()->AddListener([&](int bar) { beats.push_back(bar); });
  beats.clear();
  player->Goto(3, Aud::TempoType::EveryBar);
  EXPECT_FLOAT_EQ(player->GetSource()->GetTime(), 5.99f);
  loop.Pass(2.5);
  player->SyncTempo();
  loop.Step();
  EXPECT_EQ(beats, (std::vector{3, 4, 4}));
  player->Dispose();

  auto looping = New<Aud::PlayOptions>();
  looping->Loop = true;
  player = channel->PlayWithTempo("500 2", looping, 120);
  player->GetOnTempo()->AddListener([&](int beat) { beats.push_back(beat); });
  beats.clear();
  loop.Pass(4);
  EXPECT_EQ(beats, (std::vector{1, 2, 3, 1, 2, 3})) << "a song that begins again has its beats";
}

}  // namespace aud_test
