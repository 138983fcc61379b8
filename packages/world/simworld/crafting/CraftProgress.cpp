/*
 * Lets crafts take time. BeginProgress drops the record's earlier progress, has the derived
 * controller create a task, lists it, hooks up its finish callbacks and only then calls Start. The
 * task ends by a timer in one kind of controller and by the state signals of a logic unit in the
 * other. Whatever ends it, its callbacks take it off the lists and, on success, call what the
 * caller passed in. Callbacks hold the controller weakly, since a task may outlive it.
 */
#include "world/simworld/crafting/CraftProgress.h"

#include "scripting/quilox/core/Util.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "world/simworld/automations/EntityActionProcessor.h"
#include "world/simworld/crafting/EntityRecipe.h"
#include "world/simworld/entity/mono-events/MonoEventsExtensions.h"

namespace Kestrum::Nimbo::SimWorld::Crafting {

RT_CLASS(ICraftProgressConf, RT_BASES(ICreateEntityController), RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
// The tags of both unions: 0 CommonActionsCraftProgressConf, 1 LogicUnitCraftProgressConf.
RT_CLASS(ICompositeCraftProgressConf, RT_BASES(ICraftProgressConf), RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(CraftProgressControllerBase, RT_BASES(EntityControllerBase));
RT_CLASS(CommonActionsCraftProgressController, RT_BASES(CraftProgressControllerBase));
RT_CLASS(LogicUnitCraftProgressController, RT_BASES(CraftProgressControllerBase));
// The numbering begins at 2 because CraftProgressConfBase already uses 0 and 1 for
// shareAllProgress and fallbackCraftTime. Stored records depend on these numbers and on the tags,
// so a new field needs a number of its own.
RT_CLASS(CommonActionsCraftProgressConf, RT_BASES(CraftProgressConfBase<CommonActionsCraftProgressController>),
         STOWBIN_RECORD, STOWBIN_TAG(ICraftProgressConf, 0), STOWBIN_TAG(ICompositeCraftProgressConf, 0),
         STOWBIN_FIELD(2, actionsOnStart).With(Stowbin::Array), STOWBIN_FIELD(3, actionsOnEnd).With(Stowbin::Array),
         STOWBIN_FIELD(4, customCancelActions), STOWBIN_FIELD(5, actionsOnCancelled).With(Stowbin::Array));
RT_CLASS(LogicUnitCraftProgressConf, RT_BASES(CraftProgressConfBase<LogicUnitCraftProgressController>), STOWBIN_RECORD,
         STOWBIN_TAG(ICraftProgressConf, 1), STOWBIN_TAG(ICompositeCraftProgressConf, 1),
         STOWBIN_FIELD(2, logicContainer), STOWBIN_FIELD(3, craftTimeProperty), STOWBIN_FIELD(4, craftStateProperty),
         STOWBIN_FIELD(5, craftProgressProperty));
RT_CLASS(CraftLogicUnitContainer, RT_BASES(Quillfox::NonStandardLogicUnitContainer, Quillfox::IBlackboardContainer),
         RT_FIELD(_blackboard).Hidden().With(rt::Serialized), RT_FIELD(_logicUnit).Hidden().With(rt::Serialized));

using Infos = CommonRecipeCraftResult;
using Reason = RunningTask::FinishReason;
using Policy = RunningTask::CallbackPolicy;

// ---- All progresses

rt::Ref<RunningTask> CraftProgressControllerBase::Find(const Conf& conf) const {
  auto found = std::ranges::find(_runningTasks, conf, &Running::conf);
  return found == _runningTasks.end() ? nullptr : found->task;
}

// Being listed is not enough: an entry stays until the task's finish callback removes it, so Find
// can return a task that has already ended.
bool CraftProgressControllerBase::CheckIsRunning(const Conf& conf) const {
  const rt::Ref<RunningTask> task = Find(conf);
  return task && !task->GetIsFinished();
}

// Leaves the list alone; the callback added in BeginProgress removes the entry. True means that an
// entry was found, even if its task had already finished.
bool CraftProgressControllerBase::Cancel(const Conf& conf) {
  const rt::Ref<RunningTask> task = Find(conf);
  if (task) task->Cancel();
  return !!task;
}

void CraftProgressControllerBase::CancelCraftsOf(uint32_t ingredientId) {
  // Goes through a copy, because each cancel can erase entries from _runningTasks, and its
  // callbacks may begin other crafts.
  for (const Running& running : std::vector(_runningTasks)) {
    // Results of another type give null here and are passed over. Ingredients that a recipe needs
    // but does not consume don't count either.
    const auto result = rt::Cast<CommonRecipeCraftResult>(running.result);
    if (result &&
        std::ranges::any_of(Infos::OfKind<EntityRecipe::InputInfo>(result->GetInputInfo()),
                            [&](const auto& used) { return used->consume && used->instanceId == ingredientId; }))
      running.task->Cancel();
  }
}

float CraftProgressControllerBase::GetCraftTimeFromResult(const Conf& conf, const Result& result) {
  const auto provider = rt::Cast<ICraftTimeProvider>(result);
  // A recipe that content leaves without a time has 0.
  const float time = provider ? provider->GetCraftTime() : 0;
  // A recipe time of 2.5 is used as it is; with a time of 0 and a fallback of 3 the craft takes 3.
  // If both are 0, the result is 0, which the timed progress does not accept.
  return time > 0 ? time : conf->GetFallbackCraftTime();
}

rt::Ref<RunningTask> CraftProgressControllerBase::BeginProgress(const Conf& conf, const Result& result,
                                                                rt::Action<> onSuccess) {
  // Callbacks and start actions may release the last other reference to this controller, so it is
  // held until the method returns.
  const rt::Ref self(this);
  // Comes before CreateTask, so the old progress is gone even when creating the new one throws.
  Cancel(conf);
  const rt::Ref<RunningTask> task = CreateTask(conf, result);
  _runningTasks.push_back({conf, result, task});
  // Compares by task, not by record, so the end of an old task can't remove a newer progress of
  // the same record. The key is a plain pointer, as a counted reference would have the task keep
  // itself alive through its own callback.
  task->AddFinishCallback(
      [weak = rt::WeakRef(this), key = &*task] {
        if (const auto controller = weak.Lock())
          std::erase_if(controller->_runningTasks, [&](const Running& running) { return &*running.task == key; });
      },
      Policy::All);
  // Added before Start, so that a progress that ends during its start still reports its success.
  task->AddFinishCallback(std::move(onSuccess), Policy::OnSucess);
  try {
    Start(conf);
  } catch (...) {
    // The task is already listed, and cancelling it lets the callbacks clear the entry before the
    // exception goes on to the caller.
    task->Cancel();
    throw;
  }
  return task;
}

void CraftProgressControllerBase::OnDispose() {
  // First the owner goes: nothing is to be done to it any more.
  EntityControllerBase::OnDispose();
  // The list is emptied first, so callbacks that erase from _runningTasks can't disturb this loop.
  for (const Running& running : std::exchange(_runningTasks, {})) running.task->Cancel();
}

// ---- By time

rt::Ref<RunningTask> CommonActionsCraftProgressController::CreateTask(const Conf& conf, const Result& result) {
  const auto typed = EnsureConf<CommonActionsCraftProgressConf>(conf);
  auto task = rt::New<RunningTaskCodeTimer>("craftProgress:" + Quillfox::Util::GenerateId(), GetOwnerEntity(),
                                            GetCraftTimeFromResult(conf, result));
  auto runOnFinish = [&](const CommonActionsCraftProgressConf::Actions& actions, Policy policy) {
    task->AddFinishCallback(
        [weak = rt::WeakRef(this), actions] {
          if (const auto controller = weak.Lock()) RunActions(controller->GetOwnerEntity(), actions);
        },
        policy);
  };
  runOnFinish(typed->actionsOnEnd, typed->customCancelActions ? Policy::OnSucess : Policy::All);
  // The two policies don't overlap, so a finish runs one of the lists, never both. Errors are
  // treated like cancels.
  if (typed->customCancelActions) runOnFinish(typed->actionsOnCancelled, Policy::OnError | Policy::OnCancelled);
  return task;
}

void CommonActionsCraftProgressController::Start(const Conf& conf) {
  RunActions(GetOwnerEntity(), EnsureConf<CommonActionsCraftProgressConf>(conf)->actionsOnStart);
}

// ---- By a logic unit

rt::Ref<RunningTask> LogicUnitCraftProgressController::CreateTask(const Conf& conf, const Result&) {
  const rt::Ref<Quillfox::BaseLogicContainer> container = EnsureConf<LogicUnitCraftProgressConf>(conf)->logicContainer;
  // A missing container and a container without a unit end in the same exception, before anything
  // is listed or subscribed.
  const rt::Ref<Quillfox::IBasicLogicUnit> unit = container ? container->GetLogicUnit() : nullptr;
  if (!unit) throw rt::ArgumentException("logicContainer");
  // A cancelled craft has left its unit running. Its stop must not count as the end of this one.
  if (container->restartOnPlay) container->Stop();
  // A container that was hidden has paused or stopped its unit, and need not let it go on by itself.
  const rt::Action<> onShown(rt::WeakRef(this), &LogicUnitCraftProgressController::OnShown);
  // Removed before it is added, so that repeated crafts with one container don't pile up handlers.
  MonoEventsExtensions::UnHandleOnEnableEvent(container->GetSceneObject(), onShown);
  MonoEventsExtensions::HandleOnEnableEvent(container->GetSceneObject(), onShown);
  const std::string id = unit->GetId();
  // This task has no clock, and the craft time of the result plays no part. It waits for
  // OnStateChange to finish it, or for a cancel.
  const auto task = rt::New<RunningTaskManual>("craftProgress#" + id);
  _tasks.push_back({id, container, task});
  task->AddFinishCallback(
      [weak = rt::WeakRef(this), key = &*task] {
        if (const auto controller = weak.Lock())
          std::erase_if(controller->_tasks, [&](const UnitTask& entry) { return &*entry.task == key; });
      },
      Policy::All);
  // A cancelled craft may have left its subscription.
  const auto topic = Quillfox::LogicUnitStateChangeSignal::BuildTopic(id);
  const rt::Ref<Plainkit::IDestroyable> self(this);
  // The subscription has to be in place before Start runs the unit, or a unit that ends within Run
  // would go unnoticed.
  Quillfox::SignalBus::UnProbe(topic, self);
  Quillfox::SignalBus::Probe<Quillfox::LogicUnitStateChangeSignal>(
      topic, self, {rt::WeakRef(this), &LogicUnitCraftProgressController::OnStateChange});
  return task;
}

void LogicUnitCraftProgressController::Start(const Conf& conf) {
  // Needs no null check, as CreateTask has already thrown for a missing container or unit.
  EnsureConf<LogicUnitCraftProgressConf>(conf)->logicContainer->Run();
}

void LogicUnitCraftProgressController::OnShown() {
  // Works on a copy, since running a unit can send signals that change _tasks. Containers with
  // playOnEnable are left out because they start their unit themselves.
  for (const UnitTask& entry : std::vector(_tasks))
    if (entry.isHidden && !entry.container->playOnEnable) entry.container->GetLogicUnit()->Run();
}

// A normal end takes two signals: Stopped sets hasUnitStopped, and the Ready after it finishes the
// task. If the container is hidden, Paused sets isHidden, a following Stopped leaves
// hasUnitStopped false, and Ready then ends nothing; the craft goes on once the unit is Running
// again.
void LogicUnitCraftProgressController::OnStateChange(const Quillfox::SignalTopicInfo&,
                                                     const Quillfox::LogicUnitStateChangeSignal& signal) {
  using State = Quillfox::LogicUnitState;
  // These two states end the task at once, without waiting for Ready.
  const bool hasFailed = signal.State == State::ErrorEncountered || signal.State == State::Destroyed;
  const std::string id = signal.Id;
  // Entries are gathered as copies and finished after the loop, because finishing a task erases
  // its entry from _tasks.
  std::vector<UnitTask> ended;
  for (UnitTask& entry : _tasks) {
    if (entry.unitId != id) continue;
    if (signal.State == State::Running) entry.isHidden = false;
    if (signal.State == State::Paused) entry.isHidden = !entry.container->GetSceneObject()->GetActiveInHierarchy();
    // One that is put back to its start while nobody sees it has not come to its end.
    if (signal.State == State::Stopped) entry.hasUnitStopped = !entry.isHidden;
    // The end may set off the next craft, and a unit can be run again only when it has come to rest.
    if (hasFailed || (signal.State == State::Ready && entry.hasUnitStopped)) ended.push_back(entry);
  }
  if (ended.empty()) return;
  // Before the next craft subscribes again.
  Quillfox::SignalBus::UnProbe(Quillfox::LogicUnitStateChangeSignal::BuildTopic(id),
                               rt::Ref<Plainkit::IDestroyable>(this));
  // What counts is whether the unit had stopped: an error or destruction after Stopped is still a
  // success, and one before it is an error.
  for (const UnitTask& entry : ended)
    entry.task->ManualFinish(entry.hasUnitStopped ? Reason::Success : Reason::ErrorEncountered);
}

void CraftLogicUnitContainer::OnInitializeContent(const Quillfox::InitializeContext& ctx, bool onlyEssentials) {
  if (_blackboard) _blackboard->Initialize(ctx, onlyEssentials);
}

// The blackboard goes last, so it is still there while the base class releases its part.
void CraftLogicUnitContainer::OnRelease() {
  NonStandardLogicUnitContainer::OnRelease();
  if (_blackboard) _blackboard->Dispose();
}

}  // namespace Kestrum::Nimbo::SimWorld::Crafting
