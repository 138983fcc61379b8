#include "engine/graphics/MeshShapes.h"
#include "engine/scene/content/Copy.h"
#include "play/jelly-softbody/JellySoftbody.h"
#include "tests/support/Allocations.h"
#include "tests/support/Scenery.h"

namespace Tovu::Nimbo::Softbody {
namespace {

using rt::Vector3;
using JellyTest = test::Scenery;

TEST_F(JellyTest, TheTopLagsBehindAndReturnsExactlyToRest) {
  using enum JellySoftbody::CodeMode;
  for (const auto& [mode, boneCount] : {std::pair(Loop, 2), {Job, 2}, {Job, 100}}) {
    const auto object = rt::New<rt::SceneObject>("jelly");
    const auto renderer = object->AddComponent<rt::SkinnedMeshRenderer>();
    renderer->SetSharedMaterial(MakeMaterial({1, 0, 0, 1}));
    renderer->mesh = rt::MakeCube();
    for (const Vector3 vertex : renderer->mesh->GetVertices())
      renderer->mesh->boneWeights.push_back({{vertex.y > 0}, {1}});
    for (int i = 0; i < boneCount; ++i) {
      const auto bone = renderer->bones.emplace_back(rt::New<rt::SceneObject>("bone")->GetTransform());
      bone->SetParent(object->GetTransform());
      bone->SetLocalPosition({0, i == 0 ? -0.5f : 0.5f, 0});
      renderer->mesh->bindPoses.push_back(bone->GetWorldToLocalMatrix());
    }
    const auto jelly = object->AddComponent<JellySoftbody>();
    JellySoftbody::StaticType().FindField("_codeMode")->Set(jelly.Get(), mode);
    jelly->SetRenderer(renderer);
    jelly->GetCustoms() = {{.index = 1, .intensity = 2, .threshold = 0.1f}, {.index = 1}};
    jelly->FillBones();
    object->GetTransform()->SetPosition({-1, 0, 0});
    loop.Pass(0.1);
    object->GetTransform()->SetPosition({});
    const int64_t allocations = test_support::CountAllocations();
    jelly->UpdateSoftbody();
    if (boneCount == 2) EXPECT_EQ(test_support::CountAllocations(), allocations);
    const auto foot = renderer->bones[0], top = renderer->bones[1];
    EXPECT_NEAR(top->GetLocalPosition().x, mode == Job ? -0.2f : -0.1f, 1e-4f);
    EXPECT_NEAR(foot->GetLocalPosition().x, 0, 1e-6f);
    jelly->StopSimulation();
    loop.Pass(0.1);
    EXPECT_LT(top->GetLocalPosition().x, -0.09f);
    const auto copy = rt::Copy(object);
    EXPECT_EQ(copy->GetTransform()->GetChild(1)->GetLocalPosition(), Vector3(0, 0.5f, 0));
    copy->DestroyImmediate();
    jelly->StartSimulation();
    for (bool shown : {false, true}) {
      object->SetActive(shown);
      jelly->UpdateSoftbody();
    }
    loop.Pass(2);
    EXPECT_EQ(top->GetLocalPosition(), Vector3(0, 0.5f, 0));
    object->DestroyImmediate();
  }
}

TEST_F(JellyTest, NewSettingsDoNotMoveTheRestOfWhatWobbles) {
  const auto object = rt::New<rt::SceneObject>("jelly");
  const auto renderer = object->AddComponent<rt::SkinnedMeshRenderer>();
  renderer->mesh = rt::MakeCube();
  renderer->mesh->bindPoses = {rt::Matrix4x4::Identity()};
  const auto root = rt::New<rt::SceneObject>("root")->GetTransform();
  root->SetParent(object->GetTransform());
  root->SetLocalPosition({0, -0.5f, 0});
  const auto bone = rt::New<rt::SceneObject>("bone")->GetTransform();
  bone->SetParent(root, false);
  bone->SetLocalPosition({0, 0.5f, 0});
  renderer->bones = {bone};
  const auto jelly = object->AddComponent<JellySoftbody>();
  jelly->SetRenderer(renderer);
  for (const bool isShown : {false, true}) object->SetActive(isShown);  // It finds the renderer's bones.
  loop.Pass(0.1);
  EXPECT_EQ(bone->GetLocalPosition(), Vector3(0, 0.5f, 0));
  for (const Vector3 rest : {Vector3(0, 0.5f, 0), {0, 0.25f, 0}}) {
    bone->SetLocalPosition(rest);
    jelly->ApplyProperties();
    for (int push = 0; push < 5; ++push) {
      object->GetTransform()->Translate({1, 0, 0});
      loop.Pass(0.05);
      EXPECT_NE(bone->GetLocalPosition(), rest);
      for (int call = 0; call < 2; ++call) jelly->ApplyProperties();
    }
    loop.Pass(2);
    EXPECT_EQ(bone->GetLocalPosition(), rest);
  }
}

TEST_F(JellyTest, AWobbleIsSeen) {
  const auto renderer = rt::New<rt::SceneObject>("jelly")->AddComponent<rt::SkinnedMeshRenderer>();
  renderer->SetSharedMaterial(MakeMaterial({1, 0, 0, 1}));
  renderer->mesh = rt::MakeQuad();
  renderer->mesh->boneWeights.assign(4, {{0}, {1}});
  renderer->mesh->bindPoses = {rt::Matrix4x4::Identity()};
  renderer->bones = {rt::New<rt::SceneObject>("bone")->GetTransform()};
  renderer->bones[0]->SetParent(renderer->GetTransform());
  const rt::Image still = Look("jelly-still");
  const auto jelly = renderer->GetSceneObject()->AddComponent<JellySoftbody>();
  jelly->SetRenderer(renderer);
  jelly->FillBones();
  renderer->GetTransform()->SetPosition({1, 0, 0});
  jelly->ApplyProperties();
  renderer->GetTransform()->SetPosition({});
  jelly->UpdateSoftbody();
  EXPECT_FALSE(Look("jelly-wobbling").pixels == still.pixels);
  jelly->ResumeOriginal();
  EXPECT_TRUE(Look("jelly-still").pixels == still.pixels);
}

}  // namespace
}  // namespace Tovu::Nimbo::Softbody
