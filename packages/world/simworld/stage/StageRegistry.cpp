/*
 * Keeps the open stages under their names and decides which one is active. Registering and
 * unregistering move the active stage along, so that entities naming no stage still find one. The
 * CanLinkToStage overloads keep no state: they end in one rule about thin stages, to which the
 * others add a lookup by name or a check of the parent.
 */
#include "world/simworld/stage/StageRegistry.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/internal/WorldLog.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(StageRegistry, RT_BASES(rt::IDisposable));

rt::Ref<SimWorldStage> StageRegistry::GetStage(const std::string& name) const {
  const auto found = _stages.find(name);
  return found == _stages.end() ? nullptr : found->second;
}

// The result can still be none, when no stage has become active yet.
rt::Ref<SimWorldStage> StageRegistry::GetStageOrDefault(const std::string& name) const {
  const rt::Ref<SimWorldStage> stage = rt::IsBlank(name) ? nullptr : GetStage(name);
  return stage ? stage : _activeStage;
}

void StageRegistry::RegisterStage(const rt::Ref<SimWorldStage>& stage, bool setAsActive) {
  if (!stage) throw rt::ArgumentNullException("stage");
  // Has to be read before the insert, after which the map is never empty.
  const bool isFirst = _stages.empty();
  if (!_stages.insert(stage->GetStageName(), stage))
    throw rt::ArgumentException("Stage with name " + stage->GetStageName() + " already exists.");
  if (isFirst || setAsActive) _activeStage = stage;
}

// With A, B and C registered in that order and C active, unregistering C makes B active. When the
// last stage goes, _activeStage goes on referring to it.
void StageRegistry::UnregisterStage(const rt::Ref<SimWorldStage>& stage) {
  if (stage.IsNull() || GetStage(stage->GetStageName()).Get() != stage.Get()) return;
  _stages.erase(stage->GetStageName());
  // What comes into the world from now on needs a stage that is open.
  if (_activeStage.Get() == stage.Get() && !_stages.empty()) _activeStage = std::prev(_stages.end())->second;
}

void StageRegistry::SetActiveStage(const rt::Ref<SimWorldStage>& stage) {
  if (!stage) throw rt::ArgumentNullException("stage");
  // Comes before the check of registration, so naming the active stage again passes even if it has
  // been unregistered.
  if (stage == _activeStage) return;
  if (!(GetStage(stage->GetStageName()) == stage)) throw rt::ArgumentException("stage is not in registered yet");
  _activeStage = stage;
}

// An unknown name gives no stage, which the next overload accepts.
bool StageRegistry::CanLinkToStage(const rt::Ref<SWEntity>& ent, const std::string& stageName) {
  return CanLinkToStage(
      ent, stageName.empty() ? SimWorldMan::GetCurrentStage() : SimWorldMan::GetStageRegistry()->GetStage(stageName));
}

// False in one case only: the entity has a persistence record that cares about thin stages, and
// the stage is thin.
bool StageRegistry::CanLinkToStage(const rt::Ref<SWEntity>& ent, const rt::Ref<SimWorldStage>& stage) {
  if (!ent || !ent->GetEntityData()) throw rt::ArgumentException("ent");
  const auto conf = ent->entityConf ? ent->entityConf->persistenceConf : nullptr;
  return !conf || conf->DontCareThinStage() || !stage || !stage->GetIsThinStage();
}

bool StageRegistry::CanLinkToStage(const rt::Ref<SWEntity>& ent, const rt::Ref<SimWorldStage>& stage,
                                   bool checkParent) {
  if (!ent || !ent->GetEntityData()) throw rt::ArgumentException("ent");
  const EntityParentRefInfo& parent = ent->GetEntityData()->parentInfo;
  if (!checkParent || parent.parentId == 0) return CanLinkToStage(ent, stage);
  // The message asks the caller to detach the entity from its parent before changing the stage.
  GetWorldLogger()->Error(ent, "请先断开entity: {0}的父节点：{1}，再切换到stage：{2}", ent, parent.ParentIdAsString(),
                          stage ? stage->GetStageName() : std::string("null"));
  return false;
}

}  // namespace Kestrum::Nimbo::SimWorld
