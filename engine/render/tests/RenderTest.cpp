#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/RenderPipeline.h"
#include "engine/render/SceneLighting.h"
#include "engine/render/SortingLayers.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "tests/support/Allocations.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

using namespace rt;

namespace render_test {

// Writes down what it hears.
class Listener : public Component, public ICameraListener, public IRendererListener {
  RT_OBJECT(Listener)
 public:
  void OnPreCull() override { lines.push_back("cull"); }
  void OnPreRender() override { lines.push_back("render"); }
  void OnWillRender(const Ref<Camera>& camera) override { lines.push_back("seen by " + camera->GetName()); }
  void OnVisible(bool visible) override { lines.push_back(visible ? "visible" : "invisible"); }
  static std::vector<std::string> Take() { return std::exchange(lines, {}); }
  static std::vector<std::string> lines;
};
std::vector<std::string> Listener::lines;

// Does something once, in the middle of a camera's work.
class Meddler : public Component, public ICameraListener, public IRendererListener {
  RT_OBJECT(Meddler)
 public:
  std::function<void()> act;
  void OnPreCull() override {
    std::exchange(act, [] {})();
  }
  void OnVisible(bool) override {
    std::exchange(act, [] {})();
  }
};

class BrokenRenderer : public MeshRenderer {
  RT_OBJECT(BrokenRenderer)
 public:
  bool hasBounds = true;
  Bounds GetBounds() const override {
    if (!hasBounds) throw InvalidOperationException("no bounds");
    return MeshRenderer::GetBounds();
  }
  void CollectDraws(std::vector<RendererDraw>&) override { throw InvalidOperationException("no draws"); }
};

class Pipeline : public RenderPipeline {
  RT_OBJECT(Pipeline)
 public:
  void Render(RenderContext& context, const std::vector<Ref<Camera>>& cameras) override {
    for (auto& camera : cameras) {
      CullingResults visible = context.Cull(camera);
      context.SetupCamera(camera);
      context.DrawRenderers(visible, {.passTags = {"Shadows"}});
      context.DrawRenderers(visible, {.overrideMaterial = New<Material>(Shader::Find("Solid/Color"))});
      context.Submit();
    }
  }
  void Dispose() override { ++disposed; }
  static int disposed;
};
int Pipeline::disposed = 0;
class PipelineAsset : public RenderPipelineAsset {
  RT_OBJECT(PipelineAsset)
 public:
  Ref<RenderPipeline> CreatePipeline() override { return New<Pipeline>(); }
};

class BrokenPipeline : public Pipeline {
  RT_OBJECT(BrokenPipeline)
 public:
  void Dispose() override { throw InvalidOperationException("no end"); }
};
class BrokenPipelineAsset : public RenderPipelineAsset {
  RT_OBJECT(BrokenPipelineAsset)
 public:
  bool canCreate = true;
  Ref<RenderPipeline> CreatePipeline() override {
    if (!canCreate) throw InvalidOperationException("no beginning");
    return New<BrokenPipeline>();
  }
};

class RenderTest : public testing::Test {
 protected:
  RenderTest() {
    SceneManager::Reset();
    Screen::Get().width = Screen::Get().height = 256;
    camera = Add<Camera>("eye", {0, 0, -5});
    camera->SetClearFlags(CameraClear::SolidColor);
    camera->SetBackgroundColor({0, 0, 1, 1});
  }
  ~RenderTest() override {
    SceneManager::Reset();
    RenderLoop::Reset();
    SortingLayers::SetNames({});
    Screen::Get() = Screen();
    EXPECT_EQ(log.Lines(LogType::Error), std::vector<std::string>());
    Listener::Take();
  }
  template <class T>
  static Ref<T> Add(const char* name, Vector3 position, float size = 1) {
    auto object = New<SceneObject>(name);
    object->GetTransform()->SetPosition(position);
    object->GetTransform()->SetLocalScale({size, size, size});
    return object->AddComponent<T>();
  }
  static Ref<MeshRenderer> AddMesh(const char* name, Vector3 position, const char* shader, Color color,
                                   float size = 1) {
    auto renderer = Add<MeshRenderer>(name, position, size);
    renderer->GetSceneObject()->AddComponent<MeshFilter>()->mesh = MakeCube();
    renderer->SetSharedMaterial(New<Material>(Shader::Find(shader)));
    renderer->GetSharedMaterial()->SetColor(color);
    return renderer;
  }
  static Image DrawFrame() {
    GraphicsDevice::Get();
    RenderLoop::RenderFrame();
    return GraphicsDevice::Get().ReadPixels(TargetId::CameraTarget());
  }
  static Color32 PixelOf(const Image& image, int x, int y) {
    return image.pixels[static_cast<size_t>(y) * image.width + x];
  }
  // The x positions of what was drawn, in order.
  static std::vector<int> GetDrawnOrder() {
    std::vector<int> order;
    for (auto draw : RenderLoop::GetCommands().Find<command::DrawMesh>())
      order.push_back(RoundToInt(draw->matrix.GetPosition().x * 10));
    return order;
  }

