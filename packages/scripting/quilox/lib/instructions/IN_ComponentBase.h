#pragma once
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/variables/VRef.h"

namespace Quillfox::Lib {

// What IN_ComponentBase is for every class of component: the fields that say where the component is.
class ComponentInstruction : public BasicInstruction {
  RT_OBJECT(ComponentInstruction)
  bool useContainer = false;  // Looks for the component on a scene object, and not in `componentHolder`.
  rt::Ref<ComponentRef> componentHolder;
  rt::Ref<SceneObjectRef> container;
  rt::Ref<TransformRef> containerTrans;  // Its object is searched when `container` holds none.
  rt::Ref<IntRef> componentIndex;        // Counts among the object's components of the class.

 protected:
  ComponentInstruction() = default;
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  // Returns none when there is no living component. One of another class throws InvalidCastException.
  rt::Ref<rt::Component> FindComponent(const rt::Type& type);

 private:
  rt::Ref<rt::Component> Search(const rt::Type& type);
};

// The base of the instructions that act on a component of class T. Without one they fail.
template <class T>
class IN_ComponentBase : public ComponentInstruction {
  RT_LOCAL_OBJECT(IN_ComponentBase, ComponentInstruction)
 protected:
  virtual EvalResult Execute(T& component) = 0;
  EvalResult OnEvaluate(const TimeSession&) override {
    rt::Ref<T> component = rt::Cast<T>(FindComponent(T::StaticType()));
    return component ? Execute(*component) : EvalResult::Failed;
  }
};

}  // namespace Quillfox::Lib
