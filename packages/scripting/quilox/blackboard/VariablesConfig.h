#pragma once
#include "scripting/quilox/blackboard/BlackboardDomain.h"
#include "scripting/quilox/blackboard/BlackboardReferencing.h"

namespace Quillfox {

// The plug-ins through which variables find blackboards. The framework's start-up fills it, its clean-up empties it.
class VariablesConfig {
 public:
  using Solver = rt::Ref<IBlackboardReferencingSolver>;

  static rt::Ref<ILongTermBlackboardLoader> GetLongTermBBLoader();
  static void SetLongTermBBLoader(rt::Ref<ILongTermBlackboardLoader> loader);
  static rt::Ref<ISceneBlackboardLoader> GetSceneBBLoader();
  static void SetSceneBBLoader(rt::Ref<ISceneBlackboardLoader> loader);

  // Returns the solvers in the order of their registration. The view is good until the next change.
  static std::span<const Solver> GetBBRefSolvers();
  static void RegisterBBRefSolver(Solver solver);
  static void RemoveBBRefSolve(const rt::Delegate<bool(const Solver&)>& predicate);
  static void Cleanup();
};

}  // namespace Quillfox
