#include "engine/animation/Animator.h"
#include "engine/animation/Director.h"
#include "engine/core/text/Text.h"
#include "engine/device/Input.h"
#include "engine/device/KeyNames.h"
#include "engine/scene/content/Copy.h"
#include "engine/ui/Button.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Layout.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/events/BaseRaycaster.h"
#include "engine/video/VideoPlayer.h"
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/lib/instructions/internal/Fields.h"
#include "scripting/quilox/lib/instructions/internal/NestingLimit.h"
#include "scripting/quilox/lib/randomizers/IValueRandomizer.h"
#include "scripting/quilox/variables/VRef.h"

// Finding, copying, switching and destroying scene objects. Unless its comment says otherwise, an instruction fails
// when its object is missing.
namespace Quillfox::Lib {

#define RANDOMIZER(x) BY_REFERENCE(x).With(RandomizerFilterAttribute, "ValueTypes=Single,rt.Vector3")

namespace {

using Fields::SuccessIf;
using Fields::TextOf;

template <class... T>
bool IsAnyOf(const rt::Ref<rt::Component>& component) {
  return (rt::Is<T>(component) || ...);
}

// A class of a game or of the system is a script also when it needs no calls in each frame, and so is no Behaviour. The
// same goes for the pictures, texts, buttons and layouts of a canvas.
bool IsScript(const rt::Ref<rt::Component>& component) {
  if (!component) return false;
  if (!component->GetType().GetFullName().starts_with("rt.")) return true;
  if (IsAnyOf<rt::Graphic, rt::Button, rt::LayoutController, rt::BaseRaycaster>(component)) return true;
  return rt::Is<rt::Behaviour>(component) && !IsAnyOf<rt::Animator, rt::Director, rt::VideoPlayer>(component);
}

rt::Vector3 GetVector3(const rt::Ref<Vector3Ref>& fixedValue, const rt::Ref<IValueRandomizer>& randomizer) {
  if (!randomizer) return fixedValue->GetValue();
  rt::Box drawn = Fields::Draw(randomizer);
  if (drawn.Is<float>()) return rt::Vector3::One() * drawn.Get<float>();
  return drawn.Is<rt::Vector3>() ? drawn.Get<rt::Vector3>() : fixedValue->GetValue();
}

// Returns a copy that is switched off, so that its scripts have not started.
rt::Ref<rt::SceneObject> CopyAsleep(const rt::Ref<rt::SceneObject>& original, const rt::Ref<rt::Transform>& parent) {
  auto bed = rt::New<rt::SceneObject>("bed");
  bed->SetActive(false);
  rt::Ref<rt::SceneObject> copy = rt::Copy(original, bed->GetTransform());
  copy->SetActive(false);
  copy->GetTransform()->SetParent(parent, false);
  rt::DestroyImmediate(bed);
  return copy;
}

}  // namespace

// Switches a script or a part of a canvas. It fails for the engine's other components, such as renderers, colliders and
// animators.
class IN_ComponentSetEnable : public BasicInstruction {
  RT_OBJECT(IN_ComponentSetEnable)
  rt::Ref<ComponentRef> target;
  rt::Ref<BoolRef> toggleActive, active;

  EvalResult OnEvaluate(const TimeSession&) override {
    rt::Ref<rt::Component> component = target->GetValue();
    if (!IsScript(component)) return EvalResult::Failed;
    component->SetEnabled(IsOn(toggleActive) ? !component->GetEnabled() : active->GetValue());
    return EvalResult::Success;
  }
};
RT_CLASS(IN_ComponentSetEnable, RT_BASES(BasicInstruction), RT_FIELD(target), RT_FIELD(toggleActive), RT_FIELD(active));

// The object goes at the end of the frame.
class IN_DestroyObject : public BasicInstruction {
  RT_OBJECT(IN_DestroyObject)
  rt::Ref<ObjectRef> target;
  rt::Ref<BoolRef> alsoDestroyParentGO;  // A component takes its scene object along.

