#include "world/simworld/automations/EntityActions.h"

#include "world/simworld/automations/EntityActionProcessor.h"
#include "world/simworld/automations/EntityProperties.h"
#include "world/simworld/entity/SWEntity.h"

// The action union with its tags. 4, 5 and 7 stay free.
#define ACTION(Name, tag, ...)                                \
  RT_CLASS(Name, RT_BASES(IEntityActionConf), STOWBIN_RECORD, \
           STOWBIN_TAG(IEntityActionConf, tag) __VA_OPT__(, ) __VA_ARGS__)
#define PROPERTY_NAME \
  STOWBIN_FIELD(0, propertyName).With(EntityProps::EntityPropertyAttribute)

namespace Kestrum::Nimbo::SimWorld {

ACTION(CancelCraftActionConf, 0, STOWBIN_FIELD(0, cancelAll), STOWBIN_FIELD(1, workflowName));
ACTION(ControlLogicUnitActionConf, 1, STOWBIN_FIELD(0, logicUnit), STOWBIN_FIELD(1, action),
       STOWBIN_FIELD(2, useNormalizedTime), STOWBIN_FIELD(3, normalizedTime), STOWBIN_FIELD(4, time));
ACTION(CustomEventActionConf, 2, STOWBIN_FIELD(0, eventName), STOWBIN_FIELD(1, argument));
ACTION(EmitRadioActionConf, 3, STOWBIN_FIELD(0, channelName), STOWBIN_FIELD(1, argument), STOWBIN_FIELD(2, range),
       STOWBIN_FIELD(3, emitTransform), STOWBIN_FIELD(4, radioRangeAxes), STOWBIN_FIELD(5, isRangedByCanvas));
ACTION(PrintInfoActionConf, 6, STOWBIN_FIELD(0, info));
ACTION(SendMessageToParentActionConf, 8, STOWBIN_FIELD(0, name), STOWBIN_FIELD(1, arg));
ACTION(SendMessageToSlotChildrenActionConf, 9, STOWBIN_FIELD(0, slotIndex), STOWBIN_FIELD(1, name),
       STOWBIN_FIELD(2, arg));
ACTION(SetIntPropertyActionConf, 10, PROPERTY_NAME, STOWBIN_FIELD(1, targetValue));
ACTION(SetFloatPropertyActionConf, 11, PROPERTY_NAME, STOWBIN_FIELD(1, targetValue));
ACTION(SetBoolPropertyActionConf, 12, PROPERTY_NAME, STOWBIN_FIELD(1, targetValue));
ACTION(TriggerPropertyActionConf, 13, PROPERTY_NAME);
ACTION(StopDraggingActionConf, 14);
ACTION(TimerOperationActionConf, 15, STOWBIN_FIELD(0, timerName), STOWBIN_FIELD(1, operation));
ACTION(TriggerCraftActionConf, 16, STOWBIN_FIELD(0, workflowName));
ACTION(TriggerReactionActionConf, 17, STOWBIN_FIELD(0, name));
ACTION(TriggerSpawnerActionConf, 18, STOWBIN_FIELD(0, random), STOWBIN_FIELD(1, specifyName));
ACTION(SetStringPropertyActionConf, 19, PROPERTY_NAME, STOWBIN_FIELD(1, targetValue));
ACTION(TriggerUnwrapActionConf, 20, STOWBIN_FIELD(0, changeUnwrapState), STOWBIN_FIELD(1, unwrapState));

RT_CLASS(ActionsOnReadyConf::Operation, STOWBIN_RECORD, STOWBIN_FIELD(0, condition),
         STOWBIN_FIELD(1, actions).With(Stowbin::Array));
RT_CLASS(ActionsOnReadyConf, RT_BASES(IEntityConfSection), STOWBIN_RECORD, STOWBIN_TAG(IEntityConfSection, 0),
         STOWBIN_FIELD(0, operations).With(Stowbin::Array));

void ActionsOnReadyConf::Run(rt::Ref<SWEntity> entity) const {
  RecordList<rt::Ref<Operation>> all = operations;  // the actions may destroy the entity, and this record with it
  for (const rt::Ref<Operation>& operation : OrEmpty(all)) {
    if (!entity) return;
    if (operation && (!operation->condition || operation->condition->Check(entity)))
      EntityActionProcessor::GetInstance()->Process(entity, operation->actions);
  }
}

}  // namespace Kestrum::Nimbo::SimWorld
