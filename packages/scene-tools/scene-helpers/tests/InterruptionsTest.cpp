#include "engine/animation/Director.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/content/SceneReader.h"
#include "scene-tools/coding-tools/ColliderExtension.h"
#include "scene-tools/coding-tools/CurveMover.h"
#include "scene-tools/qmrt-tween/Paths.h"
#include "scene-tools/qmrt-tween/QMRTTweens.h"
#include "scene-tools/scene-helpers/SmallComponents.h"
#include "scene-tools/scroll-panel/ScrollControllers.h"
#include "scene-tools/simple-animation/SimpleAnimation.h"
#include "scene-tools/simple-animation/SimpleAnimationDatabase.h"
#include "scene-tools/timeline-ext/EventMarker.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

// What a component does is interrupted in the middle. Its next play then goes like that of one that was left alone.
namespace {

using rt::New, rt::Ref, rt::SceneObject, rt::Vector3;
using Thing = Ref<SceneObject>;
namespace Scrolling = Kestrum::Nimbo::ScrollPanel;
using Kestrum::Nimbo::SimpleAnim::KeptTransformValue, Kestrum::Nimbo::SimpleAnim::SimpleAnimation,
    Kestrum::Nimbo::SimpleAnim::SimpleAnimationDatabase;

struct Work {
  const char* name;
  std::function<void(const Thing&)> make;  // on an inactive object
  std::function<void(const Thing&)> play;  // also once more
  double seconds;                          // after which a play is looked at
};

Ref<rt::Transform> AddPart(const Thing& thing, Vector3 place = {}) {
  const Ref<rt::Transform> part = New<SceneObject>("part")->GetTransform();
  part->SetParent(thing->GetTransform(), false);
  part->SetLocalPosition(place);
  return part;
}

template <class T>
void Author(const Ref<T>& component, const char* field, float value) {
  T::StaticType().FindField(field)->Set(component.Get(), value);
}

Ref<rt::TimelineAsset> LoadTimeline() {
  const char* text = R"(TimelineAsset t
  duration: 2
  tracks:
    - !Kestrum.Nimbo.Timeline.PositionInfoTrack
      clips:
        - duration: 2
          asset: !Kestrum.Nimbo.Timeline.PositionInfoClip {template: {_endValue: {position: (4 0 0)}}}
)";
  return rt::Cast<rt::TimelineAsset>(rt::DataAsset::Load(rt::ContentText(text, "t.asset"), nullptr));
}

Ref<Scrolling::ScrollDataSource> MakeEntries() {
  const auto source = rt::DataAsset::Create<Scrolling::ScrollDataSource>();
  source->itemSize = 100;
  source->templatePrefab = New<SceneObject>("entry");
  return source;
}

