#include "engine/core/Describe.h"
#include "engine/scene/SceneObject.h"
#include "scripting/quilox/core/Fwd.h"
#include "scripting/quilox/core/ILogicUnit.h"

RT_CLASS(Quillfox::IErrorCollector, RT_BASES(Plainkit::IDestroyable));
RT_CLASS(Quillfox::IErrorCollectorOwner);
RT_CLASS(Quillfox::IPossibleErrorSource);
RT_CLASS(Quillfox::IRequireInitialize);
RT_CLASS(Quillfox::IReInitialize);
RT_CLASS(Quillfox::IIdObject);
RT_CLASS(Quillfox::IVariableReference);
RT_CLASS(Quillfox::ITrigger, RT_BASES(Quillfox::IRequireInitialize));
RT_CLASS(Quillfox::IDrawGizmosSelected);
RT_CLASS(Quillfox::IBasicLogicUnit,
         RT_BASES(Quillfox::IIdObject, Plainkit::IDestroyable, Quillfox::IPossibleErrorSource,
                  Quillfox::IRequireInitialize, Quillfox::IReInitialize));
RT_CLASS(Quillfox::ILogicUnit, RT_BASES(Quillfox::IBasicLogicUnit));
RT_CLASS(Quillfox::ITimebasedLogicUnit);
RT_CLASS(Quillfox::ILogicUnitContainer);

namespace Quillfox {

bool InitializeContext::TryGetSceneObject(rt::Ref<rt::SceneObject>& sceneObject) const {
  auto component = rt::Cast<rt::Component>(EngineObject);
  sceneObject = component.IsNull() ? rt::Cast<rt::SceneObject>(EngineObject) : component->GetSceneObject();
  return bool(sceneObject);
}

std::string ILogicUnitContainerExtensions::GetIdString(const rt::Ref<ILogicUnitContainer>& container) {
  if (container.IsNull()) return "NULL";
  rt::Ref<IBasicLogicUnit> unit = container->GetLogicUnit();
  if (!unit) return std::string(container.GetObject()->GetType().GetName());
  return unit->GetName() + " (" + unit->GetId() + ")";
}

}  // namespace Quillfox
