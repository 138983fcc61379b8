#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/render/LineRenderer.h"
#include "engine/render/SceneLighting.h"
#include "engine/render/SimpleSettings.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/tween/Tweens.h"
#include "play/art/EffectToolkit.h"
#include "play/art/Graffiti.h"
#include "play/art/Mirror.h"
#include "play/art/ParticleExporterFrame.h"
#include "play/art/PrefabLightMapSaver.h"
#include "tests/support/ColorPictures.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestLoop.h"

namespace KestrumEffectToolkit {
namespace {

using rt::Vector3;

class Art : public testing::Test {
 protected:
  ~Art() override {
    EXPECT_EQ(log.Lines(), std::vector<std::string>());
    rt::SceneManager::Reset();
  }
  static rt::Ref<rt::Material> MaterialOf(std::string_view shader, rt::Color color = rt::Color::White()) {
    auto material = rt::New<rt::Material>(rt::Shader::Find(shader));
    material->SetColor(color);
    return material;
  }
  // Adds a component that is set up before its first callback.
  template <class T>
  static rt::Ref<T> Add(auto setUp, const rt::Ref<rt::SceneObject>& object = rt::New<rt::SceneObject>("art")) {
    object->SetActive(false);
    auto component = object->AddComponent<T>();
    setUp(*component);
    object->SetActive(true);
    return component;
  }

