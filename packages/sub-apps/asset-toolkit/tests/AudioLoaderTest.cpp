#include "engine/audio/tests/Ear.h"
#include "services/zqv/aud/AudioLoaders.h"
#include "sub-apps/asset-toolkit/IAsset.h"
#include "sub-apps/asset-toolkit/tests/Hall.h"

namespace asset_toolkit_test {

using ZQV::Aud;

// The audio loaders over a real resource manager.
class AudioLoaderTest : public HallTest {
 protected:
  void SetUp() override {
    HallTest::SetUp();
    const std::vector<uint8_t> wav = rt::EncodeWav(test::Tone(500, 0.05));
    rt::CatalogContent content = Describe("main", "sounds.bundle", {});
    content.bundles.push_back({"scenes.bundle", "/scenes.bundle"});
    for (const char* scene : {"day.scene", "night.scene"})
      content.assets.push_back({scene, {"rt.Scene"}, "scenes.bundle"});
    for (const std::string name : {"a.wav", "b.wav", "c.wav", "foreign.wav"}) {
      Write("sounds.bundle/" + name, name == "foreign.wav" ? "<html>" : std::string(wav.begin(), wav.end()));
      content.assets.push_back({name, {"rt.AudioClip"}, "sounds.bundle"});
    }

    Write("catalog.json", rt::ToJson(content, true));
    LoadMainCatalog();
    loader = New<ZQV::Impl::Aud::Default::SmartAudioLoader>(Res::GetOrNewManager("ZQV.Aud", "hall"), 2, 1);
    channel = Aud::GetChannel("hall.sound", true, loader);
  }
  // Plays the key to its end, and gives the record of its clip.
  Ref<IAsset> Play(const std::string& key, Aud::ReleasePolicy policy) {
    loop.Run(channel->PlayAsync(key, policy, rt::CancelToken()));
    auto record = rt::Cast<IAsset>(loader->GetResManager()->Load<rt::AudioClip>(key));
    EXPECT_NEAR(test::Listen(loop, 0.1).Peak(), 1, 1e-3);
    return record;
  }

  Ref<ZQV::Impl::Aud::Default::SmartAudioLoader> loader;
  Ref<Aud::IAudioChannel> channel;
};

TEST_F(AudioLoaderTest, ReleasesClipsByTheirPolicy) {
  using enum Aud::ReleasePolicy;
  auto a = Play("a.wav", Auto), b = Play("b.wav", Auto);
  EXPECT_FALSE(a->IsReleased());
  Play("c.wav", Auto);
  EXPECT_TRUE(a->IsReleased() && !b->IsReleased());
  EXPECT_TRUE(Play("a.wav", Smart)->IsReleased());
  EXPECT_FALSE(Play("a.wav", Smart)->IsReleased());
  for (const char* key : {"foreign.wav", "none.wav"})
    EXPECT_TRUE(rt::IsError<Aud::AudioNotFoundException>(channel->Play(key)->GetException())) << key;
}

TEST_F(AudioLoaderTest, AMarkedClipOutlivesItsScene) {
  LoadScene("day.scene");
  auto plain = Play("a.wav", Aud::ReleasePolicy::None);
  const Aud::Playback marked = channel->Play("b.wav", true);
  auto record = rt::Cast<IAsset>(loader->GetResManager()->Load<rt::AudioClip>("b.wav"));
  marked->MarkAsCrossSceneAudio();
  LoadScene("night.scene");
  EXPECT_NEAR(test::Listen(loop, 0.1).At(500), 1, 1e-3);
  EXPECT_TRUE(plain->IsReleased() && !record->IsReleased());
  marked->Dispose();
  EXPECT_TRUE(record->IsReleased());
}

}  // namespace asset_toolkit_test
