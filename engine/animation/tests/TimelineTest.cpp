#include "engine/animation/AnimationPlayables.h"
#include "engine/animation/Animator.h"
#include "engine/animation/Director.h"
#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/ContentText.h"
#include "engine/tasks/Time.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace timeline {

using namespace rt;

std::vector<std::string> said;
std::function<void()> afterSaying;
void Say(std::string text) {
  said.push_back(std::move(text));
  if (afterSaying) afterSaying();
}

class Teller : public PlayableBehaviour {
  RT_OBJECT(Teller)
  std::string name;
  void OnGraphStart(const Ref<Playable>&) override { Say(name + ".start"); }
  void OnGraphStop(const Ref<Playable>&) override { Say(name + ".stop"); }
  void OnBehaviourPlay(const Ref<Playable>&, const FrameData&) override { Say(name + ".play"); }
  void OnBehaviourPause(const Ref<Playable>&, const FrameData&) override { Say(name + ".pause"); }
  void OnPlayableDestroy(const Ref<Playable>&) override { Say(name + ".destroy"); }
  void ProcessFrame(const Ref<Playable>& self, const FrameData& frame, const Ref<EngineObject>& data) override {
    Say(fmt::format("{}@{}*{}{}", name, self->time, frame.effectiveWeight, data ? ">" + data->GetName() : ""));
  }
};

class TellerAsset : public PlayableAsset {
  RT_OBJECT(TellerAsset)
  Ref<Teller> teller = New<Teller>();
  Ref<Playable> CreatePlayable(const Ref<PlayableGraph>& graph, const Ref<SceneObject>&) override {
    return graph->CreateScript(teller->Clone());
  }
};

class Bell : public TimelineMarker, public PlayableNotification {
  RT_OBJECT(Bell)
  std::string id;
  bool late = false, once = false;
  std::string GetNotificationID() const override { return id; }
  NotificationOptions GetOptions() const override { return {late, once}; }
};

class Ear : public Behaviour, public NotificationReceiver {
  RT_OBJECT(Ear)
  void OnNotify(const Ref<Playable>&, const Ref<PlayableNotification>& notification, const Box&) override {
    Say(GetName() + ":" + notification->GetNotificationID());
  }
  void Step() { Say("step"); }
  void Ring() { Say("ring"); }
};

RT_CLASS(Teller, RT_BASES(rt::PlayableBehaviour), RT_FIELD(name));
RT_CLASS(TellerAsset, RT_BASES(rt::PlayableAsset), RT_FIELD(teller));
RT_CLASS(Bell, RT_BASES(rt::TimelineMarker, rt::PlayableNotification), RT_FIELD(id), RT_FIELD(late), RT_FIELD(once));
RT_CLASS(Ear, RT_BASES(rt::Behaviour, rt::NotificationReceiver), RT_METHOD(Step), RT_METHOD(Ring));

struct TimelineTest : testing::Test {
  TestLoop loop;
  LogCapture log;
  Ref<SceneObject> box = New<SceneObject>("box");
  Ref<Director> director;

  TimelineTest() { said.clear(); }
  ~TimelineTest() {
    afterSaying = nullptr;
    SceneManager::Reset();
  }
  void Direct(const std::string& fields) {
    director = New<SceneObject>("stage")->AddComponent<Director>();
    director->GetSceneObject()->AddComponent<Ear>();
    director->playOnStart = false;
    director->timeline =
        Cast<TimelineAsset>(DataAsset::Load(ContentText("TimelineAsset t\n  " + fields, "t.asset"), nullptr));
    director->bindings = {{"A", box}};
  }
  static std::string Clip(const std::string& name, const std::string& fields) {
    return "{" + fields + " asset: !timeline.TellerAsset {teller: {name: " + name + "}}} ";
  }
  static std::string Said() { return Join(" ", std::exchange(said, {})); }
  std::string Frames(int count) {
    std::vector<std::string> frames;
    while (count-- > 0) loop.Step(0.25), frames.push_back(Said());
    return Join("|", frames);
  }
  static Ref<AnimationClip> Slide(float from, float to) {
    auto clip = New<AnimationClip>();
    clip->length = 1;
    clip->tracks = {{"", "rt.Transform", "localPosition.x", AnimationCurve::Linear(0, from, 1, to)}};
    return clip;
  }
  float X() const { return box->GetTransform()->GetLocalPosition().x; }
};

