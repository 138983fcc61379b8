/*
 * Registers the script interfaces with their bases, and defines two helpers: one finds the scene
 * object behind a context's engine object, the other gives a container's identifying text.
 */
#include "engine/core/Describe.h"
#include "engine/scene/SceneObject.h"
#include "scripting/quilox/core/Fwd.h"
#include "scripting/quilox/core/ILogicUnit.h"

namespace Quillfox {

RT_CLASS(IErrorCollector, RT_BASES(Plainkit::IDestroyable));
RT_CLASS(IErrorCollectorOwner);
RT_CLASS(IPossibleErrorSource);
RT_CLASS(IRequireInitialize);
RT_CLASS(IReInitialize);
RT_CLASS(IIdObject);
RT_CLASS(IVariableReference);
RT_CLASS(ITrigger, RT_BASES(IRequireInitialize));
RT_CLASS(IHoldsScriptsBack);
RT_CLASS(IDrawGizmosSelected);
RT_CLASS(IBasicLogicUnit,
         RT_BASES(IIdObject, Plainkit::IDestroyable, IPossibleErrorSource, IRequireInitialize, IReInitialize));
RT_CLASS(ILogicUnit, RT_BASES(IBasicLogicUnit));
RT_CLASS(ITimebasedLogicUnit);
RT_CLASS(ILogicUnitContainer);

bool InitializeContext::TryGetSceneObject(rt::Ref<rt::SceneObject>& sceneObject) const {
  // A component stands for the scene object it sits on; anything else has to be a scene object
  // itself. On failure the out parameter is overwritten with null as well.
  auto component = rt::Cast<rt::Component>(EngineObject);
  sceneObject = component.IsNull() ? rt::Cast<rt::SceneObject>(EngineObject) : component->GetSceneObject();
  return bool(sceneObject);
}

std::string ILogicUnitContainerExtensions::GetIdString(const rt::Ref<ILogicUnitContainer>& container) {
  if (container.IsNull()) return "NULL";
  rt::Ref<IBasicLogicUnit> unit = container->GetLogicUnit();
  if (!unit) return std::string(container.GetObject()->GetType().GetName());
  // A unit named Hall with the id 1a2b3c4d gives "Hall (1a2b3c4d)".
  return unit->GetName() + " (" + unit->GetId() + ")";
}

}  // namespace Quillfox
