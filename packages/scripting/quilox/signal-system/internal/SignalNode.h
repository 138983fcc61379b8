#pragma once
#include <functional>
#include <memory>
#include <unordered_map>

#include "foundation/plainkit/Destroyable.h"
#include "scripting/quilox/signal-system/SignalAction.h"

namespace Quillfox {

// One subscription: a callback, and the owner that it lives no longer than.
struct SignalListener {
  SignalListener(const rt::Ref<rt::Object>& owner, bool isWeakRef, SignalAction action);
  rt::Ref<rt::Object> GetRefObj() const { return refObj.Lock(); }
  // The owner is there and not destroyed, and the callback still calls something.
  bool IsLive() const;

  rt::WeakRef<rt::Object> refObj;
  rt::Ref<rt::Object> kept;                       // the owner of a strong listener
  Plainkit::IDestroyable* destroyable = nullptr;  // the owner, if it is one
  SignalAction action;
  bool isLeaving = false;  // it goes when its node has finished emitting
};

// One segment of the topics that are listened to, with the listeners of the topic that ends here. While the node
// emits, changes to its listeners wait for the outermost emission to end.
class SignalNode {
 public:
  using Ptr = std::shared_ptr<SignalNode>;
  using Predicate = std::function<bool(const SignalListener&)>;
  // Removed listeners are handed to the caller, who drops them once the tree is whole again: what they hold may come
  // back to the bus from its destructor.
  using Removed = std::vector<SignalListener>;

  bool IsEmitting() const { return _emitCount > 0; }
  size_t GetListenersCount() const { return _listeners.size() + _pendingAdds.size(); }
  bool IsEmpty() const { return GetListenersCount() == 0 && _children.empty(); }
  size_t CountDescendants() const;

  // Returns null where there is no such child.
  const Ptr& FindChild(std::string_view segment) const;
  const Ptr& GetOrAddChild(std::string_view segment);
  // Appends the children that match one segment of an emitted topic, the older first, and the "#" child to `hashes`.
  void Match(std::string_view segment, std::vector<Ptr>& matches, std::vector<Ptr>& hashes) const;
  // Takes this node out of the tree if it is empty, and so its ancestors. The caller keeps it meanwhile. Nodes of an
  // empty segment stay unless they are named too.
  void TrimNodes(bool evenUnnamed = false);

  void Probe(SignalListener listener);
  void TryUnProbe(const Predicate& predicate, Removed& removed);
  // Does the same for all nodes below, and drops those that are empty.
  void UnProbeRecursive(const Predicate& predicate, Removed& removed);
  // What a listener throws ends the delivery and reaches the caller.
  void Emit(const SignalTopicInfo& topic, const SignalPayload& payload);

 private:
  void EndEmission();
  void TakeLeaving(std::vector<SignalListener>& listeners, Removed& removed);

  std::string _segment;
  SignalNode* _parent = nullptr;  // null for the root, and for a node that has left the tree
  uint64_t _serial = 0;           // tells which of two siblings is older
  uint64_t _childrenMade = 0;
  std::unordered_map<std::string_view, Ptr> _children;  // by their own _segment
  std::vector<SignalListener> _listeners;
  std::vector<SignalListener> _pendingAdds;
  bool _hasPendingRemoves = false;
  int _emitCount = 0;
};

}  // namespace Quillfox