TEST_F(TimelineTest, ClipsAreToldOfTheirLifeAndFadeIntoEachOther) {
  Direct("tracks: [{name: A clips: [" + Clip("b", "start: 0.5") + Clip("a", "duration: 1") + "]}]");
  director->Play();
  EXPECT_EQ(Said(), "a.start b.start");
  EXPECT_EQ(Frames(3), "a.play a@0.25*1>box|b.play a@0.5*1>box b@0*0>box|a@0.75*0.5>box b@0.25*0.5>box");
  director->Pause();
  EXPECT_EQ(Frames(2), "a.pause b.pause|");
  director->Play();
  director->SetBinding(director->timeline->tracks[0], nullptr);
  EXPECT_EQ(Frames(4), "b.play b@0.5*1|b@0.75*1|b@1*1 b.pause a.stop b.stop a.destroy b.destroy|");
  EXPECT_FALSE(director->GetGraph());
  EXPECT_EQ(log.Lines().size(), 0u);
}

TEST_F(TimelineTest, AClipThatIsLeftStandsExactlyAtItsEnd) {
  for (std::string length : {"2", "0.45"}) {
    Direct("duration: " + length + "\n  tracks: [{clips: [" + Clip("a", "start: 0.1 duration: 0.2") + "]}]");
    director->isLooping = true;
    director->Play();
    Frames(2);
    Ref<Playable> mixer = director->GetRoot()->GetInput(0);
    EXPECT_EQ(mixer->GetInput(0)->time, 0.2) << length;
    EXPECT_EQ(mixer->GetInputWeight(0), 0);
  }
}

TEST_F(TimelineTest, MarkersReachTheBoundObjectAsTheirOptionsSay) {
  box->AddComponent<Ear>();
  Direct(R"(duration: 1
  markers: [!timeline.Bell {id: own time: 0.6 once: true}]
  tracks:
    - {name: Unbound markers: [!timeline.Bell {id: lost time: 0.6}]}
    - {name: A children: [{markers: [!timeline.Bell {id: plain time: 0.1} !timeline.Bell {id: late late: true}]}]})");
  director->isLooping = true;
  director->GetRoot()->time = 0.5;
  director->Play();
  EXPECT_EQ(Frames(5), "box:late stage:own||box:late box:plain||");
}

TEST_F(TimelineTest, TimesThatAreNoneAreReportedAndLeftOut) {
  Direct("tracks: [{clips: [" + Clip("x", "start: nan") + Clip("y", "duration: -1") + Clip("a", "duration: 0.25") +
         "{}]} none]");
  director->Play();
  EXPECT_EQ(Frames(1), "a.start a.play a@0.25*1 a.pause a.stop a.destroy");
  EXPECT_EQ(log.Lines(LogType::Error).size(), 2u);
}

TEST_F(TimelineTest, AnyCallMayEndThePlayAndAllThatBeganIsEnded) {
  const std::function<void()> attacks[] = {
      [&] { director->Stop(); }, [&] { director->Pause(); }, [&] { DestroyImmediate(director->GetSceneObject()); },
      [&] { director->Stop(), director->Play(); }, [] { throw InvalidOperationException("broken"); }};
  for (const auto& attack : attacks) {
    for (size_t at = 1; at <= 16; ++at) {
      Direct("markers: [!timeline.Bell {time: 0.5}]\n  tracks: [{clips: [" + Clip("a", "duration: 0.5") +
             Clip("b", "start: 0.25 duration: 0.5") + "]}]");
      said.clear();
      afterSaying = [&] { said.size() == at ? attack() : void(); };
      director->Play();
      for (int i = 0; i < 4; ++i) loop.Step(0.25);
      afterSaying = nullptr;
      DestroyImmediate(director);
      auto count = [](const char* end) {
        return std::ranges::count_if(said, [&](auto& s) { return s.ends_with(end); });
      };
      EXPECT_EQ(count(".play"), count(".pause")) << at << ": " << Join(" ", said);
      EXPECT_EQ(count(".start"), count(".stop")) << at << ": " << Join(" ", said);
    }
  }
}

TEST_F(TimelineTest, AGraphMixesClipsOntoAnAnimator) {
  auto animator = box->AddComponent<Animator>();
  box->AddComponent<Ear>();
  box->GetTransform()->SetLocalPosition({100, 0, 0});
  Ref<AnimationClip> walk = Slide(0, 4);
  walk->AddEvent({0.4f, "Step"});
  auto graph = PlayableGraph::Create("hero");
  auto mixer = graph->CreateMixer();
  mixer->AddInput(graph->Add(New<AnimationClipPlayable>(walk)), 0.5f);
  graph->CreateOutput("first", animator)->source = mixer;
  graph->Play();
  EXPECT_EQ(Frames(2), "|step");
  EXPECT_FLOAT_EQ(X(), 51) << "half of the clip, half of where it stood";

  mixer->AddInput(graph->Add(New<AnimationClipPlayable>(Slide(10, 10))), 0.5f);
  mixer->GetInput(0)->speed = 0;
  auto cover = graph->CreateOutput("second", animator);
  cover->source = graph->Add(New<AnimationClipPlayable>(Slide(20, 20)));
  cover->weight = 0.25f;
  Frames(1);
  EXPECT_FLOAT_EQ(X(), 6 * 0.75f + 5);

  EXPECT_THROW(mixer->AddInput(mixer, 1), ArgumentException);
  EXPECT_THROW(mixer->GetInput(2), ArgumentOutOfRangeException);
  cover->weight = 1;
  graph->Stop();
  Frames(1);
  EXPECT_FLOAT_EQ(X(), 9.5f);
  graph->timeMode = GraphTimeMode::UnscaledTime;
  Time::SetTimeScale(0);
  graph->Play();
  Frames(1);
  EXPECT_EQ(cover->source->time, 0.5);
  graph->Destroy();
  EXPECT_FALSE(graph || mixer->IsValid());
}

