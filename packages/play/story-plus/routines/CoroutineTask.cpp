/*
 * Runs a routine through a driver, which is a second routine that the manager steps. Start enters
 * the task in the manager's RunningCo and launches the driver, which steps the inner routine while
 * the task runs, idles while it is paused and takes the task off the list at the end. Stop and
 * Pause only set flags that the driver reads when it resumes. A count of starts lets a driver
 * notice that a newer one has replaced it.
 */
#include "play/story-plus/routines/CoroutineTask.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/scene/SceneManager.h"
#include "play/story-plus/routines/CoroutineManage.h"

namespace Kestrum::Nimbo::StoryPlus {

namespace {
void LogDeprecated() { rt::LogError("该方法已弃用"); }
const rt::StateReset reset([] { CorotineTaskData::CorotineTaskDic.clear(); });
}  // namespace

TaskState::TaskState(rt::Ref<ResetableEnumerator> coro, const rt::Ref<CoroutineManage>& manager)
    : Coro(std::move(coro)), Singleton(manager) {}

void TaskState::Start(bool isUpdate) {
  const auto manager = Singleton.Lock();
  if (!manager) throw rt::InvalidOperationException("The task's manager has been destroyed.");
  // A plain start of a running task changes nothing, so a paused one stays paused.
  if (running && !isUpdate) return;
  if (isUpdate) {
    Reset();
    paused = false;
  }
  // An earlier driver may still be waiting, and would step the routine beside the new one.
  const auto kept = coTask.Lock();
  if (const auto earlier = _driver.Lock()) manager->StopRoutine(earlier);
  // A task that was stopped a moment ago may still be listed, since its driver had no chance to
  // remove it. Erasing it first keeps it to one entry.
  std::erase(manager->RunningCo, kept);
  ++_starts;
  running = true;
  // The list's strong reference keeps the task, and with it this state, alive while the driver
  // runs, even if the caller drops its own.
  manager->RunningCo.push_back(kept);
  const rt::Ref<rt::Enumerator> driver = CallWrapper(Coro);
  _driver = driver;
  manager->StartRoutine(driver);
}

rt::Routine TaskState::CallWrapper(rt::Ref<rt::Enumerator> routine) {
  // Start raises the count before it makes the driver, so this is the driver's own number.
  const int start = _starts;
  co_yield nullptr;
  if (Singleton.Lock()->RunningCo.empty()) {
    DestoryCorun();
    co_return;
  }
  while (running) {
    if (paused) {
      co_yield nullptr;
      continue;
    }
    bool hasStep = false;
    // If the step breaks off before it assigns, hasStep stays false and the task ends as if its
    // routine were done.
    rt::Guarded([&] { hasStep = routine->MoveNext(); });
    // Say this driver holds 1 and the step calls Start(true), which makes the count 2. The flag
    // and the list entry then belong to the new driver, so this one leaves without touching them.
    if (start != _starts) co_return;  // the step has started the task anew
    if (!hasStep) break;
    co_yield routine->GetCurrent();
  }
  running = false;
  if (const auto manager = Singleton.Lock()) manager->RemoveCo(coTask.Lock());
}

void TaskState::DestoryCorun() {
  if (const auto manager = Singleton.Lock()) manager->StopAllRoutines();
  rt::LogError("协程为空，终止运行");
}

void CoroutineTask::TSetCoroutineTask(rt::Ref<ResetableEnumerator> routine, std::string name, bool autoStart,
                                      bool Singe, bool DontDestory) {
  // DontDestory goes first, so Singe has no effect when both are set.
  if (DontDestory)
    task = DontDestorySceneCorotineManage::GetIns()->CreateTask(routine);
  else if (Singe)
    task = CrossSceneCorotineManage::GetIns()->CreateTask(routine);
  else
    task = SingleSceneCorotineManage::GetIns()->CreateTask(routine);
  // This has to come before Start, which puts the task that coTask points to in the manager's
  // list.
  task->coTask = rt::WeakRef(this);
  taskName = std::move(name);
  if (autoStart) Start();
}

rt::Ref<CoroutineTask> CoroutineTask::AddMonoLife(const rt::Ref<rt::SceneObject>& object) {
  object->GetOrAddComponent<CorotineTaskLife>()->DestoryAc.Add({rt::WeakRef(this), &CoroutineTask::Stop});
  return this;
}

rt::Ref<CoroutineTask> CoroutineTask::AddMonoHideAndShowLife(const rt::Ref<rt::SceneObject>& object) {
  const auto life = object->GetOrAddComponent<CorotineTaskLife>();
  life->DisableAc.Add({rt::WeakRef(this), &CoroutineTask::Pause});
  life->EnableAc.Add({rt::WeakRef(this), &CoroutineTask::Unpause});
  return this;
}

rt::Ref<CoroutineTask> CoroutineTask::AddActiveSceneLife() {
  AddSceneName = rt::SceneManager::GetActiveScene()->GetName();
  rt::SceneManager::SceneUnloaded.Add({rt::WeakRef(this), &CoroutineTask::OnSceneUnloaded});
  return this;
}

void CoroutineTask::OnSceneUnloaded(const rt::Ref<rt::Scene>& scene) {
  if (scene->GetName() != AddSceneName) return;
  Stop();
  rt::SceneManager::SceneUnloaded.Remove({rt::WeakRef(this), &CoroutineTask::OnSceneUnloaded});
}

void CorotineTaskData::SetCorotineTask(const std::string&, const rt::Ref<CoroutineTask>&) { LogDeprecated(); }

rt::Ref<CoroutineTask> CorotineTaskData::GetCoroutineTask(const rt::Ref<rt::Behaviour>&, const std::string&) {
  LogDeprecated();
  return nullptr;
}

CorotineTaskData::Tasks CorotineTaskData::GetCoroutineTaskList(const rt::Ref<rt::Behaviour>&, const std::string&) {
  LogDeprecated();
  return {};
}

RT_CLASS(TaskState);
RT_CLASS(CoroutineTask);
RT_CLASS(CorotineTaskLife, RT_BASES(rt::Component));

}  // namespace Kestrum::Nimbo::StoryPlus
