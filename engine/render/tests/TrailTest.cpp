/*
 * Draws a trail and then a line through the whole loop and reads single pixels back. The camera
 * looks along -x with z to the right, so in the orthographic part a world point lands on pixel x =
 * 32 + 8z, y = 32 + 8y. Scene, render loop and screen size are shared state, so they are reset at
 * the end.
 */
#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/render/Camera.h"
#include "engine/render/LineRenderer.h"
#include "engine/render/RenderPipeline.h"
#include "engine/render/TrailRenderer.h"
#include "engine/scene/SceneManager.h"
#include "tests/support/TestLoop.h"

namespace rt {

TEST(TrailTest, IsDrawnBehindItsObjectTowardsTheCameraAndFades) {
  TestLoop loop;
  Screen::Get().width = Screen::Get().height = 64;
  auto camera = New<SceneObject>("eye")->AddComponent<Camera>();
  camera->GetTransform()->SetPosition({5, 0, 0});
  camera->GetTransform()->LookAt(Vector3());
  camera->SetIsOrthographic(true);
  camera->SetOrthographicSize(4);  // eight pixels to a unit
  camera->SetClearFlags(CameraClear::SolidColor);
  camera->SetBackgroundColor(Color::Black());
  auto trail = New<SceneObject>("comet")->AddComponent<TrailRenderer>();
  trail->time = 0.6f;
  trail->startWidth = 2;
  trail->endWidth = 0;
  trail->startColor = trail->endColor = {1, 0, 0, 1};
  GraphicsDevice::Get();
  for (float z : {-4, -2, 0, 2}) {
    trail->GetTransform()->SetPosition({0, 0, z});
    loop.Step(0.25);
  }
  auto isRed = [](int x, int y) {
    return GraphicsDevice::Get().ReadPixels(TargetId::CameraTarget()).pixels[y * 64 + x] == Color32{255, 0, 0, 255};
  };
  // The head is at pixel 48 and 16 pixels wide, so row 37 is still red near it. The first point,
  // 0.75 seconds old by now, has outlived the 0.6.
  EXPECT_TRUE(isRed(46, 37) && isRed(24, 32));
  EXPECT_FALSE(isRed(24, 37)) << "narrow at its end";
  EXPECT_FALSE(isRed(10, 32)) << "too long ago";
  loop.Pass(1);
  EXPECT_FALSE(isRed(46, 32));

  auto line = New<SceneObject>("line")->AddComponent<LineRenderer>();
  line->GetTransform()->SetPosition({0, 2, 0});
  line->positions = {{0, 0, -3}, {0, 0, 0}, {0, 0, 3}};
  line->startColor = line->endColor = {1, 0, 0, 1};
  loop.Step();
  EXPECT_TRUE(isRed(10, 32) && isRed(54, 32) && !isRed(10, 48));
  // Positions now count from the object at y 2, hence row 48; without its last point the line ends
  // at pixel 32.
  line->useWorldSpace = false;
  line->positions.pop_back();
  loop.Step();
  EXPECT_TRUE(isRed(10, 48) && !isRed(54, 48) && !isRed(10, 32));
  line->useWorldSpace = true;
  line->positions = {{0, 3, -3}, {0, -3, 0}, {0, 3, 0}, {0, 3, 3}};
  loop.Step();
  // The pixel's centre is 3.5 pixels, or 0.44 units, beside the upright piece at z 0.
  EXPECT_TRUE(isRed(35, 16)) << "as wide as ever beside a sharp bend";
  // Builds a staircase along y = z: pixel (35, 35) lies on it, (35, 28) about 0.62 units off.
  line->positions = {{0, -2, -2}};
  for (int i = 0; i < 100; ++i)
    line->positions.push_back(line->positions.back() + Vector3{0, i % 2 * 0.08f, (i + 1) % 2 * 0.08f});
  loop.Step();
  EXPECT_NE(isRed(35, 35), isRed(35, 28)) << "no wider where a slow hand has drawn it in tiny steps";

  line->SetSharedMaterial(New<Material>(Shader::Find("Solid/Color")));
  line->GetSharedMaterial()->SetColor({1, 0, 0, 1});
  camera->SetIsOrthographic(false);
  // The lines start 2 units in front of the camera; two run to a depth of 45, the third stands
  // upright.
  for (const Vector3 end : {Vector3{-40, -1, 0}, {-40, -1.5f, 0}, {3, 1, 0}}) {
    line->positions = {{3, -1, 0}, end};
    loop.Step();
    EXPECT_TRUE(isRed(32, 12)) << "a material that is seen from the front alone, and a line into the distance";
  }
  SceneManager::Reset();
  RenderLoop::Reset();
  Screen::Get() = Screen();
}

}  // namespace rt