TEST_F(TimelineTest, ATrackOfClipsIsLaidOverTheAnimatorsOwnState) {
  auto animator = box->AddComponent<Animator>();
  animator->controller = New<AnimatorController>();
  animator->controller->states = {{"Idle", Slide(8, 8)}};
  Direct("duration: 2");
  auto asset = New<AnimationPlayableAsset>();
  asset->clip = Slide(0, 4);
  auto track = director->timeline->CreateTrack<AnimatorTrack>("Hero");
  track->CreateClip(asset)->easeIn = 0.5;
  director->SetBinding(track, box);  // which stands for its animator
  director->Play();
  for (float x : {4.5f, 2.f, 3.f, 8.f}) {
    Frames(1);
    EXPECT_FLOAT_EQ(X(), x);
  }
}

TEST_F(TimelineTest, AClipBringsItsObjectToTheEndAlsoWhenThePlayGoesOn) {
  auto animator = box->AddComponent<Animator>();
  box->AddComponent<Ear>();
  struct {
    const char* timeline;
    double easeOut;
    float after;
  } cases[] = {{"duration: 3", 0, 4}, {"duration: 3", 0.5, 1}, {"duration: 1.125", 0.5, 1}};
  for (auto [timeline, easeOut, after] : cases) {
    box->GetTransform()->SetLocalPosition({1, 0, 0});
    Direct(timeline);
    auto asset = New<AnimationPlayableAsset>();
    asset->clip = Slide(0, 4);
    asset->clip->AddEvent({1, "Step"});
    auto track = director->timeline->CreateTrack<AnimatorTrack>("Hero");
    track->CreateClip(asset, 0.125)->easeOut = easeOut;
    director->SetBinding(track, animator);
    director->Play();
    EXPECT_EQ(Frames(6), "||||step|");
    EXPECT_FLOAT_EQ(X(), after);
    director->Stop();
  }
}

TEST_F(TimelineTest, APassEndsBeforeTheNextOneBeginsAndAWindowPlaysWheneverItOpens) {
  auto animator = box->AddComponent<Animator>();
  auto ear = box->AddComponent<Ear>();
  Direct("duration: 1");
  auto track = director->timeline->CreateTrack<AnimatorTrack>("Hero");
  for (auto [start, time, call] : {std::tuple(0.0, 0.f, "Step"), {0.5, 0.5f, "Ring"}}) {
    auto asset = New<AnimationPlayableAsset>();
    asset->clip = Slide(0, 4);
    asset->clip->length = 0.5f;
    asset->clip->AddEvent({time, call});
    track->CreateClip(asset, start);
  }
  director->SetBinding(track, animator);
  director->isLooping = true;
  director->Play();
  EXPECT_EQ(Frames(9), "step|||ring step||||ring step|");
  director->isLooping = false;
  Frames(9);
  ASSERT_FALSE(director->IsPlaying());
  director->playOnStart = true;
  for (bool on : {false, true}) director->GetSceneObject()->SetActive(on);
  EXPECT_TRUE(director->IsPlaying());
}

TEST_F(TimelineTest, AFastPlayLeavesNoEventOut) {
  auto animator = box->AddComponent<Animator>();
  box->AddComponent<Ear>();
  Ref<AnimationClip> walk = Slide(0, 4);
  walk->AddEvent({0, "Step"});
  walk->AddEvent({0.1f, "Step"});
  auto graph = PlayableGraph::Create("hero");
  auto mixer = graph->CreateMixer();
  mixer->AddInput(graph->Add(New<AnimationClipPlayable>(walk)), 1);
  mixer->speed = 3;
  graph->CreateOutput("first", animator)->source = mixer->GetInput(0);
  graph->Play();
  EXPECT_EQ(Frames(2), "step step|");
  graph->Destroy();

  Direct("duration: 2");
  auto asset = New<AnimationPlayableAsset>();
  asset->clip = walk;
  auto track = director->timeline->CreateTrack<AnimatorTrack>("Hero");
  track->CreateClip(asset, 0.5);
  director->SetBinding(track, animator);
  director->GetRoot()->speed = 3;
  director->Play();
  EXPECT_EQ(Frames(2), "step step|");
}

}  // namespace timeline
