#pragma once
#include "engine/scene/Behaviour.h"
#include "world/simworld/entity/running-tasks/RunningTask.h"

namespace Kestrum::Nimbo::SimWorld {

// Keeps the running tasks of one entity, one of a name, and cancels them when its object is switched off.
class RunningTaskMan : public rt::Behaviour {
  RT_OBJECT(RunningTaskMan)
  // A task that is finished already is not kept.
  void AddTask(const rt::Ref<RunningTask>& task, RunningTask::AddPolicy addPolicy);
  // Returns none when no task has that name.
  rt::Ref<RunningTask> GetTask(const RecordText& name) const;
  void CancelTask(const RecordText& name) { CancelTask(GetTask(name)); }
  void CancelTask(const rt::Ref<RunningTask>& task);

 protected:
  void OnDisabled() override;

 private:
  // Returns false for a task that is not in the list.
  bool Remove(const RunningTask* task);
  std::vector<rt::Ref<RunningTask>> _runningTasks;
};

// The running tasks of an entity. For a missing or dead one nothing happens.
class RunningTaskExtensions {
 public:
  static void AddRunningTask(const rt::Ref<SWEntity>& ent, const rt::Ref<RunningTask>& task,
                             RunningTask::AddPolicy addPolicy = RunningTask::AddPolicy::Empty);
  static rt::Ref<RunningTask> GetRunningTask(const rt::Ref<SWEntity>& ent, const RecordText& name);
  static void CancelRunningTask(const rt::Ref<SWEntity>& ent, const RecordText& name);
  static void CancelRunningTask(const rt::Ref<SWEntity>& ent, const rt::Ref<RunningTask>& task);
};

}  // namespace Kestrum::Nimbo::SimWorld
