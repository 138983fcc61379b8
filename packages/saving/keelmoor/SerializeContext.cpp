#include "saving/keelmoor/SerializeContext.h"

namespace Keelmoor {

void SerializeContext::MarkSaved(rt::Ref<ISavable> node) {
  if (_hasFailed) return;
  node->SetDirty(false, false);
  _saved.push_back(std::move(node));
}

void SerializeContext::Fail() {
  if (std::exchange(_hasFailed, true)) return;
  for (const auto& node : _saved) node->SetDirty(true, false);
  // A save of the root passes clean collections by, and is to reach what was not written.
  for (rt::Ref<ISavable> node = _changed; node; node = node->GetKmParent()) node->SetDirty(true, false);
}

void SerializeContext::Reset() {
  _changed = nullptr;
  _saved.clear();
  _hasFailed = _isReturned = false;
}

}  // namespace Keelmoor
