/*
 * Tests a container that yields to balls, a tail that trails behind an object, and a page whose
 * corner folds over, mostly by the positions they give to transforms and lines, and in places by
 * rendered pictures. Containers are built on a worker thread and then advance through Simulate, so
 * the tests wait between the two. Tails advance with the steps of the fixture's loop, while the
 * paper changes directly in Reset and Update.
 */
#include "engine/graphics/MeshShapes.h"
#include "engine/render/LineRenderer.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/tween/Tweens.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/RectMask.h"
#include "engine/ui/UIImage.h"
#include "engine/ui/events/GraphicRaycaster.h"
#include "play/mini-parts/FlexContainerSimulator.h"
#include "play/mini-parts/LineRendererTrailExpansion.h"
#include "play/mini-parts/VirtualPaper2DUI.h"
#include "tests/support/ColorPictures.h"
#include "tests/support/TestLoop.h"

namespace App::Main::TinyModule {
namespace {

using rt::Ref;
using rt::Vector2;
using rt::Vector3;

struct ShapesTest : testing::Test {
  rt::TestLoop loop;
  ~ShapesTest() { rt::SceneManager::Reset(); }
  static Ref<rt::Transform> At(Vector3 position) {
    auto place = rt::New<rt::SceneObject>("thing")->GetTransform();
    place->SetPosition(position);
    return place;
  }
  static Ref<rt::LineRenderer> AddLine(Vector3 position = {}) {
    auto line = At(position)->GetSceneObject()->AddComponent<rt::LineRenderer>();
    line->startWidth = line->endWidth = 0.15f;
    return line;
  }
  // Intialize hands its work to another thread, so a test calls this before it reads the core or
  // simulates.
  void WaitForWorkers() {
    ASSERT_TRUE(loop.RunUntil([] { return rt::OutsideWork::GetCount() == 0; }));
  }
};

TEST_F(ShapesTest, AContainerBulgesWhereABallPressesAndReturns) {
  std::vector<FlexContainerSimulator::Config> ring;
  // Twelve anchors 30 degrees apart on a radius of 2: ring[0] is at (2, 0), ring[3] at (0, 2).
  // ring[6], at (-2, 0), has weight 0, which pins it.
  for (int i = 0; i < 12; ++i)
    ring.push_back({At({2 * std::cos(i * rt::kPi / 6), 2 * std::sin(i * rt::kPi / 6), 1}), i == 6 ? 0.0f : 1.0f, 0.5f});
  auto configs = ring;
  // The entry without a transform must be skipped and take no index, which the dynamics below
  // show: the 0.5 of ring[11] is found at 11, and not at 12.
  configs.insert(configs.begin(), {nullptr, 1, 1});
  auto ball = At({1.8f, 0, 0})->GetSceneObject()->AddComponent<rt::CircleCollider2D>();
  ball->GetTransform()->SetLocalScale({-1.6f, 1.6f, 1});  // it looks to the left
  FlexContainerSimulator bag(configs, {nullptr, ball});
  bag.SetOriginCompilance(0.01f);
  EXPECT_THROW(bag.Simulate(1), rt::InvalidOperationException);
  std::thread::id calledOn;
  bag.Intialize(1, [&] { calledOn = std::this_thread::get_id(); });
  WaitForWorkers();
  EXPECT_TRUE(calledOn != std::thread::id() && calledOn != std::this_thread::get_id());
  EXPECT_GT(bag.GetCore().vertices.GetLength(), 12);
  EXPECT_EQ(std::pair(bag.GetCore().dynamics[11], bag.GetCore().dynamics[12]), std::pair(0.5f, 1.0f));

  bag.Simulate(1.0f / 60);
  EXPECT_EQ(ring[0].trs->GetPosition().x, 2) << "no step before the timer is past its length";
  bag.Simulate(1);
  EXPECT_GT(ring[0].trs->GetPosition().x, 2.4f);
  EXPECT_EQ(ring[0].trs->GetPosition().z, 1);
  EXPECT_NEAR(ring[6].trs->GetPosition().x, -2, 1e-3f);
  ring[6].trs->SetPosition({-2.5f, 0, 1});
  bag.Simulate(0.5f);
  EXPECT_EQ(ring[6].trs->GetPosition().x, -2.5f) << "a pinned anchor goes where its game moves it";
  auto outline = AddLine();
  for (int i = 0; i <= 12; ++i) outline->positions.push_back(ring[i % 12].trs->GetPosition());
  test::Show(rt::MakeSphere(), test::Flat({1, 0, 0, 1}), {1.8f, 0, 0})
      ->GetTransform()
      ->SetLocalScale(Vector3::One() * 1.6f);
  test::Look(test::MakeCamera(3), "container");

  ball->SetEnabled(false);
  bag.Simulate(3);
  EXPECT_NEAR(ring[0].trs->GetPosition().x, 2, 0.05f);
}

TEST_F(ShapesTest, AContainerTakesAMeshAndMayEndWhileItIsBuilt) {
  auto base = At({10, 0, 0})->GetSceneObject()->AddComponent<rt::MeshFilter>();
  base->mesh = rt::New<rt::Mesh>();
  const std::vector<FlexContainerSimulator::Config> anchors{{At({10.4f, 0.6f, 0}), 0.25f, 1},
                                                            {At({10.6f, 0.4f, 0}), 0.25f, 1}};
  FlexContainerSimulator bag(anchors, {});
  EXPECT_THROW(bag.Intialize(base, nullptr), rt::ArgumentException);
  base->mesh = rt::MakeQuad();
  bag.Intialize(base, nullptr);
  WaitForWorkers();
  const auto core = bag.GetCore();
  // Both anchors are about 0.14 from the corner at (10.5, 0.5), their nearest one, so their weight
  // goes to that vertex and the other three keep 1.
  for (int i = 0; i < 4; ++i) EXPECT_EQ(core.dynamicWeights[i], (core.vertices[i] == Vector2{10.5f, 0.5f} ? 0.25f : 1));
  bag.Simulate(0.1f);
  EXPECT_EQ(anchors[0].trs->GetPosition(), anchors[1].trs->GetPosition());
  // Each simulator is destroyed right after Intialize returns, possibly with its work still under
  // way, which must do no harm.
  for (int i = 0; i < 20; ++i) FlexContainerSimulator(anchors, {}).Intialize(base, nullptr);
  std::atomic<int> stage = 0;
  bag.Intialize(base, [&] {
    stage = 1;
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    stage = bag.GetCore().vertices.GetLength();
  });
  while (stage == 0) std::this_thread::yield();
  // The loop above ends once the callback has begun, so Dispose normally comes during its sleep.
  // It has to wait for the callback: otherwise stage would still read 1 and not the quad's 4
  // vertices.
  bag.Dispose();
  EXPECT_EQ(stage, 4) << "what the callback uses may be freed after Dispose";
  WaitForWorkers();
  EXPECT_THROW(bag.Simulate(1), rt::InvalidOperationException);
}

// Points 1 and 2 are the same and the last lies 1e-6 from the first, so the outline has edges with
// no length or almost none, which must not push the anchors about.
TEST_F(ShapesTest, AContainerWhoseOutlineRepeatsPointsStaysAtRest) {
  const Vector3 outline[] = {{0, 0, 0}, {1, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {0, 1e-6f, 0}};
  std::vector<FlexContainerSimulator::Config> ring;
  for (Vector3 point : outline) ring.push_back({At(point), 1, 1});
  FlexContainerSimulator bag(ring, {});
  bag.Intialize(1, nullptr);
  WaitForWorkers();
  bag.Simulate(1);
  for (size_t i = 0; i < ring.size(); ++i) EXPECT_LT(Distance(ring[i].trs->GetPosition(), outline[i]), 0.02f) << i;
}

TEST_F(ShapesTest, AFinelyDividedContainerYieldsToABallAndComesToRest) {
  struct {
    int anchors;
    float radius;
    int samples;
  } const shapes[] = {{6, 1, 4},     {6, 4, 4},  {12, 2, 3},    {16, 4, 3},
                      {24, 0.5f, 0}, {24, 2, 1}, {36, 0.5f, 2}, {36, 4, 1}};
  for (auto [anchors, radius, samples] : shapes) {
    SCOPED_TRACE(fmt::format("{} anchors, radius {}, {} samples", anchors, radius, samples));
    std::vector<Vector3> outline;
    std::vector<FlexContainerSimulator::Config> ring;
    for (int i = 0; i < anchors; ++i) {
      const float angle = i * 2 * rt::kPi / anchors;
      outline.push_back({radius * std::cos(angle), radius * std::sin(angle), 0});
      ring.push_back({At(outline[i]), 1, 1});
    }
    auto farthest = [&] {
      float distance = 0;
      for (int i = 0; i < anchors; ++i) {
        const float moved = Distance(ring[i].trs->GetPosition(), outline[i]);
        // std::max would pass over a NaN here, as comparisons with it are false, so a broken
        // position is turned into infinity and fails the upper bounds.
        distance = std::isfinite(moved) ? std::max(distance, moved) : INFINITY;
      }
      return distance / radius;
    };
    auto ball = At({})->GetSceneObject()->AddComponent<rt::CircleCollider2D>();
    ball->radius = 0.4f * radius;
    FlexContainerSimulator bag(ring, {ball});
    bag.Intialize(samples, nullptr);
    WaitForWorkers();
    bag.Simulate(5);
    EXPECT_LT(farthest(), 0.01f) << "nothing presses on it";
    for (int frame = 0; frame < 60; ++frame) {
      // In the end the ball's centre is about 0.8 radii out, and with its own 0.4 it reaches 1.2,
      // about a fifth of the radius beyond the resting outline.
      ball->GetTransform()->SetPosition(Vector3{0.7f, 0.4f, 0} * (radius * float(frame) / 60));
      bag.Simulate(1.0f / 60);
    }
    bag.Simulate(2);
    EXPECT_GT(farthest(), 0.02f);
    EXPECT_LT(farthest(), 0.4f);
    const float pressed = farthest();
    bag.Simulate(1.0f / 60);
    EXPECT_NEAR(farthest(), pressed, 0.001f) << "it does not tremble";
    // The centre is now outside at 1.3 while the near side, at 0.9, still overlaps the resting
    // outline; such a ball must no longer push.
    ball->GetTransform()->SetPosition({1.3f * radius, 0, 0});
    bag.Simulate(5);
    EXPECT_LT(farthest(), 0.02f) << "a quick finger has torn the ball out";
    ball->DestroyImmediate();
  }
}

TEST_F(ShapesTest, ATailIsWithItsObjectAlsoWhenThatAppearsElsewhere) {
  auto line = AddLine();
  const auto fish = line->GetSceneObject();
  fish->AddComponent<LineRendererTrailExpansion>()->SetPositions({{}, {0, -1, 0}, {0, -2, 0}});
  loop.Step();
  fish->SetActive(false);
  fish->GetTransform()->SetPosition({50, 0, 0});
  fish->SetActive(true);
  // The first check comes before any step, so the tail must be in place as soon as the object is
  // active.
  for (int frame = 0; frame < 3; ++frame, loop.Step()) EXPECT_NEAR(line->positions.at(2).x, 50, 0.1f) << frame;
  line = rt::Copy(line);
  line->GetTransform()->SetPosition({-50, 0, 0});
  for (int frame = 0; frame < 3; ++frame) {
    loop.Step();
    EXPECT_NEAR(line->positions.at(2).x, -50, 0.1f) << "a copy that is then put elsewhere, " << frame;
  }
}

TEST_F(ShapesTest, ATailTrailsBehindItsObjectAndFindsItsShapeAgain) {
  auto line = AddLine({-1, 2, 0});
  auto tail = line->GetSceneObject()->AddComponent<LineRendererTrailExpansion>();
  tail->SetPositions({{}});
  loop.Step();
  EXPECT_TRUE(line->positions.empty());
  const std::vector<Vector3> rest{{}, {0, -1, 0}, {0, -2, 0}, {0, -3, 0}};
  tail->SetPositions(rest);
  for (int i = 0; i < 6; ++i) {
    loop.Step();
    line->GetTransform()->Translate({0.4f, 0, 0});
  }
  // The last move came after the last step, so the line has seen five of the six: -1 + 5 * 0.4 =
  // 1.
  EXPECT_NEAR(line->positions.at(0).x, 1, 1e-5f);
  EXPECT_LT(line->positions.at(3).x, 0.5f);
  EXPECT_EQ(test::Look(test::MakeCamera(3), "tail").At(0.66f, 0.82f), 'w');
  const auto fish = line->GetTransform();
  line->useWorldSpace = false;
  fish->SetRotation(rt::Quaternion::Euler(0, 0, 90));
  fish->SetLocalScale({2, 2, 2});
  loop.Pass(2);
  // Rest points are offsets in the world: the fish's turn and its scale of 2 must not change them,
  // though the line now stores local points.
  for (int i = 0; i < 4; ++i)
    EXPECT_LT(Distance(fish->TransformPoint(line->positions[i]), fish->GetPosition() + rest[i]), 0.01f);

  // Two points know no momentum: each step goes half of the way, and a frame has two steps.
  tail->SetPositions({{}, {0, -1, 0}});
  tail->SetIsDirty(true);
  loop.Step(0.001);
  fish->Translate({1, 0, 0}, rt::Space::World);
  loop.Step(1.0 / 30);
  // The fish moved by 1, so the point lags by 1, then 0.5, then 0.25 after the two steps.
  EXPECT_LT(Distance(fish->TransformPoint(line->positions.at(1)), fish->GetPosition() + Vector3{-0.25f, -1, 0}), 1e-5f);
}

TEST_F(ShapesTest, ATailStaysOnAnObjectThatATweenMovesAndIsNeverTooStiff) {
  auto line = AddLine();
  auto tail = line->GetSceneObject()->AddComponent<LineRendererTrailExpansion>();
  std::vector<Vector3> rest;
  for (int i = 0; i < 20; ++i) rest.push_back({0, -0.1f * float(i), 0});
  tail->SetPositions(rest);
  tail->SetAlpha(0);
  tail->SetFallBackWeight(0);
  loop.Step();
  rt::Tweens::Move(line->GetTransform(), {5, 0, 0}, 0.4f);
  for (int i = 0; i < 20; ++i) {
    loop.Step();
    // Holds only if the tail is updated after the tween has moved the object within the same step.
    EXPECT_EQ(line->positions[0], line->GetTransform()->GetPosition());
  }
  loop.Pass(10);
  for (int i = 1; i < 20; ++i) EXPECT_NEAR(Distance(line->positions[i], line->positions[i - 1]), 0.1f, 0.01f) << i;
}

TEST_F(ShapesTest, ThePapersCornerFollowsTheFingerWhileItsFrontStays) {
  auto under = [](const Ref<rt::Transform>& parent) {
    Ref<rt::RectTransform> rect = rt::New<rt::SceneObject>("rect")->AddComponent<rt::RectTransform>();
    rect->SetParent(parent, false);
    return rect;
  };
  auto canvas = under(nullptr);
  canvas->GetSceneObject()->AddComponent<rt::Canvas>()->SetMode(rt::CanvasMode::World);
  canvas->SetPosition({});
  VirtualPaper2DUI paper;
  for (auto* rect : {&paper.otherMask, &paper.root}) *rect = under(canvas);
  for (auto* rect : {&paper.other, &paper.otherShadow}) *rect = under(paper.otherMask);
  for (auto* rect : {&paper.bottomMask, &paper.topMask}) *rect = under(paper.root);
  for (auto* rect : {&paper.bottom, &paper.bottomShadow}) *rect = under(paper.bottomMask);
  for (auto* rect : {&paper.top, &paper.backMask}) *rect = under(paper.topMask);
  paper.topShadow = under(paper.top);
  for (auto* rect : {&paper.back, &paper.backShadow}) *rect = under(paper.backMask);
  paper.Reset({800, 600});
  // With a scale of zero, world positions all fall together; the fold must be worked out without
  // them, and the front is checked once the scale is back.
  canvas->SetLocalScale({});
  paper.Update({100, -200});
  canvas->SetLocalScale(Vector3::One());
  const auto front = paper.top->GetWorldCorners();
  const Vector3 corner{400, -300, 0};
  ASSERT_LT(Distance(front[3], corner), 0.01f);

  for (Vector2 finger : {Vector2{200, -300}, {0, -100}, {-100, -250}, {150, 0}, {-300, -280}}) {
    SCOPED_TRACE(fmt::format("{} {}", finger.x, finger.y));
    paper.Update(finger);
    const Vector3 tip = paper.root->TransformPoint({finger.x, finger.y, 0});
    EXPECT_LT(Distance(paper.backMask->GetWorldCorners()[2], tip), 1.5f);
    // A fold lies halfway between the corner and where it lands: for the finger at (0, -100) the
    // tip is at (200, -100) and the middle at (300, -200), which must be on the mask's lower edge.
    EXPECT_NEAR(paper.topMask->InverseTransformPoint((tip + corner) / 2).y, paper.topMask->GetRect().y, 0.6f);
    for (int i = 0; i < 4; ++i) EXPECT_LT(Distance(paper.top->GetWorldCorners()[i], front[i]), 0.1f);
    for (const auto& shadow : {paper.backShadow, paper.bottomShadow})
      EXPECT_NEAR(Dot(shadow->GetUp(), paper.topMask->GetUp()), 0, 1e-3f) << "shadows run along the fold";
    EXPECT_NEAR(paper.topShadow->GetUp().y, 1, 1e-3f) << "but this one along the spine";
  }

  auto camera = test::MakeCamera(450);
  for (const auto& rect : {paper.bottomMask, paper.topMask, paper.backMask})
    rect->GetSceneObject()->AddComponent<rt::RectMask>()->followsRotation = true;
  for (auto [rect, color] : {std::pair{paper.other, rt::Color::White()},
                             {paper.top, {1, 0, 0, 1}},
                             {paper.back, {0, 1, 0, 1}},
                             {paper.bottom, {0, 0, 1, 1}}})
    rect->GetSceneObject()->AddComponent<rt::UIImage>()->SetColor(color);
  const auto look = [&](const char* name, std::initializer_list<Vector2> places) {
    loop.Step();
    const test::Picture picture = test::Look(camera, name);
    std::string seen;
    for (Vector2 place : places) seen += picture.At(place.x / 900 + 0.5f, place.y / 900 + 0.5f);
    return seen;
  };
  // The finger is below the page, so its height is held at almost 0 and the fold stands nearly
  // upright, 100 from the corner at x 300. The flap covers 200 to 300, which gives r, g and b at
  // 100, 250 and 350.
  paper.Update({0, -320});
  EXPECT_EQ(look("paper-turned", {{100, 280}, {250, 280}, {350, 280}}), "rgb") << "along the lower edge";
  // The corner goes 300 left and 300 up, so the fold runs at 45 degrees from (100, -300) to (400,
  // 0). In order, the places are on the left page, the front, the flap, the uncovered page and
  // outside the book.
  paper.Update({-100, 0});
  EXPECT_EQ(look("paper", {{-200, 0}, {50, 200}, {200, -100}, {350, -250}, {250, -350}}), "wrgbk");

  canvas->GetComponent<rt::Canvas>()->SetWorldCamera(camera);
  const auto raycaster = canvas->GetSceneObject()->AddComponent<rt::GraphicRaycaster>();
  // With the same fold, the front's rectangle still reaches over both places, so the hits show
  // that masks count for raycasts too.
  for (auto [place, rect] : {std::pair{Vector3{200, -100, 0}, paper.back}, {{350, -250, 0}, paper.bottom}}) {
    const auto finger = rt::New<rt::PointerEventData>(nullptr);
    finger->position = camera->WorldToScreenPoint(place).XY();
    std::vector<rt::RaycastResult> hits;
    raycaster->Raycast(finger, hits);
    EXPECT_TRUE(!hits.empty() && hits[0].object == rect->GetSceneObject()) << "what a mask hides is not hit";
  }

  paper.root->SetLocalScale({-1, 1, 1});
  paper.Update({});
  // The mirrored root gives sx = -1 in Update, so the front is mirrored back and the shadow's
  // offset becomes -(-1) * 100.
  EXPECT_EQ(std::pair(paper.top->GetLocalScale().x, paper.topShadow->GetAnchoredPosition().x),
            std::pair(-1.0f, 100.0f));
}

}  // namespace
}  // namespace App::Main::TinyModule
