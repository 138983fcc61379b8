#pragma once
#include "engine/device/InputFeed.h"
#include "engine/video/tests/Films.h"
#include "play/story-plus/MaskStoryBgmManager.h"
#include "play/story-plus/MaskStoryEvent.h"
#include "play/story-plus/MaskStoryManager.h"
#include "play/story-plus/controls/MaskUIStoryManager.h"
#include "play/story-plus/video/MaskVideoManager.h"
#include "play/story/StoryModel.h"
#include "services/zqv/temp-data/TempData.h"
#include "tests/platform/RunningApp.h"

namespace test {

namespace Plus = Kestrum::Nimbo::StoryPlus;
using Kestrum::Nimbo::Story::StoryEvent;
using Kestrum::Nimbo::Story::StoryModel;
using Plus::MaskStoryEvent;

// The app with the story "fable", loaded and not begun. Its films last 0.8 seconds each: a red one, a green one before
// the mask interaction "puddle", a blue little interaction, a yellow one before the big "meadow", and a magenta one.
class Fable : public RunningApp {
 protected:
  static inline const std::string kPuddle = "scenes/puddle.scene", kMeadow = "scenes/meadow.scene";

  explicit Fable(Build build = Build::Logging, const std::string& language = "en")
      : RunningApp(build, {"fable"}, language) {
    rt::Screen::Get().SetResolution(320, 180);
  }
  void SetUp() override {
    Enter();
    log.Clear();
  }
  void TearDown() override {
    if (HasFailure()) std::cout << testing::PrintToString(log.Lines(rt::LogType::Error)) << "\n";
    // A film may begin or end on the way out, and `heard` has to be there still.
    if (SubAppSystem::IsCurrentValid()) Exit();
  }

  // Notes in `heard` the start of each film, and each exit, which leaves the scene as it is.
  void Begin() {
    heard.clear();
    MaskStoryEvent::VideoStartPlayAction.Add([this] { heard += std::to_string(Index()) + " "; });
    CatchExit();
    Story()->GetSceneObject()->SetActive(true);
  }
  void CatchExit() {
    StoryEvent::CustomExitEvent = [this] {
      heard += ZQV::TempData::GetBool("complete_state") ? "completed " : "left ";
      CatchExit();
    };
  }
  void Reload() {
    loop.Run(ZQV::Scene::DirectSwitchAsync("fable", "scenes/fable.scene"));
    loop.Step();
  }
  // Marks both interactions as completed on an earlier visit.
  static void Unlock() {
    for (const auto& scene : {kPuddle, kMeadow}) StoryModel::GetData()->SetValue("fable" + scene, true);
  }
  [[nodiscard]] bool Await(const std::string& what) {
    return loop.RunUntil([&] { return heard.ends_with(what + " "); });
  }
  [[nodiscard]] bool AwaitScene() {
    return loop.RunUntil([] { return Story()->IsSceneShown(); });
  }
  void Pass(double seconds) {
    for (const double end = Now() + seconds - 1e-4; Now() < end;) loop.StepWithWorkers();
  }
  // The press comes in the next frame, and the release in the one after it.
  static void Touch(const std::string& name) {
    const rt::Vector3 place = Find(name)->GetTransform()->GetPosition();
    rt::InputFeed::TouchDown(0, {place.x, place.y});
    rt::InputFeed::TouchUp(0);
  }
  // Touches a button, and waits until it has bounced.
  void Tap(const std::string& name) {
    Touch(name);
    Pass(0.32);
  }
  char Look(float x = 0.2f, float y = 0.6f) { return ColorAt(DrawOneFrame(), x, y); }
  // The names of the active ones among the buttons and the bars.
  static std::string Shown() {
    std::string names;
    for (const std::string name : {"Back", "Pause", "Play", "Slide", "Lessons"})
      if (Find(name)->GetActiveInHierarchy()) names += (names.empty() ? "" : " ") + name;
    return names;
  }
  // What one of the analytics services has heard under that id, each event as its values.
  Lines Sent(const std::string& id) {
    GetRecords("");
    Lines events;
    for (const std::string& call : stage.GetHost().GetCalls("analysis/zephraRecordEvent"))
      if (Holds(call, "\"" + id + "\"")) events.push_back(call);
    return events;
  }

  static rt::Ref<rt::SceneObject> Find(const std::string& name) {
    for (const auto& found : rt::SceneManager::FindComponents<rt::Transform>(true))
      if (found->GetName() == name) return found->GetSceneObject();
    return nullptr;
  }
  static double Now() { return rt::Time::GetTime(); }
  static bool IsSaved(const std::string& key) { return StoryModel::GetData()->GetValue<bool>("fable" + key); }
  template <class T>
  static rt::Ref<T> The() {
    return rt::SceneManager::FindComponent<T>(true);
  }
  static rt::Ref<Plus::MaskStoryManager> Story() { return The<Plus::MaskStoryManager>(); }
  static rt::Ref<Plus::MaskUIStoryManager> Controls() { return The<Plus::MaskUIStoryManager>(); }
  static rt::Ref<Plus::MaskVideoManager> Films() { return The<Plus::MaskVideoManager>(); }
  static rt::Ref<Plus::MaskInteractiveParameter> Segment(int index) { return Story()->InteractiveParameters.at(index); }
  static int Index() { return Films()->currentVideoData ? Films()->currentVideoData->Index : -1; }
  // Leaves only these segments in the story.
  static void Keep(const std::vector<int>& indexes) {
    const auto all = std::exchange(Story()->InteractiveParameters, {});
    for (int index : indexes) Story()->InteractiveParameters.push_back(all[index]);
  }
  // The names of the tracks that sound.
  static std::string Music() {
    std::string names;
    for (const auto& track : Plus::MaskStoryBgmManager::GetBgm()->GetAudioList())
      if (track->IsPlaying()) names += (names.empty() ? "" : " ") + track->GetKey();
    return names;
  }

  std::string heard;
};

}  // namespace test
