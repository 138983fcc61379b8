/*
 * Runs the entity tree: who sits where, what is ticked each frame and how a branch ends. A root
 * holds the area; those below find area, time and signals by climbing to it. The root's frame loop
 * walks the tree and ticks components, while removals asked for meanwhile wait in queues that the
 * steps work off. Disposal goes through the tree from the leaves up. The link component at the end
 * disposes its target when it is destroyed itself.
 */
#include "sub-apps/frwk/world/SEntity.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "services/zqv/log/Log.h"
#include "sub-apps/frwk/data/FRWKObjectRegistry.h"
#include "sub-apps/frwk/events/SceneObjectExtensions.h"
#include "sub-apps/frwk/objects/SECSLimiter.h"
#include "sub-apps/frwk/time/FRWKCoroutine.h"
#include "sub-apps/frwk/time/FRWKTime.h"
#include "sub-apps/frwk/time/TimeHandlers.h"
#include "sub-apps/frwk/world/FRWKTunnel.h"
#include "sub-apps/frwk/world/SArea.h"
#include "sub-apps/frwk/world/SComp.h"
#include "sub-apps/frwk/world/SEntityRef.h"
#include "sub-apps/frwk/world/SScene.h"

namespace Ferrowick {

namespace {
// The scene object may have got another entity meanwhile. That one's link and listeners stay.
bool HasAnotherEntity(const rt::Ref<rt::SceneObject>& object, const SEntity& entity) {
  const rt::Ref<SEntity> linked = SceneObjectExtensions::EntityRef(object);
  return !linked.IsNull() && linked.Get() != &entity;
}
}  // namespace

SEntity::SEntity(std::string id, Unplaced) : id(std::move(id)) {
  if (!rt::IsBlank(this->id)) SetSceneObject(FRWKObjectRegistry::GetByID(this->id));
}
SEntity::SEntity(std::string id) : SEntity(std::move(id), Unplaced()) {
  if (rt::Ref<SScene> scene = FRWKTunnel::GetCurrentScene(); !scene.IsNull()) scene->AddEntity(rt::Ref(this));
}
SEntity::~SEntity() = default;

const SEntity& SEntity::GetRoot() const {
  const SEntity* root = this;
  for (auto parent = GetParentEntity(); !parent.IsNull(); parent = parent->GetParentEntity()) root = parent.Get();
  return *root;
}
rt::Ref<SArea> SEntity::GetParentArea() const { return GetRoot()._parentArea.Lock(); }
rt::Ref<SScene> SEntity::GetParentScene() const { return FromOwner(GetParentArea(), &SArea::GetScene); }
rt::Ref<FRWKTime> SEntity::GetTime() const { return FromOwner(GetParentArea(), &SArea::GetTime); }
rt::Ref<FRWKCoroutine> SEntity::GetCoroutine() const { return FromOwner(GetParentArea(), &SArea::GetCoroutine); }
rt::Ref<SignalMan> SEntity::GetSceneSignal() const { return FromOwner(GetParentArea(), &SArea::GetSceneSignal); }

void SEntity::SetSceneObject(const rt::Ref<rt::SceneObject>& value) {
  if (value ? value == _sceneObject : !_sceneObject) return;
  // The old object loses its link only while that link does not point to another entity.
  if (_sceneObject && !HasAnotherEntity(_sceneObject, *this)) SceneObjectExtensions::EntityRef(_sceneObject, nullptr);
  _sceneObject = value;
  if (_sceneObject) SceneObjectExtensions::EntityRef(_sceneObject, rt::Ref(this));
}

void SEntity::UpdateSceneObjectReference() {
  rt::Ref<SEntity> parent = GetParentEntity();
  if (parent.IsNull() || !parent->_sceneObject || rt::IsBlank(id)) return;
  SetSceneObject(FRWKObjectRegistry::GetByName(parent->_sceneObject, std::span(&id, 1)));
}

bool SEntity::IsOrphan() const { return GetDestroyed() || (GetParentEntity().IsNull() && _parentArea.Lock().IsNull()); }

rt::Ref<SEntity> SEntity::AddChild(const std::string& childId) {
  if (IsOrphan()) throw rt::NotSupportedException("当前SEntity：" + id + "属于孤儿状态，不允许添加Child");
  rt::Ref<SEntity> child = Empty(childId);
  AddChild(child);
  return child;
}

void SEntity::AddChild(rt::Ref<SEntity> entity) {
  if (entity.Get() == this) return rt::LogError("不能将自己添加为Child！");
  // A ring of parents would keep GetRoot and the other climbs running forever.
  if (IsBelow(*entity)) return rt::LogError("An entity cannot become a child of one below it: " + entity->id);
  // With updates enabled, LeavePlace only queues the removal of a child that is added here again.
  // For children [A, B] and A added once more, the queue holds A; the erase below takes A from
  // both queue and list, and the push gives [B, A]. Left in the queue, A would be dropped at the
  // next step.
  entity->LeavePlace();
  // One that comes back before its removal was made is a child once.
  if (std::erase(_childrenToRemove, entity)) std::erase(_children, entity);
  entity->_parentArea = nullptr;
  _children.push_back(entity);
  entity->_parentEntity = this;
  entity->_assembled = true;
}

bool SEntity::IsBelow(const SEntity& other) const {
  for (auto parent = GetParentEntity(); !parent.IsNull(); parent = parent->GetParentEntity()) {
    if (parent.Get() == &other) return true;
  }
  return false;
}

void SEntity::LeavePlace() {
  rt::Ref<SEntity> self(this);
  rt::Ref<SArea> area = GetParentArea();
  if (!area.IsNull() && !area->GetDestroyed()) area->RemoveEntity(self);
  rt::Ref<SEntity> parent = GetParentEntity();
  if (!parent.IsNull() && !parent->GetDestroyed()) parent->RemoveChild(self);
  // Cleared after the removals, since the lookups of area and parent above climb this link.
  // _parentArea stays, and IntoArea reads it as the old area.
  _parentEntity = nullptr;
}

void SEntity::RemoveChild(const rt::Ref<SEntity>& entity) {
  if (entity.Get() == this) return;
  _childrenToRemove.push_back(entity);
  // With updates enabled the removal waits for the end of this entity's next Step, so the list
  // stays whole while its components tick.
  if (!_updateEnabled) ApplyRemovedChildren();
}

void SEntity::SetParent(const rt::Ref<SEntity>& entity) {
  if (!entity.IsNull()) return rt::Ref(entity)->AddChild(rt::Ref(this));
  if (auto parent = GetParentEntity(); !parent.IsNull()) parent->RemoveChild(rt::Ref(this));
}

void SEntity::SetArea(const rt::Ref<SArea>& a) {
  if (!a.IsNull()) a->AddEntity(rt::Ref(this));
}

void SEntity::IntoArea(const rt::Ref<SArea>& area) {
  rt::Ref<SArea> oldArea = _parentArea.Lock();
  // The area is set before Assemble, so the actions can already reach time and scene through it.
  _parentArea = area;
  if (!area.IsNull() && !_assembled) Assemble();
  if (!oldArea.IsNull() && !oldArea->GetDestroyed() && oldArea != area) oldArea->RemoveEntity(rt::Ref(this));
  ResetUpdateCycle(oldArea, area);
}

void SEntity::Assemble() {
  // Set first, so a component that one of these actions adds is assembled directly and not stored
  // again.
  _assembled = true;
  auto actions = std::exchange(_compInitActions, {});
  for (auto& [comp, assemble] : actions) {
    rt::Guarded([&] { assemble(comp); });
  }
}

void SEntity::ResetUpdateCycle(const rt::Ref<SArea>& oldArea, const rt::Ref<SArea>& newArea) {
  // A null old area leaves routines and handlers alone, as when updates are merely switched on.
  if (!oldArea.IsNull() && !oldArea->GetDestroyed()) oldArea->StopEntity(*this);
  // A child gets no loop of its own, because the walk of its root steps it.
  if (!GetParentEntity().IsNull() || !_updateEnabled) return;
  if (!_updateLoop.IsNull()) _updateLoop->Dispose();
  _updateLoop = nullptr;
  if (newArea.IsNull() || newArea->GetTime().IsNull()) return;
  _updateLoop = newArea->GetTime()->AddFrameLoop(this, {this, &SEntity::StepTree});
  rt::Cast<TimeSystem::FRWKTimeHandlerBase>(_updateLoop)->__hidden__ = true;
}

rt::Ref<SEntity> SEntity::EnableUpdate() {
  if (!_updateEnabled) {
    _updateEnabled = true;
    ResetUpdateCycle(nullptr, GetParentArea());
  }
  return this;
}

void SEntity::SetCancelUpdate(bool value) {
  if (value == _cancelUpdate) return;
  _cancelUpdate = value;
  rt::Ref<SArea> area = GetParentArea();
  if (!value) return ResetUpdateCycle(nullptr, area);
  // A listed root moves to the resting list, where GetEntities no longer shows it but the area
  // still ends it. The null area below then drops its loop without starting another.
  if (!area.IsNull()) area->Rest(rt::Ref(this));
  ResetUpdateCycle(area, nullptr);
}

void SEntity::StepTree(float t) {
  // A loop kept from its time as a root would otherwise tick this branch twice in a frame.
  if (IsSteppedFromAbove()) return;
  // The stack holds references, so entities stay alive while they wait. Children go on in reverse:
  // a root with [A, B] and C below A is stepped as root, A, C, B.
  std::vector<rt::Ref<SEntity>> waiting{this};
  while (!waiting.empty()) {
    rt::Ref<SEntity> entity = std::move(waiting.back());
    waiting.pop_back();
    entity->Step(t);
    // Read after Step, so children that its components have just added are stepped in this same
    // frame.
    waiting.insert(waiting.end(), entity->_children.rbegin(), entity->_children.rend());
  }
}

// A root that became a child keeps its own loop, which goes on as long as its new root has none.
bool SEntity::IsSteppedFromAbove() const {
  for (auto parent = GetParentEntity(); !parent.IsNull(); parent = parent->GetParentEntity()) {
    if (!parent->_updateLoop.IsNull() && parent->_updateLoop->GetIsRunning()) return true;
  }
  return false;
}

void SEntity::Step(float t) {
  ApplyRemovedComponents();
  // Holds back RemoveComponent, which would otherwise shift the list under the index when this
  // entity is stepped from above without having updates enabled itself.
  _isStepping = true;
  // Components that are added meanwhile take part.
  for (size_t i = 0; i < _comps.size(); ++i) {
    rt::Ref<SCompBase> comp = _comps[i];
    if (comp->GetDestroyed()) {
      _compsToRemove.push_back(comp);
    } else if (comp->updateEnabled) {
      rt::Guarded([&] { comp->Tick(t); });
    }
  }
  _isStepping = false;
  ApplyRemovedChildren();
}

// Takes the first of each away, beginning with what was given up last.
template <class T>
static void RemoveEach(std::vector<rt::Ref<T>>& list, std::vector<rt::Ref<T>>& removed) {
  // Entries no longer listed are skipped, so a component queued twice does no harm. With list [A,
  // B, A] and removed [B, A], the first A goes, then B, which leaves [A].
  for (; !removed.empty(); removed.pop_back()) {
    auto found = std::find(list.begin(), list.end(), removed.back());
    if (found != list.end()) list.erase(found);
  }
}
void SEntity::ApplyRemovedComponents() { RemoveEach(_comps, _compsToRemove); }
void SEntity::ApplyRemovedChildren() { RemoveEach(_children, _childrenToRemove); }

void SEntity::RemoveComponent(const rt::Ref<SCompBase>& sCompBase) {
  _compsToRemove.push_back(sCompBase);
  if (!_updateEnabled && !_isStepping) ApplyRemovedComponents();
}

template <class F>
void SEntity::EndTree(bool SEntity::*checked, F end) {
  // An entity with children is seen twice: first it is marked and they are pushed, then, back on
  // top, it is ended. For a root with [A, B] the order is B, A, root. Marks are not reset, so a
  // walk that starts at a marked entity ends that one alone.
  std::vector<rt::Ref<SEntity>> waiting{this};
  while (!waiting.empty()) {
    rt::Ref<SEntity> entity = waiting.back();
    // One that has moved out of the tree may still be listed by its old parent, or be waiting in this walk.
    const rt::Ref<SEntity> parent = entity->GetParentEntity();
    if (entity.Get() != this && (parent.IsNull() || !(parent.Get()->*checked))) {
      waiting.pop_back();
      continue;
    }
    bool wasChecked = std::exchange(entity.Get()->*checked, true);
    if (wasChecked || entity->_children.empty()) {
      waiting.pop_back();
      end(*entity);
    } else {
      waiting.insert(waiting.end(), entity->_children.begin(), entity->_children.end());
    }
  }
}

void SEntity::PrepareDispose() {
  // This walk has a mark of its own, because Dispose calls it for entities in the middle of its
  // own walk.
  EndTree(&SEntity::_prepareDisposeChecked, [](SEntity& entity) {
    if (!entity._didPrepareDispose) entity.CallPrepareHooks();
  });
}

void SEntity::Dispose() {
  EndTree(&SEntity::_disposeChecked, [this](SEntity& entity) {
    // One that another entity's end has already ended.
    const bool wasDestroyed = entity.GetDestroyed();
    if (&entity != this && wasDestroyed) return;
    entity.PrepareDispose();
    // A prepare hook may have ended it.
    if (entity.GetDestroyed() == wasDestroyed) entity.CallDisposeHooks();
  });
}

void SEntity::OnPrepareDispose() {
  // The index is checked again since a hook may shorten the list: if the first of three hooks
  // removes two components, index 1 is skipped and 0 is still served. The copied reference keeps a
  // component alive through its own removal.
  for (size_t i = _comps.size(); i-- > 0;) {
    if (i < _comps.size()) rt::Ref(_comps[i])->PrepareDispose();
  }
}

void SEntity::OnDispose() {
  // Components end first, while the entity still has its place and scene object for their hooks to
  // reach.
  for (size_t i = _comps.size(); i-- > 0;) {
    if (i < _comps.size()) rt::Ref(_comps[i])->Dispose();
  }
  _comps.clear();
  _compsToRemove.clear();

  rt::Ref<SEntity> parent = GetParentEntity();
  // A living parent is asked to drop the child. For a root, the null area takes it off its area's
  // list, stops its routines and ends its loop.
  if (!parent.IsNull() && !parent->GetDestroyed())
    parent->RemoveChild(rt::Ref(this));
  else if (!GetParentArea().IsNull())
    IntoArea(nullptr);

  if (!_sceneObject || HasAnotherEntity(_sceneObject, *this)) return;
  // An object that is going itself still tells its listeners so.
  if (!_sceneObject->GetTransform()->IsEnding()) ::SceneObjectExtensions::UnHandleAllMonoEvents(_sceneObject);
  SceneObjectExtensions::EntityRef(_sceneObject, nullptr);
}

bool SEntity::CheckSComp(const rt::Type& t) const {
  if (IsOrphan()) throw rt::NotSupportedException("当前SEntity：" + id + "属于孤儿状态，不允许添加Component");
  std::string name(t.GetFullName());
  if (t.IsAbstract() || t.IsInterface()) {
    rt::LogError("无法实例化：" + name);
    return false;
  }
  if (!t.IsSubclassOf(SECSLimiter::GetCompType())) {
    rt::LogError("当前类型" + name + "不是SComp的子类，不受支持！");
    return false;
  }
  return true;
}

rt::Ref<SCompBase> SEntity::AddComp(const rt::Type& t, rt::Action<const rt::Ref<SCompBase>&> onAssemble) {
  if (!CheckSComp(t)) return nullptr;
  rt::Ref<SCompBase> comp = SCompBase::Create(t);
  _comps.push_back(comp);
  // The entity is set before anything is assembled, because Inject reads the authored values
  // through the entity's scene object.
  comp->SetParent(rt::Ref(this));
  if (!onAssemble) return comp;
  if (!_assembled) {
    ZQV::Log::Info("not assembled");
    _compInitActions.emplace_back(comp, std::move(onAssemble));
    return comp;
  }
  rt::Guarded([&] { onAssemble(comp); });
  return comp;
}

// Without immediate destruction the link stays on its object but loses the target, so OnDestroyed
// later finds nothing to end.
void SEntityRef::BreakRef(const rt::Ref<rt::SceneObject>& go, bool destroyRefScriptImmediately) {
  for (auto& link : go->GetComponentsInChildren<SEntityRef>()) {
    if (destroyRefScriptImmediately)
      link->DestroyImmediate();
    else
      link->_target = nullptr;
  }
}

void SEntityRef::OnDestroyed() {
  // Taken out before Dispose, so nothing that the disposal sets off finds the target here again.
  rt::Ref<ISObject> target = std::exchange(_target, nullptr);
  if (!target.IsNull() && !target->GetDestroyed()) target->Dispose();
}

RT_CLASS(SEntityRef, RT_BASES(rt::Component));
RT_CLASS(SEntity, RT_BASES(SObject), RT_FIELD(id));

}  // namespace Ferrowick
