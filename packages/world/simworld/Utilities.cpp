/*
 * Compares and hashes optional texts without regard to case, awaits engine copies, and finds the
 * entities among an object's children.
 */
#include "world/simworld/Utilities.h"

#include "engine/core/text/Text.h"
#include "world/simworld/entity/SWEntity.h"

namespace Kestrum::Nimbo::SimWorld {

bool SameIgnoringCase(const RecordText& a, const RecordText& b) {
  return a && b ? rt::EqualsIgnoringCase(*a, *b) : a.has_value() == b.has_value();
}

bool StringOrdinalIgnoreCaseComparer::operator()(const RecordText& x, const RecordText& y) const {
  return SameIgnoringCase(x, y);
}

size_t StringOrdinalIgnoreCaseComparer::operator()(const RecordText& text) const {
  // Texts that differ only in case must share a hash, or a hashed set would miss them; hence the
  // upper-casing.
  return text ? std::hash<std::string>()(rt::ToUpper(*text)) : 0;
}

rt::Task<std::vector<rt::Ref<rt::SceneObject>>> AsyncInitializeOperationExtensions::GetAwaiter(
    rt::Ref<rt::CopyOperation> operation) {
  co_await operation;
  co_return operation->GetResult();
}

bool TransformEntityEnumerator::MoveNext() {
  // Counted anew on each call, because children may come or go between steps.
  const int count = static_cast<int>(_container->GetChildCount());
  while (++_position < count) {
    _current = SWEntityExtensions::GetSWEntity(_container->GetChild(_position)->GetSceneObject());
    if (_current && !(_current->GetTransform() == _container)) return true;
  }
  // Parks the position at the end, so that repeated calls do not push it ever further.
  _position = count;
  _current = nullptr;
  return false;
}

void TransformEntityEnumerator::Reset() {
  _position = -1;
  _current = nullptr;
}

}  // namespace Kestrum::Nimbo::SimWorld
