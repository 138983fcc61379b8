/*
 * Remembers the nodes whose dirty flags an action cleared, so that a later failure can set them
 * again, and readies the context for its next action.
 */
#include "saving/keelmoor/SerializeContext.h"

#include "saving/keelmoor/KmHelper.h"

namespace Keelmoor {

void SerializeContext::MarkSaved(rt::Ref<ISavable> node) {
  if (_hasFailed || !IsAtItsPlace(node)) return;
  node->SetDirty(false, false);
  _saved.push_back(std::move(node));
}

bool SerializeContext::IsAtItsPlace(const rt::Ref<ISavable>& node) const {
  rt::Ref<ISavable> at = node;
  // Goes from the last segment towards the root, so a node renamed or moved since the write
  // differs at some segment.
  for (int i = Path->GetSegmentCount(); at && i-- > 0; at = at->GetKmParent()) {
    if (KmHelper::GetSegment(at) != Path->GetSegmentSpan(i)) return false;
  }
  return !at;
}

void SerializeContext::MarkUnsaved(rt::Ref<ISavable> node) {
  // Parents may form a circle.
  for (int depth = 0; node && depth < PathBuilder::defaultMaxLength; ++depth, node = node->GetKmParent())
    node->SetDirty(true, false);
}

void SerializeContext::Fail() {
  if (std::exchange(_hasFailed, true)) return;
  for (const auto& node : _saved) node->SetDirty(true, false);
  MarkUnsaved(_changed);
}

void SerializeContext::Finish() {
  // The list is emptied after a failure too, or its callbacks would run in the context's next
  // action.
  for (const auto& callback : std::exchange(_afterSuccess, {})) {
    if (!_hasFailed) callback();
  }
  _changed = nullptr;
  _saved.clear();
  _hasFailed = _isReturned = false;
}

}  // namespace Keelmoor
