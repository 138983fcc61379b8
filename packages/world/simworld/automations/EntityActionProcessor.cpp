/*
 * Performs the action records of entities, where the class of a record selects the unit that
 * carries it out. The constructor installs a BuiltInUnit around a plain function for each built-in
 * record class. Process walks a list in order and passes each record to ProcessInternal, which
 * finds the unit and runs it. An action may start another list before it returns, so Process can
 * be re-entered; nestedLists and tooDeep are shared by all these calls and break off endless
 * loops.
 */
#include "world/simworld/automations/EntityActionProcessor.h"

#include "engine/core/text/Text.h"
#include "foundation/plainkit/Logger.h"
#include "scripting/quilox/lib/logics/StackLogicUnit.h"
#include "scripting/quilox/radio/LowLevelRadio.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/automations/EntityActions.h"
#include "world/simworld/automations/EntityEventProcessor.h"
#include "world/simworld/automations/EntityProperties.h"
#include "world/simworld/automations/EntityReactions.h"
#include "world/simworld/crafting/EntityCraftingProcessor.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntitySpawningGroup.h"
#include "world/simworld/entity/EntityTimers.h"
#include "world/simworld/entity/EntityWrapper.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/slots/SlotIOControllerBase.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(IEntityActionProcessUnit, RT_BASES(Plainkit::IDestroyable));
RT_CLASS(EntityActionProcessor,
         RT_BASES(BaseCentralProcessorModdable<EntityActionProcessor, IEntityActionProcessUnit>));

namespace {

using Entity = rt::Ref<SWEntity>;

template <class... A>
void LogDebug(const A&... message) {
  // Needs a world, since the logger is absent without one.
  SimWorldMan::GetLogger()->Debug(message...);
}
template <class... A>
void LogError(const A&... message) {
  SimWorldMan::GetLogger()->Error(message...);
}

// Carries out the records of one class with a function, which may be called with an entity that is destroyed.
template <class TRecord>
class BuiltInUnit : public EntityActionProcessUnitBase<TRecord> {
 public:
  RT_LOCAL_OBJECT(BuiltInUnit, EntityActionProcessUnitBase<TRecord>)
  using Function = void (*)(const Entity& entity, const TRecord& data);
  explicit BuiltInUnit(Function function) : _function(function) {}
  // The function gets the record by reference, so a null record must not come this far; Process
  // skips those.
  void Process(Entity entity, rt::Ref<TRecord> actionData) override { _function(entity, *actionData); }

