/*
 * Keeps the listeners of a topic tree and calls them. Match finds the children for one segment of
 * an emitted topic, Emit calls the listeners of one node, and EndEmission carries out what was put
 * off meanwhile. Whoever emits must hold the node by a Ptr, since a listener may cause it to leave
 * the tree.
 */
#include "scripting/quilox/signal-system/internal/SignalNode.h"

namespace Quillfox {

SignalListener::SignalListener(const rt::Ref<rt::Object>& owner, bool isWeakRef, SignalAction action)
    : refObj(owner),
      kept(isWeakRef ? nullptr : owner),
      destroyable(rt::Cast<Plainkit::IDestroyable>(owner).Get()),
      action(std::move(action)) {}

bool SignalListener::IsLive() const {
  // Holding the owner here keeps the raw `destroyable` pointer good while it is asked.
  rt::Ref<rt::Object> owner = GetRefObj();
  return owner && !(destroyable && destroyable->GetDestroyed()) && !action.GetDelegate().IsSilent();
}

size_t SignalNode::CountDescendants() const {
  size_t count = _children.size();
  for (const auto& [segment, child] : _children) count += child->CountDescendants();
  return count;
}

const SignalNode::Ptr& SignalNode::FindChild(std::string_view segment) const {
  static constinit const Ptr none;
  auto found = _children.find(segment);
  return found == _children.end() ? none : found->second;
}

const SignalNode::Ptr& SignalNode::GetOrAddChild(std::string_view segment) {
  if (const Ptr& child = FindChild(segment)) return child;
  auto child = std::make_shared<SignalNode>();
  // The map's key will view this string, so it is set first and must not change while the node is
  // in the tree.
  child->_segment = segment;
  child->_parent = this;
  // Counts children ever made, not those present, so a segment that leaves and comes back is the
  // youngest.
  child->_serial = _childrenMade++;
  return _children.emplace(child->_segment, child).first->second;
}

void SignalNode::Match(std::string_view segment, std::vector<Ptr>& matches, std::vector<Ptr>& hashes) const {
  if (const Ptr& hash = FindChild("#")) hashes.push_back(hash);
  const Ptr* first = &FindChild("+");
  // A wildcard is not looked up by name, or "+" would match twice.
  const Ptr* second = SignalHelper::GetNodeType(segment) == NodeType::Common ? &FindChild(segment) : nullptr;
  if (*first && second && *second && (*second)->_serial < (*first)->_serial) std::swap(first, second);
  if (*first) matches.push_back(*first);
  if (second && *second) matches.push_back(*second);
}

void SignalNode::TrimNodes(bool evenUnnamed) {
  for (SignalNode* node = this; node->_parent && node->IsEmpty() && (evenUnnamed || !node->_segment.empty());) {
    // Read out before the erase, which may free the node.
    SignalNode* parent = std::exchange(node->_parent, nullptr);
    parent->_children.erase(parent->_children.find(node->_segment));
    node = parent;
  }
}

void SignalNode::Probe(SignalListener listener) {
  (IsEmitting() ? _pendingAdds : _listeners).push_back(std::move(listener));
}

void SignalNode::TakeLeaving(std::vector<SignalListener>& listeners, Removed& removed) {
  for (SignalListener& listener : listeners) {
    // The flag survives the move, so the erase below still finds the emptied listeners.
    if (listener.isLeaving) removed.push_back(std::move(listener));
  }
  std::erase_if(listeners, [](const SignalListener& listener) { return listener.isLeaving; });
}

void SignalNode::TryUnProbe(const Predicate& predicate, Removed& removed) {
  // Keeps the marks of earlier calls. A marked listener is still called until the emission ends,
  // as long as it is live.
  for (SignalListener& listener : _listeners) listener.isLeaving |= predicate(listener);
  for (SignalListener& listener : _pendingAdds) listener.isLeaving = predicate(listener);
  _hasPendingRemoves = IsEmitting();
  TakeLeaving(IsEmitting() ? _pendingAdds : _listeners, removed);
}

void SignalNode::UnProbeRecursive(const Predicate& predicate, Removed& removed) {
  std::erase_if(_children, [&](const auto& entry) {
    SignalNode& child = *entry.second;
    child.TryUnProbe(predicate, removed);
    child.UnProbeRecursive(predicate, removed);
    // A node that is still held elsewhere must not trim itself out of a parent it has left.
    if (child.IsEmpty()) child._parent = nullptr;
    return child.IsEmpty();
  });
}

void SignalNode::Emit(const SignalTopicInfo& topic, const SignalPayload& payload) {
  // Ends the emission on a throw as well, so the waiting changes are not lost.
  struct Emission {
    SignalNode& node;
    ~Emission() { node.EndEmission(); }
  } emission{*this};
  ++_emitCount;
  for (SignalListener& listener : _listeners) {
    rt::Ref<rt::Object> keptThroughTheCall = listener.GetRefObj();
    if (listener.IsLive())
      listener.action.Invoke(topic, payload);
    else
      _hasPendingRemoves = listener.isLeaving = true;
  }
}

void SignalNode::EndEmission() {
  if (--_emitCount > 0) return;
  for (SignalListener& listener : _pendingAdds) _listeners.push_back(std::move(listener));
  _pendingAdds.clear();
  // Outlives the changes to `_listeners`, so destructors that come back to the bus find the node
  // settled.
  Removed removed;
  if (std::exchange(_hasPendingRemoves, false)) TakeLeaving(_listeners, removed);
}

}  // namespace Quillfox
