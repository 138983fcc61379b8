#pragma once
#include "engine/core/Enum.h"
#include "world/simworld/Fwd.h"

namespace Kestrum::Nimbo::SimWorld {

// Which data bag keeps an entity's record, and who else may use it.
class SaveToDataBagConf : public rt::Object {
  RT_OBJECT(SaveToDataBagConf)
  RecordText dataBagId;
  // Only the newest pointer to the bag can bring its entity back.
  bool ensureUniqueness = false;
  // Entities of another kind share the bag when their code equals its own.
  bool useCustomShareCode = false;
  RecordText customShareCode;

  // NullReferenceException without an id.
  void ValidateAndThrow() const;
};

// How an entity is saved.
class EntityPersistenceConf : public rt::Object {
  RT_OBJECT(EntityPersistenceConf)
  enum class Mode : uint8_t { Off = 0, Normal = 1, DataBag = 2 };
  // Whether the entity may go to a stage that keeps nothing.
  enum class ThinStagePolicy : uint8_t { Accept = 0, Deny = 1 };
  RT_NESTED_ENUM(Mode, Off, Normal, DataBag)
  RT_NESTED_ENUM(ThinStagePolicy, Accept, Deny)

  Mode mode = Mode::Off;
  rt::Ref<SaveToDataBagConf> dataBagConf = rt::New<SaveToDataBagConf>();
  ThinStagePolicy policyOnThinStage = ThinStagePolicy::Accept;

  bool DontCareThinStage() const { return mode != Mode::Normal || policyOnThinStage != ThinStagePolicy::Deny; }
};

}  // namespace Kestrum::Nimbo::SimWorld
