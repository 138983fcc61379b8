#include "sub-apps/frwk/world/UndeadScene.h"

#include "engine/core/Describe.h"
#include "sub-apps/frwk/world/SEntity.h"
#include "sub-apps/frwk/world/SObjectDieTogether.h"

namespace Ferrowick {

UndeadScene::UndeadScene() = default;
UndeadScene::~UndeadScene() = default;

void UndeadScene::Awaken() {
  if (_singleton.IsAlive()) throw rt::InvalidOperationException("热更程序中不允许存在多个UndeadScene!");
  _singleton = this;
  rt::Ref<SEntity> disposer = AddEntity("Disposer");
  _autoReady = false;
  FinalCleanup = disposer->AddComp<SObjectDieTogether>();
}

void UndeadScene::OnDispose() { _singleton = nullptr; }

RT_CLASS(UndeadScene, RT_BASES(SScene));

}  // namespace Ferrowick
