/*
 * Keeps scene objects findable by id and by a path of names. Ids lie in one map of weak
 * references, while names are looked up in a tree of nodes that holds just the registered objects
 * and skips the scene objects between them. A RegisterObject enters both when it is initialized
 * and leaves both when it is destroyed, and its node is moved when its scene parent changes. A
 * node can be made before its component is initialized, when an object below it looks for its
 * parent.
 */
#include "sub-apps/frwk/data/FRWKObjectRegistry.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "engine/scene/content/Authored.h"

namespace Ferrowick {

const rt::Tag ExecuteOnRegister{"ExecuteOnRegister"};
const rt::Tag ExecuteOnUnRegister{"ExecuteOnUnRegister"};

// Changes both sides of the link, the old parent's list and the new one's. The local reference
// keeps the node alive while the old list lets go of it. A null parent merely detaches the node.
void FRWKObjectRegistry::ObjectTree::SetParent(const rt::Ref<ObjectTree>& parent) {
  rt::Ref<ObjectTree> self(this);
  if (auto old = GetParent(); !old.IsNull()) std::erase(old->_children, self);
  _parent = parent;
  if (!parent.IsNull()) parent->_children.push_back(self);
}

// True when the parent node's object is also the direct parent in the scene, with no unregistered
// object between the two.
bool FRWKObjectRegistry::ObjectTree::GetDirectChild() const {
  const rt::Ref<ObjectTree> parent = GetParent();
  const rt::Ref<RegisterObject> above = parent.IsNull() ? nullptr : parent->GetCurrent(), current = GetCurrent();
  return above && current && current->GetTransform()->GetParent() == above->GetTransform();
}

void FRWKObjectRegistry::RegisterID(const std::string& id, const rt::Ref<rt::SceneObject>& go) {
  rt::WeakRef<rt::SceneObject>& entry = _idRegistry[id];
  // The first live object keeps the id. An entry whose object is gone no longer locks, so its id
  // can be taken again.
  if (entry.Lock()) return rt::LogError("duplicated id: " + id + ", stop registering.");
  entry = go;
}

void FRWKObjectRegistry::UnRegisterID(const std::string& id, const rt::Ref<rt::SceneObject>& go) {
  auto found = _idRegistry.find(id);
  // Compares the object too: one that was refused as a duplicate must not remove the entry of the
  // object that holds the id.
  if (found != _idRegistry.end() && found->second.Lock() == go) _idRegistry.erase(found);
}

rt::Ref<rt::SceneObject> FRWKObjectRegistry::GetByID(const std::string& id) {
  auto found = _idRegistry.find(id);
  return found == _idRegistry.end() ? nullptr : found->second.Lock();
}

// Goes down one level of the tree for each name and takes the first child that fits. With strict,
// the child must also lie directly below in the scene. An unregistered start or a name that isn't
// found gives null, and an empty path gives the start itself.
rt::Ref<rt::SceneObject> FRWKObjectRegistry::GetByName(const rt::Ref<rt::SceneObject>& go,
                                                       std::span<const std::string> namePath, bool strict) {
  auto start = go ? go->GetComponent<RegisterObject>() : nullptr;
  rt::Ref<ObjectTree> node = start ? start->GetObjectTree() : nullptr;
  for (const std::string& name : namePath) {
    if (node.IsNull()) return nullptr;
    const auto& children = node->GetChildren();
    auto found = std::find_if(children.begin(), children.end(), [&](const rt::Ref<ObjectTree>& child) {
      rt::Ref<RegisterObject> current = child->GetCurrent();
      return current && current->GetName() == name && (!strict || child->GetDirectChild());
    });
    node = found == children.end() ? nullptr : rt::Ref(*found);
  }
  return node.IsNull() ? nullptr : node->GetCurrent()->GetSceneObject();
}

void RegisterObject::OnCreated() {
  const bool wasKnown = _inited;
  Initialize();
  // It may have moved since its node was made, and nobody tells an object that has never been active.
  if (FindParentTree() != _tree->GetParent()) AttachToParent();
  if (wasKnown) return;
  // Initializes the registered objects below at once, so they can be found without waiting for
  // their own OnCreated(). When that comes, it finds them known and stops before this loop.
  for (auto& below : GetComponentsInChildren<RegisterObject>(true)) {
    if (below) below->Initialize();
  }
}

void RegisterObject::Initialize() {
  if (std::exchange(_inited, true)) return;
  rt::Ref<rt::SceneObject> go = GetSceneObject();
  if (_goNameAsId) _id = go->GetName();
  if (_goNameAsName) _name = go->GetName();
  // Has to come before the id is registered. An id is given up by id and scene object, so another
  // component here with the same id would take the new entry along if it went later.
  DestroyOthers();
  if (!rt::IsBlank(_id)) FRWKObjectRegistry::RegisterID(_id, go);
  EnsureTree();
}

void RegisterObject::DestroyOthers() {
  auto all = GetComponents<RegisterObject>();
  if (all.size() < 2) return;
  rt::LogError("不允许在一个SceneObject下挂在多个RegisterObject脚本, 多余的脚本会被自动销毁! 当前SceneObject: " +
               GetSceneObject()->GetName());
  // At once: left until the end of the frame, each of them would have the others destroyed.
  for (auto& other : all) {
    if (other.Get() != this) rt::DestroyImmediate(other);
  }
}

// Makes the node on first use. Attaching it asks the nearest registered ancestor for its node,
// which is made in the same way, so the chain upwards is complete whichever object comes first.
// The node is stored before it is attached, because AttachToParent() works on _tree.
const rt::Ref<FRWKObjectRegistry::ObjectTree>& RegisterObject::EnsureTree() {
  if (_tree.IsNull()) {
    _tree = rt::New<FRWKObjectRegistry::ObjectTree>(rt::Ref(this));
    AttachToParent();
  }
  return _tree;
}

rt::Ref<FRWKObjectRegistry::ObjectTree> RegisterObject::FindParentTree() const {
  for (auto above = GetTransform()->GetParent(); above; above = above->GetParent()) {
    auto registered = above->GetComponents<RegisterObject>();
    // A component that is being destroyed may still be listed on its object. Passing over it lets
    // the children it leaves behind find the next ancestor.
    std::erase_if(registered, [](auto& each) { return each->_destroyed; });
    if (!registered.empty()) return registered[0]->EnsureTree();
  }
  return nullptr;
}

void RegisterObject::AttachToParent() {
  if (const auto parent = FindParentTree(); !parent.IsNull()) _tree->SetParent(parent);
}

void RegisterObject::OnParentChanged() {
  // Without a node there is nothing to move yet; EnsureTree() will look for the parent when it
  // makes one.
  if (!_tree.IsNull()) AttachToParent();
}

void RegisterObject::OnDestroyed() {
  // The flag is set before the children are attached anew, since FindParentTree() relies on it to
  // pass over this component.
  if (std::exchange(_destroyed, true)) return;
  if (!rt::IsBlank(_id)) FRWKObjectRegistry::UnRegisterID(_id, GetSceneObject());
  if (_tree.IsNull()) return;
  _tree->SetParent(nullptr);
  // Those below may live on, when only this component goes.
  auto children = _tree->GetChildren();
  // Goes through a copy of the list, because SetParent() removes each child from the original.
  for (auto& child : children) {
    // Detaches first, as AttachToParent() sets a parent only where it finds one. Otherwise a child
    // with no other registered ancestor would stay in this node's list.
    child->SetParent(nullptr);
    if (auto current = child->GetCurrent()) current->AttachToParent();
  }
}

RT_CLASS(RegisterObject, RT_BASES(rt::Component), RT_FIELD(_goNameAsId).Hidden().With(rt::Serialized),
         RT_FIELD(_id).Hidden().With(rt::Serialized), RT_FIELD(_goNameAsName).Hidden().With(rt::Serialized),
         RT_FIELD(_name).Hidden().With(rt::Serialized));

}  // namespace Ferrowick
