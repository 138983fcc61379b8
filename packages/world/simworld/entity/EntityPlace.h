#pragma once
#include <vector>

#include "engine/core/Object.h"
#include "world/simworld/Fwd.h"

namespace Kestrum::Nimbo::SimWorld {

// What an entity has to do with others at the moment, beside what its data say. Only EntityRelationship and EntityMoves
// write it.
struct EntityPlace {
  std::vector<rt::WeakRef<SWEntity>> held;  // what lies in its slots and on its mats
  // While it is on its way to a slot, the move and the entity it goes to. Its data still name the old one.
  rt::WeakRef<RunningTask> flight;
  rt::WeakRef<SWEntity> destination;
  int32_t changes = 0;    // so that a move that fails late does not undo a newer one
  bool isEnding = false;  // it is being wiped, and takes no new place
};

}  // namespace Kestrum::Nimbo::SimWorld
