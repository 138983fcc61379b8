#include "engine/assets/Resources.h"
#include "engine/device/Device.h"
#include "engine/device/InputFeed.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "play/decal-painting/BaseDecalPainter.h"
#include "tests/support/ColorPictures.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace DecalPainting {
namespace {

using rt::Vector3;
constexpr Vector3 kUp{0, 1, 0}, kOut{0, 0, -1};

// By whether kernels merge, and whether the device draws into two targets at once.
class Decals : public testing::TestWithParam<std::tuple<bool, bool>> {
 protected:
  Decals() {
    rt::Device::Get().hasComputeShaders = std::get<0>(GetParam());
    rt::Device::Get().renderTargetCount = std::get<1>(GetParam()) ? 4 : 1;
    object->SetActive(false);
    painter = object->AddComponent<BaseDecalPainter>();
    painter->m_SetterCore = rt::Resources::Load<rt::ComputeShader>("DecalPainting/Setter");
    painter->GetPropertyNames().push_back("_Second");
    painter->SetPainter(rt::New<rt::Material>(rt::Shader::Find("DecalPainting/Painter")));
    painter->SetWiper(rt::New<rt::Material>(rt::Shader::Find("DecalPainting/Wiper")));
    painter->SetTargetMesh(rt::MakeQuad());
    object->SetActive(true);
  }
  ~Decals() override {
    EXPECT_EQ(log.Lines(), expectedLog);
    rt::SceneManager::Reset();
    rt::Device::Get() = {};
  }
  test::Picture Layer(const char* property = "_MainTex") {
    return test::Picture(object->GetComponent<rt::Renderer>()->GetMaterial()->GetTexture(property));
  }

