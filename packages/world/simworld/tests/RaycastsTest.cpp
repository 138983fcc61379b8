#include "engine/device/Displays.h"
#include "world/simworld/camera/CameraManProcessor.h"
#include "world/simworld/camera/PlaneUtil.h"
#include "world/simworld/camera/RayIntersections.h"
#include "world/simworld/camera/RaycastUtil.h"
#include "world/simworld/drag/EntityHoverSignalHelper.h"
#include "world/simworld/tests/TouchedWorld.h"

namespace Kestrum::Nimbo::SimWorld {
namespace {

using rt::New;
using rt::Ref;
using Names = std::vector<std::string>;

struct RaycastsInTheWorld : testing::Test, Test::TouchedWorld {
  static Ref<SWEntity> Make(const char* name, float y, EntityRaycastPriority priority, int offset = 0) {
    auto entity = MakeAsleep(name, {0, y, 0});
    entity->entityConf->raycastPriority = priority;
    entity->entityConf->priorityOffset = offset;
    return Wake(entity);
  }
  static Names NamesOf(const RaycastUtil::Results& results) {
    Names names;
    for (const auto& result : results)
      names.push_back(result.Entity ? result.Entity->GetName() : result.HitInfo.collider->GetName() + "!");
    return names;
  }
  const rt::Ray down{{0, 9, 0}, {0, -1, 0}};
};

TEST_F(RaycastsInTheWorld, RankByLayerThenOffsetThenDistance) {
  using enum EntityRaycastPriority;
  Make("near", 6, Normal);
  Make("far", 4, Normal);
  Make("lifted", 2, Normal, 1);
  Make("sunk", 7, Normal, INT32_MIN);
  Make("high", 0, High);
  auto wall = New<rt::SceneObject>("wall");
  wall->SetLayer(12);
  wall->GetTransform()->SetPosition({0, 8, 0});
  wall->AddComponent<rt::BoxCollider>();

  RaycastUtil::Results results;
  RaycastUtil::CastByPriorityAll(down, results);
  const Names ranks = {"high", "lifted", "near", "far", "sunk"};
  EXPECT_EQ(NamesOf(results), ranks);
  EXPECT_EQ(RaycastUtil::CastByPriority(down).Entity->GetName(), "high");
  EXPECT_FALSE(RaycastUtil::CastByPriority({{3, 9, 0}, {0, -1, 0}}).Entity);
  // What is in the list stays there; things without an entity come last.
  RaycastUtil::CastByPriorityAll(down, results, [](const Ref<SWEntity>& entity, const rt::RayHit&) { return !entity; });
  Names more = ranks;
  more.push_back("wall!");
  EXPECT_EQ(NamesOf(results), more);

  Names asked;
  EXPECT_TRUE(RaycastUtil::CastByPriorityAdvance(down, [&](const Ref<SWEntity>& entity, const rt::RayHit&) {
    asked.push_back(entity->GetName());
    // A checker may cast too.
    return RaycastUtil::CastByPriority(down).Entity && entity->GetName() == "lifted";
  }));
  EXPECT_EQ(asked, (Names{"high", "lifted"}));
  EXPECT_TRUE(RaycastUtil::CastByPriorityAdvanceUI(
      PixelOf(0, 0), [](const Ref<SWEntity>& entity, const rt::RayHit&) { return entity->GetName() == "high"; }));

  rt::RayHit hit;
  EXPECT_TRUE(RaycastUtil::NormalCast(down, hit));
  EXPECT_EQ(hit.collider->GetName(), "wall");
  EXPECT_FALSE(RaycastUtil::NormalCast({{0, 40, 0}, {0, -1, 0}}, hit));
  EXPECT_TRUE(RaycastUtil::NormalCast({{0, 40, 0}, {0, -1, 0}}, hit, 50));
}

TEST_F(RaycastsInTheWorld, ACasterHasAWidth) {
  auto toy = Make("toy", 0, EntityRaycastPriority::Normal);
  const rt::Ray beside{{0.8f, 9, 0}, {0, -1, 0}};
  auto sphere = New<SphereCaster>();
  sphere->radius = 0.4f;
  auto capsule = New<CapsuleCaster>();
  capsule->radius = 0.1f;
  capsule->pt2Offset = {-0.5f, 0, 0};
  EXPECT_FALSE(RaycastUtil::CastByPriority(beside).Entity);
  EXPECT_EQ(RaycastUtil::CastByPriority(Ref<IPhysicsCaster>(sphere), beside).Entity, toy);
  EXPECT_EQ(RaycastUtil::CastByPriority(Ref<IPhysicsCaster>(capsule), beside).Entity, toy);

  auto box = New<BoxCaster>();
  box->halfExtent = {0.1f, 0.1f, 0.4f};
  box->orientation = {1, 0, 0};
  const Ref<IPhysicsCaster> caster = box;
  EXPECT_THROW(RaycastUtil::CastByPriority(caster, beside), rt::InvalidOperationException);
  box->Prepare(toy->GetTransform());
  EXPECT_EQ(RaycastUtil::CastByPriority(caster, beside).Entity, toy);
  EXPECT_THROW(RaycastUtil::CastByPriority(caster, beside), rt::InvalidOperationException);
  box->orientation = {0, 0, 1};
  box->Prepare(toy->GetTransform());
  EXPECT_FALSE(RaycastUtil::CastByPriority(caster, beside).Entity);
}

TEST_F(RaycastsInTheWorld, PointersLookThroughTheCameraOfTheirPanel) {
  auto plain = New<rt::SceneObject>("plain");
  plain->AddComponent<rt::BoxCollider>();
  auto found = [&](rt::Vector2 point) {
    auto pointer = New<rt::PointerEventData>(rt::EventSystem::GetCurrent());
    pointer->position = point;
    std::vector<rt::RaycastResult> results;
    camera->GetComponent<SimWorldRaycaster>()->Raycast(pointer, results);
    return results.size() == 1 ? results[0].object->GetName() : "";
  };
  EXPECT_EQ(found({100, 100}), "plain") << "a thing without an entity";
  EXPECT_EQ(found({201, 100}), "");
  camera->SetEnabled(false);
  EXPECT_EQ(found({100, 100}), "") << "in a picture that nobody sees";
  camera->SetEnabled(true);
  camera->SetPixelRect({120, 0, 80, 200});
  EXPECT_EQ(found({100, 100}), "");
  EXPECT_EQ(found({160, 100}), "plain");
  camera->SetPixelRect({0, 0, 200, 200});

  rt::Displays::Get().areas = {{0, 0, 200, 200}, {200, 0, 200, 200}};
  EXPECT_EQ(found({100, 100}), "plain");
  EXPECT_EQ(found({300, 100}), "") << "on the other panel";
  camera->targetDisplay = 1;
  EXPECT_EQ(found({300, 100}), "plain");
  EXPECT_EQ(found({100, 100}), "");

  // The panel is twice as wide as the picture, which lies in its middle.
  using rt::Vector3;
  rt::Displays::Get() = {};
  rt::Displays::Get().systemSize = rt::Vector2Int{800, 400};
  rt::Displays::Get().areas = {{0, 0, 800, 400}, {800, 0, 400, 400}};
  EXPECT_EQ(SimWorldRaycaster::RelativeMouseAtScaled({50, 60}), Vector3(50, 60, 0));
  EXPECT_EQ(SimWorldRaycaster::RelativeMouseAtScaled({310, 50}), Vector3(20, 100, 1));
  EXPECT_EQ(SimWorldRaycaster::RelativeMouseAtScaled({-110, 50}), Vector3(-110, 50, 0));
}

TEST_F(RaycastsInTheWorld, CamerasAreKnownByTheirTags) {
  SimWorldMan::RegisterProcessor<CameraManProcessor>();
  auto cameras = CameraManProcessor::GetInstance();
  auto side = New<rt::SceneObject>("side")->AddComponent<rt::Camera>();
  auto entry = side->GetSceneObject()->AddComponent<RegisterCamera>();
  entry->cameraTag = "authored";
  entry->Setup("side");
  EXPECT_THROW(entry->Setup("side"), rt::InvalidOperationException);
  EXPECT_THROW(cameras->Register("side", camera), rt::ArgumentException);
  EXPECT_THROW(cameras->Register("none", nullptr), rt::ArgumentNullException);
  EXPECT_EQ(cameras->GetCamera("side", true), side);
  EXPECT_EQ(cameras->GetCamera("", true), camera);
  EXPECT_FALSE(cameras->GetCamera("other", false));
  cameras->Unregister("side", camera);
  EXPECT_TRUE(log.Contains("tag:side和cam和已注册的信息不匹配"));
  EXPECT_EQ(cameras->GetCamera("side", false), side);

  // That of the next room waits until this one goes.
  auto next = New<rt::SceneObject>("next");
  next->SetActive(false);
  next->AddComponent<rt::Camera>();
  auto waiting = next->AddComponent<RegisterCamera>();
  waiting->cameraTag = "side";
  waiting->setupOnAwake = true;
  next->SetActive(true);
  side->GetSceneObject()->DestroyImmediate();
  EXPECT_EQ(cameras->GetCamera("side", false), next->GetComponent<rt::Camera>());
  next->DestroyImmediate();
  EXPECT_TRUE(cameras->GetCamera("side", false).IsNull());
  EXPECT_EQ(log.Lines(rt::LogType::Exception), Names());
}

TEST_F(RaycastsInTheWorld, RaysEnterAndLeaveShapes) {
  using rt::Vector3;
  auto box = New<rt::SceneObject>("box")->AddComponent<rt::BoxCollider>();
  auto ball = New<rt::SceneObject>("ball")->AddComponent<rt::SphereCollider>();
  ball->SetRadius(1);
  ball->GetTransform()->SetLocalScale(Vector3::One() * 2);
  RaycastUtil::IntersectInfo info;
  EXPECT_TRUE(RaycastUtil::TryIntersectBox({{-5, 0, 0}, {1, 0, 0}}, box, info));
  EXPECT_TRUE(info.Near == Vector3(-0.5f, 0, 0) && info.NearNormal == Vector3(-1, 0, 0));
  EXPECT_TRUE(info.Far == Vector3(0.5f, 0, 0) && info.FarNormal == Vector3(-1, 0, 0));
  EXPECT_FALSE(RaycastUtil::TryIntersectBox({{-5, 1, 0}, {1, 0, 0}}, box, info));
  EXPECT_EQ(info.Far, Vector3());
  EXPECT_TRUE(RaycastUtil::TryIntersectSphere({{}, {1, 0, 0}}, ball, info));
  EXPECT_TRUE(info.Near == Vector3(2, 0, 0) && info.Far == info.Near && info.FarNormal == Vector3(-1, 0, 0));
  EXPECT_FALSE(RaycastUtil::TryIntersectSphere({{-5, 2.5f, 0}, {1, 0, 0}}, ball, info));
  // A flat board that leans at 45 degrees is met where it is, and not where its bounds begin.
  box->SetSize({4, 0, 4});
  box->GetTransform()->SetRotation(rt::Quaternion::Euler(0, 0, 45));
  EXPECT_TRUE(RaycastUtil::TryIntersectBox({{-5, 1, 0}, {1, 0, 0}}, box, info));
  EXPECT_LT(rt::Distance(info.Near, {1, 1, 0}) + rt::Distance(info.NearNormal, Vector3(-1, 1, 0).Normalized()), 1e-5f);
  box->GetTransform()->SetRotation(rt::Quaternion::Identity());

  const rt::Ray down{{0, 10, 0}, {0, -1, 0}}, up{{0, 10, 0}, {0, 1, 0}}, along{{0, 10, 0}, {1, 0, 0}};
  EXPECT_EQ(PlaneUtil::GetDistanceToPlane(down, box->GetTransform()), 10);
  EXPECT_EQ(PlaneUtil::GetDistanceToPlane(up, {}, {0, 1, 0}), -10);
  EXPECT_EQ(PlaneUtil::GetPointToPlane(up, {}, {0, 1, 0}), Vector3());
  EXPECT_EQ(PlaneUtil::GetDistanceToPlane(along, {}, {0, 1, 0}), rt::Physics::kEndless);
  EXPECT_EQ(PlaneUtil::GetDistanceToPlane(down, rt::Plane{{0, 1, 0}, 4}), 6);
}

TEST(HoverTopics, NameTheEntityThenTheOther) {
  using Helper = EntityHoverSignalHelper;
  const std::pair<std::string, std::string> cases[] = {
      {std::string(Helper::BuildHoverOverTopic(42, 7)), "OnHoverOver/2a/7"},
      {std::string(Helper::BuildHoverStayTopic(42)), "OnHoverStay/2a/+"},
      {std::string(Helper::BuildHoverEndTopic()), "OnHoverEnd/+/+"},
      {std::string(Helper::BuildBeingHoverOveredTopic(7, 42)), "OnBeingHoverOvered/7/2a"},
      {std::string(Helper::BuildBeingHoverStayedTopic()), "OnBeingHoverStayed/+/+"},
      {std::string(Helper::BuildBeingHoverEndedTopic(7, 42)), "OnBeingHoverEnded/7/2a"},
  };
  for (const auto& [topic, end] : cases) EXPECT_EQ(topic, "SimWorld/EntityEvent/Common/" + end);
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld
