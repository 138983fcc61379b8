#include "engine/animation/Animator.h"
#include "engine/core/text/Text.h"
#include "engine/graphics/Texture2D.h"
#include "engine/render/MeshRenderer.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/content/SceneReader.h"
#include "engine/ui/RectTransform.h"
#include "scene-tools/timeline-ext/CustomPlayables.h"
#include "scene-tools/timeline-ext/DeactivateTrack.h"
#include "scene-tools/timeline-ext/EventMarker.h"
#include "scene-tools/timeline-ext/RendererShaderTrack.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Nimbo::Timeline {

using rt::New, rt::Ref, rt::Vector2, rt::Vector3;

class EnableCounter : public rt::Behaviour {
  RT_LOCAL_OBJECT(EnableCounter, rt::Behaviour)
  int count = 0;
  void OnEnabled() override { ++count; }
};

// In the texts, "!~" stands for a class of this package.
struct TracksTest : testing::Test {
  rt::TestLoop loop;
  rt::LogCapture log;
  Ref<rt::SceneObject> box;
  Ref<rt::Transform> place;
  Ref<rt::Director> director;
  const std::string linear = " _curve: {_curveType: 1} ";

  TracksTest() {
    rt::ContentText text(R"(object Box &box
  RectTransform
  Kestrum.Nimbo.InformationSave.Position
    _list:
      - {desc: home position: (0 0 0)}
      - {desc: away position: (8 0 0)}
      - {desc: home position: (99 0 0)}
      - {desc: odd position: (0.1 0.3 1000.7)}
      - {desc: even position: (0.7 0.001 0.3)}
  Kestrum.Nimbo.Timeline.EventMarkerReceiver
    _engineEvents: [{calls: [{target: &box method: SetActive argument: false}]}]
)",
                         "box.scene");
    auto original = rt::SceneReader(text, nullptr).ReadObjects().at(0);
    box = rt::Copy(original);
    rt::DestroyImmediate(original);
    place = box->GetTransform();
  }
  ~TracksTest() {
    EXPECT_EQ(log.Lines(), std::vector<std::string>());
    rt::SceneManager::Reset();
  }
  // Binds all tracks, a block of lines or the items of a list, to the target. The director starts in the next frame.
  void Direct(const Ref<rt::EngineObject>& target, const std::string& tracks, double duration = 100) {
    rt::DestroyImmediate(director);
    director = New<rt::SceneObject>()->AddComponent<rt::Director>();
    const std::string list = tracks.starts_with('\n') ? tracks : "[" + tracks + "]";
    const std::string text = fmt::format("TimelineAsset t\n  duration: {}\n  tracks: {}", duration,
                                         rt::Replace(list, "!~", "!Kestrum.Nimbo.Timeline."));
    director->timeline = rt::Cast<rt::TimelineAsset>(rt::DataAsset::Load(rt::ContentText(text, "t.asset"), nullptr));
    director->bindings = {{"", target}};
  }
  static std::string Clip(const std::string& kind, const std::string& times, const std::string& fields) {
    return "{" + times + " asset: !~" + kind + "Clip {" + fields + "}} ";
  }
  static std::string Track(const std::string& kind, const std::string& clips) {
    return "!~" + kind + "Track {clips: [" + clips + "]} ";
  }
  std::string Slide(const std::string& fields, const std::string& times = "duration: 1") {
    return Clip("PositionInfo", times, "StartKey: home EndKey: away template: {" + fields + "}");
  }
  static std::string Markers(std::initializer_list<std::string> markers) {
    std::string text;
    for (const std::string& marker : markers) text += "!~EventMarker " + marker + " ";
    return "!~EventMarkerTrack {markers: [" + text + "]} ";
  }
  // Returns what `read` gives after each of so many quarters of a second.
  std::string Frames(int count, auto read) {
    std::vector<std::string> values;
    while (count-- > 0) loop.Step(0.25), values.push_back(fmt::format("{:.4g}", float(read())));
    return rt::Join(" ", values);
  }
  std::string Xs(int count) {
    return Frames(count, [&] { return place->GetPosition().x; });
  }
};

TEST_F(TracksTest, AMarkerLoopsATweenBackTwiceAndThenTheLastStateHolds) {
  Direct(place, R"(
    - !~PositionInfoTrack
      clips:
        - asset: !~PositionInfoClip {StartKey: home EndKey: away template: {_curve: {_curveType: 1}}}
    - !~EventMarkerTrack
      markers:
        - !~EventMarker &again
          time: 0.25
          _executeEventType: Action
          _stringKey: knock
        - !~EventMarker {time: 0.9 _jumpType: JumpToMarker _jumpMarker: &again _jumpCount: 2 _executeEventCount: 1}
)");
  int knocks = 0;
  EventMarkerReceiverExtension::AddEvent(
      box->GetComponent<EventMarkerReceiver>(), "knock", [&] { ++knocks; }, false);
  EXPECT_EQ(Xs(12), "2 4 6 8 4 6 8 4 6 8 8 8");
  EXPECT_EQ(knocks, 3);
  place->SetPosition({5, 0, 0});
  EXPECT_EQ(Xs(1), "5") << "the track has let go";
}

TEST_F(TracksTest, AJumpBackOutOfAClipLeavesTheObjectWhereItIs) {
  const std::string slide = Track("PositionInfo", Slide(linear, "start: 0.5 duration: 1"));
  Direct(place, slide + Markers({"{time: 0.9 _jumpType: JumpToTime _jumpTime: 0 _jumpCount: 1}"}));
  EXPECT_EQ(Xs(10), "0 0 2 4 4 0 2 4 6 8");
  Direct(place, slide, 1.5);
  director->isLooping = true;
  EXPECT_EQ(Xs(7), "8 0 2 4 6 8 8") << "a loop runs through its end";
}

TEST_F(TracksTest, TheEndValueIsExactForAnyFrameShorterThanTheClip) {
  const std::string keys = "StartKey: odd EndKey: even";
  // 0.41 times its inverse is not 1 in double precision.
  const std::string alone = Clip("PositionInfo", "start: 0.13 duration: 0.41", keys);
  // In single precision, 0.387 is a little more than three times 0.129.
  const std::string looped = Clip("PositionInfo", "duration: 0.387", keys + " template: {_loopDuration: 0.129}");
  for (const std::string& clips : {alone, Slide("", "start: 0.05 duration: 0.41") + alone, looped}) {
    for (double frame = 0.011; frame < 0.33; frame += 0.013) {
      place->SetPosition({});
      Direct(place, Track("PositionInfo", clips));
      for (double time = 0; time < 1; time += frame) loop.Step(frame);
      EXPECT_EQ(place->GetPosition(), (Vector3{0.7f, 0.001f, 0.3f})) << frame;
    }
  }
}

TEST_F(TracksTest, AClipThatASlowFrameRunsThroughLeavesItsEnd) {
  const std::string quick = Slide(linear, "start: 0.05 duration: 0.2"), late = Slide("", "start: 1 duration: 1");
  const std::string back = Slide(linear + "_loopType: Reverse", "start: 0.3 duration: 0.15");
  const std::string jump = Markers({"{time: 0.4 _jumpType: JumpToTime _jumpTime: 3 _jumpCount: 1}"});
  const std::pair<std::string, const char*> cases[] = {{Track("PositionInfo", quick), "8 8 8 8"},
                                                       {Track("PositionInfo", quick + back), "8 0 0 0"},
                                                       {Track("PositionInfo", late) + jump, "16 16 16 16"}};
  for (const auto& [tracks, expected] : cases) {
    place->SetPosition({16, 0, 0});
    Direct(place, tracks);
    EXPECT_EQ(Xs(4), expected) << tracks;
  }
}

TEST_F(TracksTest, TheNextClipLeavesAloneWhatItDoesNotAnimate) {
  const std::string go = "_updateRotation: false _updateScale: false _endValue: {position: (8 0 0)}" + linear;
  const std::string grow = "_updateRotation: false _updatePosition: false _endValue: {localScale: (4 4 4)}";
  Direct(place,
         Track("TransformInfo", Clip("TransformInfo", "duration: 0.8", "template: {" + go + "}") +
                                    Clip("TransformInfo", "start: 0.8 duration: 1", "template: {" + grow + "}")));
  EXPECT_EQ(Xs(8), "2.5 5 7.5 8 8 8 8 8");
  EXPECT_EQ(place->GetLocalScale().x, 4);
}

