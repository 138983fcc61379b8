#pragma once
#include <functional>
#include <vector>

#include "saving/keelmoor/PathBuilder.h"
#include "saving/keelmoor/Savable.h"

namespace Keelmoor {

// The state of one action of a serializer, which hands it to the hooks of records and to its storage. Contexts are
// pooled: none is kept beyond the call that it was given to.
class SerializeContext {
 public:
  virtual ~SerializeContext() = default;
  virtual void GetFromPool() {}
  virtual void ReturnToPool() {}
  size_t GetHashCode() const { return Path ? Path->GetHashCode() : 0; }

  // Tells whether a step of the action has failed, also where a failure hook swallowed the error. A store with
  // transactions rolls such an action back.
  bool GetHasFailed() const { return _hasFailed; }
  // Tells whether a failure hook has ended the action early; nothing more may be written in it.
  bool GetIsReturned() const { return _isReturned; }
  // Clears the dirty flag of a node that was written at the context's path, unless it has moved on since. Should the
  // action fail, before or after, the node is dirty.
  void MarkSaved(rt::Ref<ISavable> node);
  // Has `callback`, which must not throw, called once the action has ended without a failure, its commit included.
  void AfterSuccess(std::function<void()> callback) { _afterSuccess.push_back(std::move(callback)); }
  // Marks the node and its ancestors dirty, so that a save of the root, which passes clean collections by, reaches it.
  static void MarkUnsaved(rt::Ref<ISavable> node);

  PathBuilder* Path = nullptr;
  // The action is a synchronous one, and has its serializer's lock.
  bool UniqueLocked = false;

 private:
  friend class Serializer;
  void Fail();
  void Finish();
  bool IsAtItsPlace(const rt::Ref<ISavable>& node) const;

  rt::Ref<ISavable> _changed;  // The node that the action writes at.
  std::vector<rt::Ref<ISavable>> _saved;
  std::vector<std::function<void()>> _afterSuccess;
  bool _hasFailed = false;
  bool _isReturned = false;
};

}  // namespace Keelmoor