const Work kWorks[] = {
    {"tween to and fro",
     [](const Thing& thing) {
       const auto tween = thing->AddComponent<QMRT::Tween::QMRTTweenPosition>();
       tween->style = QMRT::Tween::QMRTTweenBase::TweenerStyle::PingPong;
       tween->toValue = {4, 0, 0};
     },
     [](const Thing& thing) { thing->GetComponent<QMRT::Tween::QMRTTweenPosition>()->Play(); }, 0.5},
    {"flight", [](const Thing&) {},
     [](const Thing& thing) {
       thing->GetTransform()->SetPosition({});
       Kestrum::CodingTools::CurveMover::Move(thing, {4, 0, 0}, 2);
     },
     1},
    {"balloon",
     [](const Thing& thing) {
       const auto floating = thing->AddComponent<App::Main::Floating>();
       Author(floating, "_yMoveDis", 1);
       Author(floating, "_yMoveRadian", 1);
     },
     [](const Thing& thing) {
       const auto floating = thing->GetComponent<App::Main::Floating>();
       floating->Stop(true);
       floating->Play();
     },
     1},
    {"head",
     [](const Thing& thing) {
       const auto look = thing->AddComponent<App::Main::LookToTarget>();
       look->pivot = AddPart(thing);
       look->target = AddPart(thing, {3, 0, 3});
     },
     [](const Thing& thing) { thing->GetComponent<App::Main::LookToTarget>()->lookTo = false; }, 2},
    {"hop from a kept pose",
     [](const Thing& thing) {
       thing->GetTransform()->SetPosition({10, 0, 0});
       thing->GetTransform()->SetEulerAngles({0, 30, 0});
       const auto player = thing->AddComponent<SimpleAnimation>();
       player->keepTransformValue = KeptTransformValue::KeepType(7);
       player->SetData(SimpleAnimationDatabase::Find("Hop"), true);
     },
     [](const Thing& thing) {
       const auto player = thing->GetComponent<SimpleAnimation>();
       player->Stop();
       player->Play("Hop");
     },
     1},
    {"timeline",
     [](const Thing& thing) {
       const auto director = thing->AddComponent<rt::Director>();
       director->timeline = LoadTimeline();
       director->bindings = {{"", thing->GetTransform()}};
     },
     [](const Thing& thing) {
       thing->GetComponent<rt::Director>()->Stop();
       thing->GetComponent<rt::Director>()->Play();
     },
     1},
    {"list",
     [](const Thing& thing) {
       rt::RectTransform::Of(*thing).SetSizeDelta({400, 400});
       const auto panel = thing->AddComponent<Scrolling::ScrollPanel>();
       panel->container = &rt::RectTransform::Of(*AddPart(thing)->GetSceneObject());
       panel->scrollDataSourceObject = MakeEntries();
       thing->AddComponent<Scrolling::ScrollPanelGlideController>();
       thing->AddComponent<Scrolling::ScrollAdapter>();
     },
     [](const Thing& thing) {
       thing->GetComponent<Scrolling::ScrollAdapter>()->SetScrollData([] { return 10; }, nullptr);
       thing->GetComponent<Scrolling::ScrollPanelGlideController>()->GlideTo(Scrolling::ScrollPanel::CoordType::UI,
                                                                             -300, 2);
     },
     2.5},
    {"row of points", [](const Thing& thing) { thing->AddComponent<QMRT::Tween::BezierDemo>(); }, [](const Thing&) {},
     0.1},
    {"ribbon",
     [](const Thing& thing) {
       const auto line = thing->AddComponent<QMRT::Tools::LineRenderer>();
       line->pathPoints = {AddPart(thing), AddPart(thing, {3, 0, 0})};
     },
     [](const Thing& thing) {
       const auto line = thing->GetComponent<QMRT::Tools::LineRenderer>();
       line->InitWithRespectToXYPlane();
       line->Test();
     },
     0.5},
};

struct Interruptions : testing::Test {
  rt::TestLoop loop;
  rt::LogCapture log;

  Interruptions() {
    SimpleAnimationDatabase::Load(
        R"([{"name": "Hop", "length": 2, "frames": [
          {"propName": "Position", "Items": [{"rawValue": "0|0|0"}, {"frameIndex": 47, "rawValue": "4|0|0"}]},
          {"propName": "Rotation", "Items": [{"rawValue": "0|0|0"}, {"frameIndex": 47, "rawValue": "0|40|0"}]},
          {"propName": "Scale", "Items": [{"rawValue": "0|0|0"}, {"frameIndex": 47, "rawValue": "2|0|0"}]}]}])",
        "test");
  }
  ~Interruptions() {
    EXPECT_EQ(log.Lines(), std::vector<std::string>());
    rt::SceneManager::Reset();
  }

  // The places, angles and sizes of all that is there, and the triangles that are shown.
  static std::vector<float> Look(const Thing& thing) {
    std::vector<float> seen;
    for (const auto& node : thing->GetComponentsInChildren<rt::Transform>())
      for (const Vector3 part : {node->GetLocalPosition(), node->GetForward(), node->GetLocalScale()})
        seen.insert(seen.end(), {part.x, part.y, part.z});
    if (const auto filter = thing->GetComponent<rt::MeshFilter>())
      seen.push_back(float(filter->mesh->GetTriangles().size()));
    return seen;
  }
  std::vector<float> Play(const Work& work, const std::function<Thing(const Thing&)>& interrupt) {
    Thing thing = New<SceneObject>(work.name);
    thing->SetActive(false);
    work.make(thing);
    thing->SetActive(true);
    loop.Pass(0.1);
    work.play(thing);
    loop.Pass(1.3);
    thing = interrupt(thing);
    loop.Pass(0.1);
    work.play(thing);
    loop.Pass(work.seconds);
    std::vector<float> seen = Look(thing);
    rt::SceneManager::Reset();
    return seen;
  }
};

