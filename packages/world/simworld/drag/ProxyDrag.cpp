/*
 * Lets a press on one entity drag another. The press fetches a hidden proxy from the processor and
 * is passed on to the proxy's own move controller, as are the later drag events. When the drag
 * begins, the controller subscribes to the proxy's drag result and has the proxy shown. That
 * result, or failing it the release of the press, leads to Conclude, which has the processor keep
 * the proxy in the world or hide it again. One processor serves all controllers, so its list holds
 * the waiting proxies of every spawner.
 */
#include "world/simworld/drag/ProxyDrag.h"

#include "engine/core/text/Format.h"
#include "saving/stowbin-hybrid/Marks.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/drag/internal/DragHelpers.h"
#include "world/simworld/entity/EntitySignals.h"
#include "world/simworld/entity/EntitySpawningGroup.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/serializing/EntityPersistenceController.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(IProxyDragSelector, RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(SpawnerProxyDragSelector, RT_BASES(IProxyDragSelector), STOWBIN_RECORD, STOWBIN_TAG(IProxyDragSelector, 0),
         STOWBIN_FIELD(0, trigger));
RT_CLASS(IProxyDragSelectProcessor);
RT_CLASS(SpawnerProxyDragSelectProcessor, RT_BASES(IProxyDragSelectProcessor));
RT_CLASS(ProxyDragController, RT_BASES(EntityMoveControllerBase));
// PhantomDragConf holds tag 2 under the same base, so the two records must keep different numbers.
RT_CLASS(ProxyDragConf, RT_BASES(EntityMoveConf), STOWBIN_RECORD, STOWBIN_TAG(EntityMoveConf, 3),
         STOWBIN_FIELD(0, proxySelector));

namespace {

using Quillfox::SignalBus;

// Returns who serves selectors of that class, for all entities, or none.
rt::Ref<IProxyDragSelectProcessor> FindProcessor(const rt::Type& selectorType) {
  static const rt::Ref<IProxyDragSelectProcessor> spawners = rt::New<SpawnerProxyDragSelectProcessor>();
  // The class must match exactly: a selector of a derived class finds no processor.
  return &selectorType == &SpawnerProxyDragSelector::StaticType() ? spawners : nullptr;
}

}  // namespace

// ---- Spawned proxies

rt::Ref<SWEntity> SpawnerProxyDragSelectProcessor::GetProxy(const rt::Ref<IProxyDragSelector>& selector,
                                                            const rt::Ref<SWEntity>& ent) {
  // The loop below uses the locked proxy without a null check, so entries whose proxy is gone must
  // be dropped first.
  std::erase_if(_lastUnusedEnt, [](const Unused& unused) { return !unused.proxy.Lock(); });
  // One that shows is being dragged or on its way back.
  for (const Unused& unused : _lastUnusedEnt)
    if (const rt::Ref<SWEntity> proxy = unused.proxy.Lock();
        unused.spawner.Lock() == ent && !proxy->GetSceneObject()->GetActiveSelf())
      return proxy;

  const auto typed = rt::Cast<SpawnerProxyDragSelector>(selector);
  if (typed.IsNull()) throw rt::NotSupportedException();
  const auto spawner = ent->GetController<EntitySpawningController>();
  if (!spawner) {
    SimWorldMan::GetLogger()->Error(ent, "entity : {0}不包含EntitySpawningConf,无法使用{1}", ent,
                                    "SpawnerProxyDragSelector");
    return nullptr;
  }
  const rt::Ref<SWEntity> proxy = typed->trigger->random
                                      ? spawner->TrySpawnRandom(true)
                                      : spawner->TrySpawn(OrEmpty(typed->trigger->specifyName), true);
  if (!proxy) return nullptr;
  // Being inactive is also what marks a proxy as free. A press that never becomes a drag leaves it
  // hidden in the list, and the next press on the same spawner gets it again instead of spawning a
  // second one.
  proxy->GetSceneObject()->SetActive(false);
  _lastUnusedEnt.push_back({ent, proxy});
  return proxy;
}

