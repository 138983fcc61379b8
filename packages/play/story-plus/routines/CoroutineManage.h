#pragma once
#include "engine/tasks/CancelToken.h"
#include "play/story-plus/routines/CoroutineTask.h"

namespace Kestrum::Nimbo::StoryPlus {

// Runs tasks, which end with it. Every manager destroys its object when the sub-app that it was made in quits, and
// when the host app ends the game.
class CoroutineManage : public rt::Behaviour {
  RT_OBJECT(CoroutineManage)
  rt::Ref<TaskState> CreateTask(rt::Ref<ResetableEnumerator> routine);
  virtual void RemoveCo(const rt::Ref<CoroutineTask>& task) { std::erase(RunningCo, task); }

  std::vector<rt::Ref<CoroutineTask>> RunningCo;

 protected:
  void OnCreated() override;
  void OnDestroyed() override;
  void DestroyObject() { rt::Destroy(GetSceneObject()); }

 private:
  rt::CancelRegistration _onGameExit;
};

// The manager that all loaded scenes share. It lies in the one that was active when it was made, and goes with that.
class CrossSceneCorotineManage : public CoroutineManage {
  RT_OBJECT(CrossSceneCorotineManage)
  static constexpr const char* Name = "--跨场景协程管理器";
  static rt::Ref<CrossSceneCorotineManage> GetIns();
  static void DestoryThis();

 private:
  static inline rt::WeakRef<CrossSceneCorotineManage> _ins;
};

// Keeps the manager that survives scene loads. A component of this class itself goes when its last task has ended.
class DontDestorySceneCorotineManage : public CoroutineManage {
  RT_OBJECT(DontDestorySceneCorotineManage)
  static constexpr const char* Name = "不销毁协程管理器";
  static rt::Ref<CrossSceneCorotineManage> GetIns();
  static void DestoryThis();
  void RemoveCo(const rt::Ref<CoroutineTask>& task) override;

 private:
  static inline rt::WeakRef<CrossSceneCorotineManage> _ins;
};

// The manager of one scene.
class SingleSceneCorotineManage : public CoroutineManage {
  RT_OBJECT(SingleSceneCorotineManage)
  static constexpr const char* Name = "--协程管理器";
  // Returns that of the active scene.
  static rt::Ref<SingleSceneCorotineManage> GetIns();

  static inline std::string NameInstance;  // of the object of the one that was made last
  rt::WeakRef<rt::Scene> bindingScene;

 protected:
  void OnDestroyed() override;
};

class SingleSceneCorotineData {
 public:
  static void Release() { _ins = {}; }

 private:
  friend class SingleSceneCorotineManage;
  static inline std::vector<rt::Ref<SingleSceneCorotineManage>> _ins;
};

}  // namespace Kestrum::Nimbo::StoryPlus
