/*
 * Add cuts the given object, then works through _owned as a queue that Cut extends meanwhile.
 */
#include "engine/scene/internal/CircleCut.h"

#include "engine/scene/content/AuthoredEvent.h"
#include "engine/scene/internal/AuthoredLayout.h"

namespace rt {

CircleCut::~CircleCut() {
  for (const Ref<Object>& owned : _owned) {
    if (auto event = Cast<AuthoredEventBase>(owned)) event->RemoveAllListeners();
  }
}

void CircleCut::Add(Object& destroyed) {
  Cut(destroyed);
  while (_cut < _owned.size()) Cut(*_owned[_cut++]);
}

void CircleCut::Cut(Object& object) {
  AuthoredLayout::ForEachReference(object, [&](const ContainerOps& ops, void* place, bool isOwned) {
    Object* target = ops.get(place);
    if (!target) return;
    if (target->IsDestroyed()) {
      // Held before the place is cleared, so the target cannot die during the walk.
      _dropped.emplace_back(target);
      ops.set(place, nullptr);
    } else if (isOwned && !Is<EngineObject>(target) && _seen.insert(target).second) {
      // _seen admits each object once, so circles of ownership end.
      _owned.emplace_back(target);
    }
  });
}

}  // namespace rt