  rt::LogCapture log;
  std::vector<std::string> expectedLog;
  rt::Ref<rt::SceneObject> object =
      test::Show(rt::MakeQuad(), rt::New<rt::Material>(rt::Shader::Find("Unlit/Transparent")));
  rt::Ref<BaseDecalPainter> painter;
};
INSTANTIATE_TEST_SUITE_P(Ways, Decals, testing::Combine(testing::Bool(), testing::Bool()));

TEST_P(Decals, ALargeOrTurnedStickerHasNoHoles) {
  painter->SetBaseDefaultColor({0, 0, 1, 1});
  painter->GetPainter()->SetColor({1, 0, 0, 1});
  for (float size : {1.5f, 3.0f}) {
    painter->SetProjectionSize(size);
    for (Vector3 up : {kUp, Vector3{0.5f, 0.8f, 0}}) {
      painter->Draw(Vector3{0.05f, 0, 0}, kOut, 2.0f, up);
      EXPECT_GT(Layer().Count('r'), 64 * 64 - 10) << size;  // It may miss the corners of the mesh.
      painter->Clear();
    }
  }
  // On a ball the texels lie closer in one row of triangles than in the next.
  object->GetComponent<rt::MeshFilter>()->mesh = rt::MakeSphere();
  painter->SetTargetMesh(rt::MakeSphere());
  painter->SetWidth(256);
  painter->SetHeight(256);
  painter->Draw(Vector3{0.05f, 0, -0.5f}, kOut, 2.0f, kUp);
  EXPECT_EQ(test::Look(test::MakeCamera(0.3f, 256), "decal-large").Count('b'), 0);
}

TEST_P(Decals, AStickerGoesOnUnbrokenInAnotherPieceOfTheTexture) {
  // Two boards that meet at x = 0, with a gap between their pieces.
  std::vector<Vector3> corners;
  std::vector<rt::Vector2> uvs;
  for (int i = 0; i < 8; ++i) {
    corners.push_back({std::array{-0.5f, 0.0f, 0.0f, 0.5f}[i / 2], i % 2 - 0.5f, 0});
    uvs.push_back({0.5f + corners[i].x * 0.8f + (i < 4 ? -0.06f : 0.06f), i % 2 * 0.8f + 0.1f});
  }
  auto boards = rt::New<rt::Mesh>();
  boards->SetVertices(corners);
  boards->SetUVs(0, uvs);
  boards->SetTriangles(std::vector<int>{0, 1, 2, 1, 3, 2, 4, 5, 6, 5, 7, 6});
  object->GetComponent<rt::MeshFilter>()->mesh = boards;
  painter->SetTargetMesh(boards);
  painter->SetBaseDefaultColor({0, 0, 1, 1});
  painter->SetProjectionSize(0.3f);
  auto sticker = rt::New<rt::Texture2D>(rt::Image{2, 1, {{255, 0, 0, 255}, {0, 255, 0, 255}}});
  sticker->SetFilterMode(rt::FilterMode::Point);
  painter->GetPainter()->SetMainTexture(sticker);
  const auto camera = test::MakeCamera(0.5f);
  for (int size : {64, 128}) {
    painter->SetWidth(size);
    painter->SetHeight(size);
    painter->Draw(Vector3{-0.02f, 0, 0}, kOut, 2.0f, kUp);
    const test::Picture picture = test::Look(camera, "decal-pieces");
    EXPECT_EQ((std::string{picture.At(0.455f, 0.5f), picture.At(0.49f, 0.5f)}), "rg") << "smeared " << size;
    for (float x = 0.48f; x < 0.52f; x += 0.005f) EXPECT_LT(picture.ColorAt(x, 0.5f).b, 50) << "a gap at " << x;
  }
}

TEST_P(Decals, APictureKeepsItsShapeOnEveryLayer) {
  painter->SetProjectionSize(0.5f);
  const auto camera = test::MakeCamera(0.5f);
  for (auto [layer, picture, width, height] : {std::tuple{std::pair{64, 64}, std::pair{20, 10}, 0.5f, 0.25f},
                                               {{64, 64}, {10, 20}, 0.25f, 0.5f},
                                               {{128, 64}, {10, 10}, 0.5f, 0.5f},
                                               {{128, 64}, {20, 10}, 1.0f, 0.5f},
                                               {{64, 128}, {10, 10}, 0.25f, 0.25f}}) {
    painter->SetWidth(layer.first);
    painter->SetHeight(layer.second);
    painter->Clear();
    const std::vector<rt::Color32> white(picture.first * picture.second, {255, 255, 255, 255});
    painter->GetPainter()->SetMainTexture(rt::New<rt::Texture2D>(rt::Image{picture.first, picture.second, white}));
    painter->Draw(Vector3(), kOut, kUp);
    const test::Picture seen = test::Look(camera);
    EXPECT_NEAR(seen.Count('w') / float(seen.width * seen.height), width * height, 0.03f) << width << " " << height;
    EXPECT_EQ(seen.At(0.5f + width * 0.45f, 0.5f + height * 0.45f), 'w') << width << " " << height;
  }
}

TEST_P(Decals, StickerIsPlacedOnAMeshWipedAndUndone) {
  object->GetComponent<rt::MeshFilter>()->mesh = rt::MakeSphere();
  painter->SetTargetMesh(rt::MakeSphere());
  object->GetTransform()->SetEulerAngles({0, 40, 0});
  painter->SetWidth(128);
  painter->SetHeight(128);
  painter->SetBaseDefaultColor({0, 0, 1, 1});
  auto sticker = rt::New<rt::Texture2D>(
      rt::Image{2, 2, {{255, 0, 0, 255}, {0, 255, 0, 255}, {255, 255, 0, 255}, {255, 255, 255, 0}}});
  sticker->SetFilterMode(rt::FilterMode::Point);
  painter->GetPainter()->SetMainTexture(sticker);
  auto camera = test::MakeCamera(0.5f);
  auto look = [&](const char* name) {
    test::Picture p = test::Look(camera, name);
    return std::string{p.At(0.4f, 0.4f), p.At(0.6f, 0.4f), p.At(0.4f, 0.6f), p.At(0.6f, 0.6f), p.At(0.15f, 0.4f)};
  };

  painter->Draw(Vector3{0, 0, -0.5f}, kOut, 2.0f, kUp);
  EXPECT_EQ(look("decal-placed"), "rgybb");
  painter->Record();
  const test::Picture placed = Layer();
  painter->SetProjectionSize(0.15f);
  for (int round = 0; round < 2; ++round) {
    painter->Wipe(Vector3{-0.1f, -0.1f, -0.5f}, kOut, 2.0f, kUp);
    EXPECT_EQ(look("decal-wiped"), "kgybb");
    painter->Undo();
    EXPECT_EQ(Layer().pixels, placed.pixels);
  }
  painter->ClearRecording();
  painter->Clear();
  painter->Undo();
  EXPECT_EQ(look(""), "bbbbb");
}

TEST_P(Decals, FingerLeavesAStrokeWhereItWent) {
  rt::TestLoop loop;
  object->AddComponent<rt::MeshCollider>()->mesh = painter->GetTargetMesh();
  object->GetTransform()->SetEulerAngles({0, 30, 20});
  painter->SetProjectionSize(0.1f);
  auto camera = test::MakeCamera(1);
  rt::InputFeed::TouchDown(0, {0, 70});
  for (float x = 4; x < 70; x += 4) {
    loop.Step();
    if (auto hit = rt::Physics::Raycast(
            camera->ScreenPointToRay({rt::Input::GetTouch(0).position.x, rt::Input::GetTouch(0).position.y, 0})))
      painter->Draw(hit->point, hit->normal, kUp);
    rt::InputFeed::TouchMove(0, {x, 70});
  }
  rt::InputFeed::Reset();
  test::Picture p = test::Look(camera, "decal-stroke");
  EXPECT_EQ(
      (std::string{p.At(0.35f, 0.55f), p.At(0.42f, 0.55f), p.At(0.5f, 0.55f), p.At(0.6f, 0.55f), p.At(0.42f, 0.47f)}),
      "wwwkk");
}

TEST_P(Decals, AlphaAddsUpBetweenItsLimits) {
  painter->SetProjectionSize(1);
  painter->GetPainter()->SetColor({0.8f, 0, 0.2f, 0.4f});
  painter->GetWiper()->SetColor({0, 0, 0, 0.6f});
  std::vector<std::array<int, 3>> seen;
  for (char step : std::string("wdddww")) {
    step == 'd' ? painter->Draw(Vector3(), kOut, kUp) : painter->Wipe(Vector3(), kOut, kUp);
    rt::Color32 c = Layer().ColorAt(0.3f, 0.8f);
    seen.push_back({c.r, c.b, c.a});
  }
  EXPECT_EQ(seen,
            (decltype(seen){{0, 0, 0}, {81, 20, 102}, {130, 32, 204}, {159, 39, 255}, {63, 15, 102}, {25, 6, 0}}));
}

TEST_P(Decals, EveryFormOfAProjectionGivesTheSameStamp) {
  // A little beside a corner of texels, since the merge rounds up from three quarters.
  const Vector3 point{0.122f, 0.247f, 0}, eye = point + kOut * 2.0f;
  const rt::Ray ray{eye, -kOut};
  auto painted = [&](auto... where) {
    painter->Clear();
    painter->Draw(where...);
    return Layer().Count('w');
  };
  EXPECT_EQ(painted(ray, 2.0f, kUp, false), 32 * 32);
  EXPECT_EQ(painted(eye, point, kUp, false), 32 * 32);
  EXPECT_EQ(painted(eye, point, 3.0f, kUp, true), 32 * 32);
  EXPECT_EQ(Layer().At(0.85f, 0.95f), 'w');
  EXPECT_EQ(painted(ray, 4.0f, kUp, false), 16 * 16) << "half as high at half the distance";
  EXPECT_EQ(painted(ray, 2.0f, 1.9f, kUp, true, 0), 0) << "out of reach";
  EXPECT_EQ(painted(Vector3{5, 0, 0}, kOut, kUp), 0) << "off the surface";
  EXPECT_EQ(painted(point, Vector3(), kUp), 0) << "from nowhere";
  EXPECT_EQ(painted(point, kOut, kUp, 2), 0);
  EXPECT_EQ(painted(point, kOut, kUp, 1), 0);
  EXPECT_EQ(Layer("_Second").Count('w'), 32 * 32);
  auto bare = rt::MakeQuad();
  bare->SetUVs(0, std::span<const rt::Vector2>());
  painter->SetTargetMesh(bare);
  EXPECT_EQ(painted(point, kOut, kUp), 0) << "no texture coordinates";
}

TEST_P(Decals, LayersAreSavedLoadedAndEmptiedByANewSize) {
  auto saved = rt::New<rt::Texture2D>(64, 64);
  painter->Draw(Vector3{0.122f, 0.247f, 0}, kOut, kUp);
  painter->Save(saved);
  painter->Save(saved, 1);
  painter->Load(saved, 1);
  EXPECT_EQ(Layer("_Second").pixels, Layer().pixels);
  painter->SetWidth(10);
  painter->Record();
  EXPECT_EQ(Layer().width, 16);
  EXPECT_EQ(Layer().Count('w'), 0);
  painter->Load(saved);
  EXPECT_EQ(Layer().Count('w'), 8 * 32);
}

TEST_P(Decals, BesideItsStickersAnObjectLooksAsBefore) {
  const auto renderer = object->GetComponent<rt::Renderer>();
  renderer->GetMaterial()->SetMainTexture(rt::New<rt::Texture2D>(rt::Image{1, 1, {{0, 255, 0, 255}}}));
  painter->SetProjectionSize(0.25f);
  painter->Draw(Vector3(), kOut, kUp);
  EXPECT_GT(Layer().Count('w'), 0);
  EXPECT_EQ(Layer().Count('w') + Layer().Count('g'), 64 * 64);
  painter->Wipe(Vector3(), kOut, kUp);
  EXPECT_EQ(std::ranges::count(Layer().pixels, rt::Color32{0, 255, 0, 255}), 64 * 64) << "rubbed off";
  painter->GetWiper()->SetMainTexture(rt::New<rt::Texture2D>(rt::Image{1, 1, {{255, 255, 255, 128}}}));
  painter->Wipe(Vector3(), kOut, kUp);
  EXPECT_EQ(std::ranges::count(Layer().pixels, rt::Color32{0, 255, 0, 255}), 64 * 64) << "rubbed softly";
  painter->Draw(Vector3(), kOut, kUp);
  object = rt::Copy(object);
  object->GetComponent<BaseDecalPainter>()->Clear();
  EXPECT_EQ(Layer().Count('g'), 64 * 64);

  const auto ball = test::Show(rt::MakeQuad(), rt::New<rt::Material>(rt::Shader::Find("Unlit/Texture")));
  ball->AddComponent<BaseDecalPainter>()->Clear();
  object = ball;
  EXPECT_EQ(Layer().Count('w'), 64 * 64) << "an opaque one without a texture";
}

TEST_P(Decals, ChecksTheDeviceAndReportsWhatIsMissing) {
  EXPECT_FALSE(painter->EndCheck());
  painter->StartCheck();
  EXPECT_TRUE(painter->EndCheck());
  painter->Undo(2);
  painter->Load(rt::Texture2D::White(), -1);
  rt::New<rt::SceneObject>("bare")->AddComponent<BaseDecalPainter>()->Draw(Vector3(), kOut, kUp);
  expectedLog = {"设备不支持R8G8B8A8_UNorm 或者 D24_UNorm_S8_UInt 格式的纹理.",
                 "Base Decal Painter::Undo(int), index out of range.",
                 "Base Decal Painter::Load(Texture, int), index out of range.",
                 "bare(BaseDecalPainter::EnsureResult)-> material is null."};
}

TEST_P(Decals, ACopyKeepsItsStickersAndOutlastsItsOriginal) {
  painter->Draw(Vector3{0.122f, 0.247f, 0}, kOut, kUp);
  const test::Picture before = Layer();
  const auto album = rt::New<rt::SceneObject>("album");
  album->SetActive(false);
  const auto later = rt::Copy(rt::Copy(object, album->GetTransform()), album->GetTransform()), copy = rt::Copy(object);
  painter->Clear();
  object->DestroyImmediate();
  album->SetActive(true);
  object = later;
  EXPECT_EQ(Layer().pixels, before.pixels);
  object = copy;
  EXPECT_EQ(Layer().pixels, before.pixels);
  copy->GetComponent<BaseDecalPainter>()->Draw(Vector3{-0.25f, -0.25f, 0}, kOut, kUp);
  const int count = Layer().Count('w');
  EXPECT_GT(count, 32 * 32);
  copy->GetComponent<BaseDecalPainter>()->DestroyImmediate();
  later->GetComponent<BaseDecalPainter>()->Record();
  EXPECT_EQ(Layer().Count('w'), count) << "stickers stay when their painter goes";
}

}  // namespace
}  // namespace DecalPainting
