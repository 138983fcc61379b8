/*
 * Stands in for audio loading in tests: it makes a tone from the numbers in a key, at once or a
 * frame later, and appends release, mark and unmark calls to one string, which keeps their order.
 */
#pragma once
#include "engine/audio/tests/Ear.h"
#include "engine/tasks/Delay.h"
#include "services/zqv/aud/Aud.h"

namespace aud_test {

using ZQV::Aud;

// The key "500" is a tone of 500 hertz and one second; "500 0.1" is a shorter one.
struct Tones : rt::Object, Aud::IAudioLoader, Aud::IAudioCrossSceneMarker {
  RT_LOCAL_OBJECT(Tones, Aud::IAudioLoader, Aud::IAudioCrossSceneMarker)
  rt::Ref<rt::AudioClip> Load(const std::string& key, const std::string&, bool) override {
    double hertz, seconds = 1;
    // A key with no leading number, such as "abc" or "", yields null; "500" matches once and
    // leaves seconds at 1.
    if (std::sscanf(key.c_str(), "%lf %lf", &hertz, &seconds) < 1) return nullptr;
    return rt::New<rt::AudioClip>(test::Tone(hertz, seconds));
  }
  rt::Task<rt::Ref<rt::AudioClip>> LoadAsync(std::string key, std::string, bool, rt::CancelToken) override {
    co_await rt::NextFrame();
    co_return Load(key, "", false);
  }
  void HandleReleasePolicy(const std::string& key, Aud::ReleasePolicy) override { calls += "release " + key + ";"; }
  void MarkCrossScene(const std::string& key) override { calls += "mark " + key + ";"; }
  void UnmarkCrossScene(const std::string& key) override { calls += "unmark " + key + ";"; }
  std::string calls;
};

}  // namespace aud_test