TEST_F(TracksTest, ClipsLoopEaseAndBlendAsTheySay) {
  const std::pair<std::string, const char*> cases[] = {
      {Slide(""), "1.25 4 6.75 8 8"},
      {Slide("_curve: {_curveType: 5}"), "0.5 2 4.5 8 8"},
      {Slide("_curve: {_curveType: 5 _animationCurve: {keys: []}}"), "1.25 4 6.75 8 8"},
      {Slide(linear + "_loopDuration: 0.5"), "4 8 4 8 8"},
      {Slide(linear + "_loopType: Reverse"), "6 4 2 0 0"},
      {Slide(linear + "_loopType: PingPong _loopDuration: 0.5"), "4 8 4 0 0"},
      {Slide(linear + "_useStartLocation: false", "start: 0.5 duration: 0.5"), "16 16 12 8 8"},
      {Slide(linear, "duration: 0.5") + Clip("PositionInfo", "start: 0.5 duration: 0.5",
                                             "EndKey: home template: {_useStartLocation: false" + linear + "}"),
       "4 16 8 0 0"},  // from where it stood when the play began
      {Slide(linear, "duration: 1 easeIn: 0.5"), "9 4 6 8 8"},
      {Slide(linear) + Slide(linear, "start: 0.5 duration: 1"), "2 4 4 4 6"},
      {Slide(linear, "duration: 0.5") + Slide(linear, "start: 0.5 duration: 0.5"), "4 0 4 8 8"},
      {Slide(linear, "start: 0.25 duration: 0"), "16 16 16 16 16"},
      {Clip("PositionInfo", "", "StartKey: no EndKey: away template: {_endValue: {position: (4 0 0)}" + linear + "}"),
       "1 2 3 4 4"},
  };
  for (const auto& [clips, expected] : cases) {
    place->SetPosition({16, 0, 0});
    Direct(place, Track("PositionInfo", clips));
    EXPECT_EQ(Xs(5), expected) << clips;
  }
  for (Ref<rt::EngineObject> wrong : {Ref<rt::EngineObject>(), Ref<rt::EngineObject>(box)}) {
    Direct(wrong, Track("PositionInfo", Slide("")));
    EXPECT_EQ(Xs(2), "4 4");
  }
}

TEST_F(TracksTest, EachKindOfTrackWritesItsOwnProperties) {
  auto parent = New<rt::SceneObject>()->GetTransform();
  parent->SetPositionAndRotation({0, 0, 1}, rt::Quaternion::Euler(0, 0, 10));
  place->SetParent(parent);
  rt::RectTransform& rect = *place->AsRect();
  const std::string world = " position: (0 0 8)", local = " localPosition: (0 0 8)", scale = " localScale: (6 6 6)";
  const std::string turn = " eulerAngles: (0 0 300)", localTurn = " localEulerAngles: (0 0 300)";
  const struct {
    std::string kind, flags, end, expected;  // half way: local z, local angle, scale, width, anchors and pivot
  } cases[] = {
      {"Position", "", world, "3 0 1 100 1.5"},
      {"LocalPosition", "", local, "4 0 1 100 1.5"},
      {"Scale", "", "scale: (6 6 6)", "0 0 3.5 100 1.5"},
      {"EulerAngles", "", turn, "0 320 1 100 1.5"},
      {"LocalEulerAngles", "_updateEulerAngle: true", localTurn, "0 150 1 100 1.5"},
      {"LocalPositionEulerAngles", "", local + localTurn, "4 330 1 100 1.5"},
      {"Transform", "_updateRotation: false", world + turn + scale, "3 0 3.5 100 1.5"},
      {"LocalTransform", "", local + localTurn + scale, "4 330 3.5 100 1.5"},
      {"AnchorPosition", "", "anchoredPosition: (0 0 8)", "4 0 1 100 1.5"},
      {"RectTransform", "_updateSizeDleta: true _updateAnchorMin: true _updateAnchorMax: true _updatePivot: true",
       "anchorPosition: (0 0 8) sizeDelta: (40 0) anchorMin: (0.2 0) anchorMax: (0.4 0) pivot: (0.8 0)" + turn + scale,
       "4 320 3.5 20 1.45"},
  };
  for (const auto& [kind, flags, end, expected] : cases) {
    place->SetLocalPosition({});
    place->SetLocalEulerAngles({});
    place->SetLocalScale(Vector3::One());
    Direct(place, Track(kind + "Info",
                        Clip(kind + "Info", "duration: 0.5", "template: {" + flags + " _endValue: {" + end + "}}")));
    loop.Step(0.25);
    EXPECT_EQ(fmt::format("{:.3g} {:.3g} {:.3g} {:.3g} {:.3g}", place->GetLocalPosition().z,
                          place->GetLocalEulerAngles().z, place->GetLocalScale().x, rect.GetSizeDelta().x,
                          rect.GetAnchorMin().x + rect.GetAnchorMax().x + rect.GetPivot().x),
              expected)
        << kind;
  }
}

