#pragma once
#include "world/simworld/automations/EntityActions.h"
#include "world/simworld/drag/EntityDragController.h"

// Entities that hand out another one to be dragged in their place, as a box of toys does.
namespace Kestrum::Nimbo::SimWorld {

// How the other entity is found: a union. IProxyDragSelectProcessor does it.
class IProxyDragSelector : public virtual rt::Interface {
  RT_INTERFACE(IProxyDragSelector)
};

// Has the entity spawn it.
class SpawnerProxyDragSelector : public rt::Object, public virtual IProxyDragSelector {
  RT_OBJECT(SpawnerProxyDragSelector)
  rt::Ref<TriggerSpawnerActionConf> trigger = rt::New<TriggerSpawnerActionConf>();
};

class IProxyDragSelectProcessor : public virtual rt::Interface {
  RT_INTERFACE(IProxyDragSelectProcessor)
  // Returns none where the pressed entity has no proxy to give.
  virtual rt::Ref<SWEntity> GetProxy(const rt::Ref<IProxyDragSelector>& selector, const rt::Ref<SWEntity>& ent) = 0;
  virtual void BeginDrag(const rt::Ref<SWEntity>& proxy) = 0;
  // The proxy has found its place in the world, or is handed back.
  virtual void AcceptDrag(const rt::Ref<SWEntity>& proxy) = 0;
  virtual void ResetDrag(const rt::Ref<SWEntity>& proxy) = 0;
};

// Spawned proxies wait hidden for their drag. One that is handed back hides again, for the next press on its spawner.
class SpawnerProxyDragSelectProcessor : public rt::Object, public virtual IProxyDragSelectProcessor {
  RT_OBJECT(SpawnerProxyDragSelectProcessor)
  rt::Ref<SWEntity> GetProxy(const rt::Ref<IProxyDragSelector>& selector, const rt::Ref<SWEntity>& ent) override;
  void BeginDrag(const rt::Ref<SWEntity>& proxy) override;
  void AcceptDrag(const rt::Ref<SWEntity>& proxy) override;
  void ResetDrag(const rt::Ref<SWEntity>& proxy) override;

 private:
  struct Unused {
    rt::WeakRef<SWEntity> spawner, proxy;
  };
  void OnStateTransition(const ::Quillfox::SignalTopicInfo& topic, const EntityStateTransitionSignal& signal);

  std::vector<Unused> _lastUnusedEnt;  // those that are not accepted yet, also during their drag
};

class ProxyDragConf;

// Passes all that happens to the entity on to the proxy's own controller.
class ProxyDragController : public EntityMoveControllerBase {
  RT_OBJECT(ProxyDragController)
  // NullReferenceException for an entity whose touch section has no such record, or one without a selector;
  // NotSupportedException for a selector that nobody can serve.
  explicit ProxyDragController(const rt::Ref<SWEntity>& entity);
  void Update(::Quillfox::TimeSession time) override;

 protected:
  void OnMouseDown(const Data& data) override;
  void OnMouseUp(const Data& data) override;
  void BeginDrag(const Data& data) override;
  void OnDrag(const Data& data) override;
  void EndDrag(const Data& data) override;
  void ResetDrag() override;
  void OnDispose() override;

 private:
  void OnProxyDragResult(const ::Quillfox::SignalTopicInfo& topic, const EntityDragResult& result);
  // Gives the proxy to the world, or back.
  void Conclude(EntityDragResult result);

  const rt::Ref<ProxyDragConf> _dragConf;
  rt::Ref<IProxyDragSelectProcessor> _processor;
  rt::Ref<SWEntity> _proxy;
  rt::Ref<EntityMoveControllerBase> _proxyDrag;
  bool _isDragging = false;
};

class ProxyDragConf : public EntityMoveConf, public ICreateEntityControllerSimpleOf<ProxyDragController> {
  RT_OBJECT(ProxyDragConf)
  rt::Ref<IProxyDragSelector> proxySelector;

  Type GetMoveType() const override { return Type::DragAndDrop; }
};

}  // namespace Kestrum::Nimbo::SimWorld
