#pragma once
#include <vector>

#include "sub-apps/frwk/objects/SObject.h"

namespace Ferrowick {

class FRWKCoroutine;
class FRWKTime;
class SEntity;
class SignalMan;
class SScene;

// A named part of a scene with a time of its own: what is in it can be slowed down or paused as a whole.
class SArea : public SObject {
  RT_OBJECT(SArea)
 public:
  // Every scene has one of this name.
  static constexpr const char* DEFAULT_NAME = "default";

  // Goes into the current scene at once. Without one it is an orphan and takes no entities.
  explicit SArea(std::string name);
  SArea(std::string name, Unplaced);
  static rt::Ref<SArea> Empty(std::string name) { return rt::New<SArea>(std::move(name), Unplaced()); }
  ~SArea() override;

  const std::string& GetName() const { return _name; }
  // Root entities in the order in which they came.
  const std::vector<rt::Ref<SEntity>>& GetEntities() const { return _entities; }
  int GetEntityCount() const { return int(_entities.size()); }
  rt::Ref<SScene> GetScene() const { return _scene.Lock(); }
  const rt::Ref<FRWKTime>& GetTime() const { return _time; }
  const rt::Ref<FRWKCoroutine>& GetCoroutine();
  rt::Ref<SignalMan> GetSceneSignal() const;

  rt::Ref<SEntity> AddEntity(const std::string& id);
  // It becomes a root entity here, wherever it was before.
  void AddEntity(rt::Ref<SEntity> entity);
  // The first of that id.
  rt::Ref<SEntity> GetEntity(const std::string& id) const;
  // Takes it out of the list, no more.
  void RemoveEntity(rt::Ref<SEntity> entity);
  void Remove(const rt::Ref<SEntity>& entity) { RemoveEntity(entity); }

 protected:
  void OnPrepareDispose() override;
  void OnDispose() override;

 private:
  friend class SScene;
  friend class SEntity;
  void CheckScene() const;
  void IntoScene(const rt::Ref<SScene>& scene);
  // Ends the entity's routines and time handlers here.
  void StopEntity(SEntity& entity);
  bool IsEmpty() const { return _entities.empty() && _resting.empty(); }
  // The entity left the list because its updates were cancelled. It still ends with the area.
  void Rest(const rt::Ref<SEntity>& entity);

  const std::string _name;
  std::vector<rt::Ref<SEntity>> _entities;
  std::vector<rt::Ref<SEntity>> _resting;
  rt::Ref<FRWKTime> _time;
  rt::Ref<FRWKCoroutine> _coroutine;
  rt::WeakRef<SScene> _scene;
};

}  // namespace Ferrowick
