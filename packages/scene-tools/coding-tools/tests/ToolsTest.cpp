/*
 * Checks the lookup tables, the curve mover and the collider callbacks against an engine that only
 * advances when a test steps it. The first two tests build tables from scene text and in code,
 * then read them by label and id. The next three drive moves through the loop in small steps and
 * look at positions, copies and callbacks. The last lets physics run and gathers what is heard in
 * one string, so that order and number of calls are checked together.
 */
#include "engine/assets/TextAsset.h"
#include "engine/math/Gradient.h"
#include "engine/physics/Physics.h"
#include "engine/scene/content/ContentText.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/content/SceneReader.h"
#include "scene-tools/coding-tools/ColliderExtension.h"
#include "scene-tools/coding-tools/CurveMover.h"
#include "scene-tools/coding-tools/SceneData.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::CodingTools {
namespace {

using rt::New;
using rt::Ref;
using rt::SceneObject;
using rt::Vector3;

// Googletest builds a new fixture for each test, so no move or log line carries over. Members are
// made in the order written, so the loop and the log exist before the object does.
struct ToolsTest : testing::Test {
  rt::TestLoop loop;
  rt::LogCapture log;
  Ref<SceneObject> thing = New<SceneObject>("thing");
};

TEST_F(ToolsTest, AuthoredTablesAreReadByLabelAndIdInTheirCopies) {
  rt::ContentText text(R"(object Pond
  Kestrum.CodingTools.SceneData
    LabelData: [Frog Fly]
    IntDatas: [{Key: Frogjumps Value: 3} {Key: Flyjumps Value: 9}]
    StringDatas: [{Key: Frogname Value: "Pip"}]
    TransformDatas: [{Key: Frogseat Value: &leaf}]
    GradientDatas: [{Key: Frogsky Value: {colorKeys: [{color: (1 0 0 1) time: 0}]}}]
  Kestrum.CodingTools.SceneDataArray
    LabelData: [Frog]
    BoolDatas: [{Key: Frogmoods Value: [true false]}]
    GradientDatas: [{Key: Frogskins Value: [{colorKeys: [{color: (0 1 0 1) time: 0}]}]}]
    SceneObjectDatas: [{Key: Frogseats Value: [&leaf none]}]
  object Leaf &leaf
)",
                       "pond.template");
  // Destroying the original before any read means that the checks below can pass only if the copy
  // owns its data and its reference to Leaf points at its own child.
  Ref<SceneObject> original = rt::SceneReader(text, nullptr).ReadObjects().at(0), pond = rt::Copy(original);
  original->DestroyImmediate();
  EXPECT_EQ(log.Lines(), std::vector<std::string>());
  auto data = pond->GetComponent<SceneData>();
  // Without a label the first of LabelData is used, so "jumps" is looked up as "Frogjumps". The
  // next call shows that label and id are simply joined: "Flyj" and "umps" find "Flyjumps".
  EXPECT_EQ(data->GetInt("jumps"), 3);
  EXPECT_EQ(data->GetInt("Flyj", "umps"), 9);
  EXPECT_EQ(data->GetString("name"), "Pip");
  // What a missing key gives depends on the type: no value for a string, the all-zero colour for a
  // colour.
  EXPECT_EQ(data->GetString("age"), std::nullopt);
  EXPECT_EQ(data->GetColor("skin"), (rt::Color{0, 0, 0, 0}));
  EXPECT_EQ(data->GetGradient("sky")->Evaluate(0), (rt::Color{1, 0, 0, 1}));
  EXPECT_TRUE(data->GetTransform("seat") == pond->GetTransform()->GetChild(0));
  EXPECT_TRUE(data->Contain("Frog", "jumps", SceneDataType::Int) && !data->Contain("Frog", "jumps"));

  auto arrays = pond->GetComponent<SceneDataArray>();
  EXPECT_TRUE(arrays->GetSceneObject("seats")->at(0) == data->GetTransform("seat")->GetSceneObject());
  EXPECT_EQ(arrays->GetGradient("skins")->at(0)->Evaluate(0), (rt::Color{0, 1, 0, 1}));
  EXPECT_EQ(*arrays->GetBool("moods"), (std::vector<uint8_t>{1, 0}));
  // GetBool hands out the table's own array, so a write through the pointer shows in the next
  // read.
  arrays->GetBool("moods")->at(1) = true;
  EXPECT_EQ(*arrays->GetBool("moods"), (std::vector<uint8_t>{1, 1}));
  // Removing index 0 takes away "Frogmoods". The added "Frognew" is expected to read as null too,
  // so a null here does not prove that a key was never added.
  arrays->AddValueData(SceneDataType::Bool, "Frognew");
  arrays->RemoveValueData(SceneDataType::Bool, 0);
  EXPECT_EQ(arrays->GetBool("moods"), nullptr);
  EXPECT_EQ(arrays->GetBool("new"), nullptr);
}

