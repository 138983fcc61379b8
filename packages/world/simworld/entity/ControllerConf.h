#pragma once
#include <unordered_map>
#include <vector>

#include "engine/core/Exception.h"
#include "engine/core/Module.h"
#include "engine/core/OrderedMap.h"
#include "world/simworld/entity/EntityControllerBase.h"

// What a configuration record can ask for while its entity is assembled. The assembly walks all records of the entity:
// each that creates a controller gets the entity's one controller of that class, and each member its entity.
//
//   class BellConf : public EntityConfCreateController<BellController> {
//     RT_OBJECT(BellConf)
//   };
//
// Its controller's constructor takes the entity; a record that makes it otherwise overrides `Create`.
namespace Kestrum::Nimbo::SimWorld {

// Records below a record, in the order in which the assembly visits them.
class DrivenMembers {
 public:
  // Takes a record, or the records of a list or of a map's values. Absent ones and plain values are passed over.
  template <class T>
  void Add(const rt::Ref<T>& member) {
    if (member) _members.push_back(rt::Ref<rt::Object>(member.GetObject()));
  }
  template <class T>
  void Add(const std::vector<T>& members) {
    for (const T& member : members) Add(member);
  }
  template <class K, class V>
  void Add(const rt::OrderedMap<K, V>& members) {
    for (const auto& [key, member] : members) Add(member);
  }
  const std::vector<rt::Ref<rt::Object>>& Get() const { return _members; }

 private:
  std::vector<rt::Ref<rt::Object>> _members;
};

class IDataDriven : public virtual rt::Interface {
  RT_INTERFACE(IDataDriven)
  virtual void MembersToDrive(DrivenMembers& members) = 0;
};

class IEntityMember : public virtual rt::Interface {
  RT_INTERFACE(IEntityMember)
  virtual void SetEntity(rt::Ref<SWEntity> entity) = 0;
};

class ICreateEntityControllerSimple : public virtual rt::Interface {
  RT_INTERFACE(ICreateEntityControllerSimple)
  virtual const rt::Type& GetControllerType() const = 0;
  virtual rt::Ref<EntityControllerBase> Create(rt::Ref<SWEntity> entity) = 0;
};

// Is also handed the controller that its entity has.
class ICreateEntityController : public virtual ICreateEntityControllerSimple {
  RT_INTERFACE(ICreateEntityController)
  virtual rt::Ref<EntityControllerBase> GetController() const = 0;
  virtual void SetController(rt::Ref<EntityControllerBase> controller) = 0;
};

class ICreateEntityControllerAndMap : public virtual ICreateEntityController {
  RT_INTERFACE(ICreateEntityControllerAndMap)
  // Returns the base class under which ControllerConfClassMapper knows the record's class.
  virtual const rt::Type& GetBaseControllerType() const = 0;
};

// A record for whoever needs no handle to the controller.
template <class TController>
class ICreateEntityControllerSimpleOf : public virtual ICreateEntityControllerSimple {
 public:
  const rt::Type& GetControllerType() const override { return TController::StaticType(); }
  rt::Ref<EntityControllerBase> Create(rt::Ref<SWEntity> entity) override { return rt::New<TController>(entity); }
};

// A record that keeps the controller. It can be replaced and cleared.
template <class TController>
class ICreateEntityControllerOf : public virtual ICreateEntityController,
                                  public ICreateEntityControllerSimpleOf<TController> {
 public:
  rt::Ref<EntityControllerBase> GetController() const override { return GetTypedController(); }
  rt::Ref<TController> GetTypedController() const { return _controller.Lock(); }
  // NotSupportedException for a controller of another class.
  void SetController(rt::Ref<EntityControllerBase> controller) override {
    rt::Ref<TController> typed = rt::Cast<TController>(controller);
    if (!controller.IsNull() && typed.IsNull()) throw rt::NotSupportedException("ctrl");
    _controller = typed;
  }

 protected:
  rt::WeakRef<TController> _controller;
};

// A record that keeps the controller of the one entity that it configures.
template <class TController>
class CreateEntityControllerBase : public rt::Object, public ICreateEntityControllerOf<TController> {
 public:
  RT_LOCAL_OBJECT(CreateEntityControllerBase, ICreateEntityController)
  // Ignores none. InvalidOperationException for a second one.
  void SetController(rt::Ref<EntityControllerBase> controller) override {
    if (controller.IsNull()) return;
    rt::Ref<TController> typed = rt::Cast<TController>(controller);
    if (typed.IsNull()) throw rt::InvalidCastException();
    // One that a failed assembly has left is over.
    if (const rt::Ref<TController> held = this->GetTypedController(); held && !held->GetDestroyed())
      throw rt::InvalidOperationException("已经设置过Controller了");
    this->_controller = typed;
  }
};

// A record that is a section of an entity's configuration: a union, whose tags are listed in EntityConf.cpp.
class IEntityConfSection : public virtual rt::Interface {
  RT_INTERFACE(IEntityConfSection)
};

// Implemented by sections that need more of the assembly than a controller of their own: a touch section adds a
// component, a slot group gives its slots their places and has their records driven.
class IAfterSectionDataDriven : public virtual IEntityConfSection {
  RT_INTERFACE(IAfterSectionDataDriven)
  // Called once, when the section itself has been driven. What it throws ends the entity's assembly.
  virtual void AfterDataDriven(const rt::Ref<SWEntity>& entity) = 0;
};

// A section with a controller.
template <class TController>
class EntityConfCreateController : public rt::Object,
                                   public virtual IEntityConfSection,
                                   public ICreateEntityControllerOf<TController> {
 public:
  RT_LOCAL_OBJECT(EntityConfCreateController, IEntityConfSection, ICreateEntityController)
};

// Tells which controller class a class of records creates, for each base class of controllers. The assembly enters the
// records that are an ICreateEntityControllerAndMap. What it knows lasts as long as the process, or until the code of
// one of the classes is unloaded.
class ControllerConfClassMapper {
 public:
  class ConfClassMapper {
   public:
    explicit ConfClassMapper(const rt::Type& baseType) : _baseType(baseType) {}
    // Returns null for a class of records that is not known.
    const rt::Type* Resolve(const rt::Type& confType) const;
    // InvalidCastException for a controller class that does not derive from the base class.
    ConfClassMapper& Map(const rt::Type& confType, const rt::Type& controllerType);
    template <class TConf>
    const rt::Type* Resolve() const {
      return Resolve(TConf::StaticType());
    }
    template <class TConf, class TController>
    ConfClassMapper& Map() {
      return Map(TConf::StaticType(), TController::StaticType());
    }

   private:
    struct Entry {
      const rt::Type* controllerType;
      rt::Ref<rt::Module> confModule, controllerModule;  // absent for the platform's own classes
    };
    const rt::Type& _baseType;
    std::unordered_map<const rt::Type*, Entry> _entries;
  };

  // Returns null where there is no mapper for that base class and none is to be made.
  static ConfClassMapper* For(const rt::Type& baseControllerType, bool createIfNull);
  template <class TControllerBase>
  static ConfClassMapper* For(bool createIfNull) {
    return For(TControllerBase::StaticType(), createIfNull);
  }
};

}  // namespace Kestrum::Nimbo::SimWorld
