#include "engine/device/Screen.h"
#include "engine/scene/Camera.h"
#include "engine/scene/SceneManager.h"

using namespace rt;

class CameraTest : public testing::Test {
 protected:
  CameraTest() {
    SceneManager::Reset();
    Screen::Get().width = 800;
    Screen::Get().height = 400;
  }
  ~CameraTest() override {
    SceneManager::Reset();
    Screen::Get() = Screen();
  }
  static Ref<Camera> Make(const char* name) { return New<SceneObject>(name)->AddComponent<Camera>(); }
  static void ExpectNear(Vector3 a, Vector3 b, float tolerance = 1e-3f) {
    EXPECT_LT(Distance(a, b), tolerance) << fmt::format("({}, {}, {}) for ({}, {}, {})", a.x, a.y, a.z, b.x, b.y, b.z);
  }
};

TEST_F(CameraTest, ConvertsBetweenWorldAndScreen) {
  Ref<Camera> camera = Make("eye");
  camera->GetTransform()->SetPosition({0, 0, -10});
  camera->fieldOfView = 90;
  // At a distance of 10 it sees 20 units from bottom to top.
  ExpectNear(camera->WorldToScreenPoint({0, 0, 0}), {400, 200, 10});
  ExpectNear(camera->WorldToScreenPoint({10, 10, 0}), {600, 400, 10});
  ExpectNear(camera->ScreenToWorldPoint({600, 400, 10}), {10, 10, 0});
  ExpectNear(camera->ScreenToWorldPoint({600, 400, 0}), {0, 0, -10});
  Ray ray = camera->ScreenPointToRay({400, 400});
  ExpectNear(ray.direction, Vector3{0, 1, 1}.Normalized(), 1e-5f);
  ExpectNear(ray.origin, {0, 0.3f, -9.7f});

  camera->isOrthographic = true;
  camera->rect = {0.5f, 0, 0.5f, 1};
  ExpectNear(camera->WorldToScreenPoint({0, 5, 3}), {600, 400, 13});
  ExpectNear(camera->ScreenPointToRay({800, 200}).GetPoint(0.7f), {5, 0, -9});

  // Also turned, moved and with a target of its own.
  camera->isOrthographic = false;
  camera->targetTexture = New<RenderTexture>(100, 50);
  camera->GetTransform()->SetPositionAndRotation({3, -2, 5}, Quaternion::Euler(20, 130, 10));
  Vector3 point = camera->GetTransform()->TransformPoint({1, 2, 30});
  ExpectNear(camera->ScreenToWorldPoint(camera->WorldToScreenPoint(point)), point);
  EXPECT_EQ(camera->GetPixelRect(), (Rect{50, 0, 50, 50}));
}

TEST_F(CameraTest, MatricesStayAsSetUntilReset) {
  Ref<Camera> camera = Make("eye");
  Matrix4x4 own = Matrix4x4::Ortho(0, 100, 0, 50, 0, 10), usual = camera->GetProjectionMatrix();
  camera->SetProjectionMatrix(own);
  camera->SetWorldToCameraMatrix(Matrix4x4::Identity());
  ExpectNear(camera->WorldToViewportPoint({50, 50, -4}), {0.5f, 1, 4});
  ExpectNear(camera->ViewportToWorldPoint({0.5f, 1, 4}), {50, 50, -4});
  camera->ResetProjectionMatrix();
  EXPECT_EQ(camera->GetProjectionMatrix(), usual);
}

TEST_F(CameraTest, AreFoundByDepthAndTag) {
  Ref<Camera> back = Make("back"), front = Make("front"), same = Make("same");
  front->depth = 5;
  EXPECT_EQ(Camera::GetAll(), (std::vector{back, same, front}));
  EXPECT_FALSE(Camera::GetMain());
  front->GetSceneObject()->SetTag(Camera::kMainTag);
  same->GetSceneObject()->SetTag(Camera::kMainTag);
  EXPECT_EQ(Camera::GetMain(), front);
  front->GetSceneObject()->SetActive(false);
  EXPECT_EQ(Camera::GetMain(), same);
  same->DestroyImmediate();
  EXPECT_FALSE(Camera::GetMain());
  EXPECT_EQ(Camera::GetAll(), std::vector{back});
}