TEST_F(TracksTest, MixersRoundDownAndKnowARotationByBothItsSigns) {
  IntMixer whole;
  whole.Blend(0, -1, 0.5f, 1);
  EXPECT_EQ(whole.ApplyFrame(7), -1);
  QuaternionMixer turn;
  const rt::Quaternion q = rt::Quaternion::Euler(0, 90, 0), opposite{-q.x, -q.y, -q.z, -q.w};
  turn.Blend(q, q, 0.5f, 0.5f);
  turn.Blend(opposite, opposite, 0.5f, 0.5f);
  EXPECT_NEAR(turn.ApplyFrame(rt::Quaternion::Identity()).GetEulerAngles().y, 90, 1e-3f);
  EXPECT_THROW(TweenMathProxy::GetCurve(rt::AnimationCurve::Constant(0, 1, 0), 32, 0, 0, 1),
               rt::IndexOutOfRangeException);
}

TEST_F(TracksTest, ACurveMoveBulgesAcrossItsWay) {
  for (auto [direction, heights] : {std::pair{"(1 1 0)", "1.5 2 1.5 0 0"}, std::pair{"(1 0 0)", "0 0 0 0 0"}}) {
    Direct(place, Track("CurveMove",
                        Clip("CurveMove", "",
                             "StartKey: home EndKey: away template: {_direction: " + (direction + linear) + "}")));
    EXPECT_EQ(Frames(5, [&] { return place->GetPosition().y; }), heights);
    EXPECT_EQ(place->GetPosition(), (Vector3{8, 0, 0}));
  }
  place->SetPosition({4, 0, 0});
  Direct(place,
         Track("CurveMove", Clip("CurveMove", "", "EndKey: away template: {_useStartLocation: false" + linear + "}")));
  EXPECT_EQ(Frames(5, [&] { return place->GetPosition().y; }), "0.75 1 0.75 0 0") << "from where it stands";
}

