#pragma once
#include "world/simworld/slots/SlotIOControllerBase.h"

namespace Kestrum::Nimbo::SimWorld::Slots {

class OnTriggerEnterIOConf;

// Makes its entity the parent of all suitable entities that reach into a collider, and lets them go when they leave it.
// They stay where they are: items on a tray, a figure on a mat.
class OnTriggerEnterIOController : public SlotIOControllerBase {
  RT_OBJECT(OnTriggerEnterIOController)
  // NullReferenceException for a slot without a collider.
  explicit OnTriggerEnterIOController(const rt::Ref<SWEntity>& entity);
  bool IsReadOnly(const Conf&) override { return true; }
  std::vector<Entity> GetEntities(const Conf& conf) override;
  bool IsCurrentSlot(const Conf&, const rt::RayHit&) override { return false; }
  ResultWithOptionTask<bool> TryPlaceEntity(const Conf&, const Entity&, const rt::Ray&, const rt::RayHit&) override {
    return false;
  }

 protected:
  void OnDispose() override;

 private:
  struct TriggerListener {
    int32_t slotIndex;
    rt::Ref<OnTriggerEnterIOConf> conf;
    // The slot's content, in the order of its coming. It is not saved: what still lies there enters again.
    std::vector<Entity> entities = {};
    std::vector<Entity> refused = {};  // who lies there, but could not become a child
  };
  void OnUpdate();
  void Update(size_t index);
  bool Accepts(const TriggerListener& listener, const Entity& entity);

  std::vector<TriggerListener> _listeners;
};

class OnTriggerEnterIOConf : public SlotIOConfBase<OnTriggerEnterIOController>, public virtual ISlotIOMaxChildCount {
  RT_OBJECT(OnTriggerEnterIOConf)
  int32_t maxChildCount = -1;
  rt::Ref<rt::Collider> triggerCollider;

  int32_t GetMaxChildCount() const override { return maxChildCount; }
  bool GetAlsoRemoveChildrenOnDestroy() const override { return false; }
  bool GetUseChildColliderToAttach() const override { return false; }
};

}  // namespace Kestrum::Nimbo::SimWorld::Slots
