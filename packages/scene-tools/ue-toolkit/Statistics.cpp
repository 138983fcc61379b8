/*
 * Keeps one saved record per name and mirrors the records in an on-screen text. Count and Keyword
 * both go through Record, which reads the old record, writes a new one in its place and has the
 * overlay redraw at once. The overlay also listens to scene changes: an unload first deletes the
 * marked records, and either event schedules a redraw a moment later. The scene name in use
 * decides both where a record is filed and which records are drawn, so a custom name set
 * beforehand affects both.
 */
#include "scene-tools/ue-toolkit/Statistics.h"

#include "engine/assets/Resources.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/ui/Text.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/core3d/CoreTimer.h"
#include "scene-tools/ue-toolkit/UE.h"
#include "services/zqv/save/Save.h"

namespace Kestrum::Nimbo::UEToolkit {

RT_CLASS(Statistics::DataItem, RT_FIELD(keyword), RT_FIELD(count), RT_FIELD(sceneName),
         RT_FIELD(removeAfterSceneChange));
RT_CLASS(StatisticsDisplay, RT_BASES(rt::Behaviour), RT_FIELD(_display));

namespace {

using DataItem = Statistics::DataItem;
using DisplayType = Statistics::DisplayType;
using Zaziv::Core3D::CoreObject;
using Zaziv::Core3D::CoreTimer;

// Empty means that no custom name is set, so setting an empty name is the same as going back to
// the active scene's.
std::string customSceneName;
rt::Ref<StatisticsDisplay> overlay;  // it ends with the core object
const rt::StateReset reset([] { customSceneName.clear(); });

// Asked for at each use: the save service closes its regions when the app exits.
rt::Ref<ZQV::Save::IRegion> GetRegion() { return ZQV::Save::GetRegions()->Get(".nimbo", "__ue__"); }

void Record(const std::string& name, int add, DisplayType type, bool removeAfterSceneChange) {
  if (!UE::GetEnabled()) return;
  // Just the count is carried over from the saved record, and it is 0 for a new name. Scene and
  // removal mark are built afresh: Count("A") in S1 followed by Keyword("A", Any) keeps the count
  // of 1 but lists A in all scenes.
  DataItem item{name, GetRegion()->GetValue<DataItem>(name).count, "", removeAfterSceneChange};
  // The step is 0 or 1, so stopping at the largest value is enough to keep the sum from
  // overflowing.
  if (item.count < INT32_MAX) item.count += add;
  // Any matches neither test and leaves the scene name empty, which UpdateData takes as a match
  // for each scene.
  if (type == DisplayType::CurrentScene) item.sceneName = Statistics::GetCurrentSceneName();
  if (type == DisplayType::EntranceScene) item.sceneName = Statistics::ENTRANCE_SCENE_NAME;
  GetRegion()->SetValue(name, item);
  StatisticsDisplay::GetIns()->UpdateData();
}

}  // namespace

std::string Statistics::GetCurrentSceneName() {
  return customSceneName.empty() ? rt::SceneManager::GetActiveScene()->GetName() : customSceneName;
}

void Statistics::SetCustomSceneName(std::string name) { customSceneName = std::move(name); }

void Statistics::Count(const std::string& name, DisplayType type, bool removeAfterSceneChange) {
  Record(name, 1, type, removeAfterSceneChange);
}

void Statistics::Keyword(const std::string& name, DisplayType type, bool removeAfterSceneChange) {
  Record(name, 0, type, removeAfterSceneChange);
}

// The custom name is dropped even when no record was marked, so later calls file under the active
// scene again.
void Statistics::AutoRemoveData() {
  auto region = GetRegion();
  for (const std::string& key : region->GetKeys())
    if (region->GetValue<DataItem>(key).removeAfterSceneChange) region->Delete(key);
  customSceneName.clear();
}

std::vector<DataItem> Statistics::GetData() {
  auto region = GetRegion();
  std::vector<DataItem> items;
  for (const std::string& key : region->GetKeys()) items.push_back(region->GetValue<DataItem>(key));
  return items;
}

rt::Ref<StatisticsDisplay> StatisticsDisplay::GetIns() {
  // The copy's OnCreated is what fills the variable returned below, so it has to run before Copy
  // returns. The parent is the core object, whose life the overlay shares.
  if (!overlay)
    rt::Copy(rt::Resources::Load<rt::SceneObject>("UEToolkit/Display"), CoreObject::GetGO()->GetTransform());
  return overlay;
}

bool StatisticsDisplay::GetHasIns() { return bool(overlay); }

void StatisticsDisplay::UpdateData() {
  // This redraw makes a waiting one needless.
  RemoveTimers();
  const std::string scene = Statistics::GetCurrentSceneName();
  std::vector<std::string> lines;
  // A count of 0 is drawn as the bare keyword, so Keyword("A") shows "A", and "A: 1" after one
  // Count.
  for (const DataItem& item : Statistics::GetData())
    if (item.sceneName.empty() || item.sceneName == scene)
      lines.push_back(item.count > 0 ? fmt::format("{0}: {1}", item.keyword, item.count) : item.keyword);
  _display->SetText(rt::Join("\n", lines));
}

// A second copy logs an error and destroys itself before it takes the variable or subscribes, so
// the first overlay stays in charge.
void StatisticsDisplay::OnCreated() {
  if (overlay) {
    rt::LogError(fmt::format("There's already an instance of Singleton \"{}\" present!", GetType().GetFullName()));
    return rt::Destroy(GetSceneObject());
  }
  overlay = this;
  rt::SceneManager::SceneUnloaded.Add({this, &StatisticsDisplay::OnSceneUnloaded});
  rt::SceneManager::ActiveSceneChanged.Add({this, &StatisticsDisplay::OnActiveSceneChanged});
}

void StatisticsDisplay::OnDestroyed() {
  // A rejected second copy ends here too. Without this test it would clear the reference to the
  // overlay that is still in use.
  if (overlay.Get() != this) return;
  overlay = nullptr;
  rt::SceneManager::SceneUnloaded.Remove({this, &StatisticsDisplay::OnSceneUnloaded});
  rt::SceneManager::ActiveSceneChanged.Remove({this, &StatisticsDisplay::OnActiveSceneChanged});
  RemoveTimers();
}

// The records go at once while the text follows with the timer, so the old list stays on screen
// for that while.
void StatisticsDisplay::OnSceneUnloaded(const rt::Ref<rt::Scene>&) {
  Statistics::AutoRemoveData();
  UpdateSoon();
}

void StatisticsDisplay::UpdateSoon() {
  // Restarting the timer folds scene events that come close together into one redraw, counted from
  // the last of them.
  RemoveTimers();
  CoreTimer::AddTimeout(this, {rt::WeakRef(this), &StatisticsDisplay::UpdateData}, 1);
}

void StatisticsDisplay::RemoveTimers() {
  // Asking for the timers would put new ones on a core object that is ending.
  if (CoreObject::TryGetComponent<CoreTimer>()) CoreTimer::RemoveAll(this);
}

}  // namespace Kestrum::Nimbo::UEToolkit
