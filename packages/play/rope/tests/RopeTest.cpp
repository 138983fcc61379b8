#include "engine/core/Describe.h"
#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/render/RenderPipeline.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/tasks/Threads.h"
#include "play/rope/RopeDrawers.h"
#include "tests/support/Allocations.h"
#include "tests/support/ColorPictures.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Nimbo::Rope {

// Moves its object as late in the frame as a game can.
struct LateMover : rt::Behaviour {
  RT_OBJECT(LateMover)
  void OnLateFrame() override { GetTransform()->Translate({0.1f, 0, 0}); }
};
RT_CLASS(LateMover, RT_BASES(rt::Behaviour));

namespace {

using rt::Ref;
using rt::Vector3;

struct RopeTest : testing::Test {
  rt::TestLoop loop;
  Ref<VerletRope> rope = Add<VerletRope>();
  ~RopeTest() {
    rt::SceneManager::Reset();
    rt::RenderLoop::Reset();
    rt::Screen::Get() = rt::Screen();
  }

  static Ref<rt::Transform> At(Vector3 position) {
    auto place = rt::New<rt::SceneObject>("thing")->GetTransform();
    place->SetPosition(position);
    return place;
  }
  template <class T>
  static Ref<T> Add(Vector3 position = {}) {
    return At(position)->GetSceneObject()->template AddComponent<T>();
  }
  void LayOut(Vector3 start, Vector3 step, int count = 30) {
    std::vector<Vector3> points;
    for (int i = 0; i < count; ++i) points.push_back(start + step * float(i));
    rope->CreateRope(points);
  }
  template <class Drawer>
  Ref<Drawer> Draw() {
    auto drawer = Add<Drawer>({7, 7, 7});
    drawer->rope = rope;
    drawer->holder = drawer->GetSceneObject();
    return drawer;
  }
};

TEST_F(RopeTest, ComesAlongWhenItsHookIsMovedWhileItIsHidden) {
  auto hook = At({0, 5, 0});
  rope->AddAttachPoint({hook, AttachMode::AttachStart});
  LayOut({0, 5, 0}, {0, -0.12f, 0});
  loop.Pass(0.2);
  rope->GetSceneObject()->SetActive(false);
  hook->SetPosition({100, 5, 0});
  rope->segmentLength = 40;
  rope->GetSceneObject()->SetActive(true);
  for (int frame = 0; frame < 5; ++frame, loop.Step())
    EXPECT_LT(Distance(rope->GetPosition(1), {100, 5 - 39 * 0.12f, 0}), 0.1f) << frame;
}

TEST_F(RopeTest, HangsStillWhereItIsPutRightAfterItWasMadeCopiedOrShown) {
  Ref<rt::SceneObject> swing = rope->GetSceneObject();
  rope->AddAttachPoint({swing->GetTransform()});
  const auto expectStill = [&](const char* after) {
    swing->GetTransform()->Translate({20, 0, 0});
    for (int frame = 0; frame < 60; ++frame) {
      loop.Step();
      const Vector3 end = swing->GetComponent<VerletRope>()->GetPosition(1) - swing->GetTransform()->GetPosition();
      ASSERT_LT(Distance(end, {0, -29 * 0.12f, 0}), 0.2f) << after << " " << frame;
    }
  };
  expectStill("made");
  swing = rt::Copy(swing);
  swing->GetComponent<VerletRope>()->GetPosition(1);
  expectStill("copied");
  for (const bool isShown : {false, true}) swing->SetActive(isShown);
  expectStill("shown");
}

TEST_F(RopeTest, IsNotThrownAboutWhenItsFigureTurnsRoundOrJumps) {
  const auto figure = At({0, 5, 0}), hook = At({0.5f, 5, 0});
  hook->SetParent(figure);
  rope->AddAttachPoint({hook});
  loop.Pass(0.1);
  for (int turn = 0; turn < 2; ++turn) {
    figure->SetLocalScale({turn ? 1.0f : -1.0f, 1, 1});
    figure->Translate({20.0f * float(turn), 0, 0});
    for (int frame = 0; frame < 60; ++frame, loop.Step())
      ASSERT_LT(Distance(rope->GetPosition(1), hook->GetPosition() - Vector3{0, 29 * 0.12f, 0}), 2) << frame;
  }
}

TEST_F(RopeTest, ATailSwingsUpBehindAFigureThatRuns) {
  const auto figure = At({0, 5, 0});
  rope->segmentLength = 12;
  rope->ropeSegLen = 0.1f;
  rope->AddAttachPoint({figure});
  float highest = -9;
  for (int frame = 0; frame < 30; ++frame, loop.Step(1.0 / 30)) {
    figure->Translate({4.0f / 30, 0, 0});
    highest = std::max(highest, rope->GetPosition(1).y);
  }
  EXPECT_GT(highest, 4.95f);
}

TEST_F(RopeTest, HangsStillWhateverPullsItOrIsInItsWay) {
  Add<rt::SphereCollider>({0.6f, 1, 0})->GetTransform()->SetLocalScale(Vector3::One() * 0.6f);
  Add<rt::BoxCollider>({8, 1, 0})->SetSize({1, 0.1f, 1});
  for (const auto& [place, width, forces] : {std::tuple(-1.2f, 2.4f, Vector3{0, -9.8f, 0}),
                                             {7.7f, 0, {0, -9.8f, 0}},
                                             {20, 0, {0, 5, 0}},
                                             {20, 2, {3, -9.8f, 0}}}) {
    rope = Add<VerletRope>();
    rope->isEnableCollision = true;
    rope->worldForces = forces;
    rope->AddAttachPoint({At({place, 1.5f, 0})});
    if (width > 0) rope->AddAttachPoint({At({place + width, 1.5f, 0}), AttachMode::AttachEnd});
    std::vector<Vector3> points;
    for (int i = 0; i < 30; ++i) points.push_back(rope->GetPositionByIndex(i));
    loop.Pass(1);
    for (int i = 0; i < 30; ++i)
      EXPECT_LT(Distance(rope->GetPositionByIndex(i), points[i]), 0.15f) << place << " " << i;
  }
}

TEST_F(RopeTest, HangsAtItsLengthFollowsItsHookAndFallsWithoutIt) {
  auto hook = At({0, 5, 0});
  LayOut(hook->GetPosition(), {0, -0.11f, 0});
  rope->AddAttachPoint({hook});
  loop.Pass(5);
  EXPECT_LT(Distance(rope->GetPosition(1), {0, 5 - 29 * 0.12f, 0}), 0.2f);
  hook->SetPosition({0.1f, 5, 0});
  loop.Pass(0.1);
  EXPECT_EQ(rope->GetPosition(0), hook->GetPosition());
  EXPECT_THROW(rope->GetAttachPoint(1), rt::ArgumentOutOfRangeException);
  for (const int points : {60, 10, 30}) {
    rope->segmentLength = points;
    loop.Pass(5);
    EXPECT_LT(Distance(rope->GetPosition(1), {0.1f, 5 - float(points - 1) * 0.12f, 0}), 0.4f) << points;
  }
  rope->RemoveAttachPoint({hook});
  loop.Pass(1);
  EXPECT_LT(rope->GetPosition(0).y, 2);
}

TEST_F(RopeTest, UnfoldsAfterItsHookWentStraightUpOrDownOrItGotShorter) {
  const auto hook = At({0, 5, 0});
  rope->AddAttachPoint({hook});
  rope->CreateRope(30, {0, 5, 0});
  for (const auto& [way, piece] : {std::pair(-4.0f, 0.12f), {4, 0.12f}, {0, 0.06f}}) {
    hook->Translate({0, way, 0});
    rope->ropeSegLen = piece;
    loop.Pass(12);
    EXPECT_NEAR(hook->GetPosition().y - rope->GetPosition(1).y, 29 * piece, 0.1f) << way;
  }
}

TEST_F(RopeTest, SharesOfItsLengthNamePoints) {
  LayOut({}, {1, 0, 0});
  EXPECT_EQ(rope->GetPosition(0.5f).x, 14.5f);
  EXPECT_EQ(rope->GetPosition(3).x, 29);
  EXPECT_EQ(std::tuple(rope->GetIndex(-1), rope->GetIndex(0.5f), rope->GetIndex(0.999f)), std::tuple(0, 15, 29));
  EXPECT_EQ(rope->GetPositionByIndex(30), Vector3());
  rt::LogCapture log;
  rope->CreateRope(0);
  rope->AddAttachPoint({At({}), AttachMode::AttachEnd});
  rope->Simulate(1);
  rope->GetPosition(0.5f);
  EXPECT_EQ(log.Lines(), std::vector<std::string>{"点的列表不能为空"});
}

TEST_F(RopeTest, LiesOnTheGroundWhereItIsTooLong) {
  const auto ground = Add<rt::BoxCollider>({0, -5, 0});
  ground->SetSize({50, 10, 50});
  rope->isEnableCollision = true;
  const auto isAboveGround = [&] {
    loop.Step(1.0 / 30);
    for (int i = 0; i < rope->segmentLength; ++i)
      if (rope->GetPositionByIndex(i).y < 0.05f) return false;
    return true;
  };
  const auto hook = At({0, 2.2f, 0});
  hook->SetParent(ground->GetTransform());
  rope->AddAttachPoint({hook});
  for (int frame = 0; frame < 200; ++frame) {
    EXPECT_TRUE(isAboveGround()) << "It is jerked and swung, frame " << frame;
    hook->SetPosition({1.5f * std::cos(float(frame) * 0.03f), 2.2f, 0});
  }
  rope->GetSceneObject()->SetActive(false);
  hook->SetPosition({9, 1, 0});
  rope->GetSceneObject()->SetActive(true);
  EXPECT_TRUE(isAboveGround()) << "it is shown again where it has less room";
  rope->segmentLength = 40;
  EXPECT_TRUE(isAboveGround()) << "it has grown";
  rope->CreateRope(30, {0, 1, 0});
  EXPECT_TRUE(isAboveGround());
  rope = Add<VerletRope>();
  rope->isEnableCollision = true;
  rope->AddAttachPoint({At({5, 0, 0})});
  loop.Pass(1);
  EXPECT_GT(rope->GetPosition(1).y, 0.05f) << "It is tied to the ground.";
  rope = Add<VerletRope>();
  rope->isEnableCollision = true;
  rope->AddAttachPoint({At({-1, 1, 0})});
  rope->AddAttachPoint({At({1, 1, 0}), AttachMode::AttachEnd});
  EXPECT_TRUE(isAboveGround()) << "between two hooks";
  Add<rt::SphereCollider>({0, 9, 0})->GetTransform()->SetLocalScale(Vector3::One() * 0.5f);
  rope = Add<VerletRope>();
  rope->isEnableCollision = true;
  rope->AddAttachPoint({At({-1, 9.5f, 0})});
  rope->AddAttachPoint({At({1, 9.5f, 0}), AttachMode::AttachEnd});
  EXPECT_LT(rope->GetPosition(0.5f).y, 8.5f) << "It hangs below what is between its hooks.";
  Add<rt::SphereCollider>({20, 0.6f, 0})->GetTransform()->SetLocalScale(Vector3::One() * 1.2f);
  rope = Add<VerletRope>();
  rope->isEnableCollision = true;
  rope->AddAttachPoint({At({19.5f, 2, 0})});
  for (int i = 0; i < rope->segmentLength; ++i)
    EXPECT_GT(Distance(rope->GetPositionByIndex(i), {20, 0.6f, 0}), 0.65f) << "It goes down beside a ball, " << i;
}

TEST_F(RopeTest, HangsBesideAShelfAndStaysUnderOneWhenItsHookMovesWhileItIsHidden) {
  Add<rt::BoxCollider>({0, -0.5f, 0})->SetSize({50, 1, 50});
  Add<rt::BoxCollider>({0.5f, 1, 0})->SetSize({1.2f, 0.1f, 1});
  rope->isEnableCollision = true;
  const auto hook = At({0.9f, 2, 0});
  rope->AddAttachPoint({hook});
  const auto getLongest = [&] {
    float longest = 0;
    for (int i = 1; i < rope->segmentLength; ++i)
      longest = std::max(longest, Distance(rope->GetPositionByIndex(i), rope->GetPositionByIndex(i - 1)));
    return longest;
  };
  EXPECT_LT(getLongest(), 0.13f);
  EXPECT_LT(rope->GetPosition(1).y, 0.3f);
  hook->SetPosition({1.2f, 0.1f, 0});
  LayOut(hook->GetPosition(), {-0.12f, 0, 0}, 12);
  loop.Pass(0.1);
  rope->GetSceneObject()->SetActive(false);
  hook->Translate({0, 0.03f, 0});
  rope->GetSceneObject()->SetActive(true);
  EXPECT_LT(getLongest(), 0.13f);
  EXPECT_LT(rope->GetPosition(1).x, 0);
}

TEST_F(RopeTest, IsNotTornByTheBallThatItIsTiedTo) {
  const auto ball = Add<rt::SphereCollider>({0, 2, 0});
  rope->isEnableCollision = true;
  rope->AddAttachPoint({ball->GetTransform()});
  float longest = 0;
  for (int frame = 0; frame < 200; ++frame) {
    ball->GetTransform()->SetPosition({1.5f * std::sin(float(frame) * 0.04f), 2, 0});
    loop.Step();
    for (int i = 1; i < 30; ++i)
      longest = std::max(longest, Distance(rope->GetPositionByIndex(i), rope->GetPositionByIndex(i - 1)));
  }
  EXPECT_LT(longest, 0.25f);
}

TEST_F(RopeTest, HangsFromWhereItIsMade) {
  rope->CreateRope(20, {0, 5, 0});
  rope->AddAttachPoint({At({0, 5, 0})});
  loop.Pass(2);
  EXPECT_NEAR(rope->GetPositionByIndex(19).y, 5 - 19 * rope->ropeSegLen, 0.2f);

  rope = Add<VerletRope>();
  rope->CreateRope(20, {0, 5, 0});
  rope->AddAttachPoint({At({0, 5, 0})});
  rope->AddAttachPoint({At({1, 5, 0}), AttachMode::AttachEnd});
  rope->ropeSegLen = 0.15f;
  const float middle = rope->GetPosition(0.5f).y;
  EXPECT_LT(middle, 3.8f);
  for (int frame = 0; frame < 60; ++frame, loop.Step()) ASSERT_NEAR(rope->GetPosition(0.5f).y, middle, 0.1f) << frame;

  // One that comes with its hooks hangs still from the first frame on.
  const VerletRopeAttach start{At({30, 5, 0})};
  std::vector<std::vector<VerletRopeAttach>> hooks{{start}, {{start.controlPoint, AttachMode::AttachEnd}}};
  for (const Vector3 way : {Vector3{3, 0, 0}, {-1, 0.5f, 1}, {0, -1.5f, 0}, {0, 0, 0}, {0, 3.48f, 0}})
    hooks.push_back({start, {At(start.controlPoint->GetPosition() + way), AttachMode::AttachEnd}});
  for (size_t i = 0; i < hooks.size(); ++i) {
    const auto swing = rt::New<rt::SceneObject>("swing");
    swing->SetActive(false);
    rope = swing->AddComponent<VerletRope>();
    for (const auto& hook : hooks[i]) rope->AddAttachPoint(hook);
    swing->SetActive(true);
    for (const float share : {0.25f, 0.5f}) {
      const Vector3 place = rope->GetPosition(share);
      for (int frame = 0; frame < 60; ++frame, loop.Step())
        ASSERT_LT(Distance(rope->GetPosition(share), place), 0.1f) << i << " " << frame;
    }
  }
}

TEST_F(RopeTest, WaterWeakensTheForcesBelowItsSurfaceOnly) {
  rope->worldForces = {0, -1, 0};
  auto water = rope->GetSceneObject()->AddComponent<UnderwaterDampingForce>();
  rope->AddForce(water);
  auto fallFrom = [&](float y) {
    rope->CreateRope(1, {0, y, 0});
    rope->Simulate(1);
    return y - rope->GetPositionByIndex(0).y;
  };
  EXPECT_EQ(fallFrom(3), 1);
  EXPECT_EQ(fallFrom(-0.25f), 0.75f);
  EXPECT_GT(fallFrom(-8), 0) << "deep water lifts nothing up";
  water->SetEnabled(false);
  EXPECT_EQ(fallFrom(-0.25f), 1);
}

TEST_F(RopeTest, TheTubeHasARingForEachPieceAndIsClosed) {
  rope->_updateMode = UpdateMode::Manual;
  LayOut({}, {1, 0, 0}, 11);
  auto drawer = Draw<VerletRopeMeshDrawer>();
  drawer->radius = 1;
  Ref<rt::Mesh> mesh;
  auto expectRings = [&](std::vector<float> places) {
    loop.Step();
    mesh = drawer->GetComponent<rt::MeshFilter>()->mesh;
    auto vertices = mesh->GetVertices();
    const int faces = drawer->segFaces;
    ASSERT_EQ(vertices.size(), places.size() * faces);
    for (size_t i = 0; i < vertices.size(); ++i) EXPECT_NEAR(vertices[i].x, places[i / faces], 1e-4f);
    float volume = 0;
    const auto& corners = mesh->GetAllIndices();
    auto corner = [&](size_t i) { return vertices[corners[i]] + Vector3::One(); };
    for (size_t i = 0; i < corners.size(); i += 3) volume += Dot(corner(i), Cross(corner(i + 1), corner(i + 2))) / 6;
    EXPECT_NEAR(volume, faces * std::sin(2 * rt::kPi / faces) / 2 * (places.back() - places[0]), 1e-2f);
  };
  drawer->length = 0.5f;
  drawer->startPoint = At({0.005f, 0, 0});
  drawer->endPoint = At({12, 0, 0});
  expectRings({0, 2, 4, 5});
  drawer->length = 0.4f;
  drawer->segFaces = 8;  // as many vertices as before
  drawer->reverseFill = true;
  drawer->UVFill = 10;
  expectRings({0, 2, 4});
  EXPECT_EQ(mesh->GetUVs(0)[2], (rt::Vector2{0.25f, 4}));
  drawer->length = 2;
  drawer->startPoint->SetPosition({-1, 0, 0});
  expectRings({-1, 0, 2, 4, 6, 8, 10, 12});

  drawer->isOnlyApplyStartRotation = drawer->isOnlyApplyEndRotation = true;
  loop.Step();
  for (const int end : {0, 7 * drawer->segFaces})
    EXPECT_LT(std::abs(mesh->GetVertices()[end + 2].z), 1e-4f) << "the rings at both ends face along z now";
  for (const auto& [faces, length] : {std::pair{2, 1.0f}, {8, 1.0f}, {8, 0.0f}}) {
    std::tie(drawer->segFaces, drawer->length) = std::pair(faces, length);
    loop.Step();
    EXPECT_EQ(mesh->GetVertexCount() > 0, faces > 2 && length > 0);
  }
  drawer->DestroyImmediate();
  loop.Step();
  EXPECT_FALSE(mesh);
}

TEST_F(RopeTest, TheTubeIsAsThickBehindAFold) {
  rope->_updateMode = UpdateMode::Manual;
  const float y = -0.1f;
  const std::vector<Vector3> points{{}, {-1, y, 0}, {0, y, 0}, {-1, y, 0}, {-2, y, 0}, {-3, y, 0}};
  rope->CreateRope(points);
  const auto drawer = Draw<VerletRopeMeshDrawer>();
  loop.Step();
  const auto vertices = drawer->GetComponent<rt::MeshFilter>()->mesh->GetVertices();
  for (int i = 30; i < 36; ++i) EXPECT_NEAR(vertices[i].x, -3, 0.01f);
}

TEST_F(RopeTest, LiesAroundABallIsSeenThereAndAllocatesNothing) {
  auto ball = Add<rt::SphereCollider>();
  ball->GetTransform()->SetLocalScale(Vector3::One() * 2);
  rope->isEnableCollision = true;
  std::vector<Vector3> arch;
  for (int i = 0; i <= 20; ++i)
    arch.push_back({-1.6f * std::cos(i * rt::kPi / 20), 0.2f + std::sin(i * rt::kPi / 20), 0});
  rope->CreateRope(arch);
  rope->ropeSegLen = 0.2f;
  // A little below its ends, which does not take it off the ball.
  rope->AddAttachPoint({At({-1.6f, -0.1f, 0})});
  rope->AddAttachPoint({At({1.6f, -0.1f, 0}), AttachMode::AttachEnd});
  auto tube = Draw<VerletRopeMeshDrawer>();
  // It hangs on something stretched and turned, which does not count for it.
  auto figure = At({});
  figure->SetParent(ball->GetTransform());
  figure->SetLocalScale({1, 0.6f, 1});
  figure->SetEulerAngles({0, 0, 40});
  tube->GetTransform()->SetParent(figure);
  tube->resolution = 20;
  tube->radius = 0.1f;
  tube->ropeMaterial = tube->ropeSectionMaterial = rt::New<rt::Material>(rt::Shader::Find("Solid/Color"));
  tube->ropeMaterial->SetColor({1, 0, 0, 1});
  auto line = Draw<VerletRopeLineDrawer>();
  loop.Pass(5);
  float nearest = 9;
  for (int i = 0; i < 21; ++i) nearest = std::min(nearest, rope->GetPositionByIndex(i).Magnitude());
  EXPECT_NEAR(nearest, 1.1f, 1e-3f);
  EXPECT_GT(rope->GetPosition(0.5f).y, 1);
  auto ribbon = line->GetComponent<rt::LineRenderer>();
  ASSERT_EQ(ribbon->positions.size(), 21u);
  EXPECT_EQ(ribbon->positions[7], rope->GetPositionByIndex(7));
  ribbon->startWidth = ribbon->endWidth = 0.3f;

  const int64_t before = test_support::CountAllocations();
  loop.Pass(0.1);
  EXPECT_NEAR(tube->GetComponent<rt::MeshRenderer>()->GetBounds().extents.x, 1.9f, 0.2f);
  EXPECT_EQ(test_support::CountAllocations(), before);

  rt::Screen::Get().width = rt::Screen::Get().height = 256;
  auto camera = Add<rt::Camera>({0, 0, -5});
  camera->SetIsOrthographic(true);
  camera->SetOrthographicSize(2);
  camera->SetClearFlags(rt::CameraClear::SolidColor);
  camera->SetBackgroundColor(rt::Color::Black());
  rt::GraphicsDevice::Get();
  tube->ropeMaterial = rt::New<rt::Material>(rt::Shader::Find("Solid/Color"));
  tube->ropeMaterial->SetColor({0, 1, 0, 1});
  loop.Step();
  test::Picture image(rt::TargetId::CameraTarget(), "rope");
  auto above = [&](float way) { return image.pixels[int(128 + 64 * (rope->GetPosition(0.5f).y + way)) * 256 + 128]; };
  EXPECT_EQ(above(0), (rt::Color32{0, 255, 0, 255})) << "It has got another colour.";
  EXPECT_EQ(above(0.13f), (rt::Color32{255, 255, 255, 255}));
  EXPECT_EQ(above(-0.5f), (rt::Color32{0, 0, 0, 255}));
}

TEST_F(RopeTest, ARopeThatIsHiddenIsNotDrawnAlsoByAHolderElsewhere) {
  LayOut({5, 5, 0}, {0.12f, 0, 0});
  const auto line = rope->GetSceneObject()->AddComponent<VerletRopeLineDrawer>();
  const auto tube = Draw<VerletRopeMeshDrawer>();
  line->rope = rope;
  line->holder = rt::New<rt::SceneObject>("holder");
  const auto isDrawn = [&] {
    loop.Step();
    return std::pair(!line->holder->GetComponent<rt::LineRenderer>()->positions.empty(),
                     tube->GetComponent<rt::MeshFilter>()->mesh->GetVertexCount() > 0);
  };
  for (const bool isShown : {true, false, true}) {
    rope->GetSceneObject()->SetActive(isShown);
    EXPECT_EQ(isDrawn(), std::pair(isShown, isShown));
  }
  const auto copy = rt::Copy(tube);  // which has drawn nothing yet
  EXPECT_FALSE(copy->GetComponent<rt::MeshFilter>()->mesh);
  copy->GetSceneObject()->DestroyImmediate();
  rope->GetSceneObject()->DestroyImmediate();
  EXPECT_EQ(isDrawn(), std::pair(false, false));
}

TEST_F(RopeTest, IsDrawnUpToAHookThatIsMovedLateInTheFrame) {
  const auto line = Draw<VerletRopeLineDrawer>();
  const auto start = Add<LateMover>({0, 5, 0}), end = Add<LateMover>({1, 5, 0});
  rope->AddAttachPoint({start->GetTransform()});
  rope->AddAttachPoint({end->GetTransform(), AttachMode::AttachEnd});
  loop.Pass(0.1);
  const auto& points = line->GetComponent<rt::LineRenderer>()->positions;
  EXPECT_EQ(points.front(), start->GetTransform()->GetPosition());
  EXPECT_EQ(points.back(), end->GetTransform()->GetPosition());
  EXPECT_EQ(line->GetTransform()->GetPosition(), Vector3(7, 7, 7)) << "it may be the rope's own object";
}

TEST_F(RopeTest, TheLineHasAsManyPointsAsTheRopeAlsoAfterItGrewOrShrank) {
  LayOut({5, 5, 0}, {0.12f, 0, 0});
  const auto line = Draw<VerletRopeLineDrawer>();
  for (const int count : {40, 10}) {
    rope->segmentLength = count;
    for (int frame = 0; frame < 3; ++frame) {
      loop.Step();
      const auto& points = line->GetComponent<rt::LineRenderer>()->positions;
      ASSERT_EQ(std::ssize(points), count);
      EXPECT_GT(points.back().x, 4);
    }
  }
}

}  // namespace
}  // namespace Kestrum::Nimbo::Rope
