#include "scripting/quilox/blackboard/BlackboardReferencing.h"

#include "scripting/quilox/blackboard/BlackboardContainers.h"
#include "scripting/quilox/blackboard/BlackboardMaster.h"
#include "scripting/quilox/variables/Definitions.h"
#include "scripting/quilox/variables/EventDefinition.h"
#include "scripting/quilox/variables/LogicUnitRef.h"

namespace Quillfox {
namespace {

rt::Ref<Blackboard> BlackboardOn(const rt::Ref<rt::EngineObject>& target) {
  auto container = FindOnTarget<IBlackboardContainer>(target);
  return container ? container->GetBlackboard() : nullptr;
}

// The domain is no help while a scene is being loaded: it hears of the scene only after the scene's objects have
// started.
rt::Ref<Blackboard> BlackboardOfSceneOf(const rt::Ref<rt::EngineObject>& owner) {
  rt::Ref<rt::SceneObject> object;
  if (!InitializeContext{owner}.TryGetSceneObject(object)) return nullptr;
  auto container = SceneBlackboard::Get(object->GetScene());
  return container.IsNull() ? nullptr : container->GetBlackboard();
}

rt::Ref<Blackboard> FindBlackboard(const BlackboardRefInfo& refInfo) {
  using Place = BlackboardRefInfo::Place;
  if (refInfo.place == Place::Target) return BlackboardOn(refInfo.targetObject);
  if (refInfo.place == Place::Id) return BlackboardMaster::Get(refInfo.blackboardId);
  if (refInfo.place == Place::Scene) {
    if (auto own = BlackboardOfSceneOf(refInfo.owner.Lock())) return own;
  }
  auto domain = BlackboardDomain::GetCurrent();
  if (!domain) return nullptr;
  return refInfo.place == Place::Scene ? domain->GetCurrentScene() : domain->GetLongTerm();
}

}  // namespace

bool BlackboardGUIRefSolver::CanSolve(const BlackboardRefInfo& refInfo) const {
  return refInfo.place != BlackboardRefInfo::Place::Custom;
}

BlackboardRefResult BlackboardGUIRefSolver::Solve(const BlackboardRefInfo& refInfo) {
  rt::Ref<Blackboard> blackboard = FindBlackboard(refInfo);
  if (!blackboard || !refInfo.byId) return {blackboard, refInfo.key};
  return {blackboard, blackboard->GetNameById(refInfo.key).value_or("")};
}

template <>
struct StartingSource<rt::Ref<Blackboard>> : std::type_identity<BasicBlackboardRefType> {};
QUILLFOX_DEFINE_VARIABLE(rt::Ref<Blackboard>)

void BasicBlackboardRefType::Initialize(const InitializeContext&, bool) {
  if (!FindOnTarget<IBlackboardContainer>(targetObject))
    throw VariableInvalidException("val不是或不包含IBlackboardContainer组件");
}

rt::Ref<Blackboard> BasicBlackboardRefType::GetValue() { return BlackboardOn(targetObject); }

bool BasicBlackboardRefType::SetValue(const rt::Ref<Blackboard>& blackboard) {
  if (blackboard == GetValue()) return false;
  if (blackboard && !blackboard->GetRootObject()) throw rt::NullReferenceException("RootObject is null");
  targetObject = blackboard ? blackboard->GetRootObject() : nullptr;
  NotifyValueChanged();
  return true;
}

RT_CLASS(BlackboardRefInfo, RT_FIELD(place), RT_FIELD(targetObject), RT_FIELD(blackboardId), RT_FIELD(key),
         RT_FIELD(byId));
RT_CLASS(IBlackboardReferencingSolver);
RT_CLASS(BlackboardGUIRefSolver, RT_BASES(IBlackboardReferencingSolver));
RT_CLASS(BasicBlackboardRefType, RT_BASES(IReferenceTypeOf<rt::Ref<Blackboard>>), RT_FIELD(targetObject));

}  // namespace Quillfox
