#pragma once
#include <unordered_map>

#include "engine/core/Disposable.h"
#include "engine/core/OrderedMap.h"
#include "engine/core/Type.h"
#include "engine/scene/Behaviour.h"
#include "saving/stowbin-hybrid/scene-objects/DataLibrary.h"
#include "world/simworld/stage/IStageSerializer.h"

namespace Kestrum::Nimbo::SimWorld {

// A service of one stage, which disposes it.
class IStageModule : public virtual rt::IDisposable {
  RT_INTERFACE(IStageModule)
};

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

// Where the entities of a stage are kept.
enum class PersistenceMethod : uint8_t { None = 0, InMemory = 1, ToFile = 2 };

// A place that holds entities and remembers them: a component on an object of a scene.
class SimWorldStage : public rt::Behaviour,
                      public rt::ISaveCallbacks,
                      public Stowbin::SceneObjectFormatting::ILibraryStowbinable {
  RT_OBJECT(SimWorldStage)
  using EntityGroup = std::unordered_map<uint32_t, rt::Ref<SWEntity>>;

  const std::string& GetStageName() const { return _stageName; }
  // Keeps no entities.
  bool GetIsThinStage() const { return _persistenceMethod == PersistenceMethod::None; }
  // Absent for a thin stage.
  const rt::Ref<IStageSerializer>& GetSerializer() const { return _serializer; }
  // The entities of this stage by instance id, good until one comes or goes.
  const EntityGroup& GetEntities() const;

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
  void RegisterModule(rt::Ref<IStageModule> module);

  void BeforeSave() override;
  void AfterLoad() override;
  std::string GetKey() const override;
  void UpdateKey(const std::string& baseKey) override;
  rt::Ref<Stowbin::SceneObjectFormatting::IStowbinDataLibrary> GetLibrary() override;

 protected:
  void OnCreated() override;
  void OnStarted() override;
  void OnDestroyed() override;

 private:
  std::string _stageName;
  bool _setAsActive = false;
  PersistenceMethod _persistenceMethod = PersistenceMethod::ToFile;
  std::vector<rt::Ref<IStageModuleConf>> _stageConfs;
  rt::OrderedMap<const rt::Type*, rt::Ref<IStageModule>> _modules;
  rt::Ref<IStageSerializer> _serializer;
  rt::Ref<Stowbin::SceneObjectFormatting::LibrarySerializeContext> _serializeCtx;
  rt::Ref<Stowbin::SceneObjectFormatting::IStowbinDataLibrary> _dataLib;
};

}  // namespace Kestrum::Nimbo::SimWorld