void SpawnerProxyDragSelectProcessor::BeginDrag(const rt::Ref<SWEntity>& proxy) {
  proxy->GetSceneObject()->SetActive(true);
}

void SpawnerProxyDragSelectProcessor::AcceptDrag(const rt::Ref<SWEntity>& proxy) {
  // Once off the list, the proxy can't be handed out again or hidden by a late state change.
  std::erase_if(_lastUnusedEnt, [&](const Unused& unused) { return unused.proxy.Lock() == proxy; });
  if (const auto saving = proxy->GetController<EntityPersistenceController>()) saving->SetPaused(false);
}

void SpawnerProxyDragSelectProcessor::ResetDrag(const rt::Ref<SWEntity>& proxy) {
  // A proxy still in the drag state stays visible until it leaves that state; one in another state
  // is hidden right away.
  if (proxy->GetEntityData()->GetCurrentState() != EntityStates::Drag) return proxy->GetSceneObject()->SetActive(false);
  SignalBus::Probe<EntityStateTransitionSignal>(
      EntitySignalHelper::BuildTopic(proxy->GetInstanceId(), CommonEventNames::StateTransition), proxy,
      {this, &SpawnerProxyDragSelectProcessor::OnStateTransition});
}

void SpawnerProxyDragSelectProcessor::OnStateTransition(const ::Quillfox::SignalTopicInfo& topic,
                                                        const EntityStateTransitionSignal& signal) {
  if (!signal.IsOutState(EntityStates::Drag)) return;
  const uint32_t id = EntitySignalHelper::GetInstanceId(topic);
  // The subscription serves one return only. Transitions that don't leave the drag state have
  // returned above and keep it.
  SignalBus::UnProbe<EntityStateTransitionSignal>(EntitySignalHelper::BuildTopic(id, CommonEventNames::StateTransition),
                                                  {this, &SpawnerProxyDragSelectProcessor::OnStateTransition});
  // Walks a copy, so that code run by SetActive may change the list. A proxy accepted in the
  // meantime is no longer in it and stays visible.
  for (const Unused& unused : std::vector(_lastUnusedEnt))
    if (const rt::Ref<SWEntity> proxy = unused.proxy.Lock(); proxy && proxy->GetInstanceId() == id)
      proxy->GetSceneObject()->SetActive(false);
}

// ---- The pressed entity

ProxyDragController::ProxyDragController(const rt::Ref<SWEntity>& entity)
    : EntityMoveControllerBase(entity), _dragConf(FindMoveConf<ProxyDragConf>(entity)) {
  if (_dragConf.IsNull())
    throw rt::NullReferenceException(rt::Format("entity: {0}的MoveConf不是ProxyDragConf", entity));
  const rt::Type& selectorType = _dragConf->proxySelector->AsObject().GetType();
  // Looked up once here, and a miss throws, so the other methods use the processor without a
  // check.
  _processor = FindProcessor(selectorType);
  if (!_processor)
    throw rt::NotSupportedException(
        rt::Format("找不到和{0}匹配的IProxyDragSelectProcessor", selectorType.GetFullName()));
}

void ProxyDragController::OnDispose() {
  // Unsubscribes before the reset below, so that its result doesn't come back to Conclude during
  // disposal.
  SignalBus::UnProbe(rt::Ref<Plainkit::IDestroyable>(this));
  _proxy = nullptr;
  // Nobody else would end the proxy's drag.
  if (const auto drag = std::exchange(_proxyDrag, nullptr); drag && _isDragging) drag->InvokeResetDrag();
  EntityMoveControllerBase::OnDispose();
}

