#pragma once
#include "engine/math/Vector.h"
#include "scripting/quilox/logics/LogicContainers.h"
#include "world/simworld/automations/Automation.h"
#include "world/simworld/entity/ControllerConf.h"

// The steps that content can have the world perform on an entity: of a reaction, a timer, a changed property, and more.
// A step that lacks what it needs is logged and passed over.
namespace Kestrum::Nimbo::SimWorld {

class PrintInfoActionConf : public rt::Object, public virtual IEntityActionConf {
  RT_OBJECT(PrintInfoActionConf)
  RecordText info;
};

// Runs the entity's reactions of that name, in any letter case.
class TriggerReactionActionConf : public rt::Object, public virtual IEntityActionConf {
  RT_OBJECT(TriggerReactionActionConf)
  RecordText name;
};

// Has the entity spawn by the configuration of that name, or by a random one.
class TriggerSpawnerActionConf : public rt::Object, public virtual IEntityActionConf {
  RT_OBJECT(TriggerSpawnerActionConf)
  bool random = false;
  RecordText specifyName;
};

class TriggerCraftActionConf : public rt::Object, public virtual IEntityActionConf {
  RT_OBJECT(TriggerCraftActionConf)
  RecordText workflowName;
};

class CancelCraftActionConf : public rt::Object, public virtual IEntityActionConf {
  RT_OBJECT(CancelCraftActionConf)
  bool cancelAll = false;
  RecordText workflowName;
};

// Opens a wrapper. Its children get the state, or else the one that the wrapper is set to.
class TriggerUnwrapActionConf : public rt::Object, public virtual IEntityActionConf {
  RT_OBJECT(TriggerUnwrapActionConf)
  bool changeUnwrapState = false;
  RecordText unwrapState;
};

class TimerOperationActionConf : public rt::Object, public virtual IEntityActionConf {
  RT_OBJECT(TimerOperationActionConf)
  enum class Operation : int32_t { Start = 0, Stop = 1, Restart = 2 };
  RT_NESTED_ENUM(Operation, Start, Stop, Restart)
  RecordText timerName;
  Operation operation = Operation::Start;
};

class ControlLogicUnitActionConf : public rt::Object, public virtual IEntityActionConf {
  RT_OBJECT(ControlLogicUnitActionConf)
  enum class Action : int32_t { Run = 0, Pause = 1, Restart = 2, Stop = 3, Goto = 4 };
  RT_NESTED_ENUM(Action, Run, Pause, Restart, Stop, Goto)
  rt::Ref<Quillfox::BaseLogicContainer> logicUnit;
  Action action = Action::Run;
  // For Goto, which only a time line can do.
  bool useNormalizedTime = true;
  float normalizedTime = 0;  // in passes through all of it
  float time = 0;
};

// Sends a text on a radio channel.
class EmitRadioActionConf : public rt::Object, public virtual IEntityActionConf {
  RT_OBJECT(EmitRadioActionConf)
  RecordText channelName;
  RecordText argument;
  float range = -1;                                 // a negative one reaches every receiver
  rt::Ref<rt::Transform> emitTransform;             // in place of the entity's own
  rt::Vector3 radioRangeAxes = rt::Vector3::One();  // an axis with 0 does not count in the distance
  bool isRangedByCanvas = false;
};

// Raises an event that only content knows.
class CustomEventActionConf : public rt::Object, public virtual IEntityActionConf {
  RT_OBJECT(CustomEventActionConf)
  RecordText eventName;
  RecordText argument;
};

class SendMessageToParentActionConf : public rt::Object, public virtual IEntityActionConf {
  RT_OBJECT(SendMessageToParentActionConf)
  RecordText name;
  RecordText arg;
};

class SendMessageToSlotChildrenActionConf : public rt::Object, public virtual IEntityActionConf {
  RT_OBJECT(SendMessageToSlotChildrenActionConf)
  int32_t slotIndex = 0;
  RecordText name;
  RecordText arg;
};

class SetIntPropertyActionConf : public rt::Object, public virtual IEntityActionConf {
  RT_OBJECT(SetIntPropertyActionConf)
  RecordText propertyName;
  int32_t targetValue = 0;
};

class SetFloatPropertyActionConf : public rt::Object, public virtual IEntityActionConf {
  RT_OBJECT(SetFloatPropertyActionConf)
  RecordText propertyName;
  float targetValue = 0;
};

class SetStringPropertyActionConf : public rt::Object, public virtual IEntityActionConf {
  RT_OBJECT(SetStringPropertyActionConf)
  RecordText propertyName;
  RecordText targetValue;
};

class SetBoolPropertyActionConf : public rt::Object, public virtual IEntityActionConf {
  RT_OBJECT(SetBoolPropertyActionConf)
  RecordText propertyName;
  bool targetValue = false;
};

// Fires a property: one with a bool is turned over, one without a value runs its actions.
class TriggerPropertyActionConf : public rt::Object, public virtual IEntityActionConf {
  RT_OBJECT(TriggerPropertyActionConf)
  RecordText propertyName;
};

// Ends the drag of the entity. It does so only where the game has added a unit for it to EntityActionProcessor.
class StopDraggingActionConf : public rt::Object, public virtual IEntityActionConf {
  RT_OBJECT(StopDraggingActionConf)
};

// A section of an entity's configuration: what it does once it is completely initialised.
class ActionsOnReadyConf : public rt::Object, public virtual IEntityConfSection {
  RT_OBJECT(ActionsOnReadyConf)
  class Operation : public rt::Object {
    RT_OBJECT(Operation)
    rt::Ref<IEntityCondition> condition;
    RecordList<rt::Ref<IEntityActionConf>> actions = std::vector<rt::Ref<IEntityActionConf>>();
  };
  RecordList<rt::Ref<Operation>> operations = std::vector<rt::Ref<Operation>>();

  // Performs, in order, the operations whose conditions hold.
  void Run(rt::Ref<SWEntity> entity) const;
};

}  // namespace Kestrum::Nimbo::SimWorld