 private:
  const Function _function;
};

void PrintInfo(const Entity& entity, const PrintInfoActionConf& data) {
  SimWorldMan::GetLogger()->Info(entity, OrEmpty(data.info));
}

void TriggerReaction(const Entity& entity, const TriggerReactionActionConf& data) {
  EntityReactionHelper::TriggerReaction(entity, data.name);
}

void TriggerSpawner(const Entity& entity, const TriggerSpawnerActionConf& data) {
  // An entity that is gone is treated like one without the controller, and ends in the log.
  auto spawner = entity ? entity->GetController<EntitySpawningController>() : nullptr;
  if (!spawner) return LogError(entity, "entity:{0}没有EntitySpawningController", entity);
  if (data.random)
    spawner->TrySpawnRandom(false);
  else
    spawner->TrySpawn(OrEmpty(data.specifyName), false);
}

using Crafting::EntityCraftingProcessor;

void TriggerCraft(const Entity& entity, const TriggerCraftActionConf& data) {
  // A blank workflow name makes the action do nothing, without a log entry.
  if (!rt::IsBlank(OrEmpty(data.workflowName)))
    EntityCraftingProcessor::GetInstance()->TryCraft(entity, *data.workflowName);
}

void CancelCraft(const Entity& entity, const CancelCraftActionConf& data) {
  if (!entity) return;
  // With cancelAll set, workflowName is ignored.
  if (data.cancelAll)
    EntityCraftingProcessor::GetInstance()->TryCancelAll(entity);
  else
    EntityCraftingProcessor::GetInstance()->TryCancel(entity, OrEmpty(data.workflowName));
}

void TriggerUnwrap(const Entity& entity, const TriggerUnwrapActionConf& data) {
  // The state name is passed on only when changeUnwrapState is set; otherwise Unwrap gets an empty
  // one. Entities without a wrapper are passed over silently.
  if (auto wrapper = entity ? entity->GetController<EntityWrapperController>() : nullptr)
    wrapper->Unwrap(data.changeUnwrapState ? OrEmpty(data.unwrapState) : "");
}

void OperateTimer(const Entity& entity, const TimerOperationActionConf& data) {
  using Operation = TimerOperationActionConf::Operation;
  if (OrEmpty(data.timerName).empty())
    return LogError(entity, "entity:{0}触发的TimerOperationActionConf.timerName为空", entity);
  auto timer = entity && entity->timers ? entity->timers->GetTimer(data.timerName) : nullptr;
  if (!timer) return LogError(entity, "entity:{0}无法找到名为:{1}的实体", entity, *data.timerName);
  LogDebug(entity, "entity:{0}, timer:{1}, operation:{2}", entity, *data.timerName, data.operation);
  // Restart matches this line and the next: the timer is reset, then enabled. Start enables it
  // without a reset, and Stop only disables it.
  if (data.operation == Operation::Restart) timer->Reset();
  if (data.operation == Operation::Start || data.operation == Operation::Restart) timer->SetEnabled(true);
  if (data.operation == Operation::Stop) timer->SetEnabled(false);
}

void ControlLogicUnit(const Entity& entity, const ControlLogicUnitActionConf& data) {
  using Action = ControlLogicUnitActionConf::Action;
  rt::Ref<Quillfox::BaseLogicContainer> container = data.logicUnit;
  if (!container) return LogError(entity, "{0}的logicUnit为空", entity);
  // The unit may be missing. Only Goto needs it, as the other actions go through the container.
  rt::Ref<Quillfox::IBasicLogicUnit> unit = container->GetLogicUnit();
  LogDebug(entity, "准备控制LogicUnit: {0}, GOName: {1}, action: {2}", unit ? unit->GetName() : "",
           container->GetSceneObject()->GetName(), data.action);
  switch (data.action) {
    case Action::Run:
      return container->Run();
    case Action::Pause:
      return container->Pause();
    case Action::Restart:
      // Stopped first, so that Run begins from a stopped container and not from a running or
      // paused one.
      container->Stop();
      return container->Run();
    case Action::Stop:
      return container->Stop();
    case Action::Goto: {
      // Only a stack can jump to a time. A missing unit fails this cast too, and is logged with an
      // empty type name.
      auto stack = rt::Cast<Quillfox::Lib::StackLogicUnit>(unit);
      if (!stack) {
        return LogError(entity, "当前逻辑单元：{0}不支持Goto功能，请使用StackLogicContainer(动效栈)",
                        unit ? unit.GetObject()->GetType().GetFullName() : "");
      }
      container->Pause();  // one that is held back would still begin by itself
      return data.useNormalizedTime ? stack->GotoNormalized(data.normalizedTime, true) : stack->Goto(data.time, true);
    }
  }
  // Each case above returns, so this is reached only by a value that is none of the listed
  // actions.
  throw rt::NotSupportedException();
}

void EmitRadio(const Entity& entity, const EmitRadioActionConf& data) {
  LogDebug(entity, "entity:{0}, 准备发射radio信号, channel: {1}, range: {2} arg: {3}", entity,
           OrEmpty(data.channelName), data.range, OrEmpty(data.argument));
  // A negative range means no limit: -1 reaches the channel without origin or distance, while 0 is
  // still a ranged signal. Written as a negation, the test would also count a NaN as unlimited.
  if (!(data.range >= 0))
    return Quillfox::LowLevelRadioEmitter::Emit(OrEmpty(data.channelName), OrEmpty(data.argument));
  // A transform set in the record takes precedence over the entity's own, and lets the signal go
  // out even after the entity has gone.
  rt::Ref<rt::Transform> origin = data.emitTransform;
  if (!origin && entity) origin = entity->GetTransform();
  if (!origin) return;  // of an entity that is gone
  rt::Ref<rt::Canvas> canvas;
  // A missing canvas is logged but does not stop the signal, which is then emitted with no canvas.
  if (data.isRangedByCanvas) {
    canvas = origin->GetComponentInParent<rt::Canvas>(true);
    if (!canvas) LogError(entity, "当前entity: {0}, 不是Canvas中的子物体", entity);
  }
  Quillfox::LowLevelRadioEmitter::Emit(OrEmpty(data.channelName), OrEmpty(data.argument), data.range,
                                       data.radioRangeAxes, origin, canvas);
}

void RaiseCustomEvent(const Entity& entity, const CustomEventActionConf& data) {
  if (!entity) return;
  // An empty argument counts as none and selects the overload without one.
  if (OrEmpty(data.argument).empty())
    EntitySignalHelper::EmitCustom(entity->GetInstanceId(), OrEmpty(data.eventName));
  else
    EntitySignalHelper::EmitCustom(entity->GetInstanceId(), OrEmpty(data.eventName), *data.argument);
}

void SendMessageToParent(const Entity& entity, const SendMessageToParentActionConf& data) {
  if (OrEmpty(data.name).empty()) return LogError(entity, "当前实体{0}的SendMessageAction中的name为空", entity);
  LogDebug(entity, "实体：{0}, 准备发送Message至父实体, messageName: {1}, arg: {2}", entity, *data.name,
           OrEmpty(data.arg));
  // The parent comes from the entity's data record, not from the scene hierarchy. Id 0 stands for
  // no parent. Without a record, a parent id or a registered parent, the message is dropped and
  // only the debug line above tells of it.
  rt::Ref<EntityData> record = entity ? entity->GetEntityData() : nullptr;
  if (!record || record->parentInfo.parentId == 0) return;
  Entity parent = SimWorldMan::GetEntityRegistry()->GetEntity(record->parentInfo.parentId);
  if (!parent) return;
  EntityMessageProcessor::GetInstance()->SendMessage(parent, data.name, data.arg);
  LogDebug(entity, "实体：{0}, 发送Message至父实体完毕", entity);
}

void SendMessageToSlotChildren(const Entity& entity, const SendMessageToSlotChildrenActionConf& data) {
  if (OrEmpty(data.name).empty()) return LogError(entity, "实体:{0}的SendMessageAction中的name为空", entity);
  LogDebug(entity, "实体：{0}, 准备发送Message至子实体, messageName: {1}, arg: {2}", entity, *data.name,
           OrEmpty(data.arg));
  // Finding no content for slotIndex is not an error: the message is dropped quietly, whereas an
  // empty message name is logged.
  auto children = Slots::InputSlotExtensions::FindContent(entity, data.slotIndex);
  if (!children) return;
  for (const Entity& child : *children) EntityMessageProcessor::GetInstance()->SendMessage(child, data.name, data.arg);
  LogDebug(entity, "实体：{0}, 发送Message至子实体完毕", entity);
}

// Returns the entity's property of that name as a TProperty. Logs where there is none.
template <class TProperty>
rt::Ref<TProperty> FindProperty(const Entity& entity, const RecordText& name) {
  // An absent name counts as blank, so everything after this test can rely on *name holding a
  // text.
  if (rt::IsBlank(OrEmpty(name))) {
    LogError(entity, "entity:{0}的propertyName为空", entity);
    return nullptr;
  }
  rt::Ref<EntityProperties> properties = entity ? entity->properties : nullptr;
  // The cast also yields none for a property of another type, so a SetIntPropertyActionConf that
  // names a bool property is logged just like an unknown name.
  rt::Ref<TProperty> property = properties ? rt::Cast<TProperty>(properties->GetProperty(*name)) : nullptr;
  if (!property) {
    LogError(entity, "entity:{0}无法找到对应的property:{1}, type: {2}", entity, *name,
             TProperty::StaticType().GetFullName());
  }
  return property;
}

// T is the value type of the property and TRecord the record class that carries propertyName and
// targetValue. A property that is not found has already been logged by FindProperty, so this
// simply returns.
template <class T, class TRecord>
void SetProperty(const Entity& entity, const TRecord& data) {
  auto property = FindProperty<EntityProps::ValueProperty<T>>(entity, data.propertyName);
  if (!property) return;
  LogDebug(entity, "正在设置{0}类型的property: {1}, value: {2}",
           EntityPropertyChangeSignalHelper::GetTypeString(&rt::TypeOf<T>()), *data.propertyName, data.targetValue);
  property->SetValue(data.targetValue);
}

void TriggerProperty(const Entity& entity, const TriggerPropertyActionConf& data) {
  auto property = FindProperty<EntityProps::ITriggerProperty>(entity, data.propertyName);
  if (!property) return;
  LogDebug(entity, "准备触发property: {0}", *data.propertyName);
  property->Trigger();
}

// Both are 0 and false while no list is processed.
int nestedLists = 0;
bool tooDeep = false;

}  // namespace

