/*
 * Provides the objects that tasks run on, each found or made on demand by a static GetIns. The
 * shared manager and the one that survives loads are kept by weak references, while the managers
 * of single scenes stand in a list of strong ones and are told apart by their scene. A task enters
 * RunningCo when it starts and leaves it through RemoveCo when its driver ends. Destruction
 * empties that list and drops the hook on the game's exit.
 */
#include "play/story-plus/routines/CoroutineManage.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/scene/SceneManager.h"
#include "foundation/union/DidavUrezi.h"
#include "sub-apps/sub-app-system/launching/MessageNames.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace Kestrum::Nimbo::StoryPlus {

using rt::SceneManager;
using SubAppSys::SubAppSystem;

static const rt::StateReset reset([] {
  SingleSceneCorotineData::Release();
  SingleSceneCorotineManage::NameInstance.clear();
});

void CoroutineManage::OnCreated() {
  // Without a current sub-app there is no caster to listen to, and the hook on the game's exit is
  // left out as well.
  if (!SubAppSystem::IsCurrentValid()) return;
  _onGameExit = Zaziv::DidavUrezi::GetGameExitToken().Register({rt::WeakRef(this), &CoroutineManage::DestroyObject});
  SubAppSystem::GetCurrentSubApp()->GetCaster()->Add(SubAppSys::MessageNames::Quit,
                                                     {rt::WeakRef(this), &CoroutineManage::DestroyObject});
}

void CoroutineManage::OnDestroyed() {
  _onGameExit.Unregister();
  RunningCo.clear();
}

rt::Ref<TaskState> CoroutineManage::CreateTask(rt::Ref<ResetableEnumerator> routine) {
  return rt::New<TaskState>(std::move(routine), rt::Ref(this));
}

rt::Ref<CrossSceneCorotineManage> CrossSceneCorotineManage::GetIns() {
  if (_ins.Lock()) return _ins.Lock();
  const auto object = rt::New<rt::SceneObject>(SceneManager::GetActiveScene()->GetName() + Name);
  _ins = object->AddComponent<CrossSceneCorotineManage>();
  return _ins.Lock();
}

// The object lasts to the end of the frame, but a task that begins now belongs to the next manager.
void CrossSceneCorotineManage::DestoryThis() {
  if (const auto manager = std::exchange(_ins, {}).Lock()) manager->DestroyObject();
}

rt::Ref<CrossSceneCorotineManage> DontDestorySceneCorotineManage::GetIns() {
  if (_ins.Lock()) return _ins.Lock();
  const auto object = rt::New<rt::SceneObject>(Name);
  // The component is a CrossSceneCorotineManage, so the RemoveCo of the base runs for it and an
  // empty list does not end it. This class has its own _ins, which keeps the two managers apart.
  _ins = object->AddComponent<CrossSceneCorotineManage>();
  SceneManager::KeepAcrossLoads(object);
  return _ins.Lock();
}

void DontDestorySceneCorotineManage::DestoryThis() {
  if (const auto manager = std::exchange(_ins, {}).Lock()) rt::Destroy(manager->GetSceneObject());
}

void DontDestorySceneCorotineManage::RemoveCo(const rt::Ref<CoroutineTask>& task) {
  // The task must be out before the test below, or the list would still hold the last one.
  CoroutineManage::RemoveCo(task);
  if (RunningCo.empty()) DestroyObject();
}

rt::Ref<SingleSceneCorotineManage> SingleSceneCorotineManage::GetIns() {
  const rt::Ref<rt::Scene> scene = SceneManager::GetActiveScene();
  for (const auto& manager : SingleSceneCorotineData::_ins)
    if (manager && manager->bindingScene.Lock() == scene) return manager;
  NameInstance = scene->GetName() + Name;
  const auto manager = rt::New<rt::SceneObject>(NameInstance)->AddComponent<SingleSceneCorotineManage>();
  manager->bindingScene = scene;
  return SingleSceneCorotineData::_ins.emplace_back(manager);
}

void SingleSceneCorotineManage::OnDestroyed() {
  CoroutineManage::OnDestroyed();
  NameInstance.clear();
  // The list owns its entries, so a manager has to take itself out, or the reference would be held
  // after its destruction.
  std::erase(SingleSceneCorotineData::_ins, rt::Ref(this));
  if (SingleSceneCorotineData::_ins.empty()) SingleSceneCorotineData::Release();
}

RT_CLASS(CoroutineManage, RT_BASES(rt::Behaviour));
RT_CLASS(CrossSceneCorotineManage, RT_BASES(CoroutineManage));
RT_CLASS(DontDestorySceneCorotineManage, RT_BASES(CoroutineManage));
RT_CLASS(SingleSceneCorotineManage, RT_BASES(CoroutineManage));

}  // namespace Kestrum::Nimbo::StoryPlus
