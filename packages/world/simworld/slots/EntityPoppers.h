#pragma once
#include "world/simworld/slots/SlotConf.h"

// What throws children out of a slot.
namespace Kestrum::Nimbo::SimWorld::Slots {

// Which child leaves a full slot to make room. TheOnePending is the one that is being placed.
enum class EntityPopPolicy : int32_t { First = 0, Last = 1, Random = 2, TheOnePending = 3 };
RT_ENUM(EntityPopPolicy, First, Last, Random, TheOnePending)

// A union, to which games can add poppers of their own.
class IEntityPopperConf : public virtual ICreateEntityControllerAndMap {
  RT_INTERFACE(IEntityPopperConf)
  virtual EntityPopPolicy GetPopPolicy() const = 0;
  const rt::Type& GetBaseControllerType() const override;
};

// Serves all poppers of one class on one entity.
class EntityPopperControllerBase : public EntityControllerBase {
  RT_OBJECT(EntityPopperControllerBase)
  // Throws out an entity that is still the slot's child. InvalidOperationException for a record of another class.
  virtual bool Pop(const rt::Ref<IEntityPopperConf>& conf, const rt::Ref<SWEntity>& entity) = 0;
  bool Pop(int slotIndex, const rt::Ref<SWEntity>& entity) { return Pop(GetPopperConf(slotIndex), entity); }
  const RecordList<rt::Ref<SlotConf>>& GetSlots() const;
  // Returns none for a slot without a popper. IndexOutOfRangeException where there is no such slot.
  rt::Ref<IEntityPopperConf> GetPopperConf(int slotIndex) const;

 protected:
  // InvalidOperationException for an entity without a slot section.
  explicit EntityPopperControllerBase(const rt::Ref<SWEntity>& entity);
};

template <class TController>
class EntityPopperConfBase : public rt::Object,
                             public virtual IEntityPopperConf,
                             public ICreateEntityControllerOf<TController> {
 public:
  EntityPopPolicy popPolicy = EntityPopPolicy::First;

  EntityPopPolicy GetPopPolicy() const override { return popPolicy; }
  // ArgumentNullException for none, and for a controller of another class.
  void SetController(rt::Ref<EntityControllerBase> controller) override {
    rt::Ref<TController> typed = rt::Cast<TController>(controller);
    if (typed.IsNull()) throw rt::ArgumentNullException("controller");
    this->_controller = typed;
  }
  RT_TEMPLATE_OBJECT(EntityPopperConfBase, RT_BASES(IEntityPopperConf), STOWBIN_FIELD(0, popPolicy))
};

// Puts the child at a point and gives it a push.
class BasicEntityPopperController : public EntityPopperControllerBase {
  RT_OBJECT(BasicEntityPopperController)
  explicit BasicEntityPopperController(const rt::Ref<SWEntity>& entity) : EntityPopperControllerBase(entity) {}
  using EntityPopperControllerBase::Pop;
  bool Pop(const rt::Ref<IEntityPopperConf>& conf, const rt::Ref<SWEntity>& entity) override;
};

class BasicEntityPopperConf : public EntityPopperConfBase<BasicEntityPopperController> {
  RT_OBJECT(BasicEntityPopperConf)
  enum class ShootDirection : int32_t { X = 0, Y = 1, Z = 2, Custom = 3 };
  RT_NESTED_ENUM(ShootDirection, X, Y, Z, Custom)

  // The child is pushed from where it is.
  bool dontRelocate = false;
  // The point, and the axes of the direction. Where there is none, the child comes to lie before the entity, whose axes
  // count.
  rt::Ref<rt::Transform> shootPoint;
  ShootDirection shootDirection = ShootDirection::Y;
  // In the world; its length counts.
  rt::Vector3 customDirection;

  // Returns the direction in the world. NotSupportedException for an unknown one.
  rt::Vector3 GetDirection(const rt::Transform& from) const;
};

}  // namespace Kestrum::Nimbo::SimWorld::Slots
