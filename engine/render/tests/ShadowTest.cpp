/*
 * Places lights, boxes and a camera in a scene, culls it, and compares shadow splits, bounds and
 * recorded draw commands with figures worked out by hand. Look has to run after a change to the
 * scene, because the shadow functions read the cull results in visible. Commands are read back
 * after Submit. A last test, without the fixture, checks colour grading values.
 */
#include <gtest/gtest.h>

#include "engine/graphics/MeshShapes.h"
#include "engine/render/ColorGrading.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/RenderContext.h"
#include "engine/scene/SceneManager.h"

namespace rt {
namespace {

class Shadows : public testing::Test {
 protected:
  ~Shadows() override { SceneManager::Reset(); }
  template <class T>
  static Ref<T> Place(Vector3 position, Vector3 angles = {}) {
    auto component = New<SceneObject>("thing")->AddComponent<T>();
    component->GetTransform()->SetPosition(position);
    component->GetTransform()->SetEulerAngles(angles);
    return component;
  }
  Ref<MeshRenderer> AddBox(Vector3 position) {
    auto box = Place<MeshRenderer>(position);
    box->GetSceneObject()->AddComponent<MeshFilter>()->mesh = MakeCube();
    box->SetSharedMaterial(material);
    return box;
  }
  static Ref<Light> AddLight(LightType type, Vector3 position, Vector3 angles = {}) {
    auto light = Place<Light>(position, angles);
    light->type = type;
    light->shadows = LightShadows::Hard;
    return light;
  }
  void Look() {
    CullingParameters parameters = *CullingParameters::Of(camera);
    parameters.shadowDistance = 40;
    context.BeginFrame();
    context.Cull(parameters, visible);
  }
  static Vector3 Clip(const ShadowSplit& split, Vector3 point) {
    return (split.projection * split.view).MultiplyPoint(point);
  }
  static bool Holds(const ShadowSplit& split, Vector3 point) {
    const Vector3 clip = Clip(split, point);
    return std::max({std::abs(clip.x), std::abs(clip.y), std::abs(clip.z)}) <= 1.0001f;
  }

