#include <random>

#include "engine/assets/AssetBundle.h"
#include "engine/graphics/Texture2D.h"
#include "engine/scene/content/Copy.h"
#include "engine/ui/tests/UIFixture.h"
#include "tests/support/TempFolder.h"

namespace rt {
namespace {

// Everything that an author can put numbers on.
const std::pair<const char*, const char*> kContent[] = {
    {"ball.asset",
     "Mesh ball\n  content: {vertices: [(0 0 0) (1 0 0) (0 1 0)] normals: [(0 0 1) (0 0 1) (0 0 1)] uvs: [(0 0) (1 0) "
     "(0 1)] "
     "triangles: [(0 1 2)]}\n"},
    {"red.asset", "Material red\n  shader: \"Lit/Simple\"\n  vectors: {_Color: (1 0 0 1)}\n"},
    {"open.asset",
     "AnimationClip open\n  length: 0.1\n  isLooping: true\n  tracks:\n    - {component: \"rt.Transform\" property: "
     "\"localPosition.x\" curve: {keys: [{time: 0 value: 1 outTangent: 2} {time: 0.1 value: 3 isSmooth: true}]}}\n"
     "  events: [{time: 0.05 functionName: SetNativeSize}]\n"},
    {"fan.asset", "AnimatorController fan\n  states:\n    - {path: Open clip: @\"open.asset\" speed: 2}\n"},
    {"all.template", R"(object All
  object Eye
    tag: MainCamera
    Transform
      localPosition: 0 1 -6
      localRotation: 0 0 0 1
    Camera
      fieldOfView: 60
      nearClipPlane: 0.3
      farClipPlane: 100
      orthographicSize: 5
      depth: 1
      rect: 0 0 1 1
  object Sun
    rt.Light
      type: Spot
      intensity: 1
      range: 10
      spotAngle: 30
  object Ball &ball
    layer: 3
    Transform
      localPosition: -1 1 0
      localScale: 2 2 2
    MeshFilter
      mesh: @"ball.asset"
    MeshRenderer
      materials: [@"red.asset"]
      sortingOrder: 3
    UIImage
    Animator
      controller: @"fan.asset"
      speed: 1
    BoxCollider
      center: 0 0 0
      size: 1 1 1
    RigidBody
      mass: 1
  object Floor
    Transform
      localPosition: 0 -1 0
    SphereCollider
      radius: 3
  object Sparks
    ParticleSystem
      duration: 1
      rate: 100
      burst: 3
      maxParticles: 50
      spread: 20
      radius: 1
      lifetime: 1
      speed: 3
      size: 1
      gravityFactor: 1
      bounce: 1
      collides: true
  object Leaf
    SpriteRenderer
      sprite: @"leaf.png"
      color: 1 1 1 1
  object Canvas
    RectTransform
    Canvas
      scaleFactor: 1
      planeDistance: 10
      referencePixelsPerUnit: 100
    CanvasScaler
      scaleMode: ScaleWithScreenSize
      referenceResolution: 512 512
      matchWidthOrHeight: 1
    object Panel
      RectTransform
        anchorMin: 0 0
        anchorMax: 1 0
        pivot: 0.5 0
        anchoredPosition: 0 16
        sizeDelta: -32 190
      UIImage
        sprite: @"leaf.png"
        type: Filled
        fillAmount: 0.5
      StackLayout
        padding: 14 8 14 8
        spacing: 4
      RectMask
      object Latin
        RectTransform
        AspectRatioFitter
          aspectRatio: 1
          aspectMode: FitInParent
        Text
          text: "Good <size=30>morning</size> <color=#FF0000>all</color>"
          fontSize: 32
          lineSpacing: 1
      object Room
        RectTransform
        LayoutElement
          minWidth: 3
          preferredHeight: 20
          flexibleWidth: 1
)"}};

const char* const kNumbers[] = {"0",   "-1", "nan",    "inf",        "-inf", "1e38",        "-1e38",     "1e-40",
                                "0.5", "2",  "100000", "2147483647", "-7",   "-2147483648", "9999999999"};

// Puts other numbers in the place of some.
std::string Twist(std::string text, std::mt19937& random) {
  std::vector<std::pair<size_t, size_t>> places;
  for (size_t i = 1; i < text.size(); ++i) {
    if (!std::isdigit(text[i]) || !std::strchr(" ([", text[i - 1])) continue;
    size_t end = text.find_first_not_of("0123456789.", i);
    places.emplace_back(i, end - i);
    i = end;
  }
  if (places.empty()) return text;
  auto [at, length] = places[random() % places.size()];
  return text.replace(at, length, kNumbers[random() % std::size(kNumbers)]);
}

using WildContentTest = UIFixture;

TEST_F(WildContentTest, TheFrameGoesOnWhateverNumbersContentHolds) {
  test::TempFolder folder;
  folder.Write("leaf.png", [] {
    auto png = EncodePng(Image{8, 8, std::vector<Color32>(64, Color32{0, 255, 0, 255})});
    return std::string(png.begin(), png.end());
  }());
  GraphicsDevice::Get();
  for (int i = 0; i < 60; ++i) {
    std::mt19937 random(static_cast<uint32_t>(i));
    for (auto& [name, text] : kContent) {
      std::string changed = text;
      for (uint32_t changes = i == 0 ? 0 : random() % 3; changes > 0; --changes) changed = Twist(changed, random);
      folder.Write(name, changed);
    }
    SCOPED_TRACE(i);
    log.Clear();
    auto bundle = AssetBundle::Load(folder.GetPath());
    ASSERT_TRUE(bundle);
    auto all = bundle->LoadAsset<SceneObject>("all.template");
    ASSERT_TRUE(all);
    if (i == 0) EXPECT_EQ(log.Lines(), std::vector<std::string>());
    Ref<SceneObject> copy = Copy(all);
    for (int frame = 0; frame < 4; ++frame) loop.Step(0.05);
    if (i == 0) EXPECT_EQ(log.Lines(), std::vector<std::string>());
    DestroyImmediate(copy);
    bundle->Unload(true);
  }
  // Whatever was wrong has been named; that is no fault of the test's own canvas.
  log.Clear();
}

}  // namespace
}  // namespace rt
