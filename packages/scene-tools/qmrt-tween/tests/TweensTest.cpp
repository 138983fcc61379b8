#include "engine/graphics/Mesh.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "scene-tools/qmrt-tween/Paths.h"
#include "scene-tools/qmrt-tween/QMRTTweens.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace QMRT::Tween {

using rt::New, rt::Ref, rt::Vector2, rt::Vector3, rt::Vector4;
using Style = QMRTTweenBase::TweenerStyle;
using Floats = std::vector<float>;

struct TweensTest : testing::Test {
  rt::TestLoop loop;
  rt::LogCapture log;
  Ref<rt::SceneObject> box = New<rt::SceneObject>();

  ~TweensTest() {
    EXPECT_EQ(log.Lines(), std::vector<std::string>());
    rt::SceneManager::Reset();
  }
  // Runs frames of a quarter second, and returns the box's x after each.
  Floats Frames(size_t count) {
    Floats seen;
    while (seen.size() < count) {
      loop.Step(0.25);
      seen.push_back(box ? box->GetTransform()->GetLocalPosition().x : -1);
    }
    return seen;
  }
  // Adds a tween that is past its start.
  template <class T>
  Ref<T> Add() {
    const auto tween = box->AddComponent<T>();
    Frames(1);
    return tween;
  }
  template <class T>
  void ShowHalfway() {
    Add<T>()->Init(Vector3(), Vector3{1, 4, 0}, 1, 0, false)->SetToPercentagePoint(0.5f);
  }
};

TEST_F(TweensTest, EachStyleGivesItsValuesFrameByFrame) {
  const struct {
    Style style;
    void (QMRTTweenBase::*play)();
    Floats values;
    int ends;
  } cases[] = {{Style::Once, &QMRTTweenBase::Play, {0, 1, 2, 3, 4, 4, 4}, 1},
               {Style::Once, &QMRTTweenBase::PlayWithDelay, {9, 0, 0, 1}, 0},
               {Style::Loop, &QMRTTweenBase::Play, {0, 1, 2, 3, 4, 1, 2}, 0},
               {Style::PingPong, &QMRTTweenBase::Play, {0, 1, 2, 3, 4, 3, 2, 1, 0, 1}, 0},
               {Style::PingPong, &QMRTTweenBase::PlayReverse, {4, 3, 2, 1, 0, 1, 2}, 0}};
  for (const auto& each : cases) {
    box->GetTransform()->SetLocalPosition({9, 0, 0});
    int ends = 0;
    const auto tween = Add<QMRTTweenPosition>();
    tween->style = each.style;
    tween->InitWithEndEvent(
        {}, {4, 0, 0}, 1, 0.5f, [&] { ++ends; }, false);
    (*tween.*each.play)();
    EXPECT_EQ(Frames(each.values.size()), each.values);
    EXPECT_EQ(ends, each.ends);
    rt::DestroyImmediate(tween);
  }
}

TEST_F(TweensTest, ARelativeTweenBeginsWhereItsObjectStoodInEveryPlayAndBurstsEnd) {
  box->SetActive(false);
  box->GetTransform()->SetLocalPosition({5, 0, 0});
  auto tween = box->AddComponent<QMRTTweenPosition>();
  tween->autoPlay = tween->useRelativeValueBasedOnStartingValue = true;
  tween->toValue = {4, 0, 0};
  tween = rt::Copy(tween);
  box = tween->GetSceneObject();
  box->SetActive(true);
  EXPECT_EQ(Frames(2), (Floats{5, 6}));
  tween->Play();
  tween->PauseTweener();
  tween->BurstTweenBasedOnFrames(2);
  EXPECT_EQ(Frames(3), (Floats{5, 6, 6}));
  tween->style = Style::Loop;
  tween->BurstTweenBasedOnTime(0.25f);
  tween->BurstTweenBasedOnTime(1);
  Frames(3);
  EXPECT_TRUE(tween->isTweenerPlaying);
  Frames(2);
  EXPECT_FALSE(tween->isTweenerPlaying);

  tween->style = Style::Once;
  tween->Play();
  tween->BurstTweenBasedOnTime(3), Frames(7);
  tween->ResetTweener(), tween->ResumeTweener(), Frames(6);
  EXPECT_EQ(Frames(1), Floats{9}) << "what was left of the last burst is over";
}

