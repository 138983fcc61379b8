#pragma once
#include "sub-apps/frwk/world/SEntity.h"

namespace Ferrowick {

class SECSData;
class SSimpleData;

// A unit of behaviour on an entity, made by the entity's AddComp alone. What authors have set on the entity's scene
// object is written into its fields of the same names before its Awaken runs.
class SCompBase : public SObject, public CompAccess {
  RT_OBJECT(SCompBase)
 public:
  // Tells several of one class apart.
  std::string name;
  // Its Tick is called, as long as its entity's tree is stepped.
  bool updateEnabled = false;

  rt::Ref<SEntity> GetEntity() const { return _entity.Lock(); }
  // These return the scene object, the time, the coroutine runner and the scene signals of the component's entity.
  rt::Ref<rt::SceneObject> GetSceneObject() const;
  rt::Ref<FRWKTime> GetTime() const;
  rt::Ref<FRWKCoroutine> GetCoroutine() const;
  rt::Ref<SignalMan> GetSceneSignal() const;

  virtual void Tick(float t) {}
  // Enables updates for the component and its entity.
  void EnableUpdate();
  // An entity can be set once.
  void SetParent(const rt::Ref<SEntity>& e);

  // The authored values once more: from the entity's scene object, or from elsewhere.
  void ReadDataFromSceneObject();
  void ReadDataFromEngine(const rt::Ref<SECSData>& dataComp);

  // A value of the SSimpleData on the scene object; the component of a class on the object that such a value refers to.
  rt::Box GetSimpleData(const std::string& key);
  template <class T>
  T GetSimpleData(const std::string& key) {
    return GetSimpleData(key).Get<T>();
  }
  rt::Ref<rt::Component> GetSimpleDataComponent(const std::string& key, const rt::Type& t);
  template <class T>
  rt::Ref<T> GetSimpleDataComponent(const std::string& key) {
    return rt::Cast<T>(GetSimpleDataComponent(key, T::StaticType()));
  }

 protected:
  SCompBase();
  ~SCompBase() override;
  void AfterOnDispose() override;
  void OnDispose() override {}
  virtual void Inject() { ReadDataFromSceneObject(); }
  // Writes the authored values into the component and returns true. Later calls do nothing and return false.
  bool PreAssemble();

  bool _assembled = false;

 private:
  friend class SEntity;
  static rt::Ref<SCompBase> Create(const rt::Type& type);
  rt::Ref<SEntity> GetCompEntity() const override { return GetEntity(); }

  rt::WeakRef<SEntity> _entity;
  rt::Ref<SSimpleData> _cachedSimpleData;
};

}  // namespace Ferrowick
