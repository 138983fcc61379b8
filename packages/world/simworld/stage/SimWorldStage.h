#pragma once
#include "engine/core/Disposable.h"
#include "engine/core/OrderedMap.h"
#include "engine/core/Type.h"
#include "engine/scene/Behaviour.h"
#include "world/simworld/IPackedRecords.h"
#include "world/simworld/stage/IStageSerializer.h"

namespace Kestrum::Nimbo::SimWorld {

// A service of one stage, which disposes it.
class IStageModule : public virtual rt::IDisposable {
  RT_INTERFACE(IStageModule)
};

// A record of a stage: a union, in which EntityDragSettingsConf has the tag 0. Records that make nothing are asked for
// with SimWorldStage::GetConf.
class IStageModuleConf : public virtual rt::Interface {
  RT_INTERFACE(IStageModuleConf)
};

// Implemented by the records that make a module.
class ICreateStageModuleSimple : public virtual rt::Interface {
  RT_INTERFACE(ICreateStageModuleSimple)
  virtual const rt::Type& GetModuleType() const = 0;
  virtual rt::Ref<IStageModule> Create(rt::Ref<SimWorldStage> stage) = 0;
};

class ICreateStageModule : public virtual ICreateStageModuleSimple {
  RT_INTERFACE(ICreateStageModule)
  virtual rt::Ref<IStageModule> GetModule() const = 0;
  virtual void SetModule(rt::Ref<IStageModule> module) = 0;
};

// A record that makes one module and keeps it.
template <class TModule>
class CreateStageModuleBase : public rt::Object, public virtual IStageModuleConf, public virtual ICreateStageModule {
 public:
  RT_LOCAL_OBJECT(CreateStageModuleBase, IStageModuleConf, ICreateStageModule)
  const rt::Type& GetModuleType() const override { return TModule::StaticType(); }
  rt::Ref<IStageModule> GetModule() const override { return GetTypedModule(); }
  rt::Ref<TModule> GetTypedModule() const { return _module.Lock(); }
  // ArgumentNullException for none, InvalidCastException for one of another type, InvalidOperationException for a
  // second.
  void SetModule(rt::Ref<IStageModule> module) override {
    if (module.IsNull()) throw rt::ArgumentNullException("module");
    const rt::Ref<TModule> typed = rt::Cast<TModule>(module);
    if (typed.IsNull()) throw rt::InvalidCastException();
    if (!_module.IsNull()) throw rt::InvalidOperationException("已经设置过Module了");
    _module = typed;
  }

 private:
  rt::WeakRef<TModule> _module;
};

// Where the entities of a stage are kept.
enum class PersistenceMethod : uint8_t { None = 0, InMemory = 1, ToFile = 2 };
RT_ENUM(PersistenceMethod, None, InMemory, ToFile)

// For the code that runs a world; the world itself uses none of them.
enum class StageState : int32_t { Loded = 0, BeforeUnload = 1, Pause = 2, UnPause = 3 };
RT_ENUM(StageState, Loded, BeforeUnload, Pause, UnPause)

// A place that holds entities and remembers them: a component on an object of a scene.
class SimWorldStage : public rt::Behaviour, public PackedOwner<SimWorldStage> {
  RT_OBJECT(SimWorldStage)
  const std::string& GetStageName() const { return _stageName; }
  // Keeps no entities.
  bool GetIsThinStage() const { return _persistenceMethod == PersistenceMethod::None; }
  // Absent for a thin stage.
  const rt::Ref<IStageSerializer>& GetSerializer() const { return _serializer; }
  rt::Ref<EntityGroup> GetEntities() const;

  // Returns the first module record of that class, or none.
  template <class T>
  rt::Ref<T> GetConf() const {
    for (const auto& conf : _stageConfs)
      if (rt::Ref<T> found = rt::Cast<T>(conf)) return found;
    return nullptr;
  }
  // Returns the module of that type, else the first one of a type derived from it, else none.
  rt::Ref<IStageModule> GetModule(const rt::Type& type) const;
  template <class T>
  rt::Ref<T> GetModule() const {
    return rt::Cast<T>(GetModule(T::StaticType()));
  }
  // InvalidOperationException where a module of its class, or of T, is registered.
  void RegisterModule(rt::Ref<IStageModule> module);
  template <class T>
  void RegisterModule(rt::Ref<T> module) {
    RegisterModuleAs(T::StaticType(), module);
  }

  // Fetches records that were left in the data pack.
  void AfterLoad() override;
  void MoveToPack(const std::string& key, PackEntries& pack) override;

 protected:
  void OnCreated() override;
  void OnStarted() override;
  void OnDestroyed() override;

 private:
  friend class PackedOwner<SimWorldStage>;
  void RegisterModuleAs(const rt::Type& type, rt::Ref<IStageModule> module);
  template <class F>
  void ForEachRecord(F visit) {
    visit(_stageConfs, "_stageConfs");
  }
  void OpenSerializer();
  // Has what is recorded in an entity that is not here come to the stage.
  void BringOut(EntityChildData& link);
  // Lets fall what has lost its ground.
  void CheckRests();
  // Returns the ids of this stage's entities that stand in a scene, also on objects that are switched off.
  std::set<uint32_t> FindPlacedEntities();

  std::string _stageName;
  bool _setAsActive = false;
  PersistenceMethod _persistenceMethod = PersistenceMethod::ToFile;
  std::vector<rt::Ref<IStageModuleConf>> _stageConfs;
  bool _isRegistered = false;
  rt::OrderedMap<const rt::Type*, rt::Ref<IStageModule>> _modules;
  rt::Ref<IStageSerializer> _serializer;
};

// Marks an object in authored content.
class SimWorldStageTemplate : public rt::Component {
  RT_OBJECT(SimWorldStageTemplate)
};

}  // namespace Kestrum::Nimbo::SimWorld