  EvalResult OnEvaluate(const TimeSession&) override {
    rt::Ref<rt::EngineObject> object = target ? target->GetValue() : nullptr;
    if (!object) return EvalResult::Failed;
    if (alsoDestroyParentGO->GetValue() && rt::Is<rt::Component>(object)) object = Fields::SceneObjectOf(object);
    rt::Destroy(object);
    return EvalResult::Success;
  }
};
RT_CLASS(IN_DestroyObject, RT_BASES(BasicInstruction), RT_FIELD(target), RT_FIELD(alsoDestroyParentGO));

// Destroys the scene object that the unit lies on, at the end of the frame.
class IN_DestroyRoot : public BasicInstruction {
  RT_OBJECT(IN_DestroyRoot)
  EvalResult OnEvaluate(const TimeSession&) override {
    rt::Ref<IBasicLogicUnit> unit = GetRootLogicUnit();
    rt::Ref<rt::SceneObject> root = unit ? Fields::SceneObjectOf(unit->GetRootObject()) : nullptr;
    rt::Destroy(root);
    return SuccessIf(bool(root));
  }
};
RT_CLASS(IN_DestroyRoot, RT_BASES(BasicInstruction));

// Looks for a name or path below `parent`, or without one among the active objects of all scenes.
class IN_SceneObjectFind : public BasicInstruction {
  RT_OBJECT(IN_SceneObjectFind)
  rt::Ref<SceneObjectRef> parent;
  rt::Ref<StringRef> query;
  rt::Ref<SceneObjectRef> result;
  rt::Ref<BoolRef> alwaysSuccess;

  EvalResult OnEvaluate(const TimeSession&) override {
    rt::Ref<rt::SceneObject> above = parent->GetValue();
    std::string path = TextOf(query);
    result->SetValue(above ? Fields::SceneObjectOf(above->GetTransform()->Find(path)) : rt::SceneObject::Find(path));
    return SuccessIf(IsOn(alwaysSuccess) || result->GetValue());
  }
};
RT_CLASS(IN_SceneObjectFind, RT_BASES(BasicInstruction), RT_FIELD(parent), RT_FIELD(query), OUTPUT(result),
         RT_FIELD(alwaysSuccess));

class IN_SceneObjectSendMessage : public BasicInstruction {
  RT_OBJECT(IN_SceneObjectSendMessage)
  rt::Ref<SceneObjectRef> target;
  rt::Ref<StringRef> methodName;
  rt::Ref<VariableReferenceBase> data;
  rt::Ref<BoolRef> requireReceiver, sendUpwards;

  void OnBegin() override {
    if (rt::IsBlank(TextOf(methodName))) throw rt::NullReferenceException("methodName");
  }
  EvalResult OnEvaluate(const TimeSession&) override {
    rt::Ref<rt::SceneObject> object = target->GetValue();
    if (!object) return EvalResult::Failed;
    rt::Box argument = VariableReferenceExtensions::CheckValid(data) ? data->GetRawValue() : rt::Box();
    if (sendUpwards->GetValue())
      object->SendMessageUpwards(TextOf(methodName), argument, requireReceiver->GetValue());
    else
      object->SendMessage(TextOf(methodName), argument, requireReceiver->GetValue());
    return EvalResult::Success;
  }
};
RT_CLASS(IN_SceneObjectSendMessage, RT_BASES(BasicInstruction), RT_FIELD(target), RT_FIELD(methodName),
         BY_REFERENCE(data), RT_FIELD(requireReceiver), RT_FIELD(sendUpwards));

// Succeeds also without an object.
class IN_SceneObjectSetActive : public BasicInstruction {
  RT_OBJECT(IN_SceneObjectSetActive)
  rt::Ref<SceneObjectRef> target;
  rt::Ref<BoolRef> toggleActive, active;

  EvalResult OnEvaluate(const TimeSession&) override {
    if (rt::Ref<rt::SceneObject> object = target->GetValue())
      object->SetActive(IsOn(toggleActive) ? !object->GetActiveSelf() : active->GetValue());
    return EvalResult::Success;
  }
};
RT_CLASS(IN_SceneObjectSetActive, RT_BASES(BasicInstruction), RT_FIELD(target), RT_FIELD(toggleActive),
         RT_FIELD(active));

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