  rt::TestLoop loop;
  rt::LogCapture log;
};

TEST_F(Art, GraffitiRevealsAPictureStrokeByStrokeAndTakesItBack) {
  auto camera = test::MakeCamera(0.5f);
  camera->GetTransform()->SetPosition({10, 0, -5});
  auto graffiti = Add<Kestrum::Nimbo::Art::GraffitiTextureAnimation>([](auto& graffiti) {
    graffiti.Doodletime = 1;
    graffiti.ResultsObjects = {
        nullptr, test::Show(rt::MakeQuad(), MaterialOf("Kestrum/Art/Graffiti", {0, 1, 0, 1}), {10, 0, 0})};
    for (float x : {-0.3f, 0.0f, 0.3f}) {
      auto stroke =
          graffiti.GraffitiObjects.emplace_back(test::Show(rt::MakeQuad(), test::Flat(rt::Color::Black()), {x, 0, 0}));
      stroke->GetTransform()->SetLocalScale({0.2f, 0.8f, 1});
      stroke->SetActive(false);
    }
  });
  auto afterASecond = [&](const char* name = "") {
    for (int i = 0; i < 11; ++i) loop.Step(0.1);
    test::Picture picture = test::Look(camera, name);
    return std::string{picture.At(0.2f, 0.5f), picture.At(0.5f, 0.5f), picture.At(0.8f, 0.5f)};
  };
  loop.Step(), loop.Step();
  EXPECT_EQ(afterASecond(), "gkk");
  EXPECT_EQ(afterASecond("graffiti"), "ggk");
  EXPECT_EQ(afterASecond(), "ggg");
  graffiti->SetEnabled(false);
  EXPECT_EQ(afterASecond(), "ggk");
  for (const auto& stroke : graffiti->GraffitiObjects) stroke->GetTransform()->SetParent(graffiti->GetTransform());
  graffiti->GetTransform()->SetLocalScale({12, 12, 1});
  for (bool shown : {true, false, true}) {
    if (shown) graffiti->SetEnabled(true);
    graffiti->GetSceneObject()->SetActive(shown);
  }
  EXPECT_EQ(test::Look(camera).Count('g'), 0) << "nothing is left of the last drawing";
  loop.Step(), loop.Step();
  EXPECT_EQ(afterASecond(), "gkk") << "it is drawn anew, and larger";
  EXPECT_EQ(afterASecond(), "ggk");
  graffiti->SetEnabled(false);
  EXPECT_EQ(afterASecond(), "ggk") << "the third stroke, which is not there yet, goes first";
  EXPECT_EQ(afterASecond(), "gkk");
  graffiti->GetSceneObject()->SetActive(false);
  loop.Pass(1.1);
  EXPECT_FALSE(graffiti->GraffitiObjects[0]->GetActiveSelf()) << "it is taken back to the end";
}

TEST_F(Art, MaterialIsBakedIntoTheObjectsTexture) {
  auto tint = rt::Shader::Parse(R"(shader "Test/Swap"
pass "Draw"
cull Off
vertex:
void main() { gl_Position = vec4(inPosition.xy, 0.0, 1.0); }
fragment:
uniform sampler2D _MainTex;
out vec4 color;
void main() { color = texelFetch(_MainTex, ivec2(gl_FragCoord.xy), 0).bgra; }
)",
                                "swap.shader");
  Add<Kestrum::Nimbo::Art::SaveMaterialResults>(
      [&](auto& bake) {
        bake.ProcessingMaterial = rt::New<rt::Material>(tint);
        bake.SourceTex = rt::New<rt::Texture2D>(rt::Image{2, 1, {{255, 0, 0, 255}, {255, 255, 0, 255}}});
      },
      test::Show(rt::MakeQuad(), MaterialOf("Unlit/Texture")));
  test::Picture picture = test::Look(test::MakeCamera(0.5f));
  EXPECT_EQ((std::string{picture.At(0.25f, 0.5f), picture.At(0.75f, 0.5f)}), "bc");
}

TEST_F(Art, MirrorShowsTheFrontsOfWhatStandsAboveIt) {
  auto camera = test::MakeCamera(1, 256);
  camera->SetIsOrthographic(false);
  camera->GetTransform()->SetPosition({0, 1.5f, -4});
  camera->GetTransform()->LookAt(Vector3());
  camera->SetClearFlags(rt::CameraClear::Skybox);
  auto sky = camera->GetSceneObject()->AddComponent<rt::Skybox>()->material = MaterialOf("Skybox/Gradient");
  for (const char* part : {"_SkyColor", "_HorizonColor"}) sky->SetColor(part, {0, 0.6f, 1, 1});
  const auto glass = MaterialOf("Kestrum/Art/Mirror", {0.8f, 0.9f, 0.9f, 1});
  auto floor = test::Show(rt::MakeCube(), glass);
  floor->GetTransform()->SetLocalScale({4, 0.001f, 4});
  auto mirror = floor->AddComponent<Kestrum::Nimbo::Art::Mirror>();
  auto lamp = rt::New<rt::SceneObject>("sun")->AddComponent<rt::Light>();
  lamp->type = rt::LightType::Directional;
  test::Show(rt::MakeQuad(), MaterialOf("Lit/Simple", {1, 0, 0, 1}), {-0.7f, 0.8f, 1});
  test::Show(rt::MakeQuad(), MaterialOf("Unlit/Texture", {1, 1, 0, 1}), {0.7f, 0.8f, 1})->SetLayer(4);
  test::Show(rt::MakeQuad(), MaterialOf("Unlit/Texture", {0, 1, 0, 1}), {0, -0.7f, 0});

  test::Picture picture = test::Look(camera, "mirror");
  auto seenAt = [&](Vector3 point) {
    Vector3 place = camera->WorldToViewportPoint(point);
    return picture.At(place.x, place.y);
  };
  EXPECT_EQ(seenAt({-0.7f, 0.8f, 1}), 'r');
  EXPECT_EQ(seenAt({-0.7f, -0.7f, 1}), 'r');
  EXPECT_EQ(seenAt({0.7f, -0.7f, 1}), 'c') << "the sky, since layer 4 has no reflection";
  EXPECT_EQ(picture.Count('g'), 0) << "nor has what lies under the glass";
  EXPECT_EQ(rt::LightQuality::pixelLightCount, 8);
  // Whatever else drives the shared material goes on doing so.
  EXPECT_EQ(floor->GetComponent<rt::Renderer>()->GetSharedMaterial(), glass);

  const auto name = fmt::format("Mirror Refl Camera id{} for {}", mirror->GetInstanceID(), camera->GetInstanceID());
  EXPECT_TRUE(rt::SceneObject::Find(name));
  mirror->SetEnabled(false);
  EXPECT_FALSE(rt::SceneObject::Find(name));
}

TEST_F(Art, AMirrorOnAWallShowsSkyAboveGround) {
  auto camera = test::MakeCamera(1);
  camera->SetIsOrthographic(false);
  camera->GetTransform()->SetPosition({1, 1, -4});
  camera->GetTransform()->LookAt({0, 0.3f, 1});
  camera->SetClearFlags(rt::CameraClear::Skybox);
  auto sky = camera->GetSceneObject()->AddComponent<rt::Skybox>()->material = MaterialOf("Skybox/Gradient");
  for (const char* part : {"_SkyColor", "_HorizonColor"}) sky->SetColor(part, {0, 1, 1, 1});
  sky->SetColor("_GroundColor", {1, 0, 0, 1});
  auto wall = test::Show(rt::MakeCube(), MaterialOf("Kestrum/Art/Mirror"));
  wall->GetTransform()->SetLocalScale({9, 0.001f, 9});
  wall->GetTransform()->SetEulerAngles({-90, 0, 0});
  wall->AddComponent<Kestrum::Nimbo::Art::Mirror>();
  const test::Picture picture = test::Look(camera, "mirror-sky");
  EXPECT_EQ((std::string{picture.At(0.1f, 0.6f), picture.At(0.9f, 0.6f), picture.At(0.5f, 0.05f)}), "ccr");
}

TEST_F(Art, LinesAboveAMirrorFaceTheirOwnCamera) {
  for (const bool isFlat : {false, true}) {
    auto line = rt::New<rt::SceneObject>("line")->AddComponent<rt::LineRenderer>();
    line->SetSharedMaterial(MaterialOf("Solid/Color", {1, 0, 0, 1}));
    line->positions = {{-2, 1, 0}, {2, 1, 0}};
    line->startWidth = line->endWidth = 0.5f;
    auto floor = test::Show(rt::MakeCube(), MaterialOf("Kestrum/Art/Mirror"));
    floor->GetTransform()->SetLocalScale({9, 0.001f, 9});
    floor->AddComponent<Kestrum::Nimbo::Art::Mirror>()->m_ClipPlaneOffset = 0;
    auto camera = test::MakeCamera(3, 256);
    camera->SetIsOrthographic(isFlat);
    camera->GetTransform()->SetPosition({0, 4, -4});
    camera->GetTransform()->LookAt(Vector3());
    const test::Picture picture = test::Look(camera);
    for (const float height : {1, -1})
      for (const float side : {-0.2f, 0.2f}) {
        const Vector3 place =
            camera->WorldToViewportPoint(Vector3{0, height, 0} + camera->GetTransform()->GetUp() * side);
        EXPECT_EQ(picture.At(place.x, place.y), 'r') << isFlat << height << side;
      }
    rt::SceneManager::Reset();
  }
}

TEST_F(Art, ShakeGoesOffByItsTypeAndDelay) {
  using enum SfxToolBase::TriggerType;
  for (auto [type, delay, expected] :
       {std::tuple{Manual, 0.0f, 1}, {Manual, 0.2f, 0}, {Automatic, 0.2f, 2}, {Automatic, 0.0f, 1}}) {
    int completed = 0;
    auto shake = Add<SfxShake>([&](SfxShake& shake) {
      shake.triggerType = type, shake.triggerDelay = delay, shake.target = shake.GetTransform();
      shake.duration = 0.3f, shake.strength = 2, shake.vibrato = 20, shake.vibratoVector = {1, 0, 0};
      shake.OnComplete->AddListener([&] { ++completed; });
    });
    float widest = 0;
    const auto measure = [&] {
      widest = std::max(widest, std::abs(shake->target->GetPosition().x));
      EXPECT_EQ(shake->target->GetPosition().y, 0);
    };
    rt::MainLoop::AddBefore(rt::MainLoop::kPostLateUpdate, "Render", {"Measure", measure});
    for (int frame = 0; frame < 20; ++frame) {
      if (frame == 10) shake->SetEnabled(false), shake->SetEnabled(true);
      loop.Step(0.07);
      EXPECT_EQ(shake->target->GetPosition(), Vector3()) << "except while it is drawn";
    }
    rt::MainLoop::Remove(rt::MainLoop::kPostLateUpdate, "Measure");
    EXPECT_EQ(completed, expected);
    EXPECT_EQ(widest > 0, expected > 0);
    rt::DestroyImmediate(shake->GetSceneObject());
  }
  Add<SfxShake>([](SfxShake& shake) { shake.useMainCamera = true; });
  loop.Step();
  EXPECT_TRUE(log.Contains("找不到可震动的对象"));
  log.Clear();
}

TEST_F(Art, ObjectsTurn) {
  loop.Step();
  auto rotating = Add<EffectAutoRotating>([](auto& it) { it.XYZspeed = {900, 900, 0}; });
  auto camera = rt::New<rt::SceneObject>("eye")->AddComponent<rt::Camera>();
  camera->GetSceneObject()->SetTag("MainCamera");
  camera->GetTransform()->SetPosition({3, 4, 12});
  auto model = Add<ModleLookAtCamera>([](auto&) {});
  loop.Step(0.1);
  EXPECT_LT(Distance(rotating->GetTransform()->GetForward(), Vector3{1, 0, 0}), 1e-3f);
  const Vector3 directions[] = {{0, 4, 12}, {3, 0, 12}, {3, 4, 0}, {3, 4, 12}};
  for (int axis = 0; axis < 4; ++axis) {
    model->IntAxial = ModleLookAtCameraAxis(axis);
    loop.Step();
    EXPECT_LT(Distance(model->GetTransform()->GetForward(), directions[axis].Normalized()), 1e-3f);
  }
}

TEST_F(Art, TextureScrollsAndWraps) {
  loop.Step();
  auto material = MaterialOf("Unlit/Texture");
  material->SetTextureOffset("_MainTex", {0.5f, 0.25f});
  auto scroll = Add<UV_Animation>([](auto& it) { it.VAnimation = false; }, test::Show(rt::MakeQuad(), material));
  auto step = [&] { return loop.Step(0.125), scroll->m_Material->GetTextureOffset("_MainTex"); };
  EXPECT_EQ(step(), (rt::Vector2{0.5f, 0.25f}));
  scroll->USpeed = 6;
  EXPECT_EQ(step(), (rt::Vector2{0.75f, 0.25f}));
  scroll->VSpeed = 3;
  EXPECT_EQ(step(), (rt::Vector2{0.5f, 3}));
  const auto copy = rt::Copy(scroll);
  copy->USpeed = 0.8f;
  loop.Step(0.125);
  const rt::Vector2 own = copy->GetComponent<rt::Renderer>()->GetMaterial()->GetTextureOffset("_MainTex");
  EXPECT_NEAR(own.x, 0.1f, 1e-4f);
  EXPECT_EQ(step(), (rt::Vector2{1, 3}));

  const auto clouds = rt::New<rt::SceneObject>("clouds")->AddComponent<rt::SpriteRenderer>();
  clouds->sprite = rt::New<rt::Sprite>(rt::New<rt::Texture2D>(4, 4), rt::Rect{}, rt::Vector2{0.5f, 0.5f}, 16.0f);
  clouds->sprite->AfterLoad();
  Add<UV_Animation>([](auto& it) { it.USpeed = 1; }, clouds->GetSceneObject());
  loop.Step();
  EXPECT_EQ(clouds->sprite->GetTexture()->GetWrapMode(), rt::WrapMode::Repeat) << "they come in on the other side";
}

TEST_F(Art, AShakeDuringAnotherEndsWhereThatBegan) {
  auto shake = Add<SfxShake>([](SfxShake& shake) {
    shake.target = shake.GetTransform();
    shake.duration = 0.5f, shake.strength = 1, shake.vibrato = 10;
  });
  for (int hit = 0; hit < 5; ++hit) shake->Trigger(), loop.Pass(0.1);
  // A template that is taken meanwhile is never shown itself.
  const auto shelf = rt::New<rt::SceneObject>("shelf");
  shelf->SetActive(false);
  const auto copy = rt::Copy(rt::Copy(shake, shelf->GetTransform()));
  loop.Pass(1);
  EXPECT_LT(shake->target->GetPosition().Magnitude(), 1e-4f);
  EXPECT_LT(copy->target->GetPosition().Magnitude(), 1e-4f);

  // So do shakes of two components, while the object walks on, and one whose component is gone before the end.
  auto other = Add<SfxShake>([&](SfxShake& other) {
    other.target = shake->target;
    other.duration = 0.5f, other.strength = 1, other.vibrato = 10;
  });
  for (int step = 0; step < 5; ++step) {
    shake->Trigger();
    loop.Pass(0.1);
    other->Trigger();
    shake->target->Translate({1, 0, 0});
    loop.Pass(0.1);
  }
  rt::Copy(other);
  other->GetSceneObject()->DestroyImmediate();
  loop.Pass(1);
  EXPECT_LT(Distance(shake->target->GetPosition(), {5, 0, 0}), 1e-4f);

  shake->Trigger();
  rt::Tweens::Move(shake->target, {9, 0, 0}, 0.3f);
  loop.Pass(1);
  EXPECT_LT(Distance(shake->target->GetPosition(), {9, 0, 0}), 1e-4f) << "where it was sent meanwhile";
}

TEST_F(Art, LightMapsJoinThoseOfTheScene) {
  std::vector<rt::Ref<rt::Texture>> maps;
  for (int i = 0; i < 4; ++i) maps.push_back(rt::New<rt::Texture2D>(1, 1));
  rt::Ref<rt::SceneObject> last;
  // Returns the indices of three renderers that were baked with the maps 0, 1 and 2.
  auto place = [&](std::vector<rt::Ref<rt::Texture>> own) {
    auto object = rt::New<rt::SceneObject>("house");
    if (last) object->GetTransform()->SetParent(last->GetTransform());
    auto saver = Add<LightMap::PrefabLightMapSaver>(
        [&](auto& saver) {
          saver.m_Lightmaps = own;
          for (int i = 0; i < 3; ++i)
            saver.m_RendererInfo.push_back({object->AddComponent<rt::MeshRenderer>(), i, {2, 2, 1, 1}});
        },
        last = object);
    std::vector<int> indices;
    for (const auto& info : saver->m_RendererInfo) indices.push_back(info.renderer->lightmapIndex);
    return indices;
  };
  EXPECT_EQ(place({maps[0], maps[1]}), (std::vector{0, 1, 2}));
  EXPECT_EQ(place({maps[2], maps[0], maps[3]}), (std::vector{2, 0, 3}));
  EXPECT_EQ(place({}), (std::vector{2, 0, 3}));
  std::vector<int> copied;
  for (const auto& renderer : rt::Copy(last)->GetComponents<rt::MeshRenderer>())
    copied.push_back(renderer->lightmapIndex);
  EXPECT_EQ(copied, (std::vector{2, 0, 3}));
  EXPECT_TRUE(
      std::ranges::equal(rt::SceneLighting::OfActiveScene()->lightmaps, maps, {}, &rt::LightmapData::lightmapColor));
  EXPECT_EQ(last->GetComponent<rt::MeshRenderer>()->lightmapScaleOffset, (rt::Vector4{2, 2, 1, 1}));
}

TEST_F(Art, BakedLightComesAlongIntoASceneThatIsAddedToTheActiveOne) {
  const auto town = rt::SceneManager::CreateScene("town");
  const auto house = test::Show(rt::MakeQuad(), MaterialOf("Lit/Simple"));
  rt::SceneManager::MoveToScene(house, town);
  const auto map = rt::New<rt::Texture2D>(rt::Image{1, 1, {{0, 255, 0, 255}}});
  Add<LightMap::PrefabLightMapSaver>(
      [&](auto& saver) {
        saver.m_Lightmaps = {map};
        saver.m_RendererInfo.push_back({house->GetComponent<rt::MeshRenderer>()});
      },
      house);
  EXPECT_EQ(test::Look(test::MakeCamera(0.4f)).At(0.5f, 0.5f), 'g');
}

TEST_F(Art, ExporterWritesFramesWithTheirTransparencyAndLetsTimeGoOn) {
  test::TempFolder folder;
  folder.Write("camera/0002.png/in the way", "");
  auto camera = test::MakeCamera(1);
  test::Show(rt::MakeQuad(), test::Flat({0, 1, 0, 1}), {-0.5f, 0.5f, 0});
  test::Show(rt::MakeQuad(), test::Flat({1, 0, 0, 0.4f}), {0.5f, 0.5f, 0});
  auto exporter = camera->GetSceneObject()->AddComponent<ParticleExporterFrame>();
  exporter->folder = folder.GetPath(), exporter->frameCount = 3, exporter->tagerCamera = camera;
  exporter->screenWidth = exporter->screenHeight = 2;
  for (int frame = 0; frame < 4; ++frame) {
    loop.Step();
    EXPECT_EQ(rt::Time::GetTimeScale(), 1);
  }
  EXPECT_FALSE(exporter);
  EXPECT_EQ(rt::Time::GetCaptureFrameRate(), 0);
  EXPECT_EQ(rt::Directory::GetFiles(folder / "camera").size(), 2u);
  EXPECT_EQ(rt::DecodeImage(rt::File::ReadAllBytes(folder / "camera/0003.png"), "frame").pixels,
            (std::vector<rt::Color32>{{}, {}, {0, 255, 0, 255}, {102, 0, 0, 102}}));
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 1u);
  EXPECT_EQ(log.Lines().back(), "Finish");
  log.Clear();
}

}  // namespace
}  // namespace KestrumEffectToolkit
