#include "engine/render/Camera.h"

#include <gtest/gtest.h>

#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsCapabilities.h"
#include "engine/scene/SceneManager.h"

namespace rt {
namespace {

class CameraTest : public testing::Test {
 protected:
  CameraTest() { Screen::Get() = {.width = 800, .height = 400}; }
  ~CameraTest() override {
    SceneManager::Reset();
    Screen::Get() = {};
    GraphicsCapabilities::Get() = {};
  }
  static void ExpectNear(Vector3 a, Vector3 b, float tolerance = 1e-3f) {
    EXPECT_LT(Distance(a, b), tolerance) << a.x << " " << a.y << " " << a.z;
  }
  Ref<Camera> camera = New<SceneObject>("eye")->AddComponent<Camera>();
};

TEST_F(CameraTest, LooksAlongItsForward) {
  camera->GetTransform()->SetPosition({0, 0, -10});
  ExpectNear(camera->WorldToScreenPoint({0, 0, 0}), {400, 200, 10});
  // 60 degrees high: tan 30 at distance 10.
  ExpectNear(camera->WorldToScreenPoint({0, 5.7735f, 0}), {400, 400, 10});
  EXPECT_GT(camera->WorldToScreenPoint({1, 0, 0}).x, 400);
  EXPECT_LT(camera->WorldToScreenPoint({0, 0, -20}).z, 0);

  camera->SetIsOrthographic(true);
  ExpectNear(camera->WorldToScreenPoint({10, 5, 90}), {800, 400, 100});
}

// Notes whether there is a main camera when it is created.
class Onlooker : public Component {
  RT_LOCAL_OBJECT(Onlooker, Component)
  bool seesCamera = false;

 protected:
  void OnCreated() override { seesCamera = bool(Camera::GetMain()); }
};

TEST_F(CameraTest, TheMainCameraIsThereForAllOfItsScene) {
  const auto scene = New<SceneObject>("scene");
  scene->SetActive(false);
  const auto onlooker = scene->AddComponent<Onlooker>();
  camera = New<SceneObject>("main")->AddComponent<Camera>();
  camera->GetSceneObject()->SetTag("MainCamera");
  camera->GetTransform()->SetParent(scene->GetTransform());
  scene->SetActive(true);
  EXPECT_TRUE(onlooker->seesCamera);
}

TEST_F(CameraTest, ScreenAndWorldGoBothWays) {
  camera->GetTransform()->SetPosition({1, 2, 3});
  camera->GetTransform()->SetEulerAngles({20, 130, 5});
  camera->GetTransform()->SetLocalScale({2, 3, 4});
  camera->SetRect({0.5f, 0, 0.5f, 1});
  for (bool orthographic : {false, true}) {
    camera->SetIsOrthographic(orthographic);
    for (Vector3 point : {Vector3{400, 0, 1}, {700, 300, 500}, {10, 399, 0.5f}}) {
      ExpectNear(camera->WorldToScreenPoint(camera->ScreenToWorldPoint(point)), point, 0.02f);
      Ray ray = camera->ScreenPointToRay(point);
      EXPECT_NEAR(ray.direction.Magnitude(), 1, 1e-5);
      Vector3 along = camera->WorldToScreenPoint(ray.GetPoint(20));
      ExpectNear({along.x, along.y, 0}, {point.x, point.y, 0}, 0.02f);
      EXPECT_NEAR(camera->WorldToScreenPoint(ray.origin).z, camera->GetNearClipPlane(), 1e-3);
    }
  }
}

TEST_F(CameraTest, ObliqueNearPlaneCutsWhereItIsPut) {
  // The plane through z = -5 of view space that looks away from the eye, tilted.
  Vector3 normal = Vector3{0, 0.6f, -0.8f};
  Vector4 plane{normal.x, normal.y, normal.z, -Dot(normal, Vector3{0, 0, -5})};
  Matrix4x4 oblique = camera->CalculateObliqueMatrix(plane);
  for (Vector3 on : {Vector3{0, 0, -5}, {3, 4, -2}}) {
    Vector4 clip = oblique * Vector4{on.x, on.y, on.z, 1};
    EXPECT_NEAR(clip.z / clip.w, -1, 1e-4);
  }
  Vector4 plain = camera->GetProjectionMatrix() * Vector4{1, 2, -9, 1}, cut = oblique * Vector4{1, 2, -9, 1};
  EXPECT_EQ(plain.x / plain.w, cut.x / cut.w);
}

TEST_F(CameraTest, ProjectionFollowsTheDevice) {
  auto depthOf = [&](float distance) {
    Vector4 clip = Camera::ToDeviceProjection(camera->GetProjectionMatrix(), true) * Vector4{0, 1, -distance, 1};
    return Vector2{clip.z / clip.w, clip.y};
  };
  EXPECT_NEAR(depthOf(0.3f).x, -1, 1e-4);
  GraphicsCapabilities::Get() = {.usesReversedDepth = true, .uvStartsAtTop = true};
  EXPECT_NEAR(depthOf(0.3f).x, 1, 1e-4);
  EXPECT_NEAR(depthOf(1000).x, 0, 1e-4);
  EXPECT_LT(depthOf(1).y, 0);
  EXPECT_GT(Camera::ToDeviceProjection(camera->GetProjectionMatrix(), false).At(1, 1), 0) << "the screen is not turned";
}

TEST_F(CameraTest, MainOneIsTaggedAndSeeing) {
  EXPECT_TRUE(Camera::GetMain().IsNull());
  camera->GetSceneObject()->SetTag("MainCamera");
  EXPECT_EQ(Camera::GetMain(), camera);
  auto first = New<SceneObject>("first")->AddComponent<Camera>();
  first->SetDepth(-1);
  EXPECT_EQ(Camera::GetAll(), (std::vector<Ref<Camera>>{first, camera}));
  camera->GetSceneObject()->SetActive(false);
  EXPECT_TRUE(Camera::GetMain().IsNull());
  EXPECT_EQ(Camera::GetAll().size(), 1u);
}

}  // namespace
}  // namespace rt
