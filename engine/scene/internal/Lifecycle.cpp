#include "engine/scene/internal/Lifecycle.h"

#include <charconv>
#include <map>

#include "engine/core/Log.h"
#include "engine/core/LogSubject.h"
#include "engine/scene/AwaitedMoves.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/Scene.h"
#include "engine/scene/internal/CircleCut.h"

namespace rt {

const Tag ExecutionOrder{"ExecutionOrder"};

namespace {

// Clean-up that brings ever more to clean up is cut short.
constexpr int kMostRounds = 100;

uint64_t activations = 0;

template <class F>
void Call(Component& component, F hook) {
  LogSubject subject(&component);
  Guarded(hook, &component);
}

int16_t OrderOf(const Type& type) {
  // Every object has one, and this is the quickest answer.
  if (&type == &Transform::StaticType()) return 0;
  int order = 0;
  if (const char* text = type.Find(ExecutionOrder)) std::from_chars(text, text + std::strlen(text), order);
  return int16_t(order);
}

// Components of one order keep theirs.
void SortByClassOrder(std::vector<Ref<Component>>& components, int16_t Component::*order) {
  auto hasOrder = [&](const Ref<Component>& component) { return component.Get()->*order != 0; };
  if (std::none_of(components.begin(), components.end(), hasOrder)) return;
  std::map<int16_t, std::vector<Ref<Component>>> groups;
  for (Ref<Component>& component : components) groups[component.Get()->*order].push_back(std::move(component));
  components.clear();
  for (auto& [_, group] : groups) components.insert(components.end(), group.begin(), group.end());
}

template <class F>
void ForEachBelow(SceneObject& object, F& use) {
  use(object);
  for (const Ref<Transform>& child : object.GetTransform()->GetChildren()) ForEachBelow(*child->GetSceneObject(), use);
}

}  // namespace

void Lifecycle::Attach(SceneObject& object, Component& component) {
  component._sceneObject = &object;
  component._order = OrderOf(component.GetType());
  object._components.Add(&component);
}

void Lifecycle::ReplaceTransform(SceneObject& object, const Ref<Transform>& by) {
  Ref<Transform> old = object._transform;
  Sleep(*old);
  by->_sceneObject = &object;
  by->_position = old->_position;
  by->_rotation = old->_rotation;
  CopyAngles(*old, *by);
  by->_scale = old->_scale;
  by->_parent = old->_parent;
  by->_scene = old->_scene;
  by->_children = std::move(old->_children);
  for (const Ref<Transform>& child : by->_children.GetItems()) child->_parent = by.Get();
  if (by->_parent || by->_scene) by->GetSiblings().Replace(*old, *by);
  object._transform = by;
  object._components[0] = by;
  old->MarkDestroyed();
  old->_parent = nullptr;
  old->_scene = nullptr;
  old->_children = {};
  ReportMove(*old);
  by->OnLocalPositionSet();
  for (const Ref<Transform>& child : by->_children.GetItems()) {
    child->Invalidate();
    child->OnParentSet();
  }
}

void Lifecycle::Wake(Component& c) {
  auto isDue = [&] { return !c._ending && !c.IsDestroyed() && c._sceneObject->_activeInHierarchy; };
  if (!isDue()) return;
  if (!c._created) {
    c._created = true;
    Call(c, [&] { c.OnCreated(); });
  }
  if (!isDue() || !c._enabled || c._entered) return;
  c._entered = true;
  c.Enter();
  Call(c, [&] { c.OnEnabled(); });
}

void Lifecycle::Sleep(Component& c) {
  if (!c._entered) return;
  c._entered = false;
  c.Leave();
  Call(c, [&] { c.OnDisabled(); });
}

void Lifecycle::End(Component& c) {
  c._ending = true;
  if (std::exchange(c._created, false)) Call(c, [&] { c.OnDestroyed(); });
  // Whoever awaits one of its routines goes on here, while the tree is whole.
  c.Rest(false);
}

void Lifecycle::UpdateActivity(std::span<SceneObject* const> objects) {
  std::vector<Ref<Component>> changed;
  changed.reserve(objects.size() * 4);
  // All flags first: a callback sees the whole tree in its new state.
  auto visit = [&](auto& self, SceneObject& object, bool isActiveAbove) -> void {
    const bool active = isActiveAbove && object._activeSelf && !object._ending;
    if (object._activeInHierarchy == active) return;
    object._activeInHierarchy = active;
    if (active) object._activeSince = ++activations;
    changed.insert(changed.end(), object._components.begin(), object._components.end());
    for (const Ref<Transform>& child : object._transform->GetChildren()) self(self, *child->GetSceneObject(), active);
  };
  for (SceneObject* object : objects) {
    if (object->IsDestroyed()) continue;
    const Transform& place = *object->_transform;
    visit(visit, *object,
          place._parent ? place._parent->GetSceneObject()->_activeInHierarchy : place._scene != nullptr);
  }
  SortByClassOrder(changed, &Component::_order);
  for (const Ref<Component>& component : changed) {
    // As things are now: an earlier callback may have turned them round again.
    if (component->_sceneObject->_activeInHierarchy) {
      Wake(*component);
    } else {
      Sleep(*component);
      component->Rest(false);
    }
  }
}

void Lifecycle::PlaceNew(SceneObject& object) {
  Scene& scene = GetActiveScene();
  object._transform->_scene = &scene;
  scene._roots.Add(*object._transform);
  object._activeInHierarchy = true;
  object._activeSince = ++activations;
}

void Lifecycle::MoveTo(Transform& transform, Transform* parent, Scene* scene) {
  // Its object keeps it between the two lists; only the callback at the end could take it away.
  const Ref<Transform> kept = parent ? &transform : nullptr;
  if (transform._parent || transform._scene) transform.GetSiblings().Remove(transform);
  transform._parent = parent;
  transform._scene = parent ? nullptr : scene;
  if (parent || scene) transform.GetSiblings().Add(transform);
  transform.Invalidate();
  if (parent) transform.OnParentSet();
}

void Lifecycle::SendParentChanged(SceneObject& object) {
  if (object.IsDestroyed()) return;
  std::vector<Ref<Component>> components;
  auto collect = [&](SceneObject& each) {
    components.insert(components.end(), each._components.begin(), each._components.end());
  };
  ForEachBelow(object, collect);
  for (const Ref<Component>& component : components) {
    if (component->_created && !component->IsDestroyed()) Guarded([&] { component->OnParentChanged(); }, &*component);
  }
}

void Lifecycle::DestroyObject(SceneObject& top) {
  if (top._ending) return;
  ShortList<Ref<SceneObject>, 4> objects;
  // Those with callbacks to come, kept while these run.
  ShortList<Ref<Component>, 8> created;
  // What callbacks put into the tree goes too, in the next round.
  for (int round = 0;; ++round) {
    size_t count = 0;
    created.Clear();
    auto collect = [&](SceneObject& object) {
      // Mostly the tree is as it was in the round before, and counting references anew would be the main cost.
      if (count == objects.GetSize()) objects.Add(&object);
      if (objects[count].Get() != &object) objects[count] = &object;
      ++count;
      object._ending = true;
      object._activeInHierarchy = false;
      for (const Ref<Component>& component : object._components) {
        if (component->_created) created.Add(component);
      }
    };
    ForEachBelow(top, collect);
    objects.Shorten(count);
    if (created.GetSize() == 0 || round == kMostRounds) break;
    for (const Ref<Component>& component : created) Sleep(*component);
    for (const Ref<Component>& component : created) End(*component);
    if (top.IsDestroyed()) return;
  }

  MoveTo(*top._transform, nullptr, nullptr);
  // All of it, before any other code runs again: nothing can be put into the tree from here on.
  for (const Ref<SceneObject>& object : objects) {
    object->MarkDestroyed();
    for (const Ref<Component>& component : object->_components) component->MarkDestroyed();
  }
  for (const Ref<SceneObject>& object : objects) {
    for (const Ref<Component>& component : object->_components) component->Rest(true);
  }
  // The components die last, when no destructor can come upon half a tree.
  CircleCut cut;
  created.Clear();
  for (const Ref<SceneObject>& object : objects) {
    object->_transform->_children = {};
    object->_transform->_parent = nullptr;
    // Here the circles of objects and components end.
    object->_transform = nullptr;
    for (Ref<Component>& component : object->_components) {
      cut.Add(*component);
      created.Add(std::move(component));
    }
    object->_components.Clear();
  }
}

void Lifecycle::DestroyComponent(Component& component) {
  SceneObject* object = component._sceneObject.Get();
  if (object && object->_transform.Get() == &component) {
    return LogError("A Transform goes only with its object: " + object->GetName(), object);
  }
  if (object && object->_ending) return;  // it goes with its object
  if (std::exchange(component._ending, true)) return;
  Ref<Component> kept = &component;
  if (object) {
    Sleep(component);
    End(component);
    object->_components.Remove(kept);
  }
  component.MarkDestroyed();
  component.Rest(true);
  CircleCut().Add(component);
}

void AwaitedMoves::Await(const SceneObject& object) {
  Transform& transform = *object.GetTransform();
  transform.GetLocalToWorldMatrix();  // while that is unknown, moves further up do not come down to it
  Lifecycle::AwaitMove(transform);
}
void Lifecycle::TellMove(Transform& transform) {
  transform._version &= ~kIsAwaited;
  AwaitedMoves::onMove(*transform.GetSceneObject().Get());
}

}  // namespace rt
