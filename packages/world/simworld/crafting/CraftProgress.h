#pragma once
#include "scripting/quilox/blackboard/Blackboard.h"
#include "scripting/quilox/logics/LogicContainers.h"
#include "world/simworld/automations/Automation.h"
#include "world/simworld/entity/ControllerConf.h"
#include "world/simworld/entity/running-tasks/RunningTask.h"

// A workflow with a progress takes its time: its result is presented when the progress has ended well. Nothing is taken
// from the slots before, so one that is cancelled, or ends with the entity, has nothing to give back.
//
//   _progress: !Kestrum.Nimbo.SimWorld.Crafting.CommonActionsCraftProgressConf
//     actionsOnStart:
//       - !Kestrum.Nimbo.SimWorld.SetBoolPropertyActionConf
//         propertyName: Spinning
//         targetValue: true
namespace Kestrum::Nimbo::SimWorld::Crafting {

// A union, to which games can add kinds of their own.
class ICraftProgressConf : public virtual ICreateEntityController {
  RT_INTERFACE(ICraftProgressConf)
  // The seconds for a result that does not know how long its craft takes.
  virtual float GetFallbackCraftTime() const = 0;
  // While this progress runs, no other workflow of the entity starts.
  virtual bool GetShareAllProgress() const = 0;
};

// The progress of a workflow with composite recipes. A union too.
class ICompositeCraftProgressConf : public virtual ICraftProgressConf {
  RT_INTERFACE(ICompositeCraftProgressConf)
};

template <class TController>
class CraftProgressConfBase : public CreateEntityControllerBase<TController>,
                              public virtual ICompositeCraftProgressConf {
 public:
  float GetFallbackCraftTime() const override { return fallbackCraftTime; }
  bool GetShareAllProgress() const override { return shareAllProgress; }

  bool shareAllProgress = false;
  float fallbackCraftTime = 0;
  RT_TEMPLATE_OBJECT(CraftProgressConfBase,
                     RT_BASES(CreateEntityControllerBase<TController>, ICompositeCraftProgressConf),
                     STOWBIN_FIELD(0, shareAllProgress), STOWBIN_FIELD(1, fallbackCraftTime))
};

// Runs the progresses of one kind on one entity, one for each record at a time. They end with the entity.
class CraftProgressControllerBase : public EntityControllerBase {
  RT_OBJECT(CraftProgressControllerBase)
  using Conf = rt::Ref<ICraftProgressConf>;
  using Result = rt::Ref<rt::Object>;

  // Cancels one that runs for the same record. The new one may be over when it is returned: `onSuccess` is called only
  // if it ends well, be it at once. What the start throws leaves no progress.
  rt::Ref<RunningTask> BeginProgress(const Conf& conf, const Result& result, rt::Action<> onSuccess = nullptr);
  bool CheckIsRunning(const Conf& conf) const;
  // Returns false where there was nothing to cancel.
  bool Cancel(const Conf& conf);
  // Cancels those that are about to use that ingredient up.
  void CancelCraftsOf(uint32_t ingredientId);
  static float GetCraftTimeFromResult(const Conf& conf, const Result& result);

 protected:
  using EntityControllerBase::EntityControllerBase;
  // NotSupportedException for a record of another kind.
  virtual rt::Ref<RunningTask> CreateTask(const Conf& conf, const Result& result) = 0;
  // Is called when the new progress counts as running, so that what it sets off can cancel it.
  virtual void Start(const Conf& conf) = 0;
  void OnDispose() override;

  template <class TConf>
  static rt::Ref<TConf> EnsureConf(const Conf& conf) {
    rt::Ref<TConf> typed = rt::Cast<TConf>(conf);
    if (typed.IsNull()) throw rt::NotSupportedException("progressConf");
    return typed;
  }

 private:
  struct Running {
    Conf conf;
    Result result;
    rt::Ref<RunningTask> task;
  };
  rt::Ref<RunningTask> Find(const Conf& conf) const;
  std::vector<Running> _runningTasks;
};

// Waits for the craft time on the entity's clock, which has to be above 0: ArgumentException.
class CommonActionsCraftProgressController : public CraftProgressControllerBase {
  RT_OBJECT(CommonActionsCraftProgressController)
  explicit CommonActionsCraftProgressController(const rt::Ref<SWEntity>& entity)
      : CraftProgressControllerBase(entity) {}

 protected:
  rt::Ref<RunningTask> CreateTask(const Conf& conf, const Result& result) override;
  void Start(const Conf& conf) override;
};

class CommonActionsCraftProgressConf : public CraftProgressConfBase<CommonActionsCraftProgressController> {
  RT_OBJECT(CommonActionsCraftProgressConf)
  using Actions = RecordList<rt::Ref<IEntityActionConf>>;
  Actions actionsOnStart = Actions::value_type();
  // They run however the progress ends; with `customCancelActions`, only when it ends well, and otherwise
  // `actionsOnCancelled` do.
  Actions actionsOnEnd = Actions::value_type();
  bool customCancelActions = false;
  Actions actionsOnCancelled = Actions::value_type();
};

// Runs a logic unit, which decides how long the craft takes: it ends well when the unit stops. A cancelled craft leaves
// its unit running, and the end of that run is the end of the next craft too, unless the unit begins afresh for each.
class LogicUnitCraftProgressController : public CraftProgressControllerBase {
  RT_OBJECT(LogicUnitCraftProgressController)
  explicit LogicUnitCraftProgressController(const rt::Ref<SWEntity>& entity) : CraftProgressControllerBase(entity) {}

 protected:
  // ArgumentException without a logic unit.
  rt::Ref<RunningTask> CreateTask(const Conf& conf, const Result& result) override;
  void Start(const Conf& conf) override;

 private:
  struct UnitTask {
    std::string unitId;
    rt::Ref<Quillfox::BaseLogicContainer> container;
    rt::Ref<RunningTaskManual> task;
    bool hasUnitStopped = false;
    bool isHidden = false;  // its container was hidden while the unit ran, and has paused it
  };
  void OnShown();
  void OnStateChange(const Quillfox::SignalTopicInfo& topic, const Quillfox::LogicUnitStateChangeSignal& signal);
  std::vector<UnitTask> _tasks;
};

class LogicUnitCraftProgressConf : public CraftProgressConfBase<LogicUnitCraftProgressController> {
  RT_OBJECT(LogicUnitCraftProgressConf)
  rt::Ref<Quillfox::BaseLogicContainer> logicContainer;
  // For games; the world does not use them.
  RecordText craftTimeProperty, craftStateProperty, craftProgressProperty;
};

// Hosts a logic unit together with its blackboard, for games that craft by themselves. A progress can't use it.
class CraftLogicUnitContainer : public Quillfox::NonStandardLogicUnitContainer,
                                public virtual Quillfox::IBlackboardContainer {
  RT_OBJECT(CraftLogicUnitContainer)
  rt::Ref<Quillfox::IBasicLogicUnit> GetLogicUnit() const override { return _logicUnit; }
  rt::Ref<Quillfox::Blackboard> GetBlackboard() const override { return _blackboard; }

 protected:
  void OnInitializeContent(const Quillfox::InitializeContext& ctx, bool onlyEssentials) override;
  void OnRelease() override;

 private:
  rt::Ref<Quillfox::Blackboard> _blackboard;
  rt::Ref<Quillfox::SimpleLogicUnit> _logicUnit = rt::New<Quillfox::SimpleLogicUnit>();
};

}  // namespace Kestrum::Nimbo::SimWorld::Crafting