TEST_F(TweensTest, ATweenThatWasCopiedHiddenOrCutOffInTheMiddleStillGoesAllItsWay) {
  auto tween = Add<QMRTTweenPosition>();
  tween->style = Style::PingPong;
  tween->Init({}, {4, 0, 0}, 1, 0, true);
  Frames(7);
  tween->Play();
  EXPECT_EQ(Frames(3), (Floats{0, 1, 2})) << "although it was on its way back";

  tween->Init({}, {4, 0, 0}, 1, 0, false);
  tween->BurstTweenBasedOnTime(0.75f);
  Frames(1);
  box->SetActive(false), Frames(9), box->SetActive(true);
  EXPECT_EQ(Frames(4), (Floats{1, 2, 2, 2})) << "the rest of the burst";
  rt::DestroyImmediate(tween);

  box->GetTransform()->SetLocalPosition({5, 0, 0});
  tween = box->AddComponent<QMRTTweenPosition>();
  tween->autoPlay = tween->useRelativeValueBasedOnStartingValue = true;
  tween->toValue = {4, 0, 0};
  EXPECT_EQ(Frames(3), (Floats{5, 6, 7}));
  box = rt::Copy(box);
  EXPECT_EQ(Frames(6).back(), 11) << "four from where the copy began";
}

TEST_F(TweensTest, TheTimeScaleSlowsATweenAndLeavesItsValues) {
  const auto tween = Add<QMRTTweenPosition>();
  rt::Time::SetTimeScale(0.5f);
  for (bool ignores : {true, false}) {
    tween->ignoreTimeScale = ignores;
    tween->Init({4, 0, 0}, {8, 0, 0}, 1, 0, true);
    EXPECT_EQ(Frames(3), (Floats{4, 4.5f, 5}));
  }
  rt::Time::SetTimeScale(1);
}

TEST_F(TweensTest, AColourTweenIsTurnedRoundWithItsAlpha) {
  auto image = box->AddComponent<rt::UIImage>();
  auto tween = Add<QMRTTweenColor>();
  tween->Init(Vector4{255, 255, 255, 255}, Vector4{0, 0, 0, 0}, 1, 0, true);
  Frames(6);
  EXPECT_EQ(image->GetColor(), (rt::Color{0, 0, 0, 0}));
  tween->SwitchFromAndTo();
  tween->Play();
  Frames(6);
  EXPECT_EQ(image->GetColor(), rt::Color::White());
}

TEST_F(TweensTest, AColourTweenThatSaysNoAlphaKeepsThePicturesOwn) {
  const auto image = box->AddComponent<rt::UIImage>();
  image->SetColor({1, 1, 1, 0.5f});
  const auto tween = box->AddComponent<QMRTTweenColor>();
  tween->autoPlay = true;
  tween->toValue = {255, 0, 0};
  Frames(6);
  EXPECT_EQ(image->GetColor(), (rt::Color{1, 0, 0, 0.5f}));
}

TEST_F(TweensTest, AMaterialFadesAndGlowsFromWhereItIsOnTheTarget) {
  const auto ghost = New<rt::SceneObject>();
  ghost->AddComponent<rt::MeshRenderer>()->SetMaterial(New<rt::Material>(rt::Shader::Find("Sprites/Default")));
  const auto material = ghost->GetComponent<rt::MeshRenderer>()->GetMaterial();
  box->SetActive(false);
  box->AddComponent<rt::MeshRenderer>()->SetMaterial(material);
  const auto fade = box->AddComponent<QMRTTweenMaterialColorAlpha>();
  const auto glow = box->AddComponent<QMRTTweenMaterialFloat>();
  fade->targetTransform = glow->targetTransform = ghost->GetTransform();
  glow->shaderFloatKey = "_Glow";
  glow->useCurrentValueAsStartingValue = true;
  box->SetActive(true);
  material->SetColor({1, 0, 0, 1});
  material->SetFloat("_Glow", 4);
  fade->Init({1, 0, 0}, {0, 0, 0}, 1, 0, true);
  glow->toValue = {6, 0, 0};
  glow->Play();
  Frames(3);
  EXPECT_EQ(material->GetColor(), (rt::Color{1, 0, 0, 0.5f}));
  EXPECT_EQ(material->GetFloat("_Glow"), 5);

  const auto still = New<rt::SceneObject>()->AddComponent<rt::MeshRenderer>();
  still->SetSharedMaterial(material);
  still->GetSceneObject()->AddComponent<QMRTTweenMaterialFloat>()->shaderFloatKey = "_Glow";
  Frames(1);
  EXPECT_EQ(still->GetSharedMaterial(), material) << "a tween that rests leaves it shared";
}

