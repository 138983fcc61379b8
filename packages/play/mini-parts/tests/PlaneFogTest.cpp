/*
 * Checks the fog by looking at it: a camera above the map renders a picture, and the blue value at
 * a place tells how much fog lies there. The single test carries its units, camera and cover from
 * one fog to its successors, so a later stage builds on what the earlier ones left behind.
 */
#include "play/mini-parts/PlaneFog.h"

#include "engine/graphics/MeshShapes.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "tests/support/ColorPictures.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace App::Main::TinyModule::PlaneFog {

TEST(PlaneFogTest, ClearsWhereItsUnitsStand) {
  rt::TestLoop loop;
  rt::LogCapture log;
  std::vector<rt::Ref<PlaneFogUnit>> units;
  auto addUnit = [&](float x, float z) {
    auto unit = units.emplace_back(rt::New<rt::SceneObject>("unit")->AddComponent<PlaneFogUnit>());
    unit->GetTransform()->SetPosition({100 + x, 0, z});
  };
  // The units stand at x -8, 0 and 8 and z -6, 2 and 10 from the middle of the map; i = 5 gives x
  // 8 and z 2.
  for (int i = 0; i < 9; ++i) addUnit(float(i % 3 * 8 - 8), float(i / 3 * 8 - 6));
  addUnit(500, 0);
  addUnit(16.5f, 0);  // outside, but reaching in
  auto fog = rt::New<rt::SceneObject>("fog")->AddComponent<PlaneFogManager>();
  fog->GetTransform()->SetPosition({100, 0, 0});
  fog->SetMapSize(16);
  fog->SetFogTextureWidth(128);
  fog->SetFogTextureHeight(128);
  fog->SetFogColor({0, 0, 1, 1});
  auto second = rt::New<rt::SceneObject>("second")->AddComponent<PlaneFogManager>();

  auto camera = test::MakeCamera(16);
  auto cover = test::Show(rt::MakeQuad(), rt::New<rt::Material>(rt::Shader::Find("PlaneFog/Cover")));
  cover->GetTransform()->SetLocalScale({32, 32, 1});
  cover->GetTransform()->SetPositionAndRotation({100, 0, 0}, rt::Quaternion::Euler(90, 0, 0));
  camera->GetTransform()->SetPositionAndRotation({100, 5, 0}, rt::Quaternion::Euler(90, 0, 0));
  loop.Pass(0.05);
  EXPECT_TRUE(!second && PlaneFogManager::GetInstance() == fog);
  EXPECT_EQ(log.Lines(), std::vector<std::string>{"同一时间只能存在一个 PlaneFogManager"});
  test::Picture picture = test::Look(camera, "fog");
  // Turns a place measured from the fog's middle into a share of the picture, which spans 32
  // units: x = -8 becomes 0.25. This holds only while the camera is over that middle.
  auto fogAt = [&](float x, float z) { return picture.ColorAt(x / 32 + 0.5f, z / 32 + 0.5f).b; };
  for (int i = 0; i < 9; ++i) {
    const float x = float(i % 3 * 8 - 8), z = float(i / 3 * 8 - 6);
    EXPECT_EQ(fogAt(x + 0.5f, z), 0);
    EXPECT_NEAR(fogAt(x + 2, z), 140, 25);
    EXPECT_EQ(fogAt(x, z + 3.2f), 255);
  }
  EXPECT_EQ(fogAt(15.9f, 0), 0);
  cover->GetTransform()->SetLocalScale({48, 32, 1});
  camera->GetTransform()->Translate({8, 0, 0});
  picture = test::Look(camera);
  // With the camera moved by 8, map places lose 8. The unit at 16.5 is only 0.5 away from 17, yet
  // the fog there is full, because the map ends at 16.
  EXPECT_TRUE(fogAt(15.9f - 8, 0) == 0 && fogAt(17 - 8, 0) == 255) << "what clears the map's edge ends there";
  camera->GetTransform()->Translate({-8, 0, 0});

  units[0]->SetEnabled(false);
  loop.Step();
  picture = test::Look(camera);
  EXPECT_EQ(fogAt(-8, -6), 255);
  fog->DestroyImmediate();
  EXPECT_FALSE(PlaneFogManager::GetInstance());
  EXPECT_EQ(test::Look(camera).Count('b'), 0);

  fog = rt::New<rt::SceneObject>("next")->AddComponent<PlaneFogManager>();
  fog->GetTransform()->SetPosition({100, 0, 0});
  fog->SetMapSize(16);
  fog->SetFogColor({0, 0, 1, 1});
  loop.Step();
  picture = test::Look(camera);
  // units[0] is still disabled, so its place stays under fog, while the other units clear the new
  // fog without being added again.
  EXPECT_TRUE(fogAt(0, -6) == 0 && fogAt(-8, -6) == 255) << "units outlast a fog";

  // The map begins again.
  rt::Destroy(fog->GetSceneObject());
  // Copied with no step since Destroy was called on the original, so the next picture shows
  // whether the fog was taken over without a gap.
  fog = rt::Copy(fog);
  loop.Step();
  picture = test::Look(camera);
  EXPECT_TRUE(fogAt(0, -6) == 0 && fogAt(-8, -6) == 255) << "no frame is without fog";
  rt::Destroy(fog->GetSceneObject());
  fog = rt::Copy(fog);
  fog->Hide();
  loop.Step();
  EXPECT_EQ(test::Look(camera).Count('b'), 0) << "the next fog knows what its game wants";
  fog->Show();
  picture = test::Look(camera);
  EXPECT_TRUE(fogAt(0, -6) == 0 && fogAt(-8, -6) == 255) << "shown between two frames";
  loop.Pass(0.05);
  EXPECT_EQ(PlaneFogManager::GetInstance(), fog);
  // Still the single line from `second`: a copy that follows a destroyed fog is not taken for a
  // rival.
  EXPECT_EQ(log.Lines().size(), 1u);

  const auto pond = test::Show(rt::MakeQuad(), test::Flat({0, 1, 0, 1}));
  pond->GetTransform()->SetPositionAndRotation({100, -0.1f, -13}, rt::Quaternion::Euler(90, 0, 0));
  camera->GetTransform()->SetPositionAndRotation({100, 10, -10}, rt::Quaternion::Euler(45, 0, 0));
  EXPECT_EQ(test::Look(camera).Count('g'), 0) << "a pond near the camera lies under the fog";
  for (float z : {-13.0f, -1.0f}) {
    pond->GetTransform()->SetPositionAndRotation({100, 1, z}, camera->GetTransform()->GetRotation());
    EXPECT_GT(test::Look(camera).Count('g'), 0) << "a name stands out of it, near and far";
  }
  rt::SceneManager::Reset();
}

}  // namespace App::Main::TinyModule::PlaneFog
