#pragma once
#include "scripting/quilox/core/ILogicUnit.h"

namespace Quillfox {

class CentralizedLogicUnitRunnerScript;

// Keeps every registered logic unit under its id, and hands it to the central runner. Of the main thread.
class LogicUnitMaster {
 public:
  // Returns the runner, which is made on "{Quillfox.Global}" when there is none.
  static rt::Ref<CentralizedLogicUnitRunnerScript> GetRunnerScript();

  // The context's engine object is a scene object or a component. A second unit of an id is refused, with
  // ArgumentException, only when neither this registration nor one of the earlier ones allows duplicates.
  static void Register(rt::Ref<IBasicLogicUnit> unit, const InitializeContext& ctx, bool allowDuplicateId);
  static void Unregister(rt::Ref<IBasicLogicUnit> unit, bool disposeUnit);

  // Returns the first unit that was registered under the id, or none.
  static rt::Ref<IBasicLogicUnit> Get(const std::string& id);
  static std::vector<rt::Ref<IBasicLogicUnit>> GetAll(const std::string& id);

  // Drops, with an error in the log, the units whose engine object is no longer alive.
  static void CheckOrphanUnits();
  // Forgets the ids that CheckOrphanUnits has left without a unit. The runner calls it now and then.
  static void PurgeEmptyList();
  // Returns how many ids it knows, those without units included, for diagnostics.
  static size_t CountIds();
  // Empties the registry. The runner goes on ticking the units.
  static void Cleanup();
};

}  // namespace Quillfox
