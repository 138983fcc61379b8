#include "engine/scene/content/Copy.h"
#include "engine/tasks/Time.h"
#include "rendering/tundri/groups/TundriBoneGroup.h"
#include "rendering/tundri/groups/TundriGroup.h"
#include "rendering/tundri/tests/FurFixture.h"

namespace {

namespace Old = Kestrum::Tundri;
using rt::Vector3;

rt::Ref<rt::Transform> AddChild(const rt::Ref<rt::Transform>& parent, Vector3 position) {
  const rt::Ref<rt::Transform> child = rt::New<rt::SceneObject>("child")->GetTransform();
  child->SetParent(parent);
  child->SetLocalPosition(position);
  return child;
}

// A floor of two triangles, twice its mesh's size, that one bone moves; and a strand at (0, 0, 1) on the second.
class StrandGroup : public test::FurFixture {
 protected:
  StrandGroup() {
    const auto skin = rt::New<rt::SceneObject>("skin")->AddComponent<rt::SkinnedMeshRenderer>();
    skin->GetTransform()->SetLocalScale({2, 2, 2});
    bone = AddChild(skin->GetTransform(), {});
    skin->bones = {bone};
    skin->mesh = rt::New<rt::Mesh>();
    skin->mesh->boneWeights.assign(4, {{}, {1}});
    skin->mesh->bindPoses = {rt::Matrix4x4::Identity()};
    skin->mesh->SetVertices(std::vector<Vector3>{{-1, 0, -1}, {-1, 0, 1}, {1, 0, -1}, {1, 0, 1}});
    skin->mesh->SetTriangles(Ints{0, 1, 2, 2, 1, 3});
    group->SetAttacher(skin->GetSceneObject()->AddComponent<Old::TundriAttacher>());
    const auto renderer = Add(MakeBlade(), {0, 0, 1}, rt::New<rt::Material>(rt::Shader::Find("Tundri/Strand")));
    renderer->GetTransform()->SetParent(group->GetTransform());
    strand = renderer->GetSceneObject()->AddComponent<Old::Tundri>();
  }
  float Step() {
    loop.Step();
    return strand->Mat->GetFloat("_TundriStrength");
  }

  rt::Ref<Old::TundriGroup> group = rt::New<rt::SceneObject>("group")->AddComponent<Old::TundriGroup>();
  rt::Ref<rt::Transform> bone;
  rt::Ref<Old::Tundri> strand;
};

TEST_F(StrandGroup, ABoundStrandFollowsTheSkinAndAnUnboundOneStays) {
  bone->SetPosition({0, 1, 0});
  Step();
  EXPECT_EQ(strand->GetTransform()->GetPosition(), (Vector3{0, 0, 1}));
  group->PrecomputeTundri();
  EXPECT_EQ(strand->AttachIndex, 1);
  bone->SetPositionAndRotation({3, 1, 0}, rt::Quaternion::Euler(0, 90, 0));
  Step();
  EXPECT_LT(Distance(strand->GetTransform()->GetPosition(), {4, 0, 0}), 1e-4);

  rt::DestroyImmediate(group->GetAttacher());
  group->GetColliders().push_back({4, 0.5f, 0, 1});
  Step();
  EXPECT_EQ(strand->Mixer, 0);
  EXPECT_TRUE(group->GetColliders().empty());
}

TEST_F(StrandGroup, TheWaveRunsAtTheSpeedOfTheFastestZone) {
  const float start = rt::kPi + 5 * 1.5f;
  EXPECT_NEAR(Step(), std::sin(start), 1e-4);
  const float step = float(rt::Time::GetDeltaTime()) * 2;
  group->GetSpeeds() = {{0, 0, 2, 1}, {0, 1, 3, 1}, {5, 0, 9, 1}};
  EXPECT_NEAR(Step(), std::sin(start + step), 1e-4);
  EXPECT_NEAR(Step(), std::sin(start + 4 * step), 1e-4);
  EXPECT_NEAR(Step(), std::sin(start + 5 * step), 1e-4);
}

TEST_F(StrandGroup, LeansAwayFromAColliderOnScreenAndRecovers) {
  camera->SetFieldOfView(25);
  group->SetStrength(0);
  group->GetColliders().push_back({0.25f, 0.5f, 1, 1});
  const float lean = Step(), seconds = float(rt::Time::GetDeltaTime());
  EXPECT_FLOAT_EQ(strand->Mixer, 0.75f);
  EXPECT_NEAR(lean, 0.75f * -2 * seconds * 4, 1e-5);
  for (float time = 0; time < 1; time += seconds) {
    group->GetColliders().push_back({-0.25f, 0.5f, 1, 1});
    Step();
  }
  const Picture pressed = Draw();
  EXPECT_GT(Seen(pressed, {0.26f, 0.93f, 1}).g, 0.9f);
  EXPECT_LT(Seen(pressed, {0, 0.93f, 1}).g, 0.1f);
  for (float time = 0; time < 0.8f; time += seconds) Step();
  EXPECT_GT(Seen(Draw(), {0, 0.93f, 1}).g, 0.9f);
}

// A root at (0, 5, 0) with bones 1 and 2 units along its x.
class BoneGroup : public testing::Test {
 protected:
  BoneGroup() {
    root->GetSceneObject()->AddComponent<Old::BaseTundri>();
    group = object->AddComponent<Old::TundriBoneGroup>();
  }
  ~BoneGroup() override { rt::SceneManager::Reset(); }
  Vector3 Step() {
    loop.Step();
    const Vector3 way = tip->GetPosition() - root->GetPosition();
    EXPECT_NEAR(way.Magnitude(), 2, 1e-4);
    return way;
  }
  // Returns how far, at most, the tip leaves the plane in which it starts to swing.
  float Stray() {
    const Vector3 across = Cross(Step(), Vector3::Right()).Normalized();
    float most = 0;
    for (int i = 0; i < 60; ++i) most = std::max(most, std::abs(Dot(Step(), across)));
    return most;
  }

