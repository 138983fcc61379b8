/*
 * Sets up the scene that outlives switches. Awaken throws if another one is still alive, then adds
 * an entity whose component becomes FinalCleanup and disposes what was added to it.
 */
#include "sub-apps/frwk/world/UndeadScene.h"

#include "engine/core/Describe.h"
#include "sub-apps/frwk/world/SEntity.h"

namespace Ferrowick {

void SObjectDieTogether::AddObject(const rt::Ref<SObject>& so) {
  if (_disposed)
    so->Dispose();
  else
    _list.push_back(so);
}

void SObjectDieTogether::RemoveObject(const rt::Ref<SObject>& so) {
  auto found = std::find(_list.begin(), _list.end(), so);
  if (!_disposed && found != _list.end()) _list.erase(found);
}

void SObjectDieTogether::OnDispose() {
  if (std::exchange(_disposed, true)) return;
  for (size_t i = 0; i < _list.size(); ++i) rt::Ref(_list[i])->Dispose();
  _list.clear();
}

void UndeadScene::Awaken() {
  if (_singleton.IsAlive()) throw rt::InvalidOperationException("热更程序中不允许存在多个UndeadScene!");
  // Held weakly, so this does not keep the scene alive.
  _singleton = this;
  rt::Ref<SEntity> disposer = AddEntity("Disposer");
  // Assemble reads the flag after Awaken, so it does not call Ready for this scene.
  _autoReady = false;
  FinalCleanup = disposer->AddComp<SObjectDieTogether>();
}

void UndeadScene::OnDispose() { _singleton = nullptr; }

RT_CLASS(SObjectDieTogether, RT_BASES(SComp));
RT_CLASS(UndeadScene, RT_BASES(SScene));

}  // namespace Ferrowick
