/*
 * Finds the component that an instruction acts on, either straight from a variable or by a search
 * on a scene object. FindComponent picks the way by `useContainer` and checks the class of what it
 * gets before handing it out. OnInitialize follows the same switch, so only the variables of the
 * chosen way are initialised.
 */
#include "scripting/quilox/lib/instructions/IN_ComponentBase.h"

#include "scripting/quilox/lib/instructions/internal/Fields.h"

namespace Quillfox::Lib {

RT_CLASS(ComponentInstruction, RT_BASES(BasicInstruction), RT_MARK(IgnoreCodeGenerationAttribute),
         RT_FIELD(useContainer), RT_FIELD(componentHolder).With(ComponentRefSpecifierAttribute), RT_FIELD(container),
         RT_FIELD(containerTrans), RT_FIELD(componentIndex));

void ComponentInstruction::OnInitialize(const InitializeContext& ctx, bool onlyEssentials) {
  auto initialize = [&](const rt::Ref<VariableReferenceBase>& variable, const char* name) {
    if (variable) variable->Initialize(ctx.WithName(name), onlyEssentials);
  };
  if (!useContainer) return initialize(componentHolder, "componentHolder");
  initialize(container, "container");
  initialize(containerTrans, "containerTrans");
  initialize(componentIndex, "componentIndex");
}

rt::Ref<rt::Component> ComponentInstruction::Search(const rt::Type& type) {
  // A negative index counts as 0, so -3 gives the first component.
  size_t index = std::max(componentIndex->GetValue(), 0);
  rt::Ref<rt::SceneObject> object = container->GetValue();
  if (!object) object = Fields::SceneObjectOf(containerTrans->GetValue());
  if (!object) return nullptr;
  if (index == 0) return object->GetComponent(type);
  std::vector<rt::Ref<rt::Component>> all = object->GetComponents(type);
  // With two components, index 2 gives none, which IN_ComponentBase turns into Failed.
  return index < all.size() ? all[index] : nullptr;
}

rt::Ref<rt::Component> ComponentInstruction::FindComponent(const rt::Type& type) {
  rt::Ref<rt::Component> found = useContainer ? Search(type) : componentHolder->GetValue();
  if (!found) return nullptr;
  // This matters above all for `componentHolder`, whose value was not looked up by type.
  if (found->GetType().IsSubclassOf(type)) return found;
  throw rt::InvalidCastException(
      fmt::format("类型不合法！目标类型{}，实际类型{}", type.GetName(), found->GetType().GetName()));
}

}  // namespace Quillfox::Lib
