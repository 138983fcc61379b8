#pragma once
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/lib/randomizers/IValueRandomizer.h"
#include "scripting/quilox/variables/VRef.h"

// Finding, copying, switching and destroying scene objects. Unless its comment says otherwise, an instruction fails
// when its object is missing.
namespace Quillfox::Lib {

// Switches a script or a part of a canvas. It fails for the engine's other components, such as renderers, colliders and
// animators.
class IN_ComponentSetEnable : public BasicInstruction {
  RT_OBJECT(IN_ComponentSetEnable)
  rt::Ref<ComponentRef> target;
  rt::Ref<BoolRef> toggleActive, active;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// The object goes at the end of the frame.
class IN_DestroyObject : public BasicInstruction {
  RT_OBJECT(IN_DestroyObject)
  rt::Ref<ObjectRef> target;
  rt::Ref<BoolRef> alsoDestroyParentGO;  // A component takes its scene object along.

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// Destroys the scene object that the unit lies on, at the end of the frame.
class IN_DestroyRoot : public BasicInstruction {
  RT_OBJECT(IN_DestroyRoot)
 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// Looks for a name or path below `parent`, or without one among the active objects of all scenes.
class IN_SceneObjectFind : public BasicInstruction {
  RT_OBJECT(IN_SceneObjectFind)
  rt::Ref<SceneObjectRef> parent;
  rt::Ref<StringRef> query;
  rt::Ref<SceneObjectRef> result;
  rt::Ref<BoolRef> alwaysSuccess;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

class IN_SceneObjectSendMessage : public BasicInstruction {
  RT_OBJECT(IN_SceneObjectSendMessage)
  rt::Ref<SceneObjectRef> target;
  rt::Ref<StringRef> methodName;
  rt::Ref<VariableReferenceBase> data;
  rt::Ref<BoolRef> requireReceiver, sendUpwards;

 protected:
  void OnBegin() override;
  EvalResult OnEvaluate(const TimeSession&) override;
};

// Succeeds also without an object.
class IN_SceneObjectSetActive : public BasicInstruction {
  RT_OBJECT(IN_SceneObjectSetActive)
  rt::Ref<SceneObjectRef> target;
  rt::Ref<BoolRef> toggleActive, active;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

// Copies a template and places the copy, whose own scripts start after that. A randomizer of floats or of 3-vectors
// stands in for its fixed value. Copies that copy again while they are made are an error from a depth of 16 on.
class IN_InstantiateSceneObject : public BasicInstruction {
  RT_OBJECT(IN_InstantiateSceneObject)
  enum class SetPositionMode { LocalPosition, WorldPoition, AnchorPosition };
  RT_NESTED_ENUM(SetPositionMode, LocalPosition, WorldPoition, AnchorPosition)
  enum class SetRotationMode { LocalRotation, WorldRotation };
  RT_NESTED_ENUM(SetRotationMode, LocalRotation, WorldRotation)

  rt::Ref<SceneObjectRef> source;
  rt::Ref<TransformRef> parent;
  rt::Ref<SceneObjectRef> result;
  rt::Ref<BoolRef> setPosition, setRotation, setScale;
  rt::Ref<Vector3Ref> position, rotation, scale;
  rt::Ref<IValueRandomizer> positionRandomizer, rotationRandomizer, scaleRandomizer;
  SetPositionMode setPositionMode = SetPositionMode::LocalPosition;
  SetRotationMode setRotationMode = SetRotationMode::LocalRotation;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;

 private:
  rt::Ref<rt::SceneObject> MakeCopy(const rt::Ref<rt::SceneObject>& original);
  void Place(rt::Transform& copy);
};

// Asks for a key by its name, as rt::KeyFromName knows it.
class IN_KeyboardEvent : public ConditionBehavior {
  RT_OBJECT(IN_KeyboardEvent)
  enum class EventType { Down, Up, DownAndHold };
  RT_NESTED_ENUM(EventType, Down, Up, DownAndHold)
  rt::Ref<StringRef> key;
  EventType eventType = EventType::Down;
  rt::Ref<BoolRef> result;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;

 private:
  bool GetResult();
};

}  // namespace Quillfox::Lib