TEST_F(Interruptions, TheNextPlayGoesAsIfThereHadBeenNone) {
  const auto hide = [this](int times, double seconds) {
    return [=, this](const Thing& thing) {
      for (int i = 0; i < times; ++i) thing->SetActive(false), loop.Pass(seconds), thing->SetActive(true), loop.Step();
      return thing;
    };
  };
  const std::pair<const char*, std::function<Thing(const Thing&)>> interruptions[] = {
      {"hidden for a moment", hide(1, 0)},
      {"hidden for a while", hide(1, 1)},
      {"hidden again and again", hide(10, 0)},
      {"copied", [](const Thing& thing) { return rt::Copy(thing); }},
      {"replaced by its copy",
       [](const Thing& thing) {
         const Thing copy = rt::Copy(thing);
         thing->DestroyImmediate();
         return copy;
       }},
  };
  for (const Work& work : kWorks) {
    const std::vector<float> calm = Play(work, [](const Thing& thing) { return thing; });
    for (const auto& [how, interrupt] : interruptions) {
      const std::vector<float> seen = Play(work, interrupt);
      ASSERT_EQ(seen.size(), calm.size()) << "A " << work.name << " that was " << how;
      for (size_t i = 0; i < seen.size(); ++i)
        EXPECT_NEAR(seen[i], calm[i], 0.01) << "A " << work.name << " that was " << how << ", number " << i;
    }
  }
}

TEST_F(Interruptions, ListenersThatHoldWhatWasNeverShownGoWithIt) {
  const std::function<Ref<rt::Component>(const Thing&)> heard[] = {
      [](const Thing& thing) {
        const auto panel = thing->AddComponent<Scrolling::ScrollPanel>();
        panel->OnItemSelect.Add([panel](const auto&) {});
        return panel;
      },
      [](const Thing& thing) {
        const auto controller = thing->AddComponent<Scrolling::CustomControllerBase>();
        controller->customUpdate = [controller] {};
        return controller;
      },
      [](const Thing& thing) {
        const auto player = thing->AddComponent<SimpleAnimation>();
        player->Complete.Add([player](const auto&) {});
        return player;
      },
      [](const Thing& thing) {
        const auto receiver = thing->AddComponent<Kestrum::Nimbo::Timeline::EventMarkerReceiver>();
        receiver->AddEvent(
            "knock", [receiver] {}, false);
        return receiver;
      },
      [](const Thing& thing) {
        const auto tween = thing->AddComponent<QMRT::Tween::QMRTTweenEmpty>();
        tween->SetTargetEventList({{0.5f, [tween] {}}});
        return tween;
      },
      [](const Thing& thing) {
        using Kestrum::CodingTools::ColliderExtension;
        return ColliderExtension::OnTrigger(thing, [thing](Ref<rt::Collider>) {});
      },
  };
  for (const auto& listen : heard) {
    Thing thing = New<SceneObject>();
    thing->SetActive(false);
    const rt::WeakRef<rt::Component> part = listen(thing);
    rt::DestroyImmediate(thing);
    thing = nullptr;
    EXPECT_FALSE(part.IsAlive()) << &listen - heard;
  }
}

}  // namespace