EntityActionProcessor::EntityActionProcessor() {
  // Deduces TRecord from the function's second parameter, so a unit is installed under the very
  // class that its function takes. A new built-in action needs a function of this shape and a line
  // below.
  auto install = [this]<class TRecord>(void (*function)(const Entity&, const TRecord&)) {
    InstallUnit<TRecord>(rt::New<BuiltInUnit<TRecord>>(function));
  };
  install(&PrintInfo);
  install(&TriggerReaction);
  install(&TriggerSpawner);
  install(&TriggerCraft);
  install(&CancelCraft);
  install(&TriggerUnwrap);
  install(&OperateTimer);
  install(&ControlLogicUnit);
  install(&EmitRadio);
  install(&RaiseCustomEvent);
  install(&SendMessageToParent);
  install(&SendMessageToSlotChildren);
  // Both template arguments are spelled out, because T appears in no parameter and could not be
  // deduced.
  install(&SetProperty<int, SetIntPropertyActionConf>);
  install(&SetProperty<float, SetFloatPropertyActionConf>);
  install(&SetProperty<RecordText, SetStringPropertyActionConf>);
  install(&SetProperty<bool, SetBoolPropertyActionConf>);
  install(&TriggerProperty);
}

// Goes through the list form, so that a single action counts towards the nesting limit as well.
void EntityActionProcessor::Process(rt::Ref<SWEntity> entity, rt::Ref<IEntityActionConf> actionData) {
  Process(std::move(entity), std::vector{std::move(actionData)});
}