TEST_F(ToolsTest, ATableSeesEditsOnlyWhenItsLengthChangesAndRefusesWhatIsWrong) {
  auto data = thing->AddComponent<SceneData>();
  // The new component has no labels, so the form that takes the first one has nothing to take and
  // throws.
  EXPECT_THROW(data->GetInt("a"), rt::ArgumentOutOfRangeException);
  data->AddValueData(SceneDataType::Color, "a");
  EXPECT_EQ(data->GetColor("", "a"), rt::Color::White());
  // The rename leaves one entry, so the lookup made by the read above still stands and "b" is not
  // found. Adding "c" makes the length two, and then it is.
  data->ChangeValueDataKey(SceneDataType::Color, "a", "b");
  EXPECT_FALSE(data->Contain("", "b", SceneDataType::Color));
  data->AddValueData(SceneDataType::Color, "c");
  EXPECT_TRUE(data->Contain("", "b", SceneDataType::Color));
  data->AddValueData(SceneDataType::Color, "c");
  // Two entries now share the key "c", which makes even a read of "b" throw. Asking twice shows
  // that a failed read does not leave a half-made lookup behind that the next one would accept.
  for (int i = 0; i < 2; ++i) EXPECT_THROW(data->GetColor("", "b"), rt::ArgumentException);
  // The table holds "b", "c" and "c", so index 3 is the first one past its end.
  EXPECT_THROW(data->RemoveValueData(SceneDataType::Color, 3), rt::ArgumentOutOfRangeException);
  EXPECT_THROW(data->ChangeValueDataKey(SceneDataType::Color, "x", "y"), rt::ArgumentOutOfRangeException);
  EXPECT_EQ(data->GetIndex(SceneDataType(29), "b"), -1);

  auto book = [](std::string_view json) { return New<rt::TextAsset>(rt::Bytes(json.begin(), json.end())); };
  data->TextAssetDatas = {{"good", book(R"({"SheetDatas":[{"SheetName":"S","Datas":[["a","b"]]}]})")},
                          {"blank", book(" ")}};
  EXPECT_EQ(data->GetExcelData("", "good").SheetDatas.at(0).Datas, (std::vector<std::vector<std::string>>{{"a", "b"}}));
  // A blank sheet and an unknown key fail in the same way, so a caller cannot tell them apart by
  // the exception.
  for (const char* id : {"blank", "missing"}) EXPECT_THROW(data->GetExcelData("", id), rt::NullReferenceException);

  int ends = 0;
  data->InitDestroyAction([&] { ++ends; });
  thing->DestroyImmediate();
  EXPECT_EQ(ends, 1);
}

TEST_F(ToolsTest, AMoverFollowsItsArcAndLeaves) {
  struct {
    Vector3 target;
    float seconds;
    EaseSetting ease;
    // With p as the eased progress, the expected height over a level path of 4 is 2 * 4p(1 - p).
    // Linear easing gives p = 0.5 and height 2; InQuad gives 0.25 and the curve from 0.5 to 1
    // gives 0.75, both with height 1.5. The vertical path shows no bulge.
    Vector3 afterHalfASecond;
  } cases[] = {{{4, 0, 0}, 1, {}, {2, 2, 0}},
               {{0, 4, 0}, 1, {}, {0, 2, 0}},
               {{4, 0, 0}, 1, rt::Ease::InQuad, {1, 1.5f, 0}},
               {{4, 0, 0}, 1, rt::AnimationCurve::Linear(0, 0.5f, 1, 1), {3, 1.5f, 0}},
               {{4, 0, 0}, 0, {}, {4, 0, 0}},
               {{}, 1, {}, {}}};
  for (auto& c : cases) {
    thing->GetTransform()->SetPosition({});
    int arrivals = 0;
    auto mover = CurveMover::Move(
        thing, c.target, c.seconds, [&] { ++arrivals; }, 1, c.ease);
    // The false at the end keeps this move from replacing the one under way, so the object must
    // still reach the first target.
    CurveMover::Move(thing, {9, 9, 9}, 5, {}, 1, {}, false);
    for (int i = 0; i < 2; ++i) loop.Step(0.25);
    EXPECT_LT(Distance(thing->GetTransform()->GetPosition(), c.afterHalfASecond), 1e-4f) << &c - cases;
    for (int i = 0; i < 3; ++i) loop.Step(0.25);
    EXPECT_EQ(thing->GetTransform()->GetPosition(), c.target);
    // The steps add up to 1.25 seconds, past the longest case. By then the callback has run once
    // and the reference is empty, because the mover has removed itself.
    EXPECT_TRUE(arrivals == 1 && !mover);
  }
}

