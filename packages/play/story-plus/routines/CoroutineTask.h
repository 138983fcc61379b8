#pragma once
#include <map>
#include <tuple>

#include "engine/core/Delegate.h"
#include "engine/core/Event.h"
#include "engine/scene/Behaviour.h"
#include "engine/tasks/Routine.h"

namespace Kestrum::Nimbo::StoryPlus {

// A function that makes a routine, with its name, which tasks without one of their own take.
//
//   ResetFun(&Blink, "Blink")     ResetFun<int>({rt::WeakRef(this), &Lamp::Blink}, "Blink")
template <class... A>
struct ResetFun {
  ResetFun(rt::Delegate<rt::Routine(A...)> call, std::string name) : call(std::move(call)), name(std::move(name)) {}
  rt::Delegate<rt::Routine(A...)> call;
  std::string name;
};
template <class... A>
ResetFun(rt::Routine (*)(A...), std::string) -> ResetFun<A...>;

// A routine that can begin anew, because it keeps the function that made it, and that function's arguments.
class ResetableEnumerator : public rt::Object, public rt::Enumerator {
  RT_LOCAL_OBJECT(ResetableEnumerator, rt::Enumerator)
  template <class... A>
  explicit ResetableEnumerator(const ResetFun<A...>& function, std::tuple<A...> values = {})
      : ResetFunc([call = function.call, values] { return std::apply(call, values); }), Enumerator(ResetFunc()) {}

  // The step may reset this very routine.
  bool MoveNext() override { return rt::Routine(Enumerator).MoveNext(); }
  const rt::Box& GetCurrent() const override { return Enumerator.GetCurrent(); }
  void Reset() { Enumerator = ResetFunc(); }

  rt::Delegate<rt::Routine()> ResetFunc;
  rt::Routine Enumerator;
};

class CoroutineManage;
class CoroutineTask;

// How far a task has come. Its flags take effect when the wait that its routine is in has ended.
class TaskState : public rt::Object {
  RT_OBJECT(TaskState)
  TaskState(rt::Ref<ResetableEnumerator> coro, const rt::Ref<CoroutineManage>& manager);

  bool GetRunning() const { return running; }
  bool GetPaused() const { return paused; }
  void Pause() { paused = true; }
  void Unpause() { paused = false; }
  void Stop() { running = false; }
  void Reset() { Coro->Reset(); }
  // Runs the routine from the next frame on, unless it runs; with `isUpdate`, from its beginning in any case. Throws an
  // InvalidOperationException when the manager is gone.
  void Start(bool isUpdate = false);
  // Returns the routine that steps `routine` while the task runs.
  rt::Routine CallWrapper(rt::Ref<rt::Enumerator> routine);
  // Stops every routine of the manager, with an error in the log.
  void DestoryCorun();

  const rt::Ref<ResetableEnumerator> Coro;
  rt::WeakRef<CoroutineTask> coTask;
  const rt::WeakRef<CoroutineManage> Singleton;

 private:
  bool running = false, paused = false;
  rt::WeakRef<rt::Enumerator> _driver;
  int _starts = 0;
};

// A routine that can be named, paused, stopped and begun anew, and that lives as long as the manager it was made for.
//
//   auto task = CoroutineTask::SetCoroutineTask(ResetFun(&Blink, "Blink"), 3)->AddMonoLife(lamp);
//   task->Pause();  ...  task->Start(true);
class CoroutineTask : public rt::Object {
  RT_OBJECT(CoroutineTask)

  // These take the function, then its arguments, and then perhaps the task's name and whether it starts at once. They
  // make a task of the manager that all scenes share, of the active scene's own, and of the one that survives loads.
  template <class... A, class... Rest>
  static rt::Ref<CoroutineTask> SetCoroutineTask(const ResetFun<A...>& function, Rest... rest) {
    return Factory<A...>::Make(true, false, function, rest...);
  }
  template <class... A, class... Rest>
  static rt::Ref<CoroutineTask> SingleSetCoroutineTask(const ResetFun<A...>& function, Rest... rest) {
    return Factory<A...>::Make(false, false, function, rest...);
  }
  template <class... A, class... Rest>
  static rt::Ref<CoroutineTask> DontDestorySetCoroutineTask(const ResetFun<A...>& function, Rest... rest) {
    return Factory<A...>::Make(false, true, function, rest...);
  }
  void TSetCoroutineTask(rt::Ref<ResetableEnumerator> routine, std::string name, bool autoStart, bool Singe = true,
                         bool DontDestory = false);

  void Start(bool isUpdate = false) { task->Start(isUpdate); }
  void Stop() { task->Stop(); }
  void Pause() { task->Pause(); }
  void Unpause() { task->Unpause(); }
  void Reset() { task->Reset(); }
  bool GetRunning() const { return task->GetRunning(); }
  bool GetPaused() const { return task->GetPaused(); }
  const rt::Ref<TaskState>& GeTaskState() const { return task; }

  // Stops the task when the object is destroyed.
  rt::Ref<CoroutineTask> AddMonoLife(const rt::Ref<rt::SceneObject>& object);
  // Pauses the task whenever the object is deactivated, until it is active again. An object that is inactive now holds
  // nothing up: the task may be there to activate it.
  rt::Ref<CoroutineTask> AddMonoHideAndShowLife(const rt::Ref<rt::SceneObject>& object);
  // Stops the task when a scene with the name of the one that is active now is unloaded.
  rt::Ref<CoroutineTask> AddActiveSceneLife();

  std::string taskName;
  std::string AddSceneName;

 private:
  template <class... A>
  struct Factory {
    static rt::Ref<CoroutineTask> Make(bool Singe, bool DontDestory, const ResetFun<A...>& function, A... values,
                                       const std::string& name = "", bool autoStart = true) {
      const auto made = rt::New<CoroutineTask>();
      made->TSetCoroutineTask(rt::New<ResetableEnumerator>(function, std::tuple<A...>(values...)),
                              name.empty() ? function.name : name, autoStart, Singe, DontDestory);
      return made;
    }
  };
  void OnSceneUnloaded(const rt::Ref<rt::Scene>& scene);

  rt::Ref<TaskState> task;
};

// Tells the tasks that are bound to its object what happens to that.
class CorotineTaskLife : public rt::Component {
  RT_OBJECT(CorotineTaskLife)
  rt::Event<> DestoryAc, EnableAc, DisableAc;

 protected:
  void OnEnabled() override { EnableAc.Raise(); }
  void OnDisabled() override { DisableAc.Raise(); }
  // An object that was never active has no OnDestroyed.
  void Rest(bool forGood) override {
    if (forGood) DestoryAc.Raise();
  }
};

// A registry that is given up: its functions only log that they are.
class CorotineTaskData {
 public:
  using Tasks = std::vector<rt::Ref<CoroutineTask>>;
  static inline std::map<std::string, Tasks> CorotineTaskDic;
  static void SetCorotineTask(const std::string& name, const rt::Ref<CoroutineTask>& task);
  static rt::Ref<CoroutineTask> GetCoroutineTask(const rt::Ref<rt::Behaviour>& component, const std::string& name);
  static Tasks GetCoroutineTaskList(const rt::Ref<rt::Behaviour>& component, const std::string& name);
};

}  // namespace Kestrum::Nimbo::StoryPlus
