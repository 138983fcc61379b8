/*
 * Draws a stored scene and compares the frame with a saved picture, then taps the ball in it and
 * expects it to be gone. The scene's assets are built in code by the resolver handed to the scene
 * provider, so loading must come before the provider is removed, and the picture is taken before
 * the events object and the touch are added.
 */
#include "engine/files/File.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/graphics/Sprite.h"
#include "engine/render/MeshRenderer.h"
#include "engine/scene/loading/SceneProvider.h"
#include "engine/ui/events/EventSystem.h"
#include "engine/ui/events/StandaloneInputModule.h"
#include "engine/ui/tests/UIFixture.h"

namespace rt {
namespace {

class Assets : public Object, public AssetResolver {
  RT_LOCAL_OBJECT(Assets, AssetResolver)
  Ref<EngineObject> Resolve(std::string_view address, const Type&) override {
    // The requested type is ignored, and any address other than "ball" or "red" ends up as the
    // leaf sprite.
    if (address == "ball") return MakeSphere();
    if (address == "red") {
      auto material = New<Material>(Shader::Find("Lit/Simple"));
      material->SetColor({0.9f, 0.25f, 0.2f, 1});
      return material;
    }
    // A round leaf with a soft edge.
    Image image{32, 32, std::vector<Color32>(1024)};
    for (int i = 0; i < 1024; ++i) {
      // Subtracting 15.5 measures from the middle of the 32 by 32 grid. Alpha is full up to
      // distance 14 and zero from 15 on, so 14.5 gives 127.
      float distance = Vector2{i % 32 - 15.5f, i / 32 - 15.5f}.Magnitude();
      image.pixels[i] = {255, 255, 255, uint8_t(Clamp01(15 - distance) * 255)};
    }
    return New<Sprite>(New<Texture2D>(image), Rect{0, 0, 32, 32}, Vector2{0.5f, 0.5f}, 20);
  }
  std::string GetAddress(EngineObject&) override { return {}; }
};

class GreetingTest : public UIFixture {
 protected:
  // Letters and edges may fall a little differently from one machine to the next, areas may not.
  static void ExpectLike(const Image& drawn, const char* name) {
    std::string path = std::string("engine/ui/tests/") + name;
    // With NEW_PICTURES set, the drawn frame replaces the stored one before it is read back, so
    // that run accepts whatever was drawn.
    if (std::getenv("NEW_PICTURES")) WritePng(drawn, path);
    Image wanted = DecodeImage(File::ReadAllBytes(path), path);
    ASSERT_EQ(wanted.pixels.size(), drawn.pixels.size());
    size_t different = 0;
    for (size_t i = 0; i < drawn.pixels.size(); ++i) {
      Color32 a = drawn.pixels[i], b = wanted.pixels[i];
      // Differences are summed over red, green and blue, leaving alpha out: 20 in each makes 60
      // and still passes, 61 counts.
      different += std::abs(a.r - b.r) + std::abs(a.g - b.g) + std::abs(a.b - b.b) > 60;
    }
    // Fewer than one pixel in 200 may differ; of 120000 pixels, at most 599.
    EXPECT_LT(different, drawn.pixels.size() / 200) << "see " << name;
  }
};

TEST_F(GreetingTest, ASceneWithEverythingLooksRight) {
  Ref<FolderScenes> folder = New<FolderScenes>("engine/ui/tests", New<Assets>());
  SceneManager::AddProvider(folder);
  canvas = nullptr;
  Ref<Scene> scene = SceneManager::LoadScene("Greeting");
  // Removed before the assertion, so a failed load does not leave the provider registered.
  SceneManager::RemoveProvider(folder);
  ASSERT_TRUE(scene);
  ExpectLike(DrawFrame(), "Greeting.png");

  auto system = New<SceneObject>("events")->AddComponent<EventSystem>();
  system->GetSceneObject()->AddComponent<StandaloneInputModule>();
  InputFeed::TouchDown(0, {220, 230});
  // A frame runs between press and release, so that the two are not fed in the same one.
  loop.Step();
  InputFeed::TouchUp(0);
  loop.Step();
  EXPECT_FALSE(SceneObject::Find("Ball"));
}

}  // namespace
}  // namespace rt
