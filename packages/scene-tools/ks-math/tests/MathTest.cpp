/*
 * Checks the expression evaluator, the vector and sphere functions, the screen helpers and the
 * curves against values worked out by hand or by the compiler. The expression tests need no scene;
 * the geometry tests share a fixture that resets the scene manager after each of them. Most
 * expected points are simple enough to be recomputed from the numbers in the test, which is the
 * way to tell a wrong expectation from a broken function.
 */
#include <random>

#include "engine/render/Camera.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/RectTransform.h"
#include "scene-tools/ks-math/BezierCurve.h"
#include "scene-tools/ks-math/BezierUtil.h"
#include "scene-tools/ks-math/MathematicalExpression.h"
#include "scene-tools/ks-math/VectorMath.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Nimbo::Math {

using rt::New, rt::Ref, rt::Vector2, rt::Vector3;

// The components are variadic because their commas would otherwise split the macro's arguments.
// They build a vector of the type of `actual`, so the macro serves both Vector2 and Vector3.
#define EXPECT_CLOSE(actual, ...) EXPECT_LT(Distance(actual, decltype(actual){__VA_ARGS__}), 2e-3f)

TEST(ExpressionTest, AgreesWithTheCompiler) {
  using std::abs, std::sin, std::cos, std::tan, std::asin, std::acos, std::atan, std::atan2, std::pow, std::sqrt,
      std::floor, std::ceil;
  const float x = 0.75f, y = -2;
  const MathematicalExpression::Variables values{{"x", x}, {"y", y}, {"宽", 4}};
// Uses one source text twice, as the string to evaluate and as C++ to compile. The compiler counts
// whole numbers as integers, so a division has to come out even: SAME(1 / 2) would expect 0 where
// the calculator gives 0.5.
#define SAME(expression) \
  { #expression, float(expression) }
  // The cases written out by hand are those that C++ cannot compile or sees differently.
  // std::round would make 3 + 4 = 7 of the rounding case, which here is 2 + 4 = 6. "x2" splits
  // into a variable and a number with no operator between them, so the last value counts.
  const std::pair<const char*, float> cases[] = {SAME(8 - 3 - 2),
                                                 SAME(2 + 3 * 4),
                                                 SAME(12 / 3 / 2),
                                                 SAME(-7 % 3),
                                                 SAME(2 * -3),
                                                 SAME(1 - -2 * 3),
                                                 SAME(- -3),
                                                 SAME(-(2 + 3) * x),
                                                 SAME(-abs(y) + .5),
                                                 SAME(pow(x, -y) / sqrt(2.)),
                                                 SAME(sin(x * 2) - cos(y) * tan(x)),
                                                 SAME(asin(x) + 2 * acos(x) - atan(y)),
                                                 SAME(atan2(y, x)),
                                                 SAME(floor(-x) + 10 * ceil(x)),
                                                 {"max()", 0},
                                                 {"MIN(3, max(1, (0)), 2)", 1},
                                                 {"round(2.5) + round(3.5)", 6},
                                                 {"宽\u3000* 2", 8},
                                                 {"x2", 2},
                                                 {"2(5)", 5}};
  // One caching calculator serves all cases, so leftovers of one in the buffers would show in the
  // next.
  MathematicalExpression calculator(true);
  for (auto [text, expected] : cases) {
    EXPECT_NEAR(calculator.Evaluate(text, &values), expected, 1e-5f) << text;
    // Goes through the overload for ready tokens, which has to agree with the one for text.
    EXPECT_NEAR(calculator.Evaluate(calculator.ShuntingYard(text), &values), expected, 1e-5f) << text;
  }
}

TEST(ExpressionTest, SaysWhatIsWrong) {
  // Each expectation is only the start of the message, so the shorter ones check just the class of
  // the exception. In "min(,)" the comma makes two arguments, but no value was pushed, so it fails
  // while running and not while counting.
  const std::pair<const char*, const char*> cases[] = {
      {"1 ^ 2", "ArgumentException: Wrong character: \"^\""},
      {"Nope(1)", "ArgumentException: the function \"nope\" is not supported"},
      {"abs(pow(1))", "ArgumentException: function \"pow\"NumArguments mismatch! expect: 2, actual: 1."},
      {"sin (1)", "ArgumentException: couldn't evaluate variable: sin, please check your varValues"},
      {"abs(1", "ArgumentException: Mismatched parentheses"},
      {"1)", "IndexOutOfRange"},
      {"1, 2", "IndexOutOfRange"},
      {"", "IndexOutOfRange"},
      {"1 +", "IndexOutOfRange"},
      {"min(,)", "IndexOutOfRange"},
      {"1.2.3", "FormatException"},
      {".", "FormatException"}};
  for (auto [text, expected] : cases) {
    try {
      // Evaluate throws before the message is complete, so the failure is recorded only where it
      // returns a value.
      ADD_FAILURE() << text << " gives " << MathematicalExpression().Evaluate(text);
    } catch (const rt::Exception& error) {
      EXPECT_TRUE(error.ToString().starts_with(expected)) << text << ": " << error.GetMessage();
    }
  }
}

TEST(ExpressionTest, SurvivesDepthNoiseAndItsOwnUse) {
  MathematicalExpression calculator(true);
  std::string deep;
  // Opens 100,000 parentheses, matched by as many closing ones below; a parser that calls itself
  // for each level could exhaust the stack.
  for (int i = 0; i < 50'000; ++i) deep += "abs(-(";
  EXPECT_EQ(calculator.Evaluate(deep + "3" + std::string(100'000, ')')), 3);

  // The last piece is the first byte of a longer UTF-8 sequence, which leaves the text malformed.
  const char* bits[] = {"1", ".", "(", ")", ",", "-", "*", "pow(", "min(", "atan2", " ", "\xe5"};
  // The fixed seed makes each run try the same texts, so a failure can be repeated.
  std::mt19937 random(1);
  for (int run = 0; run < 3000; ++run) {
    std::string text;
    for (int i = random() % 8; i > 0; --i) text += bits[random() % std::size(bits)];
    // Errors of the library are expected here, and results do not matter; another kind of
    // exception or a crash fails the test.
    try {
      calculator.Evaluate(text);
    } catch (const rt::Exception&) {
    }
  }

  // Evaluates with the calculator that is calling it, in the middle of that one's run.
  auto nested = [&](std::span<const float> a) { return calculator.Evaluate("2 * (3 + 2)") * a[0]; };
  EXPECT_THROW(calculator.AddFunction(" Abs ", 1, nested), rt::InvalidOperationException);
  calculator.AddFunction(" Abs ", 1, nested, true);
  // The inner evaluation gives 10, times 2 makes 20, and 1 + 20 + 3 = 24 shows that the outer
  // values survived it.
  EXPECT_EQ(calculator.Evaluate("1 + abs(2) + 3"), 24);
}

struct GeometryTest : testing::Test {
  ~GeometryTest() { rt::SceneManager::Reset(); }
  Ref<BezierCurve> Curve(std::initializer_list<Vector3> origins) {
    auto curve = New<rt::SceneObject>()->AddComponent<BezierCurve>();
    for (Vector3 origin : origins) curve->AddNode()->origin = origin;
    return curve;
  }
};

TEST_F(GeometryTest, AnglesRotationsAndSpheres) {
  const Vector3 x = Vector3::Right(), y = Vector3::Up(), z = Vector3::Forward();
  EXPECT_FLOAT_EQ(VectorMath::GetVectorAngle(x, y, z), 90);
  // Across the axis only x and y remain; their cross product points along z, against the axis,
  // hence the minus.
  EXPECT_FLOAT_EQ(VectorMath::GetProjectionAngle(x + z * 5, y - z, -z), -90);
  EXPECT_EQ(VectorMath::GetVectorAngle({}, y, z), 0);
  // The lengths vary so that rounding differs from case to case, which tries the clamp before
  // acos.
  for (float n = 1; n < 20; ++n) EXPECT_NEAR(VectorMath::GetVectorAngle({n, 2, 3}, {-n, -2, -3}, z), -180, 0.1f);
  const rt::Quaternion quarter = VectorMath::GetOffsetByAngleAxis(y, 90);
  EXPECT_CLOSE(VectorMath::GetPositionAfterRotate(x * 2, x, quarter), 1, 0, -1);
  // The first turn takes x to -z and the second takes that to y. In the other order the result
  // would be -z.
  EXPECT_CLOSE(VectorMath::GetVector3Rotate(x, quarter, VectorMath::GetOffsetByAngleAxis(x, 90)), 0, 1, 0);

  EXPECT_CLOSE(SphereMath::GetIntersectionPoint({}, z * 2, {}, 1), 0, 0, 1);
  // Here the first end is the outer one, so the ends have to be swapped.
  EXPECT_CLOSE(SphereMath::GetIntersectionPoint({-9, 4, 0}, {2, 4, 0}, {1, 1, 0}, 5), -3, 4, 0);
  rt::LogCapture log;
  // One end lies on the sphere itself, which counts as no crossing.
  EXPECT_EQ(SphereMath::GetIntersectionPoint(x, x * 2, {}, 1), Vector3());
  EXPECT_TRUE(log.Contains("线段两点均在球内或球外，无交点！"));
}

TEST_F(GeometryTest, APointOfTheScreenOnATurnedElement) {
  auto camera = New<rt::SceneObject>()->AddComponent<rt::Camera>();
  camera->GetTransform()->SetPosition({0, 0, -10});
  auto rect = New<rt::SceneObject>()->AddComponent<rt::RectTransform>();
  rect->SetSizeDelta({4, 2});
  rect->SetLocalEulerAngles({0, 0, 30});
  // Sends a local point of the element to the screen, and expects its share of the element back.
  // With a size of 4 by 2 around the centre, x = -3 gives (-3 + 2) / 4 = -0.25, so points outside
  // are not clamped.
  auto uvOf = [&](Vector3 local) {
    return UIMath::ScreenPositionToUV(camera->WorldToScreenPoint(rect->TransformPoint(local)).XY(),
                                      rect->GetSceneObject(), camera);
  };
  EXPECT_CLOSE(uvOf({2, 1, 0}), 1, 1);
  EXPECT_CLOSE(uvOf({-3, -0.5f, 0}), -0.25f, 0.25f);
  EXPECT_TRUE(UIMath::IsUIInScreen(rect, camera));
  rect->SetSizeDelta({400, 400});
  // The element now covers the whole view, so none of its corners lies within it.
  EXPECT_FALSE(UIMath::IsUIInScreen(rect, camera));
  rect->SetSizeDelta({});
  EXPECT_EQ(uvOf({1, 1, 0}), Vector2());
  // Without a camera the position counts as pixels of the screen. The size is still zero, so all
  // corners fall on this point.
  rect->SetPosition({50, 50, 0});
  EXPECT_TRUE(UIMath::IsUIInScreen(rect, nullptr)) << "as on an overlay";
  rect->SetPosition({-50, 50, 0});
  EXPECT_FALSE(UIMath::IsUIInScreen(rect, nullptr));
}

TEST_F(GeometryTest, APathIsWalkedByItsLengthInTheWorld) {
  // The first two nodes coincide, which adds a segment without length. The others add 3 and 4,
  // doubled to 14 by the scale; half of that is 7, or 6 along x and 1 up.
  auto curve = Curve({{0, 0, 0}, {0, 0, 0}, {3, 0, 0}, {3, 4, 0}});
  curve->GetTransform()->SetPosition({0, 0, 1});
  curve->GetTransform()->SetLocalScale({2, 2, 2});
  EXPECT_NEAR(curve->GetCurveLength(), 14, 1e-3f);
  EXPECT_CLOSE(curve->GetVector(0.5f), 6, 1, 1);
  EXPECT_CLOSE(curve->GetVector(-1), 0, 0, 1);
  EXPECT_EQ(curve->GetSegmentIndex(6.004f / 14), 1);
  rt::Quaternion rotation;
  curve->GetVector(1, rotation);
  EXPECT_CLOSE(rotation * Vector3::Forward(), 0, 1, 0);
  curve->SetIsClosedLoop(true);
  curve->SetApplyRootTransform(false);
  // The closing edge adds 5 to 3 + 4, which makes 12 without the scale. 1.25 wraps to a quarter, 3
  // units along; the negative value below goes 2.5 back from the start, to the middle of the
  // closing edge.
  EXPECT_CLOSE(curve->GetVector(1.25f), 3, 0, 1);
  EXPECT_CLOSE(curve->GetVector(-2.5f / 12), 1.5f, 2, 1);
  for (float t : {NAN, INFINITY}) EXPECT_CLOSE(curve->GetVectorLinearMode(t), 0, 0, 1);
  EXPECT_THROW(curve->RemoveNode(New<BezierCurve::Node>()), rt::ArgumentOutOfRangeException);
  while (curve->GetNodeCount() > 1) curve->RemoveNode(0);
  // One node makes no segment. The expected point is where the root lies, not the node left over,
  // which is the one at (3, 4).
  EXPECT_EQ(curve->GetSegmentIndex(0.5f), -1);
  EXPECT_CLOSE(curve->GetVectorLinearMode(0.5f), 0, 0, 1);
}

TEST_F(GeometryTest, TheNormalTwistsTheShortWayAndLinearModeKeepsItsPace) {
  auto curve = Curve({{0, 0, 0}, {0, 0, 10}});
  (*curve)[0]->angle = 350;
  (*curve)[1]->angle = 10;
  curve->SetGlobalAngle(90);
  Vector3 normal, forward;
  // Halfway from 350 to 10 degrees the short way is 0, and the global angle makes it 90, which
  // turns up to -x. The long way would give +x.
  curve->GetVector(0.5f, normal, forward);
  EXPECT_CLOSE(forward, 0, 0, 1);
  EXPECT_CLOSE(normal, -1, 0, 0);
  curve->GetTransform()->SetEulerAngles({0, 90, 0});
  curve->GetVector(0.5f, normal, forward);
  EXPECT_CLOSE(forward, 1, 0, 0);
  EXPECT_CLOSE(normal, 0, 0, 1);
  curve->GetTransform()->SetEulerAngles({});

  // Both handles at the start: z = 10 t^3.
  (*curve)[0]->type = (*curve)[1]->type = BezierCurve::ConnectionType::UnLinked;
  (*curve)[1]->handle0 = {0, 0, -10};
  curve->UpdateCurveData();
  // 10 * 0.5^3 = 1.25, far from the middle at 5, so this curve tells the plain mode from the
  // linear one.
  EXPECT_CLOSE(curve->GetVector(0.5f), 0, 0, 1.25f);
  rt::Quaternion rotation;
  for (float t = 0.02f; t < 0.99f; t += 0.01f) EXPECT_NEAR(curve->GetVectorLinearMode(t, rotation).z, 10 * t, 0.2f);
  EXPECT_CLOSE(rotation * Vector3::Forward(), 0, 0, 1);
  // Also steps that are shorter than those of the table are even.
  for (float t = 0.1f; t < 0.99f; t += 0.002f)
    EXPECT_NEAR(curve->GetVectorLinearMode(t + 0.002f).z - curve->GetVectorLinearMode(t).z, 0.02f, 0.005f) << t;
  // Also on a short way.
  curve->GetTransform()->SetLocalScale(Vector3::One() * 0.05f);
  // The whole way is now 0.5 long, so a step of 0.02 has to cover 0.01.
  curve->UpdateCurveData();
  for (float t = 0.1f; t < 0.97f; t += 0.02f)
    EXPECT_NEAR(curve->GetVectorLinearMode(t + 0.02f).z - curve->GetVectorLinearMode(t).z, 0.01f, 0.001f) << t;
}

TEST_F(GeometryTest, TransformsAreLaidAlongACurve) {
  const Vector3 points[] = {{0, 0, 0}, {2, 4, 0}, {4, 0, 0}};
  // Two slots are the least that three points need.
  Vector3 scratch[2];
  std::vector<Ref<rt::Transform>> beads;
  for (int i = 0; i < 4; ++i) beads.push_back(New<rt::SceneObject>()->GetTransform());
  BezierUtil::DrawCurve(points, beads, scratch);
  EXPECT_CLOSE(beads[3]->GetPosition(), 3, 1.5f, 0);
  BezierUtil::CheckLineRotation(beads, -Vector3::Forward(), 0, 0);
  // Beads 1 and 2 lie at (1, 1.5) and (2, 2), so the way between them runs along (2, 1), and the
  // down side of bead 1 has to face that way.
  EXPECT_CLOSE(-beads[1]->GetUp(), 2 / std::sqrt(5.f), 1 / std::sqrt(5.f), 0);
  EXPECT_THROW(BezierUtil::GetPoint(0, points, std::span(scratch, 1)), rt::IndexOutOfRangeException);
}

}  // namespace Kestrum::Nimbo::Math
