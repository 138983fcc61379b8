#include "sub-apps/frwk/data/FRWKObjectRegistry.h"

#include "engine/core/Log.h"
#include "sub-apps/frwk/data/RegisterObject.h"

namespace Ferrowick {

const rt::Tag ExecuteOnRegister{"ExecuteOnRegister"};
const rt::Tag ExecuteOnUnRegister{"ExecuteOnUnRegister"};

void FRWKObjectRegistry::ObjectTree::SetParent(const rt::Ref<ObjectTree>& parent) {
  rt::Ref<ObjectTree> self(this);
  if (auto old = GetParent(); !old.IsNull()) std::erase(old->_children, self);
  _parent = parent;
  if (!parent.IsNull()) parent->_children.push_back(self);
}

bool FRWKObjectRegistry::ObjectTree::GetDirectChild() const {
  const rt::Ref<ObjectTree> parent = GetParent();
  const rt::Ref<RegisterObject> above = parent.IsNull() ? nullptr : parent->GetCurrent(), current = GetCurrent();
  return above && current && current->GetTransform()->GetParent() == above->GetTransform();
}

void FRWKObjectRegistry::RegisterID(const std::string& id, const rt::Ref<rt::SceneObject>& go) {
  rt::WeakRef<rt::SceneObject>& entry = _idRegistry[id];
  if (entry.Lock()) return rt::LogError("duplicated id: " + id + ", stop registering.");
  entry = go;
}

void FRWKObjectRegistry::UnRegisterID(const std::string& id, const rt::Ref<rt::SceneObject>& go) {
  auto found = _idRegistry.find(id);
  if (found != _idRegistry.end() && found->second.Lock() == go) _idRegistry.erase(found);
}

rt::Ref<rt::SceneObject> FRWKObjectRegistry::GetByID(const std::string& id) {
  auto found = _idRegistry.find(id);
  return found == _idRegistry.end() ? nullptr : found->second.Lock();
}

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

}  // namespace Ferrowick