void EntityActionProcessor::Process(rt::Ref<SWEntity> entity, RecordList<rt::Ref<IEntityActionConf>> actionDataRefs) {
  if (!entity) throw rt::ArgumentNullException("entity");
  if (OrEmpty(actionDataRefs).empty()) return;
  // Keeps the processor alive to the end of the list, even if one of the actions causes it to be
  // dropped.
  rt::Ref self(this);
  // Once it has gone too deep, nothing starts again before all have ended: whoever swallows the error on its way up
  // would otherwise go down again, and again.
  if (nestedLists >= kMaxNestedLists) tooDeep = true;
  // Thrown before this call is counted, so the count stays right. Lists may nest exactly
  // kMaxNestedLists deep; the next one inside throws.
  if (tooDeep) throw rt::StackOverflowException("the actions of " + entity->ToString());
  // Counts in a destructor so that the number also falls when an action throws. The outermost
  // list, on bringing it back to 0, allows new lists again.
  struct Nesting {
    Nesting() { ++nestedLists; }
    ~Nesting() {
      if (--nestedLists == 0) tooDeep = false;
    }
  } nesting;
  try {
    // The entity is checked only on entry. An action may destroy it while later ones still run,
    // which is why the functions above test it themselves. An exception other than the one caught
    // below goes to the caller and skips the rest of the list.
    for (const rt::Ref<IEntityActionConf>& actionData : *actionDataRefs)
      if (!actionData.IsNull()) ProcessInternal(entity, actionData);
  } catch (const rt::StackOverflowException&) {
    // This list is still counted here, as nesting outlives the try block. With lists A, B and C
    // inside each other and C throwing, B sees 2 and passes the error on, while A sees 1, logs it
    // once and ends without running its remaining actions.
    if (nestedLists > 1) throw;
    LogError(entity, "entity:{0}的动作循环触发，已中止", entity);
  }
}

void EntityActionProcessor::ProcessInternal(const rt::Ref<SWEntity>& entity,
                                            const rt::Ref<IEntityActionConf>& actionData) {
  // The class of the record itself, not the interface it is held by, decides on the unit.
  const rt::Type& type = actionData.GetObject()->GetType();
  // A record class without a unit is merely noted in the log, and the list goes on.
  rt::Ref<IEntityActionProcessUnit> unit = FindUnit(type);
  if (unit)
    unit->ProcessAny(entity, actionData);
  else
    SimWorldMan::GetLogger()->Info(entity, "找不到{0}匹配的ProcessUnit", type.GetFullName());
}

void RunActions(const rt::Ref<SWEntity>& entity, const RecordList<rt::Ref<IEntityActionConf>>& actions) {
  // For callers whose entity may be gone: they get no action at all, where Process would throw for
  // a missing one.
  if (Plainkit::IsValid(entity)) EntityActionProcessor::GetInstance()->Process(entity, actions);
}

void EntityActionProcessor::OnDispose() {
  // The dictionary is emptied before the first unit is disposed of, so a unit that reaches back
  // into the processor meanwhile cannot disturb this loop or find a unit that is already disposed
  // of.
  for (const auto& [type, unit] : std::exchange(_unitDict, {}))
    if (!unit.IsNull()) unit->Dispose();
  SingletonProcessor::OnDispose();
}

}  // namespace Kestrum::Nimbo::SimWorld