  LogCapture log;
  Ref<Camera> camera;
};

TEST_F(RenderTest, AFrameWithNothingToDrawAllocatesNothing) {
  camera->SetEnabled(false);
  for (int i = 0; i < 20; ++i) RenderLoop::RenderFrame();  // What earlier pictures took is let go.
  const int64_t before = test_support::CountAllocations();
  RenderLoop::RenderFrame();
  EXPECT_EQ(test_support::CountAllocations(), before);
}

TEST_F(RenderTest, DrawsAScene) {
  camera->GetTransform()->SetPositionAndRotation({0, 2.5f, -6}, Quaternion::Euler(20, 0, 0));
  camera->SetClearFlags(CameraClear::Skybox);
  RenderSettings::Get().skybox = New<Material>(Shader::Find("Skybox/Gradient"));
  auto sun = Add<Light>("sun", {});
  sun->type = LightType::Directional;
  sun->GetTransform()->SetEulerAngles({50, 30, 0});
  auto lamp = Add<Light>("lamp", {2.2f, 1, -1.5f});
  lamp->color = {1, 0.5f, 0, 1};
  lamp->range = 3;
  auto spot = Add<Light>("spot", {-2, 3, -2});
  spot->type = LightType::Spot;
  spot->color = {0, 1, 0, 1};
  spot->intensity = 2;
  spot->GetTransform()->SetEulerAngles({90, 0, 0});
  AddMesh("floor", {0, -10.5f, 0}, "Lit/Simple", {0.7f, 0.7f, 0.7f, 1}, 20);
  AddMesh("box", {-1.2f, 0.2f, 0}, "Lit/Simple", {1, 0.3f, 0.3f, 1})->GetTransform()->SetEulerAngles({0, 40, 0});
  auto ball = AddMesh("ball", {1.2f, 0.2f, 0}, "Lit/Simple", Color::White(), 1.4f);
  ball->GetComponent<MeshFilter>()->mesh = MakeSphere();
  auto leaf = Add<SpriteRenderer>("leaf", {0, 0.6f, -1.5f});
  leaf->sprite =
      New<Sprite>(New<Texture2D>(Image{1, 1, {{255, 255, 0, 255}}}), Rect{0, 0, 1, 1}, Vector2{0.5f, 0.5f}, 1.5f);
  leaf->color = {1, 1, 1, 0.5f};
  GraphicsDevice::Get();
  TestLoop().Step();
  Image image = GraphicsDevice::Get().ReadPixels(TargetId::CameraTarget());

  Color32 sky = PixelOf(image, 128, 250), floor = PixelOf(image, 128, 60);
  EXPECT_GT(sky.b, sky.r + 50);
  EXPECT_NEAR(floor.r, floor.b, 20);
  EXPECT_GT(PixelOf(image, 40, 56).g, PixelOf(image, 40, 56).r + 40);    // under the green spot
  EXPECT_GT(PixelOf(image, 220, 70).r, PixelOf(image, 220, 70).b + 40);  // under the orange lamp
  Color32 lit = PixelOf(image, 70, 120), shaded = PixelOf(image, 98, 120), through = PixelOf(image, 128, 117);
  EXPECT_GT(lit.r, shaded.r + 80);
  EXPECT_GT(through.r, through.b + 80);
  EXPECT_GT(through.b, 50);  // the floor shines through
}

TEST_F(RenderTest, SortsOpaqueFromTheFrontAndTransparentByLayerAndFromTheBack) {
  SortingLayers::SetNames({"Below", "Default", "Above"});
  AddMesh("", {0.1f, 0, 5}, "Unlit/Texture", Color::White());
  AddMesh("", {0.2f, 0, 0}, "Unlit/Texture", Color::White());
  AddMesh("", {0.3f, 0, 0}, "Unlit/Transparent", Color::White());
  AddMesh("", {0.4f, 0, 5}, "Unlit/Transparent", Color::White());
  AddMesh("", {0.5f, 0, 5}, "Unlit/Transparent", Color::White())->SetSortingOrder(1);
  AddMesh("", {0.6f, 0, 9}, "Unlit/Transparent", Color::White())->SetSortingLayerID(SortingLayers::GetId("Above"));
  AddMesh("", {0.7f, 0, -1}, "Unlit/Transparent", Color::White())->SetSortingLayerID(SortingLayers::GetId("Below"));
  AddMesh("", {0.8f, 0, 5}, "Unlit/Transparent", Color::White())
      ->GetSharedMaterial()
      ->SetRenderQueue(RenderQueue::Geometry);
  AddMesh("", {0.9f, 0, -20}, "Unlit/Texture", Color::White());  // behind the camera
  AddMesh("", {1, 0, 0}, "Unlit/Texture", Color::White())->GetSceneObject()->SetLayer(3);
  camera->SetCullingMask(~(1 << 3));
  RenderLoop::RenderFrame();
  EXPECT_EQ(GetDrawnOrder(), (std::vector{2, 1, 8, 7, 4, 3, 5, 6}));
}

TEST_F(RenderTest, TellsWhatCamerasSee) {
  camera->GetSceneObject()->AddComponent<Listener>();
  auto box = AddMesh("box", {}, "Unlit/Texture", Color::White());
  box->GetSceneObject()->AddComponent<Listener>();
  using Lines = std::vector<std::string>;
  RenderLoop::RenderFrame();
  EXPECT_EQ(Listener::Take(), (Lines{"cull", "visible", "seen by eye", "render"}));
  EXPECT_TRUE(box->GetIsVisible());
  RenderLoop::RenderFrame();
  EXPECT_EQ(Listener::Take(), (Lines{"cull", "seen by eye", "render"}));
  box->GetTransform()->SetPosition({100, 0, 0});
  RenderLoop::RenderFrame();
  EXPECT_EQ(Listener::Take(), (Lines{"cull", "render", "invisible"}));
  box->GetTransform()->SetPosition({});
  RenderLoop::RenderFrame();
  Listener::Take();
  box->GetSceneObject()->SetActive(false);
  RenderLoop::RenderFrame();
  EXPECT_EQ(Listener::Take(), (Lines{"cull", "render", "invisible"}));
  EXPECT_FALSE(box->GetIsVisible());
}

TEST_F(RenderTest, ListenersMayComeAndGoWhileARendererIsSeen) {
  const auto object = AddMesh("box", {}, "Unlit/Texture", Color::White())->GetSceneObject();
  using Lines = std::vector<std::string>;
  // There are always as many components.
  for (int i = 0; i < 2; ++i) {
    const Ref<Component> light = object->AddComponent<Light>();
    RenderLoop::RenderFrame();
    EXPECT_EQ(Listener::Take(), Lines());
    DestroyImmediate(light);
    const Ref<Component> listener = object->AddComponent<Listener>();
    RenderLoop::RenderFrame();
    EXPECT_EQ(Listener::Take(), Lines{"seen by eye"});
    DestroyImmediate(listener);
  }
}

TEST_F(RenderTest, DisabledListenersHearOfNoCameraAndADestroyedRendererIsOutOfSight) {
  camera->GetSceneObject()->AddComponent<Listener>()->SetEnabled(false);
  auto box = AddMesh("box", {}, "Unlit/Texture", Color::White());
  box->GetSceneObject()->AddComponent<Listener>()->SetEnabled(false);
  RenderLoop::RenderFrame();
  box->DestroyImmediate();
  RenderLoop::RenderFrame();
  EXPECT_EQ(Listener::Take(), (std::vector<std::string>{"visible", "invisible"}));
}

TEST_F(RenderTest, ListenersMayEndCamerasAndRenderersWhoseTurnIsToCome) {
  auto doomed = Add<Camera>("doomed", {0, 0, -5}), destroyed = Add<Camera>("destroyed", {0, 0, -5}),
       disabled = Add<Camera>("disabled", {0, 0, -5});
  camera->SetDepth(1);
  doomed->GetSceneObject()->AddComponent<Meddler>()->act = [&] {
    destroyed->GetSceneObject()->DestroyImmediate();
    disabled->SetEnabled(false);
    doomed->GetSceneObject()->DestroyImmediate();
  };
  auto first = AddMesh("first", {0.1f, 0, 0}, "Unlit/Texture", Color::White());
  auto second = AddMesh("second", {0.2f, 0, 0}, "Unlit/Texture", Color::White());
  first->GetSceneObject()->AddComponent<Meddler>()->act = [&] { second->SetEnabled(false); };
  second->GetSceneObject()->AddComponent<Listener>();
  RenderLoop::RenderFrame();
  EXPECT_EQ(GetDrawnOrder(), std::vector{1});
  EXPECT_EQ(Listener::Take(), std::vector<std::string>());
  EXPECT_EQ(log.Lines(), std::vector<std::string>());
}

TEST_F(RenderTest, WhatCannotBeDrawnTakesNothingElseAlong) {
  auto shaderless = AddMesh("shaderless", {}, "Unlit/Texture", Color::White());
  shaderless->GetSharedMaterial()->SetShader(nullptr);
  shaderless->GetSharedMaterial()->SetRenderQueue(RenderQueue::Geometry);
  EXPECT_NO_THROW(shaderless->GetMaterial()->SetColor(Color::Black()));
  Add<SpriteRenderer>("textureless", {})->sprite = New<Sprite>();
  AddMesh("sound", {0.1f, 0, 0}, "Unlit/Transparent", Color::White());
  RenderLoop::RenderFrame();
  EXPECT_EQ(GetDrawnOrder(), std::vector{1});
  EXPECT_EQ(log.Lines(), std::vector<std::string>());

  auto broken = Add<BrokenRenderer>("broken", {});
  for (const char* fault : {"no draws", "no bounds"}) {
    RenderLoop::RenderFrame();
    EXPECT_EQ(GetDrawnOrder(), std::vector{1});
    EXPECT_TRUE(log.Contains(fault));
    broken->hasBounds = false;
  }
}

TEST_F(RenderTest, NothingOfTheLastFrameOutlivesItsScene) {
  auto box = AddMesh("box", {}, "Unlit/Texture", Color::White());
  RenderLoop::RenderFrame();
  const WeakRef<Object> traces[] = {box->GetComponent<MeshFilter>()->mesh, box->GetSharedMaterial(), box};
  box = nullptr;
  camera = nullptr;
  SceneManager::LoadScene("__Empty__");
  for (const WeakRef<Object>& trace : traces) EXPECT_TRUE(trace.Lock().IsNull());
}

TEST_F(RenderTest, CamerasDrawInDepthOrderIntoTheirParts) {
  AddMesh("box", {}, "Unlit/Texture", {1, 0, 0, 1}, 3);
  auto second = Add<Camera>("second", {0, 50, 0});
  second->SetDepth(1);
  second->SetRect({0.5f, 0, 0.5f, 0.5f});
  second->SetClearFlags(CameraClear::SolidColor);
  second->SetBackgroundColor({0, 1, 0, 1});
  auto third = Add<Camera>("third", {0, 0, -5});
  third->SetTargetTexture(New<RenderTexture>(16, 16));
  third->SetClearFlags(CameraClear::SolidColor);
  third->SetBackgroundColor(Color::Black());
  third->SetDepth(2);
  Image image = DrawFrame();
  EXPECT_EQ(PixelOf(image, 100, 128), (Color32{255, 0, 0, 255}));
  EXPECT_EQ(PixelOf(image, 128, 127), (Color32{0, 255, 0, 255}));
  EXPECT_EQ(PixelOf(image, 130, 130), (Color32{255, 0, 0, 255}));
  EXPECT_EQ(PixelOf(image, 1, 1), (Color32{0, 0, 255, 255}));
  Image small = GraphicsDevice::Get().ReadPixels(third->GetTargetTexture());
  EXPECT_EQ(PixelOf(small, 8, 8), (Color32{255, 0, 0, 255}));
  EXPECT_EQ(PixelOf(small, 0, 0), (Color32{0, 0, 0, 255}));
}

TEST_F(RenderTest, TwoHalvesCoverAScreenOfOddWidth) {
  Screen::Get().width = 101;
  camera->SetRect({0, 0, 0.5f, 1});
  auto right = Add<Camera>("right", {});
  right->CopyFrom(*camera);
  right->SetRect({0.5f, 0, 0.5f, 1});
  Image image = DrawFrame();
  for (int x : {49, 50, 51, 100}) EXPECT_EQ(PixelOf(image, x, 9), (Color32{0, 0, 255, 255})) << x;
}

TEST_F(RenderTest, BakedLightTakesTheAmbientLightsPlaceAndFogHidesWhatIsFar) {
  const Ref<SceneLighting> lighting = SceneLighting::OfActiveScene();
  auto map = New<Texture2D>(2, 1);
  map->SetFilterMode(FilterMode::Point);
  map->SetPixels(std::vector<Color32>{{100, 0, 0, 255}, {0, 50, 0, 255}});
  lighting->lightmaps = {{map, nullptr}};
  RenderSettings::Get().ambientLight = {0, 0, 0.5f, 1};
  camera->SetIsOrthographic(true);
  camera->SetOrthographicSize(2);
  std::vector<Ref<MeshRenderer>> quads;
  for (float x : {-1.5f, -0.5f, 0.5f, 1.5f}) {
    quads.push_back(AddMesh("quad", {x, 0, 0}, "Lit/Simple", Color::White()));
    auto mesh = MakeQuad();
    mesh->SetUVs(1, std::vector(4, Vector2{0.5f, 0.5f}));
    quads.back()->GetComponent<MeshFilter>()->mesh = mesh;
  }
  quads[0]->lightmapIndex = quads[1]->lightmapIndex = 0;
  quads[0]->lightmapScaleOffset = {0.5f, 1, 0, 0};
  quads[1]->lightmapScaleOffset = {0.5f, 1, 0.5f, 0};
  quads[2]->lightmapIndex = 7;  // There is no such map.
  quads[3]->GetTransform()->Translate({0, 0, 400});
  auto row = [&] {
    const Image image = DrawFrame();
    return std::vector{PixelOf(image, 32, 128), PixelOf(image, 96, 128), PixelOf(image, 160, 128),
                       PixelOf(image, 224, 128)};
  };
  const Color32 red{200, 0, 0, 255}, green{0, 100, 0, 255}, blue{0, 0, 128, 255};
  EXPECT_EQ(row(), (std::vector{red, green, blue, blue}));

  lighting->fog = true;
  RenderSettings::Get().fogColor = Color::White();
  std::vector<Color32> inFog = row();
  EXPECT_GT(inFog[0].r, 195);
  EXPECT_EQ(inFog[3], (Color32{255, 255, 255, 255}));
  lighting->fogColor = Color{0, 1, 0};
  EXPECT_EQ(row()[3], (Color32{0, 255, 0, 255}));
  lighting->fogDensity = 0.0f;
  EXPECT_EQ(row()[3], blue);
  lighting->fog = false;
  EXPECT_EQ(row()[3], blue);
}

TEST_F(RenderTest, WhatIsPressedFlatIsLitLikeTheRest) {
  Add<Light>("sun", {})->type = LightType::Directional;
  for (float thickness : {0.0f, 1.0f}) {
    auto box = AddMesh("box", {thickness * 2 - 1, 0, 0}, "Lit/Simple", Color::White());
    box->GetTransform()->SetLocalScale({1, 1, thickness});
  }
  const Image image = DrawFrame();
  EXPECT_EQ(PixelOf(image, 84, 128), PixelOf(image, 172, 128));
  EXPECT_GT(PixelOf(image, 84, 128).r, 200);
}

TEST_F(RenderTest, BonesMoveSkinnedMeshes) {
  auto skin = Add<SkinnedMeshRenderer>("skin", {50, 0, 0});
  skin->mesh = MakeQuad();
  skin->SetSharedMaterial(New<Material>(Shader::Find("Unlit/Texture")));
  auto left = New<SceneObject>("left")->GetTransform(), right = New<SceneObject>("right")->GetTransform();
  skin->bones = {left, right};
  skin->rootBone = left;
  skin->mesh->bindPoses = {Matrix4x4::Identity(), Matrix4x4::Identity()};
  for (Vector3 vertex : skin->mesh->GetVertices())
    skin->mesh->boneWeights.push_back({{vertex.x < 0 ? 0 : 1, 0}, {1, 0}});
  right->SetPosition({1, 0, 0});
  RenderLoop::RenderFrame();
  auto draws = RenderLoop::GetCommands().Find<command::DrawMesh>();
  ASSERT_EQ(draws.size(), 1u);
  EXPECT_EQ(draws[0]->matrix, Matrix4x4::Identity());
  EXPECT_EQ(draws[0]->mesh->GetBounds(), Bounds::FromMinMax({-0.5f, -0.5f, 0}, {1.5f, 0.5f, 0}));
  EXPECT_EQ(skin->mesh->GetBounds().Max().x, 0.5f);
}

TEST_F(RenderTest, ASkinnedMeshShowsItsFrontAlsoWhenItIsMirrored) {
  for (float side : {1.0f, -1.0f}) {
    auto skin = Add<SkinnedMeshRenderer>("skin", {side, 0, 0});
    skin->mesh = MakeQuad();
    skin->SetSharedMaterial(New<Material>(Shader::Find("Lit/Simple")));
    auto bone = New<SceneObject>("bone")->GetTransform();
    bone->SetParent(skin->GetTransform(), false);
    skin->bones = {bone};
    skin->mesh->bindPoses = {Matrix4x4::Identity()};
    skin->mesh->boneWeights.assign(4, {{0}, {1}});
    skin->GetTransform()->SetLocalScale({side, 1, 1});
    auto baked = New<Mesh>();
    skin->BakeMesh(*baked);
    EXPECT_EQ(baked->GetVertices(), skin->mesh->GetVertices());
  }
  RenderSettings::Get().ambientLight = Color::White();
  const Image image = DrawFrame();
  for (int x : {84, 172}) EXPECT_EQ(PixelOf(image, x, 128), (Color32{255, 255, 255, 255})) << x;
}

TEST_F(RenderTest, TheBoundsOfASkinnedMeshAreWhereItsBonesPutIt) {
  auto skin = Add<SkinnedMeshRenderer>("skin", {});
  skin->mesh = MakeQuad();
  skin->SetSharedMaterial(New<Material>(Shader::Find("Unlit/Texture")));
  // Bound where they stand, away from the mesh's origin.
  auto hip = New<SceneObject>("hip")->GetTransform(), head = New<SceneObject>("head")->GetTransform();
  hip->SetPosition({0, -0.5f, 0});
  head->SetPosition({0, 0.5f, 0});
  skin->rootBone = hip;
  const Bounds atRest = skin->mesh->GetBounds();
  EXPECT_EQ(skin->GetBounds(), atRest) << "without bones it is drawn at its object";
  skin->bones = {hip, head};
  skin->mesh->bindPoses = {hip->GetWorldToLocalMatrix(), head->GetWorldToLocalMatrix()};
  for (Vector3 vertex : skin->mesh->GetVertices()) skin->mesh->boneWeights.push_back({{vertex.y < 0 ? 0 : 1}, {1}});
  EXPECT_EQ(skin->GetBounds(), atRest);

  for (float height : {1.f, 2.f}) {
    hip->SetPosition({0, -100, 0});
    head->SetPosition({0, height, 0});
    const Bounds stretched = Bounds::FromMinMax({-0.5f, -100, 0}, {0.5f, height, 0});
    EXPECT_EQ(skin->GetBounds(), stretched);
    RenderLoop::RenderFrame();
    auto draws = RenderLoop::GetCommands().Find<command::DrawMesh>();
    ASSERT_EQ(draws.size(), 1u) << "the head is in sight";
    EXPECT_EQ(draws[0]->mesh->GetBounds(), stretched);
  }
}

TEST_F(RenderTest, OwnMaterialsAreCopiesOfTheShared) {
  auto shared = New<Material>(Shader::Find("Unlit/Texture"));
  auto a = AddMesh("a", {}, "Unlit/Texture", {}), b = AddMesh("b", {}, "Unlit/Texture", {});
  a->SetSharedMaterial(shared);
  b->SetSharedMaterial(shared);
  a->GetMaterial()->SetColor({1, 0, 0, 1});
  EXPECT_EQ(a->GetMaterial(), a->GetSharedMaterial());
  EXPECT_EQ(shared->GetColor(), Color::White());
  EXPECT_EQ(b->GetSharedMaterial(), shared);
  Ref<Material> own = a->GetMaterial();
  b->SetSharedMaterials({shared, shared});
  b->SetSharedMaterial(own);
  EXPECT_EQ(b->GetSharedMaterials(), (std::vector{own, shared})) << "the other parts keep theirs";

  const auto copyOfA = Copy(a), copyOfB = Copy(b);
  own->SetColor({0, 0, 1, 1});
  EXPECT_EQ(copyOfA->GetSharedMaterial()->GetColor(), (Color{1, 0, 0, 1}));
  EXPECT_EQ(copyOfA->GetMaterial(), copyOfA->GetSharedMaterial()) << "it is the copy's own";
  EXPECT_EQ(copyOfB->GetSharedMaterials(), b->GetSharedMaterials());
}

TEST_F(RenderTest, ContentBringsItsOwnPipeline) {
  Pipeline::disposed = 0;
  AddMesh("box", {}, "Lit/Simple", Color::White());
  auto asset = New<PipelineAsset>();
  RenderLoop::SetDefaultPipeline(asset);
  RenderLoop::RenderFrame();
  auto draws = RenderLoop::GetCommands().Find<command::DrawMesh>();
  ASSERT_EQ(draws.size(), 1u);
  EXPECT_EQ(draws[0]->material->GetShader()->GetName(), "Solid/Color");
  RenderLoop::RenderFrame();
  EXPECT_EQ(Pipeline::disposed, 0);
  asset->DestroyImmediate();  // the engine's own takes over
  RenderLoop::RenderFrame();
  EXPECT_EQ(Pipeline::disposed, 1);
  EXPECT_EQ(RenderLoop::GetCommands().Find<command::DrawMesh>()[0]->material->GetShader()->GetName(), "Lit/Simple");
}

TEST_F(RenderTest, TheEnginesOwnPipelineStandsInForOneThatFails) {
  AddMesh("box", {}, "Lit/Simple", Color::White());
  auto endless = New<BrokenPipelineAsset>(), unborn = New<BrokenPipelineAsset>();
  unborn->canCreate = false;
  for (auto& asset : {endless, unborn, unborn}) {
    RenderLoop::SetDefaultPipeline(asset);
    RenderLoop::RenderFrame();
    EXPECT_EQ(GetDrawnOrder().size(), 1u);
  }
  EXPECT_EQ(log.Lines(LogType::Exception).size(), 2u);
  EXPECT_TRUE(log.Contains("no end") && log.Contains("no beginning"));
}

TEST_F(RenderTest, GlobalSettingsBelongToAPipelinesClass) {
  auto settings = New<RenderPipelineGlobalSettings>();
  RenderLoop::SetGlobalSettings(Pipeline::StaticType(), settings);
  EXPECT_EQ(RenderLoop::GetGlobalSettings(Pipeline::StaticType()), settings);
  EXPECT_FALSE(RenderLoop::GetGlobalSettings(BrokenPipeline::StaticType()));
  RenderLoop::SetGlobalSettings(Pipeline::StaticType(), nullptr);
  EXPECT_FALSE(RenderLoop::GetGlobalSettings(Pipeline::StaticType()));
}

RT_CLASS(Listener, RT_BASES(rt::Component, rt::ICameraListener, rt::IRendererListener));
RT_CLASS(Pipeline, RT_BASES(rt::RenderPipeline));
RT_CLASS(PipelineAsset, RT_BASES(rt::RenderPipelineAsset));
RT_CLASS(Meddler, RT_BASES(rt::Component, rt::ICameraListener, rt::IRendererListener));
RT_CLASS(BrokenRenderer, RT_BASES(rt::MeshRenderer));
RT_CLASS(BrokenPipeline, RT_BASES(Pipeline));
RT_CLASS(BrokenPipelineAsset, RT_BASES(rt::RenderPipelineAsset));

}  // namespace render_test
