#include "scripting/quilox/logics/CentralizedLogicUnitRunnerScript.h"

#include "engine/core/Describe.h"
#include "engine/core/LogSubject.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Time.h"
#include "scripting/quilox/core/DLog.h"
#include "scripting/quilox/logics/LogicUnitBase.h"
#include "scripting/quilox/logics/LogicUnitMaster.h"

namespace Quillfox {

RT_CLASS(CentralizedLogicUnitRunnerScript, RT_BASES(rt::Behaviour));

namespace {

using Runner = CentralizedLogicUnitRunnerScript;

constexpr double kPurgeInterval = 30;
// A unit's memory is asked for so many units before its turn, and noted anew once in so many frames.
constexpr ptrdiff_t kLookAhead = 4;
constexpr size_t kFramesPerNote = 512;

// Returns how much real time a tick of that mode stands for. A frame may hold any number of physics steps.
float GetUnscaledDelta(LogicUnitTickMode mode) {
  if (mode != LogicUnitTickMode::PhysicsStep) return rt::Time::GetUnscaledDeltaTime();
  const float scale = rt::Time::GetTimeScale();
  return scale > 0 ? rt::Time::GetDeltaTime() / scale : 0;
}

template <class Unit>
void TickUnit(Unit& unit, const TimeSession& ofFrame) {
  if (unit.GetState() != LogicUnitState::Running) return;
  DLog::Guarded([&] {
    rt::Ref<ITimeSettings> settings = unit.GetTimeSettings();
    if (!settings) return unit.Tick(ofFrame);
    rt::Ref<TimeWatch> watch = settings->GetWatch();
    unit.Tick(watch ? watch->CreateTimeSession() : ofFrame);
  });
}

}  // namespace

void Runner::Initialize(const rt::Ref<IBasicLogicUnit>& unit, const InitializeContext& ctx) {
  if (!unit) throw rt::ArgumentNullException("unit");
  rt::Ref<rt::SceneObject> root;
  if (!ctx.TryGetSceneObject(root))
    throw rt::InvalidOperationException("ctx.EngineObject is not able to locate SceneObject");
  if (auto ticked = rt::Cast<ILogicUnit>(unit))
    _orphanUnits.push_back({ticked, root, rt::Cast<LogicUnitBase>(unit).Get()});
}

void Runner::RunnerInfo::NoteMemory() {
  memory = {};
  if (!rootEngineObject || !ordinary) return;
  memory.Add(*rootEngineObject);
  ordinary->NoteTickMemory(memory);
}

inline bool Runner::RunnerInfo::IsRunningIn(LogicUnitTickMode mode) const {
  return rootEngineObject && ordinary && ordinary->GetState() == LogicUnitState::Running &&
         ordinary->GetTickMode() == mode;
}

void Runner::RemoveUnit(const rt::Ref<ILogicUnit>& unit) {
  if (!unit) return;
  // Most are in the list of their mode, and a search through another one is a long way.
  for (Units* list : {&_orphanUnits, FindList(unit->GetTickMode()), &_perFrameUnits, &_lateUnits, &_physicsStepUnits}) {
    if (RunnerInfo* found = list ? Find(*list, unit) : nullptr) return Remove(*found);
  }
}

Runner::RunnerInfo* Runner::Find(Units& list, const rt::Ref<ILogicUnit>& unit) {
  // A scene's units go in the order in which they came, or the other way round: the next one is beside the last.
  size_t after = std::min(_lastFound, list.size()), before = after;
  while (after < list.size() || before > 0) {
    if (after < list.size() && list[after++].unit == unit) return &list[_lastFound = after - 1];
    if (before > 0 && list[--before].unit == unit) return &list[_lastFound = before];
  }
  return nullptr;
}

void Runner::Remove(RunnerInfo& info) {
  RunnerInfo removed = std::move(info);
  if (_isPassing) _removedUnits.push_back(std::move(removed));
}

void Runner::PurgeEmptyList() { LogicUnitMaster::PurgeEmptyList(); }

size_t Runner::CountUnits() const {
  size_t count = 0;
  for (const Units* list : {&_orphanUnits, &_perFrameUnits, &_lateUnits, &_physicsStepUnits})
    count += std::ranges::count_if(*list, [](const RunnerInfo& info) { return !info.unit.IsNull(); });
  return count;
}

void Runner::OnEnabled() {
  if (std::exchange(_started, true)) return;
  rt::SceneManager::ActiveSceneChanged.Add({rt::WeakRef(this), &Runner::OnSceneChanged});
  CallRepeatedly({rt::WeakRef(this), &Runner::PurgeEmptyList}, kPurgeInterval, kPurgeInterval);
}

void Runner::OnDestroyed() {
  rt::SceneManager::ActiveSceneChanged.Remove({rt::WeakRef(this), &Runner::OnSceneChanged});
  for (Units* list : {&_orphanUnits, &_perFrameUnits, &_lateUnits, &_physicsStepUnits}) {
    for (size_t i = 0; i < list->size(); ++i) Remove((*list)[i]);
  }
}

void Runner::RunPhase(Units& list, LogicUnitTickMode mode) {
  rt::Ref self(this);
  _isPassing = true;
  FixOrphanUnits();
  TickUnits(list, mode);
  _isPassing = false;
  Units removed = std::exchange(_removedUnits, {});
}

Runner::Units* Runner::FindList(LogicUnitTickMode mode) {
  switch (mode) {
    case LogicUnitTickMode::PerFrame:
      return &_perFrameUnits;
    case LogicUnitTickMode::Late:
      return &_lateUnits;
    case LogicUnitTickMode::PhysicsStep:
      return &_physicsStepUnits;
    default:
      return nullptr;
  }
}

void Runner::FixOrphanUnits() {
  for (size_t i = _orphanUnits.size(); i-- > 0;) {
    RunnerInfo& info = _orphanUnits[i];
    if (info.IsDead())
      Remove(info);
    else if (Units* list = FindList(info.unit->GetTickMode()))
      list->emplace_back(std::move(info)).NoteMemory();
  }
  std::erase_if(_orphanUnits, [](const RunnerInfo& info) { return info.unit.IsNull(); });
}

void Runner::TickUnits(Units& list, LogicUnitTickMode mode) {
  const TimeSession ofFrame(1, 1, rt::Time::GetDeltaTime(), GetUnscaledDelta(mode));
  bool hasGaps = false;
  // Nothing is added to the list during the pass, and what is removed leaves a gap.
  const RunnerInfo* end = list.data() + list.size();
  for (RunnerInfo& info : list) {
    // The list comes first, for it tells where all else lies.
    if (end - &info > 2 * kLookAhead) TickMemory::Prefetch(*(&info + 2 * kLookAhead));
    if (end - &info > kLookAhead) (&info + kLookAhead)->memory.Prefetch();
    rt::LogSubject subject(info.rootEngineObject.GetObject());
    if (info.IsRunningIn(mode))
      TickUnit(*info.ordinary, ofFrame);
    else if (info.IsDead())
      Remove(info);
    else if (info.unit->GetTickMode() != mode)
      _orphanUnits.push_back(std::move(info));
    else
      TickUnit(*info.unit, ofFrame);
    hasGaps |= info.unit.IsNull();
  }
  if (hasGaps) std::erase_if(list, [](const RunnerInfo& info) { return info.unit.IsNull(); });
  for (size_t i = rt::Time::GetFrameCount() % kFramesPerNote; i < list.size(); i += kFramesPerNote)
    list[i].NoteMemory();
}

}  // namespace Quillfox