TEST_F(TracksTest, MaterialPropertiesAreTweenedApartOnTheRenderersOwnCopy) {
  auto shared = New<rt::Material>(rt::Shader::Find("Sprites/Default"));
  shared->SetFloat("_A", 4);
  shared->SetFloat("_B", 20);
  auto renderer = box->AddComponent<rt::MeshRenderer>();
  renderer->SetSharedMaterials({shared, shared});
  auto clip = [&](const std::string& times, const std::string& fields) {
    return Clip("RendererShader", times, "MaterialsIndex: 1 template: {" + linear + fields + "}");
  };
  auto track = [&](const std::string& clips) { return Track("RendererShader", clips); };
  Direct(renderer,
         track(clip("", "_propertyType: Float _propertyName: _A _useStartLocation: false _endValue: {_floatValue: 8}") +
               clip("start: 0.5", "_propertyType: Float _propertyName: _B _endValue: {_floatValue: 40}")) +
             track(clip("", "_propertyType: Color _propertyName: _Color _endValue: {_colorValue: (1 0 0 1)}")) +
             track(clip("", "_propertyName: _N _endValue: {_intValue: 5}")) +
             track(clip("", "_propertyType: Vector _propertyName: _V _endValue: {_vector4Value: (0 0 0 4)}")) +
             track(clip("",
                        "_propertyType: Texture _propertyName: _MainTex _updateTexture: true _updateOffset: true "
                        "_endValue: {_offsetValue: (4 0)}")));
  auto picture = New<rt::Texture2D>(1, 1);
  auto swap = rt::Cast<RendererShaderClip>(director->timeline->tracks[4]->clips[0]->asset);
  swap->template_->GetEndValue()->SetValue(Ref<rt::Texture>(picture));
  Xs(3);
  const rt::Material& own = *renderer->GetMaterials()[1];
  EXPECT_EQ(own.GetFloat("_A"), 0.5f * 7 + 0.5f * 6);
  EXPECT_EQ(own.GetFloat("_B"), 0.5f * 10 + 0.5f * 20);
  EXPECT_EQ(own.GetColor(), (rt::Color{0.75f, 0, 0, 0.75f}));
  EXPECT_EQ(own.GetInt("_N"), 3);
  EXPECT_EQ(own.GetVector("_V").w, 3);
  EXPECT_EQ(own.GetTextureOffset("_MainTex"), (Vector2{3, 0}));
  EXPECT_EQ(own.GetTextureScale("_MainTex"), Vector2::One());
  EXPECT_EQ(own.GetMainTexture(), picture);
  EXPECT_EQ(renderer->GetMaterial()->GetFloat("_A"), 4);
  EXPECT_EQ(shared->GetFloat("_A"), 4);

  director->Stop();
  renderer->GetMaterials()[1]->SetTexture("_MainTex", nullptr);
  director->timeline->tracks[4]->clips[0]->start = 0.05;
  director->timeline->tracks[4]->clips[0]->duration = 0.1;
  director->Play();
  Xs(1);
  EXPECT_EQ(renderer->GetMaterials()[1]->GetMainTexture(), picture) << "also when a slow frame runs through the clip";
}

TEST_F(TracksTest, AnObjectIsHiddenWithoutFlickerWhileClipsPlay) {
  using enum DeactivateTrack::PostPlaybackState;
  auto counter = box->AddComponent<EnableCounter>();
  for (auto [state, expected] : {std::pair{LeaveAsIs, "1 1"}, {Active, "1 1"}, {Inactive, "0 0"}, {Revert, "0 0"}}) {
    box->SetActive(false);
    counter->count = 0;
    Direct(box,
           "!~DeactivateTrack {clips: [{start: 0.5 duration: 0.5 asset: !~DeactivePlayableAsset {}} "
           "{start: 0.75 duration: 0.5 asset: !~DeactivePlayableAsset {}}]}",
           1.5);
    auto isShown = [&] { return box->GetActiveSelf(); };
    EXPECT_EQ(Frames(5, isShown), "1 0 0 0 1");
    rt::Cast<DeactivateTrack>(director->timeline->tracks[0])->SetPostPlaybackState(state);
    EXPECT_EQ(Frames(2, isShown), expected);
    EXPECT_EQ(counter->count, 2);
  }
}

TEST_F(TracksTest, MarkersCallChangeTheSpeedAndJump) {
  auto receiver = box->GetComponent<EventMarkerReceiver>();
  int calls = 0;
  receiver->AddEvent(
      "k", [&] { calls += 100; }, false);
  receiver->AddEvent(
      "k", [&] { calls += box->GetActiveSelf(); }, true);
  {
    rt::LogCapture refusal;
    receiver->AddEvent(
        "k", [&] { calls += 100; }, false);
    EXPECT_TRUE(refusal.Contains("存在相同StringKey!"));
  }
  log.Clear();
  const std::string call = "_stringKey: k _executeEventType: ";
  const std::tuple<std::string, const char*, int> cases[] = {
      {"_setSpeed: true _speed: 2", "0.25 0.5 1 1.5", 0},
      {"_jumpType: JumpToTime _jumpTime: 101", "0.25 0.5 0.75 1", 0},
      {"_jumpType: JumpToMarker", "0.25 0.5 0.75 1", 0},
      {"_jumpType: JumpToTime _jumpTime: 100", "0.25 100 100 100", 0},
      {"_jumpType: JumpToTime _jumpTime: 0.25 _jumpCount: 0 " + call + "Action", "0.25 0.25 0.5 0.75", 2},
      {"_jumpType: JumpToTime _jumpTime: 0.25 _executeEventCount: 2 " + call + "Action", "0.25 0.25 0.25 0.25", 2},
      {"_targetEventIndex: 1 " + call + "EngineEvent", "0.25 0.5 0.75 1", 0},
      {call + "6", "0.25 0.5 0.75 1", 1},
  };
  for (const auto& [fields, times, expectedCalls] : cases) {
    Direct(box, Markers({"{time: 0.3 " + fields + "}"}));
    EXPECT_EQ(Frames(4, [&] { return director->GetRoot()->time; }), times) << fields;
    EXPECT_EQ(std::exchange(calls, 0), expectedCalls) << fields;
  }
  EXPECT_FALSE(box->GetActiveSelf()) << "the authored event, after the action";
}

