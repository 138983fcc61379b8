/*
 * Takes a scene through its life. Assemble hangs its time below the root time, adds the default
 * area, and then runs Awaken and, unless switched off, Ready. Entities live in areas, and index 0
 * of the list serves as the default area. The end has two steps: AfterOnPrepareDispose stops
 * areas, coroutines, signals and time while the scene still holds them, then AfterOnDispose
 * disposes the areas and lets go of the rest.
 */
#include "sub-apps/frwk/world/SScene.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "foundation/union/crash-report/CrashReportHelper.h"
#include "services/zqv/cast/Cast.h"
#include "sub-apps/frwk/data/InjectCache.h"
#include "sub-apps/frwk/objects/EndEach.h"
#include "sub-apps/frwk/time/FRWKCoroutine.h"
#include "sub-apps/frwk/time/FRWKTime.h"
#include "sub-apps/frwk/world/FRWKTunnel.h"
#include "sub-apps/frwk/world/SArea.h"
#include "sub-apps/frwk/world/SEntity.h"
#include "sub-apps/frwk/world/SSubScene.h"
#include "sub-apps/frwk/world/SWorld.h"
#include "sub-apps/frwk/world/SignalMan.h"

namespace Ferrowick {

using Kestrum::Zaziv::CrashReport::CrashReportHelper;

SScene::SScene() = default;
SScene::~SScene() = default;

rt::Ref<SScene> SScene::GetCurrent() { return FRWKTunnel::GetCurrentScene(); }

const rt::Ref<SignalMan>& SScene::GetSignalMan() {
  // A destroyed scene makes no new manager, so the result can be null.
  if (_signalMan.IsNull() && !GetDestroyed()) _signalMan = rt::New<SignalMan>(_time);
  return _signalMan;
}

const rt::Ref<FRWKCoroutine>& SScene::GetCoroutine() {
  // Before Assemble has set the time there is nothing to ask, and the result is null.
  if (_coroutine.IsNull() && !_time.IsNull()) _coroutine = _time->GetCoroutineManager();
  return _coroutine;
}

void SScene::Assemble(const std::string& appId) {
  _time = SWorld::GetRootTime()->GetTime(this);
  // Must come before Awaken: AddEntity without an area name reads index 0, and at(0) throws on an
  // empty list.
  AddArea(SArea::DEFAULT_NAME);
  rt::Guarded([&] { Awaken(); });
  // Read after Awaken, so a scene can also clear the flag there, as UndeadScene does.
  if (_autoReady) Ready(appId);
}

void SScene::Ready(const std::string& appId) {
  std::string className(GetType().GetFullName());
  if (appId.empty()) throw rt::ArgumentException("3D: Ready 子包ID不能为空. sceneType: " + className);
  // The empty id is refused before the flag is set, so a later call with a proper id still gets
  // through. Further calls send nothing.
  if (std::exchange(_isReady, true)) return;
  if (auto caster = ZQV::Cast::Get(appId)) caster->Send("SceneReady", rt::Ref(this));
  CrashReportHelper::PrintLog("[3D] SScene IsReady: Sent 1. " + appId + ", " + className);
}

bool SScene::HasArea(const std::string& name) const {
  return std::any_of(_areas.begin(), _areas.end(), [&](auto& area) { return area->GetName() == name; });
}

rt::Ref<SArea> SScene::AddArea(const std::string& name) {
  if (HasArea(name)) {
    rt::LogError("duplicated area name, skip.");
    return nullptr;
  }
  rt::Ref<SArea> area = SArea::Empty(name);
  AddArea(area);
  return area;
}

void SScene::AddArea(const rt::Ref<SArea>& a) {
  if (HasArea(a->GetName())) return rt::LogError("duplicated area name, not able to add.");
  _areas.push_back(a);
  a->IntoScene(rt::Ref(this));
}

rt::Ref<SArea> SScene::GetArea(const std::string& name) {
  for (size_t i = 0; i < _areas.size(); ++i) {
    rt::Ref<SArea> area = _areas[i];
    // Mends a wrong back reference on the way to the match. Areas behind the match are not looked
    // at.
    if (area->GetScene().Get() != this) {
      rt::LogError("correcting area.Scene: " + area->GetName());
      area->IntoScene(rt::Ref(this));
    }
    if (area->GetName() == name) return area;
  }
  return nullptr;
}

rt::Ref<SArea> SScene::GetOrCreateArea(const std::string& name) {
  rt::Ref<SArea> area = GetArea(name);
  return area.IsNull() ? AddArea(name) : area;
}

void SScene::RemoveArea(const std::string& name, bool force) {
  // Stops before index 0, which keeps the default area. With three areas it visits 2, then 1; with
  // one or none it does not run.
  for (size_t i = _areas.size(); i-- > 1;) {
    if (_areas[i]->GetName() != name) continue;
    // The copied reference keeps the area alive through its disposal even if the list drops it
    // meanwhile.
    if (force || _areas[i]->IsEmpty()) rt::Ref(_areas[i])->Dispose();
    return;
  }
}

void SScene::RemoveArea(const rt::Ref<SArea>& a) {
  if (!a->GetDestroyed()) throw rt::NotSupportedException("不支持移除未销毁的SArea");
  for (size_t i = _areas.size(); i-- > 1;) {
    if (!(_areas[i] == a)) continue;
    _areas.erase(_areas.begin() + i);
    return;
  }
}

rt::Ref<SEntity> SScene::AddEntity(const std::string& id, const std::string& areaName) {
  // This is just a log entry; the entity is created all the same.
  if (_didPrepareDispose) rt::LogError("当前场景正在销毁中,此处创建新的Entity可能会引起错误!");
  rt::Ref<SEntity> entity = SEntity::Empty(id);
  if (rt::IsBlank(areaName))
    AddEntity(entity);
  else
    GetOrCreateArea(areaName)->AddEntity(entity);
  return entity;
}

void SScene::AddEntity(const rt::Ref<SEntity>& entity) { _areas.at(0)->AddEntity(entity); }

void SScene::CallHooks(Hooks hooks) {
  for (auto hook : hooks) SObject::CallHooks({hook});
}

void SScene::AfterOnPrepareDispose() {
  EndEach(_areas, [](SArea& area) { area.PrepareDispose(); });
  // The time goes last, because the coroutine manager was taken from it and the signal manager was
  // built on it.
  if (!_coroutine.IsNull()) _coroutine->Dispose();
  if (!_signalMan.IsNull()) _signalMan->Dispose();
  if (!_time.IsNull()) _time->Dispose();
}

void SScene::AfterOnDispose() {
  for (size_t i = 0; i < _areas.size(); ++i) rt::Ref(_areas[i])->Dispose();
  _areas.clear();
  _coroutine = nullptr;
  _signalMan = nullptr;
  _time = nullptr;
  // Empties the sub-scene slot if it still holds this scene.
  SSubScene::Forget(*this);
  InjectCache::Purge();
}

RT_CLASS(SScene, RT_BASES(SObject));

}  // namespace Ferrowick
