#include "world/simworld/entity/running-tasks/RunningTaskMan.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/internal/WorldLog.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(RunningTaskMan, RT_BASES(rt::Behaviour));

void RunningTaskMan::AddTask(const rt::Ref<RunningTask>& task, RunningTask::AddPolicy addPolicy) {
  if (task.IsNull()) throw rt::ArgumentNullException("task");
  if (const rt::Ref<RunningTask> running = GetTask(task->GetName())) {
    if (addPolicy != RunningTask::AddPolicy::OverrideSameName) return task->Cancel();
    running->Cancel();
  }
  if (task->GetIsFinished()) return;
  task->AddFinishCallback(
      [man = rt::WeakRef(this), key = task.Get()] {
        if (const rt::Ref<RunningTaskMan> self = man.Lock(); !self.IsNull()) self->Remove(key);
      },
      RunningTask::CallbackPolicy::All);
  _runningTasks.push_back(task);
}

rt::Ref<RunningTask> RunningTaskMan::GetTask(const RecordText& name) const {
  // A task whose end has failed stays in the list, but blocks nobody.
  const auto found = std::ranges::find_if(_runningTasks, [&](const rt::Ref<RunningTask>& task) {
    return !task->GetIsFinished() && task->GetName() == name;
  });
  return found == _runningTasks.end() ? nullptr : *found;
}

void RunningTaskMan::CancelTask(const rt::Ref<RunningTask>& task) {
  const rt::Ref<RunningTask> kept = task;
  if (Remove(kept.Get())) kept->Cancel();
}

bool RunningTaskMan::Remove(const RunningTask* task) {
  const auto found = std::ranges::find(_runningTasks, task, &rt::Ref<RunningTask>::Get);
  if (!task || found == _runningTasks.end()) return false;
  const rt::Ref<RunningTask> removed = std::move(*found);
  _runningTasks.erase(found);
  return true;
}

void RunningTaskMan::OnDisabled() {
  // Callbacks may add tasks. One that begins its own anew each time must not do so for ever.
  for (size_t left = _runningTasks.size() + 100; !_runningTasks.empty(); --left) {
    if (left == 0) return GetWorldLogger()->Error(this, "running tasks are added as fast as they are cancelled");
    CancelTask(rt::Ref(_runningTasks.back()));
  }
}

void RunningTaskExtensions::AddRunningTask(const rt::Ref<SWEntity>& ent, const rt::Ref<RunningTask>& task,
                                           RunningTask::AddPolicy addPolicy) {
  if (ent) ent->GetSceneObject()->GetOrAddComponent<RunningTaskMan>()->AddTask(task, addPolicy);
}

rt::Ref<RunningTask> RunningTaskExtensions::GetRunningTask(const rt::Ref<SWEntity>& ent, const RecordText& name) {
  const rt::Ref<RunningTaskMan> man = ent ? ent->GetComponent<RunningTaskMan>() : nullptr;
  return man ? man->GetTask(name) : nullptr;
}

void RunningTaskExtensions::CancelRunningTask(const rt::Ref<SWEntity>& ent, const RecordText& name) {
  CancelRunningTask(ent, GetRunningTask(ent, name));
}

void RunningTaskExtensions::CancelRunningTask(const rt::Ref<SWEntity>& ent, const rt::Ref<RunningTask>& task) {
  if (const rt::Ref<RunningTaskMan> man = ent ? ent->GetComponent<RunningTaskMan>() : nullptr) man->CancelTask(task);
}

}  // namespace Kestrum::Nimbo::SimWorld
