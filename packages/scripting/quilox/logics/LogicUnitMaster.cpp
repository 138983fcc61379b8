#include "scripting/quilox/logics/LogicUnitMaster.h"

#include <fmt/format.h>

#include <unordered_map>

#include "engine/core/StateReset.h"
#include "scripting/quilox/core/DLog.h"
#include "scripting/quilox/core/Util.h"
#include "scripting/quilox/logics/CentralizedLogicUnitRunnerScript.h"

namespace Quillfox {
namespace {

struct LogicInfo {
  rt::Ref<IBasicLogicUnit> unit;
  rt::WeakRef<rt::EngineObject> rootEngineObject;
  bool allowDuplicateId;
};

std::unordered_map<std::string, std::vector<LogicInfo>> _dict;
rt::WeakRef<CentralizedLogicUnitRunnerScript> _runnerScript;
const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  LogicUnitMaster::Cleanup();
  _runnerScript = nullptr;
});

}  // namespace

rt::Ref<CentralizedLogicUnitRunnerScript> LogicUnitMaster::GetRunnerScript() {
  if (auto runner = _runnerScript.Lock()) return runner;
  auto runner = Util::GetQuiloxGlobalSceneObject()->GetOrAddComponent<CentralizedLogicUnitRunnerScript>();
  _runnerScript = runner;
  return runner;
}

void LogicUnitMaster::Register(rt::Ref<IBasicLogicUnit> unit, const InitializeContext& ctx, bool allowDuplicateId) {
  if (!unit) throw rt::ArgumentNullException("unit");
  const std::string& id = unit->GetId();
  if (id.empty()) throw rt::ArgumentNullException("unit.Id");
  if (auto known = _dict.find(id); known != _dict.end()) {
    if (std::ranges::count(known->second, unit, &LogicInfo::unit)) return;
    if (!allowDuplicateId && !std::ranges::all_of(known->second, &LogicInfo::allowDuplicateId))
      throw rt::ArgumentException("duplicate id: " + id + ", root: " + ctx.EngineObject->GetName());
  }
  // The runner goes first, so that a unit which it refuses is not left in the registry.
  GetRunnerScript()->Initialize(unit, ctx);
  _dict[id].push_back({unit, ctx.EngineObject, allowDuplicateId});
}

void LogicUnitMaster::Unregister(rt::Ref<IBasicLogicUnit> unit, bool disposeUnit) {
  if (!unit) return;
  if (auto known = _dict.find(unit->GetId()); known != _dict.end()) {
    std::erase_if(known->second, [&](const LogicInfo& info) { return info.unit == unit; });
    // An empty entry left behind would split the memory that a scene gives back, and scatter the next scene over it.
    if (known->second.empty()) _dict.erase(known);
  }
  // Also for an unknown id: after a Cleanup the runner may be the last to hold something of a game.
  if (auto runner = _runnerScript.Lock()) runner->RemoveUnit(rt::Cast<ILogicUnit>(unit));
  if (disposeUnit) unit->Dispose();
}

rt::Ref<IBasicLogicUnit> LogicUnitMaster::Get(const std::string& id) {
  auto known = _dict.find(id);
  return known == _dict.end() || known->second.empty() ? nullptr : known->second.front().unit;
}

std::vector<rt::Ref<IBasicLogicUnit>> LogicUnitMaster::GetAll(const std::string& id) {
  std::vector<rt::Ref<IBasicLogicUnit>> units;
  if (auto known = _dict.find(id); known != _dict.end()) {
    for (const LogicInfo& info : known->second) units.push_back(info.unit);
  }
  return units;
}

void LogicUnitMaster::CheckOrphanUnits() {
  std::vector<rt::Ref<IBasicLogicUnit>> orphans;
  for (auto& [id, list] : _dict) {
    for (size_t i = list.size(); i-- > 0;) {
      if (list[i].rootEngineObject.Lock()) continue;
      orphans.push_back(list[i].unit);
      list.erase(list.begin() + i);
    }
  }
  for (const rt::Ref<IBasicLogicUnit>& unit : orphans) {
    DLog::LogError(fmt::format("发现父对象已经删除了的逻辑单元: {}: {}, ({})", unit->GetId(), unit->GetName(),
                               unit.GetObject()->GetType().GetName()));
  }
}

void LogicUnitMaster::PurgeEmptyList() {
  std::erase_if(_dict, [](const auto& entry) { return entry.second.empty(); });
}

size_t LogicUnitMaster::CountIds() { return _dict.size(); }

void LogicUnitMaster::Cleanup() {
  // The units die once the registry is whole again: their destructors may come back to it.
  auto dropped = std::exchange(_dict, {});
}

}  // namespace Quillfox