TEST_F(TracksTest, APlayLeavesNothingToTheNextOne) {
  for (const char* speed : {"2", "0"}) {
    Direct(box, Markers({std::string("{time: 0.3 _setSpeed: true _speed: ") + speed + "}"}), 1);
    auto time = [&] { return director->GetRoot()->time; };
    const std::string first = Frames(3, time);
    director->Stop();
    director->Play();
    EXPECT_EQ(Frames(3, time), first) << speed;
  }
  // The second object has no presets, and so starts from the clip's own record.
  Direct(place, Track("PositionInfo", Slide("_startValue: {position: (1 0 0)} _endValue: {position: (1 0 0)}")));
  EXPECT_EQ(Xs(2), "1.25 4");
  const Ref<rt::Transform> other = New<rt::SceneObject>()->GetTransform();
  director->Stop();
  director->bindings = {{"", other}};
  director->Play();
  loop.Step(0.25);
  EXPECT_EQ(other->GetPosition(), (Vector3{1, 0, 0}));
}

TEST_F(TracksTest, CodeFindsClipsAndDrivesAnAnimationInEveryPlay) {
  using Find = PlayableDirectorExtensions;
  Direct(box->AddComponent<rt::Animator>()->GetSceneObject(),
         "{clips: [{displayName: Wave asset: !~CustomPlayableAsset {}} {asset: !~CustomPlayableAsset {}}]} "
         "!rt.AnimatorTrack {clips: [{displayName: Wave easeIn: 0.5 asset: !~AnimationOverridePlayableAsset {}}]}",
         1.25);
  EXPECT_EQ(Find::GetTimeLineClips<CustomPlayableAsset>(director).size(), 2u);
  EXPECT_EQ(Find::GetTimeLineClips<rt::AnimationPlayableAsset>(director).size(), 0u);
  auto asset = Find::GetPlayableAsset<AnimationOverridePlayableAsset>(director, "Wave");
  asset->clip = New<rt::AnimationClip>();
  asset->clip->length = 1;
  asset->clip->tracks = {{"", "rt.Transform", "localPosition.x", rt::AnimationCurve::Linear(0, 0, 1, 8)}};
  EXPECT_EQ(Xs(5), "1 4 6 8 8") << "as a plain clip";

  int processed = 0;
  Find::GetPlayableAsset<CustomPlayableAsset>(director, "Wave")
      ->SetCreatorAction([&](const Ref<PlayableBehaviourMediator>& mediator) {
        mediator->SetPlayableBehaviour({}, {}, {}, {}, {}, [&](const auto&...) { ++processed; });
      });
  auto behaviour = New<AnimationOverridePlayableBehaviour>(asset);
  asset->SetCreatorAction(
      [=](const Ref<PlayableBehaviourMediator>& mediator) { mediator->SetPlayableBehaviour(behaviour); });
  for (int play = 1; play <= 2; ++play) {
    place->SetPosition({});
    director->Play();
    EXPECT_EQ(director->GetGraph()->GetOutputs().back()->name, "Wave");
    EXPECT_EQ(Xs(5), "1 4 6 6 6");
    EXPECT_EQ(processed, 3 * play);
  }

  // The panel is closed and opened anew: its clips are plain until it sets actions of its own.
  auto next = New<rt::SceneObject>()->AddComponent<rt::Director>();
  next->timeline = director->timeline;
  next->bindings = director->bindings;
  rt::DestroyImmediate(director);
  place->SetPosition({});
  EXPECT_EQ(Xs(5), "1 4 6 8 8");
  EXPECT_EQ(processed, 6);
  EXPECT_FALSE(asset->GetIsCustom());
}

}  // namespace Kestrum::Nimbo::Timeline