TEST_F(TweensTest, ATweenChangesWhatItsAuthorChoseWhereNothingStandsWithIt) {
  const auto other = New<rt::SceneObject>();
  const auto camera = other->AddComponent<rt::Camera>();
  const auto image = other->AddComponent<rt::UIImage>();
  box->SetActive(false);
  const auto zoom = box->AddComponent<QMRTTweenCameraSize>();
  zoom->targetCamera = camera;
  const auto fill = box->AddComponent<QMRTTweenUIImageFilledRate>();
  fill->targetImage = image;
  for (const Ref<QMRTTweenBase>& tween : {Ref<QMRTTweenBase>(zoom), Ref<QMRTTweenBase>(fill)}) {
    tween->autoPlay = true;
    tween->toValue = {0.5f, 0, 0};
  }
  box->SetActive(true);
  Frames(6);
  EXPECT_EQ((Floats{camera->GetOrthographicSize(), image->GetFillAmount()}), Floats(2, 0.5f));
}

TEST_F(TweensTest, TheEndMayDestroyTheTweenOrItsObjectAlsoWithoutDuration) {
  const auto tween = Add<QMRTTweenPosition>()->InitAutoDestroyComponent({}, {4, 0, 0}, 0, 0, true);
  EXPECT_EQ(Frames(2), (Floats{0, 4}));
  EXPECT_FALSE(tween);
  Add<QMRTTweenScale>()->InitAutoDestroyGO({}, {}, 0.1f, 0, true);
  EXPECT_EQ(Frames(2), (Floats{4, -1}));
  box = New<rt::SceneObject>();
  Add<QMRTTweenRotation>()->InitWithEndEvent(
      {}, {}, 0.1f, 0, [&] { rt::DestroyImmediate(box); }, true);
  EXPECT_EQ(Frames(2), (Floats{0, -1}));
}

TEST_F(TweensTest, AListenerOfTheEndCanSendTheTweenBackToItsBeginning) {
  const auto tween = Add<QMRTTweenPosition>();
  tween->InitWithEndEvent({}, {4, 0, 0}, 1, 0, {rt::WeakRef<QMRTTweenBase>(tween), &QMRTTweenBase::SetToBeginning},
                          true);
  EXPECT_EQ(Frames(7), (Floats{0, 1, 2, 3, 4, 0, 0}));
}

TEST_F(TweensTest, AStutterTurnsAPulseNoMoreOftenThanItsTime) {
  const auto tween = Add<QMRTTweenPosition>();
  tween->style = Style::PingPong;
  tween->Init({}, {4, 0, 0}, 0.1f, 0, true);
  loop.Step(0.33);
  EXPECT_NEAR(Frames(1)[0], 2.8, 1e-3) << "on its fourth way";
}

TEST_F(TweensTest, TheEndComesAlsoWhenTheTargetHasGone) {
  const auto tween = Add<QMRTTweenPosition>();
  tween->targetTransform = New<rt::SceneObject>()->GetTransform();
  int ends = 0;
  tween->InitWithEndEvent(
      {}, {4, 0, 0}, 1, 0, [&] { ++ends; }, true);
  Frames(2);
  rt::DestroyImmediate(tween->targetTransform->GetSceneObject());
  Frames(5);
  EXPECT_EQ(ends, 1);
}

TEST_F(TweensTest, EachKindWritesItsPropertyAndRestsWithoutTarget) {
  const auto showAll = [&] {
    ShowHalfway<QMRTTweenUIAnchoredPosition>();
    ShowHalfway<QMRTTweenUIImageFilledRate>();
    ShowHalfway<QMRTTweenUICanvasGroup>();
    ShowHalfway<QMRTTweenLayoutElement>();
    ShowHalfway<QMRTTweenCameraSize>();
    ShowHalfway<QMRTTweenUV>();
    ShowHalfway<QMRTTweenMaterialColorAlpha>();
    Add<QMRTTweenMaterialFloat>()->Init({}, {6, 0, 0}, 1, 0, "_Glow", false)->SetToPercentagePoint(0.5f);
    Add<QMRTTweenColor>()
        ->Init(Vector4{255, 0, 0, 255}, Vector4{0, 0, 255, 0}, 1, 0, false)
        ->SetToPercentagePoint(0.25f);
  };
  showAll();
  const auto rect = box->AddComponent<rt::RectTransform>();
  const auto image = box->AddComponent<rt::UIImage>();
  const auto group = box->AddComponent<rt::CanvasGroup>();
  const auto layout = box->AddComponent<rt::LayoutElement>();
  const auto camera = box->AddComponent<rt::Camera>();
  camera->SetEnabled(false);
  const auto renderer = box->AddComponent<rt::MeshRenderer>();
  renderer->SetMaterial(New<rt::Material>(rt::Shader::Find("Sprites/Default")));
  showAll();
  EXPECT_EQ(rect->GetAnchoredPosition(), (Vector2{0.5f, 2}));
  const auto material = renderer->GetMaterial();
  EXPECT_EQ((Floats{image->GetFillAmount(), group->alpha, layout->GetMinWidth(), camera->GetOrthographicSize(),
                    material->GetColor().a}),
            Floats(5, 0.5f));
  EXPECT_EQ(material->GetTextureOffset("_MainTex"), (Vector2{0.25f, -0.5f}));
  EXPECT_EQ(material->GetFloat("_Glow"), 3);
  EXPECT_EQ(image->GetColor(), (rt::Color{0.75f, 0, 0.25f, 0.75f}));
}

