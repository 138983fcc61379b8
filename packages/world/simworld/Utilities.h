#pragma once
#include <iterator>

#include "engine/scene/content/Copy.h"
#include "foundation/plainkit/ReadOnlyDictionary.h"
#include "world/simworld/Fwd.h"

namespace Kestrum::Nimbo::SimWorld {

using Plainkit::DictionaryEnumerable;

// An absent text only equals another.
bool SameIgnoringCase(const RecordText& a, const RecordText& b);

// Compares texts, and makes their hashes, in that way.
//
//   std::unordered_set<RecordText, StringOrdinalIgnoreCaseComparer, StringOrdinalIgnoreCaseComparer> names;
struct StringOrdinalIgnoreCaseComparer {
  bool operator()(const RecordText& x, const RecordText& y) const;
  size_t operator()(const RecordText& text) const;
};

class TaskExtensions {
 public:
  // Nobody waits for the task. Its error is reported, unless it was a cancellation.
  static void ForgetIt(const rt::Task<>& task) { task.Forget(); }
};

class AsyncInitializeOperationExtensions {
 public:
  // Waits for the copies that the engine is making, and gives them. There are none when that was cancelled.
  static rt::Task<std::vector<rt::Ref<rt::SceneObject>>> GetAwaiter(rt::Ref<rt::CopyOperation> operation);
};

// Steps through the entities among the children of an object, in their order. Children that belong to the object's own
// entity are left out. Those that come or go meanwhile are met by their position.
class TransformEntityEnumerator {
 public:
  explicit TransformEntityEnumerator(rt::Ref<rt::Transform> container) : _container(std::move(container)) {}
  const rt::Ref<SWEntity>& GetCurrent() const { return _current; }
  // Returns false at the end.
  bool MoveNext();
  void Reset();

  rt::Ref<SWEntity> operator*() const { return _current; }
  TransformEntityEnumerator& operator++() {
    MoveNext();
    return *this;
  }
  bool operator==(std::default_sentinel_t) const { return _current.IsNull(); }

 private:
  rt::Ref<rt::Transform> _container;
  int _position = -1;
  rt::Ref<SWEntity> _current;
};

// for (rt::Ref<SWEntity> entity : TransformEntityEnumerable(box->GetTransform())) ...
class TransformEntityEnumerable {
 public:
  explicit TransformEntityEnumerable(rt::Ref<rt::Transform> container) : _container(std::move(container)) {}
  TransformEntityEnumerator begin() const { return ++TransformEntityEnumerator(_container); }
  std::default_sentinel_t end() const { return {}; }

 private:
  const rt::Ref<rt::Transform> _container;
};

}  // namespace Kestrum::Nimbo::SimWorld
