#pragma once
#include "engine/scene/SceneObject.h"
#include "sub-apps/frwk/world/CompAccess.h"

namespace Ferrowick {

class FRWKCoroutine;
class FRWKTime;
class ITimeHandler;
class SArea;
class SignalMan;
class SScene;

// A thing in a scene: a list of components, child entities, and often a scene object of the engine that it stands for.
// A root entity whose updates are enabled steps itself and all below it in the time of its area.
//
//   Ref<SEntity> lamp = scene->AddEntity("lamp", "garden");      binds the scene object registered as "lamp"
//   lamp->EnableUpdate()->AddComp<Lamp>(3);
class SEntity : public SObject, public CompAccess {
  RT_OBJECT(SEntity)
 public:
  std::string id;

  // Goes into the default area of the current scene, if there is one.
  explicit SEntity(std::string id);
  SEntity(std::string id, Unplaced);
  static rt::Ref<SEntity> Empty(std::string id) { return rt::New<SEntity>(std::move(id), Unplaced()); }
  ~SEntity() override;

  rt::Ref<SEntity> GetParentEntity() const { return _parentEntity.Lock(); }
  const std::vector<rt::Ref<SEntity>>& GetChildren() const { return _children; }
  // These return the area of the entity's tree, and that area's scene and services. They return null while the tree has
  // no area.
  rt::Ref<SArea> GetParentArea() const;
  rt::Ref<SScene> GetParentScene() const;
  rt::Ref<FRWKTime> GetTime() const;
  rt::Ref<FRWKCoroutine> GetCoroutine() const;
  rt::Ref<SignalMan> GetSceneSignal() const;

  const rt::Ref<rt::SceneObject>& GetSceneObject() const { return _sceneObject; }
  void SetSceneObject(const rt::Ref<rt::SceneObject>& value);
  // Binds the object registered under the entity's id below that of its parent.
  void UpdateSceneObjectReference();

  rt::Ref<SEntity> AddChild(const std::string& id);
  // It leaves its present place. The entity itself and those above it are refused with an error.
  void AddChild(rt::Ref<SEntity> entity);
  void SetParent(const rt::Ref<SEntity>& entity);
  void SetArea(const rt::Ref<SArea>& a);

  rt::Ref<SEntity> EnableUpdate();
  // Ends its routines and time handlers, and takes it out of its area's list.
  bool GetCancelUpdate() const { return _cancelUpdate; }
  void SetCancelUpdate(bool value);

  // It can carry components, and `t` is a class of them; errors are logged, an orphan throws.
  bool CheckSComp(const rt::Type& t) const;
  using CompAccess::AddComp;
  // Adds a component. Without `onAssemble` the component gets neither authored values nor its Awaken.
  rt::Ref<SCompBase> AddComp(const rt::Type& t, rt::Action<const rt::Ref<SCompBase>&> onAssemble);
  // Removes the component at once, or with the entity's next step when its updates are enabled.
  void RemoveComponent(const rt::Ref<SCompBase>& sCompBase);

  // Ends the entity. Everything below it ends first, the last child before the others.
  void Dispose() override;
  void PrepareDispose() override;

 protected:
  void OnPrepareDispose() override;
  void OnDispose() override;

 private:
  friend class SArea;
  friend class CompAccess;

  rt::Ref<SEntity> GetCompEntity() const override { return const_cast<SEntity*>(this); }
  const SEntity& GetRoot() const;
  // It has no place, or has ended, and takes nothing.
  bool IsOrphan() const;
  bool IsBelow(const SEntity& other) const;
  void IntoArea(const rt::Ref<SArea>& area);
  void ResetUpdateCycle(const rt::Ref<SArea>& oldArea, const rt::Ref<SArea>& newArea);
  // Out of its area's list, and of its parent's.
  void LeavePlace();
  void RemoveChild(const rt::Ref<SEntity>& entity);
  void Assemble();

  void StepTree(float t);
  void Step(float t);
  bool IsSteppedFromAbove() const;
  void ApplyRemovedComponents();
  void ApplyRemovedChildren();
  // Calls `end` for all below it and for itself, the last child first.
  template <class F>
  void EndTree(bool SEntity::*checked, F end);

  bool _updateEnabled = false;
  bool _isStepping = false;
  rt::WeakRef<SArea> _parentArea;
  rt::Ref<rt::SceneObject> _sceneObject;
  bool _cancelUpdate = false;
  rt::WeakRef<SEntity> _parentEntity;
  rt::Ref<ITimeHandler> _updateLoop;
  std::vector<rt::Ref<SEntity>> _children;
  std::vector<rt::Ref<SCompBase>> _comps;
  // What is still to be done once the entity has its first place.
  std::vector<std::pair<rt::Ref<SCompBase>, rt::Action<const rt::Ref<SCompBase>&>>> _compInitActions;
  std::vector<rt::Ref<SCompBase>> _compsToRemove;
  std::vector<rt::Ref<SEntity>> _childrenToRemove;
  bool _assembled = false;
  bool _disposeChecked = false;
  bool _prepareDisposeChecked = false;
};

}  // namespace Ferrowick