  EvalResult OnEvaluate(const TimeSession&) override {
    rt::Ref<rt::SceneObject> original = source->GetValue();
    if (!original) return EvalResult::Failed;
    // Its own scripts may have destroyed it already.
    rt::Ref<rt::SceneObject> copy = MakeCopy(original);
    if (result && !result->GetIsReadOnly()) result->SetValue(copy);
    return EvalResult::Success;
  }

 private:
  rt::Ref<rt::SceneObject> MakeCopy(const rt::Ref<rt::SceneObject>& original) {
    // A copy's scripts start in here, so one that copies its own object would never return.
    static NestingLimit limit(16);
    NestingLimit::Level level(limit, "an object is copied by its own copies without end");
    rt::Ref<rt::Transform> above = parent ? parent->GetValue() : nullptr;
    if (!above) above = nullptr;  // one that was destroyed counts as none
    if (!IsOn(setPosition) && !IsOn(setRotation) && !IsOn(setScale)) return rt::Copy(original, above);
    // It is placed first: a motion of its own would else set out from where the template stands.
    rt::Ref<rt::SceneObject> copy = CopyAsleep(original, above);
    try {
      Place(*copy->GetTransform());
    } catch (...) {
      rt::DestroyImmediate(copy);
      throw;
    }
    copy->SetActive(original->GetActiveSelf());
    return copy;
  }
  void Place(rt::Transform& copy) {
    if (IsOn(setPosition)) {
      rt::Vector3 place = Fields::Finite(GetVector3(position, positionRandomizer), "position");
      if (setPositionMode == SetPositionMode::LocalPosition) copy.SetLocalPosition(place);
      if (setPositionMode == SetPositionMode::WorldPoition) copy.SetPosition(place);
      if (setPositionMode == SetPositionMode::AnchorPosition && copy.AsRect())
        copy.AsRect()->SetAnchoredPosition(place.XY());
    }
    if (IsOn(setRotation)) {
      rt::Vector3 angles = Fields::Finite(GetVector3(rotation, rotationRandomizer), "rotation");
      if (setRotationMode == SetRotationMode::LocalRotation) copy.SetLocalEulerAngles(angles);
      if (setRotationMode == SetRotationMode::WorldRotation) copy.SetEulerAngles(angles);
    }
    if (IsOn(setScale)) copy.SetLocalScale(Fields::Finite(GetVector3(scale, scaleRandomizer), "scale"));
  }
};
RT_CLASS(IN_InstantiateSceneObject, RT_BASES(BasicInstruction), RT_FIELD(source), BY_REFERENCE(parent),
         OUTPUT_BY_REFERENCE(result), RT_FIELD(setPosition), RT_FIELD(position), RANDOMIZER(positionRandomizer),
         RT_FIELD(setPositionMode), RT_FIELD(setRotation), RT_FIELD(rotation), RANDOMIZER(rotationRandomizer),
         RT_FIELD(setRotationMode), RT_FIELD(setScale), RT_FIELD(scale), RANDOMIZER(scaleRandomizer));

// Asks for a key by its name, as rt::KeyFromName knows it.
class IN_KeyboardEvent : public ConditionBehavior {
  RT_OBJECT(IN_KeyboardEvent)
  enum class EventType { Down, Up, DownAndHold };
  RT_NESTED_ENUM(EventType, Down, Up, DownAndHold)
  rt::Ref<StringRef> key;
  EventType eventType = EventType::Down;
  rt::Ref<BoolRef> result;

  EvalResult OnEvaluate(const TimeSession&) override { return Fields::Answer(result, GetResult()); }

 private:
  bool GetResult() {
    std::string name = TextOf(key);
    if (name.empty()) return false;
    switch (eventType) {
      case EventType::Down:
        return rt::Input::GetKeyDown(rt::KeyFromName(name));
      case EventType::Up:
        return rt::Input::GetKeyUp(rt::KeyFromName(name));
      case EventType::DownAndHold:
        return rt::Input::GetKey(rt::KeyFromName(name));
    }
    return false;
  }
};
RT_CLASS(IN_KeyboardEvent, RT_BASES(ConditionBehavior), RT_FIELD(key), RT_FIELD(eventType), OUTPUT(result));

}  // namespace Quillfox::Lib