  rt::TestLoop loop;
  rt::Ref<rt::SceneObject> object = rt::New<rt::SceneObject>("group");
  rt::Ref<rt::Transform> root = AddChild(object->GetTransform(), {0, 5, 0}), middle = AddChild(root, {1, 0, 0}),
                         tip = AddChild(middle, {1, 0, 0});
  rt::Ref<Old::TundriBoneGroup> group;
};

TEST_F(BoneGroup, SwingsInOnePlaneUntilChanceTurnsIt) {
  group->SetStrength(10);
  EXPECT_LT(Stray(), 0.02f);
  group->SetRandomSpeed(20);
  group->SetPressReduceSpeed(30);
  EXPECT_GT(Stray(), 0.2f);
}

TEST_F(BoneGroup, KeepsItsPoseWhenThePlantTurnsAndGivesWayWhereItIsTouched) {
  group->SetStrength(0);
  group->SetEnabled(false);
  tip->SetLocalEulerAngles({20, 30, 40});
  group->SetEnabled(true);
  for (float turn : {0, 90}) {
    object->GetTransform()->SetEulerAngles({0, turn, 0});
    Step();
    EXPECT_LT(Angle(tip->GetRotation(), object->GetTransform()->GetRotation() * rt::Quaternion::Euler(20, 30, 40)), 1);
  }
  object->GetTransform()->SetEulerAngles({});
  for (int i = 0; i < 60; ++i) {
    group->GetColliders().push_back({2, 5.1f, 0, 0.3f});
    Step();
  }
  EXPECT_LT(Step().y, -1);
}

TEST_F(BoneGroup, BendsAwayFromAColliderMostAtTheTipAndRecovers) {
  group->SetStrength(0);
  EXPECT_LT(Distance(Step(), {2, 0, 0}), 1e-4);
  for (int i = 0; i < 120; ++i) {
    group->GetColliders().push_back({0, 5.5f, 0, 1});
    Step();
  }
  const auto copy = rt::Copy(object);
  copy->SetActive(false);
  EXPECT_EQ(copy->GetComponentsInChildren<rt::Transform>(true).back()->GetLocalPosition(), Vector3::Right());
  // Half of the press strength of 2, times x to the fourth.
  EXPECT_LT(Distance(middle->GetPosition() - root->GetPosition(), Vector3{1, -1, 0}.Normalized()), 0.02);
  EXPECT_LT(Distance(tip->GetPosition() - root->GetPosition(), Vector3{2, -16, 0}.Normalized() * 2), 0.02);
  EXPECT_LT(Distance(tip->GetRight(), (tip->GetPosition() - middle->GetPosition()).Normalized()), 0.02);
  EXPECT_EQ(middle->GetRotation(), rt::Quaternion::Identity());
  for (int i = 0; i < 40; ++i) Step();
  EXPECT_LT(Distance(Step(), {2, 0, 0}), 1e-4);
}

}  // namespace