TEST_F(ToolsTest, ACopyOfWhatFliesFliesOnBesideIt) {
  CurveMover::Move(thing, {4, 0, 0}, 1);
  for (int i = 0; i < 2; ++i) loop.Step(0.25);
  const Ref<SceneObject> copy = rt::Copy(thing);
  loop.Step(0.25);
  EXPECT_LT(Distance(copy->GetTransform()->GetPosition(), thing->GetTransform()->GetPosition()), 1e-4f);
  // The copy was made at x = 2, half way. One more step brings a flying copy to 3, while one that
  // had stopped would fail here.
  EXPECT_GT(copy->GetTransform()->GetPosition().x, 2.5f);

  // The next apple hangs on the tree when the first has landed in the basket.
  Ref<SceneObject> next;
  const auto grow = [&] {
    next = rt::Copy(thing);
    next->GetTransform()->SetPosition({0, 5, 0});
  };
  // The copy is made inside the arrival callback. It must stay where it is put, so the finished
  // flight may not live on in it.
  CurveMover::Move(thing, {8, 0, 0}, 0.2f, grow);
  loop.Pass(0.5);
  EXPECT_EQ(next->GetTransform()->GetPosition(), (Vector3{0, 5, 0}));
}

TEST_F(ToolsTest, AMoversCallbackMayBeginTheNextMoveOrFail) {
  rt::Action<> fail = [] { throw rt::InvalidOperationException("no"); };
  // The inner move also passes false, so it would be refused if the first still counted as under
  // way. Reaching x = 2 shows that a move is over before its callback runs.
  CurveMover::Move(thing, {1, 0, 0}, 0.2f, [&] { CurveMover::Move(thing, {2, 0, 0}, 0.2f, fail, 1, {}, false); });
  loop.Pass(1);
  EXPECT_EQ(thing->GetTransform()->GetPosition(), (Vector3{2, 0, 0}));
  // The second callback throws, yet the mover is still removed and the exception is logged once.
  EXPECT_FALSE(thing->GetComponent<CurveMover>());
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 1u);
}

TEST_F(ToolsTest, AFallingBallIsHeardByTheLatestCallbacks) {
  thing->AddComponent<rt::BoxCollider>()->SetIsTrigger(true);
  auto floor = New<SceneObject>("floor"), ball = New<SceneObject>("ball");
  floor->GetTransform()->SetPosition({0, -3, 0});
  floor->AddComponent<rt::BoxCollider>();
  ball->GetTransform()->SetPosition({0, 2, 0});
  ball->AddComponent<rt::SphereCollider>();
  ball->AddComponent<rt::RigidBody>();
  std::string heard;
  // The word is captured by value because the returned callback outlives this call; the text is
  // shared by reference.
  auto note = [&](std::string word) {
    return [&heard, word](Ref<rt::Collider> other) { heard += word + other->GetName(); };
  };
  auto first = ColliderExtension::OnTrigger(thing, note("old "), note("stay "));
  // A second registration returns the same component and replaces all callbacks, also with empty
  // ones, so neither "old " nor "stay " may be heard.
  EXPECT_TRUE(ColliderExtension::OnTrigger(thing->GetTransform(), note("in "), {}, note(" out ")) == first);
  ColliderExtension::OnCollision(floor, [&](Ref<rt::Collision>) {
    // The callback replaces itself while it runs and then still uses its captures, so the running
    // one has to outlive its replacement. It also keeps " down" from being heard twice.
    ColliderExtension::OnCollision(floor, {});
    heard += " down";
  });
  loop.Pass(2);
  EXPECT_EQ(heard, "in ball out ball down");
}

}  // namespace
}  // namespace Kestrum::CodingTools
