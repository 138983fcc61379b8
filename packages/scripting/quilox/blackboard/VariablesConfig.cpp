#include "scripting/quilox/blackboard/VariablesConfig.h"

#include "engine/core/StateReset.h"

namespace Quillfox {
namespace {

struct Config {
  rt::Ref<ILongTermBlackboardLoader> ltLoader;
  rt::Ref<ISceneBlackboardLoader> scLoader;
  std::vector<VariablesConfig::Solver> bbRefSolvers;
} config;
const rt::StateReset reset(rt::Until::ProcessEnds, &VariablesConfig::Cleanup);

}  // namespace

rt::Ref<ILongTermBlackboardLoader> VariablesConfig::GetLongTermBBLoader() { return config.ltLoader; }
void VariablesConfig::SetLongTermBBLoader(rt::Ref<ILongTermBlackboardLoader> loader) { config.ltLoader = loader; }
rt::Ref<ISceneBlackboardLoader> VariablesConfig::GetSceneBBLoader() { return config.scLoader; }
void VariablesConfig::SetSceneBBLoader(rt::Ref<ISceneBlackboardLoader> loader) { config.scLoader = loader; }

std::span<const VariablesConfig::Solver> VariablesConfig::GetBBRefSolvers() { return config.bbRefSolvers; }

void VariablesConfig::RegisterBBRefSolver(Solver solver) {
  if (!solver) throw rt::ArgumentNullException("solver");
  config.bbRefSolvers.push_back(std::move(solver));
}

void VariablesConfig::RemoveBBRefSolve(const rt::Delegate<bool(const Solver&)>& predicate) {
  if (!predicate) return;
  std::vector<Solver> solvers = config.bbRefSolvers;
  for (size_t i = solvers.size(); i-- > 0;) {
    if (predicate(solvers[i])) std::erase(config.bbRefSolvers, solvers[i]);
  }
}

void VariablesConfig::Cleanup() { std::exchange(config, {}); }

}  // namespace Quillfox