TEST_F(TweensTest, ATimelineCallsInOrderAndRepeatsWhatFailed) {
  std::string heard;
  const auto note = [&](char mark) {
    return [&, mark] {
      heard += mark;
      if (heard == "a") throw rt::Exception("once");
    };
  };
  Add<QMRTTweenEmpty>()->Init(1, 0, {{0.5f, note('b')}, {1, note('x')}, {0.25f, note('a')}, {0.5f, note('c')}}, true);
  for (const char* expected : {"", "a", "aabc", "aabcx", "aabcx"}) {
    Frames(1);
    EXPECT_EQ(heard, expected);
  }
  EXPECT_EQ(log.Lines().size(), 1u);
  log.Clear();
}

TEST_F(TweensTest, ABezierCurveIsReadBetweenItsSamples) {
  BezierCurve curve;
  for (Vector3 point : {Vector3{0, 0, 0}, {1, 2, 0}, {2, 0, 0}}) curve.AddPoint(point);
  EXPECT_THROW(curve.Evaluate(0), rt::KeyNotFoundException);
  curve.GenerateCache(2);
  EXPECT_THROW(curve.GenerateCache(8), rt::ArgumentException);
  EXPECT_EQ(curve.Evaluate(0.5f), (Vector3{1, 1, 0}));
  EXPECT_EQ(curve.Evaluate(0.75f), (Vector3{1.5f, 0.5f, 0}));
  EXPECT_FALSE(curve.Evaluate(1.5f) || curve.Evaluate(NAN));
  EXPECT_EQ(log.Lines(), std::vector<std::string>(2, "t must be [0, 1]"));
  log.Clear();
  EXPECT_EQ(BezierCurve::GetCombination(40, 20), 137846528820);
  EXPECT_EQ(Add<BezierDemo>()->GetTransform()->Find("temp15")->GetPosition(), (Vector3{-3.4f, 0.12f, 0.5f}));
}

TEST_F(TweensTest, ARibbonFacesTheCameraAndIsRevealedInWholeTriangles) {
  const auto line = Add<Tools::LineRenderer>();
  const auto mesh = box->GetComponent<rt::MeshFilter>()->mesh;
  const auto from = New<rt::SceneObject>()->GetTransform(), to = New<rt::SceneObject>()->GetTransform();
  line->InitWithRespectToXYPlane();
  line->pathPoints = std::vector{from, to};
  line->InitWithRespectToXYPlane();
  EXPECT_EQ(log.Lines(), (std::vector<std::string>{"path is null!", "path has no length"}));
  log.Clear();
  to->SetPosition({4, 0, 0});
  line->lineSegmentCount = 2;
  line->referenceCamera = New<rt::SceneObject>()->GetTransform();
  const auto room = New<rt::SceneObject>()->GetTransform();
  room->SetLocalScale({2, 2, 2});
  box->GetTransform()->SetParent(room, false);
  line->InitWithRespectToXYPlane();
  EXPECT_EQ(mesh->GetVertices()[4], (Vector3{2, 0.25f, 0})) << "at its path also in a larger room";
  box->GetTransform()->SetParent(nullptr, false);
  for (float y : {0.5f, -0.5f}) {
    line->referenceCamera->SetPosition({0, 0, -y});
    line->InitWithRespectToXYPlane();
    EXPECT_EQ(mesh->GetVertices(),
              (std::vector<Vector3>{{0, y, 0}, {0, -y, 0}, {2, y, 0}, {2, -y, 0}, {4, y, 0}, {4, -y, 0}}));
    line->DisplayLine(0.4f);
    EXPECT_EQ(mesh->GetTriangles(), (std::vector{0, 2, 1, 1, 2, 3}));
  }
  EXPECT_EQ(mesh->GetUVs(0).at(3), (Vector2{0.5f, 1}));
  line->Test();
  EXPECT_TRUE(mesh->GetTriangles().empty());
  Frames(101);
  EXPECT_EQ(mesh->GetTriangles().size(), 12u);
}

}  // namespace QMRT::Tween