void ProxyDragController::OnMouseDown(const Data& data) {
  const rt::Ref<SWEntity> ent = GetOwnerEntity();
  // A second finger gets no proxy while the first one drags.
  if (!ent || (_isDragging && Plainkit::IsValid(_proxy))) return;
  // Also reached when the dragged proxy was destroyed before a result came; what is left of that
  // drag is dropped here.
  _isDragging = false;
  _proxyDrag = nullptr;
  _proxy = _processor->GetProxy(_dragConf->proxySelector, ent);
  if (!_proxy) {
    SimWorldMan::GetLogger()->Error(ent, "entity {0} 无法获取替身实体", ent->GetInstanceId());
    return;
  }
  _proxyDrag = _proxy->GetController<EntityMoveControllerBase>();
  // The proxy is still hidden when it gets the press. It is shown in BeginDrag, so a mere click
  // never makes it appear.
  if (_proxyDrag) return _proxyDrag->InvokeMouseDown(data);
  SimWorldMan::GetLogger()->Error("无法在替身对象:{0}上找到EntityMoveControllerBase控制器", _proxy);
  _processor->ResetDrag(std::exchange(_proxy, nullptr));
}

void ProxyDragController::BeginDrag(const Data& data) {
  if (!_proxyDrag || !Plainkit::IsValid(_proxy)) return;
  // The local reference keeps the proxy's controller alive if a result arrives during the call
  // below, as Conclude clears the field.
  const rt::Ref<EntityMoveControllerBase> drag = _proxyDrag;
  _isDragging = true;
  // Subscribes before the proxy's drag starts, so that a result given during the start is not
  // missed.
  SignalBus::Probe<EntityDragResult>(EntitySignalHelper::BuildTopic(_proxy->GetInstanceId(), "OnDragResult"), this,
                                     {rt::WeakRef(this), &ProxyDragController::OnProxyDragResult});
  _processor->BeginDrag(_proxy);
  drag->InvokeBeginDrag(data);
}

void ProxyDragController::OnProxyDragResult(const ::Quillfox::SignalTopicInfo&, const EntityDragResult& result) {
  Conclude(result);
}

void ProxyDragController::Conclude(EntityDragResult result) {
  SignalBus::UnProbe(rt::Ref<Plainkit::IDestroyable>(this));
  _isDragging = false;
  _proxyDrag = nullptr;
  // All fields are cleared before the processor is called, so the controller is ready for a new
  // press whatever that call sets off. A proxy that was destroyed needs neither outcome.
  const rt::Ref<SWEntity> proxy = std::exchange(_proxy, nullptr);
  if (!Plainkit::IsValid(proxy)) return;
  result == EntityDragResult::Reset ? _processor->ResetDrag(proxy) : _processor->AcceptDrag(proxy);
}

void ProxyDragController::OnMouseUp(const Data& data) {
  const auto drag = _proxyDrag;
  // A result given during this call runs Conclude, which clears the dragging flag, and both steps
  // below are then skipped. After a press without a drag the flag was never set, so only the
  // release itself is passed on.
  if (drag) drag->InvokeMouseUp(data);
  // The end of the drag itself may have been missed.
  if (drag && _isDragging) drag->InvokeResetDrag();
  // Not every way of moving has a result, and a drag may be stopped before it begins.
  if (_isDragging) Conclude(EntityDragResult::Reset);
}
void ProxyDragController::OnDrag(const Data& data) {
  if (const auto drag = _proxyDrag) drag->InvokeDrag(data);
}
void ProxyDragController::Update(::Quillfox::TimeSession time) {
  if (const auto drag = _proxyDrag) drag->Update(time);
}
void ProxyDragController::EndDrag(const Data& data) {
  if (const auto drag = _proxyDrag) drag->InvokeEndDrag(data);
}
void ProxyDragController::ResetDrag() {
  // Only passes the reset on. The processor hears of it through the proxy's result, or at the
  // latest on release.
  if (const auto drag = _proxyDrag) drag->InvokeResetDrag();
}

}  // namespace Kestrum::Nimbo::SimWorld
