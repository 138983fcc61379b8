#pragma once
#include "foundation/plainkit/ReadOnlyDictionary.h"
#include "world/simworld/stage/SimWorldStage.h"

namespace Kestrum::Nimbo::SimWorld {

// The stages of the world by name, and the active one, to which entities belong that name no other.
class StageRegistry : public rt::Object, public rt::IDisposable {
  RT_OBJECT(StageRegistry)
  using Stages = Plainkit::ReadOnlyDictionary<std::string, rt::Ref<SimWorldStage>>;
  Stages GetStages() const { return Stages(_stages); }
  // May be destroyed; it then tests as absent.
  const rt::Ref<SimWorldStage>& GetActiveStage() const { return _activeStage; }
  // Returns none for an unknown name.
  rt::Ref<SimWorldStage> GetStage(const std::string& name) const;
  // Returns the active stage for an empty or unknown name.
  rt::Ref<SimWorldStage> GetStageOrDefault(const std::string& name) const;

  // The first stage becomes the active one in any case. ArgumentException for a name that is in use.
  void RegisterStage(const rt::Ref<SimWorldStage>& stage, bool setAsActive);
  // Leaves another stage of the same name alone. After the active one, the newest that is open becomes active.
  void UnregisterStage(const rt::Ref<SimWorldStage>& stage);
  // ArgumentException for a stage that is not registered.
  void SetActiveStage(const rt::Ref<SimWorldStage>& stage);
  void Dispose() override { _stages.clear(); }

  // Tells whether the entity's way of saving allows it to be on the stage. An empty name means the active stage.
  // ArgumentException for a missing entity or one without data.
  static bool CanLinkToStage(const rt::Ref<SWEntity>& ent, const std::string& stageName);
  static bool CanLinkToStage(const rt::Ref<SWEntity>& ent, const rt::Ref<SimWorldStage>& stage);
  // With `checkParent`, an entity that has a parent may go to no stage.
  static bool CanLinkToStage(const rt::Ref<SWEntity>& ent, const rt::Ref<SimWorldStage>& stage, bool checkParent);

 private:
  rt::OrderedMap<std::string, rt::Ref<SimWorldStage>> _stages;
  rt::Ref<SimWorldStage> _activeStage;
};

}  // namespace Kestrum::Nimbo::SimWorld
