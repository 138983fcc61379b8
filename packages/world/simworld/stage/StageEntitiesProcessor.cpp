/*
 * Sorts the world's entities into groups under the stage name in their data. The group set works
 * out the key with GetStageName, so a changed name takes effect through RefreshEntity.
 */
#include "world/simworld/stage/StageEntitiesProcessor.h"

#include "engine/core/Describe.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/data/EntityData.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(StageEntitiesProcessor, RT_BASES(Plainkit::Destroyable, IProcessor));

namespace {

// An entity without data, or whose stage name is empty, yields no key.
std::optional<std::string> GetStageName(const rt::Ref<SWEntity>& ent) {
  const rt::Ref<EntityData>& data = ent->GetEntityData();
  if (data.IsNull() || OrEmpty(data->stageInfo.stageName).empty()) return std::nullopt;
  return data->stageInfo.stageName;
}

}  // namespace

StageEntitiesProcessor::StageEntitiesProcessor()
    : _entitiesGroupSet(
          SimWorldMan::GetEntityRegistry()->CreateGroupSet<std::string>("StageEntitiesProcessor", &GetStageName)) {}

// Leaves group as it was when the name is not found, so callers must look at the result first.
bool StageEntitiesProcessor::TryGetGroup(const std::string& stageName, rt::Ref<EntityGroup>& group) const {
  const rt::Ref<EntityGroup>* found = _entitiesGroupSet->GetGroups().TryGetValue(stageName);
  if (found) group = *found;
  return found;
}

void StageEntitiesProcessor::OnDispose() {
  _entitiesGroupSet->Dispose();
  SingletonProcessor::OnDispose();
}

}  // namespace Kestrum::Nimbo::SimWorld
