#pragma once
#include "scripting/quilox/blackboard/Blackboard.h"

namespace Quillfox {

// Finds the initialised blackboards by id. It is emptied when the app quits.
class BlackboardMaster {
 public:
  // A further blackboard of an id is an ArgumentException, unless it and the oldest one both allow duplicates.
  static void Register(const rt::Ref<Blackboard>& blackboard, bool allowDuplicatedId);
  static void Unregister(const rt::Ref<Blackboard>& blackboard);
  // Returns the oldest blackboard of the id, or none.
  static rt::Ref<Blackboard> Get(std::string_view id);
  static std::vector<rt::Ref<Blackboard>> GetAll(std::string_view id);
  // Forgets the ids that no blackboard has any more.
  static void PurgeEmptyList();
  static void Cleanup();
};

}  // namespace Quillfox
