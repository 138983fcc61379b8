/*
 * Keeps the root entities of one part of a scene and gives them a time and a coroutine runner.
 * Entering a scene takes the time from the scene's own; the runner is fetched from it on first
 * use. Entities sit in an active list or, once their updates are cancelled, in a resting one, and
 * both are walked when the area ends. Preparing disposes the time and the runner, disposing then
 * ends the entities and leaves the scene.
 */
#include "sub-apps/frwk/world/SArea.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "sub-apps/frwk/objects/EndEach.h"
#include "sub-apps/frwk/time/FRWKCoroutine.h"
#include "sub-apps/frwk/time/FRWKTime.h"
#include "sub-apps/frwk/world/FRWKTunnel.h"
#include "sub-apps/frwk/world/SEntity.h"
#include "sub-apps/frwk/world/SScene.h"

namespace Ferrowick {

SArea::SArea(std::string name, Unplaced) : _name(std::move(name)) {}
SArea::SArea(std::string name) : SArea(std::move(name), Unplaced()) {
  if (rt::Ref<SScene> scene = FRWKTunnel::GetCurrentScene(); !scene.IsNull()) scene->AddArea(rt::Ref(this));
}
SArea::~SArea() = default;

const rt::Ref<FRWKCoroutine>& SArea::GetCoroutine() {
  if (_coroutine.IsNull() && !_time.IsNull()) _coroutine = _time->GetCoroutineManager();
  return _coroutine;
}

rt::Ref<SignalMan> SArea::GetSceneSignal() const { return FromOwner(GetScene(), &SScene::GetSignalMan); }

void SArea::IntoScene(const rt::Ref<SScene>& scene) {
  _scene = scene;
  if (!_time.IsNull()) _time->Dispose();
  // The runner is dropped with its time, since GetCoroutine would otherwise keep handing out the
  // one of the former scene.
  if (auto coroutine = std::exchange(_coroutine, nullptr); !coroutine.IsNull()) coroutine->Dispose();
  _time = scene->GetTime()->GetTime(this);
  // An area that comes from another scene brings its entities along.
  for (size_t i = 0; i < _entities.size(); ++i) rt::Ref(_entities[i])->ResetUpdateCycle(nullptr, rt::Ref(this));
}

void SArea::CheckScene() const {
  if (GetScene().IsNull()) throw rt::NotSupportedException("当前SArea:" + _name + "属于孤儿状态，还不能添加新的Entity");
}

rt::Ref<SEntity> SArea::AddEntity(const std::string& id) {
  CheckScene();
  rt::Ref<SEntity> entity = SEntity::Empty(id);
  AddEntity(entity);
  return entity;
}

void SArea::AddEntity(rt::Ref<SEntity> entity) {
  CheckScene();
  if (_didPrepareDispose) rt::LogError("当前场景正在销毁中,此处创建新的Entity可能会引起错误!");
  // Leaving comes before the push: an entity already listed here is taken out and appended, so [A,
  // B] becomes [B, A] when A is added again.
  entity->LeavePlace();
  _entities.push_back(entity);
  entity->IntoArea(rt::Ref(this));
}

rt::Ref<SEntity> SArea::GetEntity(const std::string& id) const {
  if (rt::IsBlank(id)) return nullptr;
  auto found = std::find_if(_entities.begin(), _entities.end(), [&](auto& entity) { return entity->id == id; });
  return found == _entities.end() ? nullptr : *found;
}

void SArea::RemoveEntity(rt::Ref<SEntity> entity) {
  for (auto* list : {&_entities, &_resting}) {
    auto found = std::find(list->rbegin(), list->rend(), entity);
    // The search runs from the back; base() of the next reverse position is the forward iterator
    // to the found element itself.
    if (found != list->rend()) list->erase(std::next(found).base());
  }
}

void SArea::Rest(const rt::Ref<SEntity>& entity) {
  // A child is not in this list, so it stays where it is.
  if (std::find(_entities.begin(), _entities.end(), entity) == _entities.end()) return;
  RemoveEntity(entity);
  _resting.push_back(entity);
}

void SArea::StopEntity(SEntity& entity) {
  if (!_coroutine.IsNull()) _coroutine->RemoveAll(&entity);
  if (!_time.IsNull()) _time->RemoveAll(&entity);
}

void SArea::OnPrepareDispose() {
  for (auto* list : {&_entities, &_resting}) {
    EndEach(*list, [](SEntity& entity) { entity.PrepareDispose(); });
  }
  if (!_coroutine.IsNull()) _coroutine->Dispose();
  if (!_time.IsNull()) _time->Dispose();
}

void SArea::OnDispose() {
  for (auto* list : {&_entities, &_resting}) {
    // The list of an area that is ending keeps those that have ended or left meanwhile.
    EndEach(*list, [this](SEntity& entity) {
      // One that a hook has moved to another area no longer names this one as its own and lives
      // on.
      if (!entity.GetDestroyed() && entity._parentArea.Lock().Get() == this) entity.Dispose();
    });
  }
  _coroutine = nullptr;
  _time = nullptr;
  rt::Ref<SScene> scene = GetScene();
  if (!scene.IsNull() && !scene->GetDestroyed()) scene->RemoveArea(rt::Ref(this));
  _scene = nullptr;
}

RT_CLASS(SArea, RT_BASES(SObject), RT_GETTER(Name));

}  // namespace Ferrowick