  // The second pass, index 1, carries the ShadowCaster tag; the lamp test expects that index in
  // its draw.
  Ref<Material> material = New<Material>(Shader::Parse(
      "shader Caster\npass Draw\nvertex:\nfragment:\npass Cast\ntag LightMode ShadowCaster\nvertex:\nfragment:\n",
      "test"));
  Ref<Camera> camera = Place<Camera>({1, 2, -3}, {10, 20, 0});
  RenderContext context;
  CullingResults visible;
};

TEST_F(Shadows, EachCascadeHoldsItsPartOfTheViewAndWhatStandsBeforeTheSun) {
  auto sun = AddLight(LightType::Directional, {}, {50, -30, 0});
  // Two units into the view, then 200 units back against the sunlight: outside the view, yet its
  // shadow falls into the first cascade.
  const Vector3 cloud = camera->ViewportToWorldPoint({0.5f, 0.5f, 2}) - sun->GetTransform()->GetForward() * 200;
  AddBox(cloud);
  Look();
  // The ratios are shares of the 39.7 units between 0.3 and 40, added up: 0.3 + 39.7 * 0.1 = 4.27,
  // then 0.3 + 39.7 * (0.1 + 0.2) = 12.21.
  const float borders[] = {0.3f, 4.27f, 12.21f, 24.12f, 40};
  for (int i = 0; i < 4; ++i) {
    const ShadowSplit split = *ComputeDirectionalShadow(visible, 0, i, 4, {0.1f, 0.2f, 0.3f}, 256, 0.2f);
    // Bits 0 and 1 choose the viewport side, corner / 4 the near or far border: corner 6 is left,
    // top, far.
    for (int corner = 0; corner < 8; ++corner) {
      const Vector3 point =
          camera->ViewportToWorldPoint({float(corner & 1), float(corner >> 1 & 1), borders[i + corner / 4]});
      EXPECT_TRUE(Holds(split, point)) << i << " " << corner;
      EXPECT_LE(Distance(point, split.cullingSphere.XYZ()), split.cullingSphere.w + 1e-3f);
    }
    EXPECT_LT(split.cullingSphere.w, borders[i + 1] * 1.25f);
    if (i == 0) EXPECT_TRUE(Holds(split, cloud));
    // The world's origin lies on a border between texels, wherever the camera is.
    const float texels = Clip(split, {}).x * 128;
    // Clip space from -1 to 1 covers 256 texels, so one unit is 128 of them.
    EXPECT_NEAR(texels, std::round(texels), 0.01);
  }
  EXPECT_FALSE(ComputeDirectionalShadow(visible, 1, 0, 1, {}, 256, 0));
}

TEST_F(Shadows, ALampDrawsTheCastersOfOneFaceAlsoUnseenOnes) {
  auto lamp = AddLight(LightType::Point, {0, 0, -4});
  AddBox({30, 0, 0});
  Look();
  EXPECT_FALSE(GetShadowCasterBounds(visible, 0));
  AddBox({0, 0, -8});
  AddBox({0, 0, -9})->castsShadows = false;
  AddBox({4, 0, -4});
  Look();
  // Joins the boxes at z -8 and x 4, half a unit to each side; the one that casts no shadow would
  // have stretched it to z -9.5.
  EXPECT_EQ(GetShadowCasterBounds(visible, 0), Bounds::FromMinMax({-0.5f, -0.5f, -8.5f}, {4.5f, 0.5f, -3.5f}));
  // Face 5 looks along -z from the lamp, so the box at x 4 is outside it and one draw remains.
  const ShadowSplit back = *ComputePointShadow(visible, 0, 5, 2);
  EXPECT_LT(Clip(back, {0, 1, -8}).y, 0);
  context.DrawShadows({&visible, 0, back});
  context.Submit();
  const auto draws = context.GetSubmitted()->Find<command::DrawMesh>();
  ASSERT_EQ(draws.size(), 1u);
  EXPECT_EQ(std::pair(draws[0]->pass, draws[0]->matrix.GetPosition().z), std::pair(1, -8.0f));

  lamp->type = LightType::Spot;
  lamp->spotAngle = 90;
  Look();
  // Seen from the lamp the point is (10, 5, 10), and half of 90 degrees has a tangent of 1, so x
  // is 10 / 10 and y is 5 / 10.
  EXPECT_LT(Distance(Clip(*ComputeSpotShadow(visible, 0), {10, 5, 6}), {1, 0.5f, 1}), 1e-3);
}

TEST_F(Shadows, AnObjectIsToldTheLightsThatReachItByTheMap) {
  AddLight(LightType::Directional, {});
  for (float z : {5.0f, 20.0f}) AddLight(LightType::Point, {5, 0, z})->range = 3;
  AddBox({5, 0, 22});
  Look();
  // Translates visible light indices: -1 leaves the sun out, and the lamp at z 20, two units from
  // the box, becomes 7. The lamp at z 5 does not reach the box.
  visible.lightIndexMap = {-1, 4, 7};
  context.DrawRenderers(visible, {.perObjectData = PerObjectData::LightIndices});
  context.Submit();
  ShaderValues told;
  for (auto* global : context.GetSubmitted()->Find<command::SetGlobal>()) told.Set(global->id, global->value);
  EXPECT_EQ(told.Get<Vector4>("engine_LightData").x, 1);
  EXPECT_EQ(told.Get<Vector4>("engine_LightIndices0").x, 7);
}

TEST(ColorGrading, NeutralSettingsChangeNothingAndOthersPullTheRightWay) {
  EXPECT_EQ(ColorGrading::GetWhiteBalance(0, 0), (Vector3{1, 1, 1}));
  const Vector3 warm = ColorGrading::GetWhiteBalance(50, 0), magenta = ColorGrading::GetWhiteBalance(0, 50);
  EXPECT_TRUE(warm.x > 1 && warm.z < 1);
  EXPECT_TRUE(magenta.x > 1 && magenta.y < 1 && magenta.z > 1);
  const Vector4 neutral{1, 1, 1, 0};
  const auto plain = ColorGrading::PrepareLiftGammaGain(neutral, neutral, neutral);
  EXPECT_LT(plain.lift.XYZ().Magnitude() + Distance(plain.gamma.XYZ(), neutral.XYZ()) +
                Distance(plain.gain.XYZ(), neutral.XYZ()),
            1e-5);
  // A w of 1 is expected to give a gamma of 1 / (1 + 1) = 0.5, and a w of 0.5 a gain of 1 + 0.5 =
  // 1.5.
  const auto bright = ColorGrading::PrepareLiftGammaGain({1, 0, 0, 0}, {1, 1, 1, 1}, {1, 1, 1, 0.5f});
  EXPECT_TRUE(bright.lift.x > 0 && bright.lift.y < 0);
  EXPECT_NEAR(bright.gamma.x, 0.5, 1e-5);
  EXPECT_NEAR(bright.gain.x, 1.5, 1e-5);
}

}  // namespace
}  // namespace rt
