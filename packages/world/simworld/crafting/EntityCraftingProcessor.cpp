/*
 * Starts, cancels and queries the craft workflows listed in an entity's configuration. TryCraft
 * finds the workflow by name, looks up the unit for its class, checks the condition and hands
 * over. The unit works out the result, then presents it at once or gives the progress controller a
 * callback that does so later. Whether a craft runs is known to the progress controllers alone, so
 * cancelling and the IsCrafting queries go through them, and a workflow without progress can be
 * neither cancelled nor found running.
 */
#include "world/simworld/crafting/EntityCraftingProcessor.h"

#include "world/simworld/SimWorldMan.h"
#include "world/simworld/entity/SWEntity.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(IEntityCraftingProcessUnit);
RT_CLASS(Crafting::EntityCraftingProcessor,
         RT_BASES(BaseCentralProcessor<Crafting::EntityCraftingProcessor, IEntityCraftingProcessUnit>));
RT_CLASS(Crafting::CompositeRecipeCraftingPU, RT_BASES(IEntityCraftingProcessUnit));

}  // namespace Kestrum::Nimbo::SimWorld

namespace Kestrum::Nimbo::SimWorld::Crafting {
namespace {

using Workflows = std::vector<rt::Ref<ICraftWorkflowData>>;

Plainkit::Logger& Log() { return *SimWorldMan::GetLogger(); }

// Returns a copy, since a craft may change anything. Absent for an entity that does not craft.
std::optional<Workflows> WorkflowsOf(const rt::Ref<SWEntity>& entity) {
  const auto conf = entity->entityConf ? entity->entityConf->GetSection<EntityCraftingConf>() : nullptr;
  // An absent list and an empty one stay distinct here; Find relies on that to decide whether to
  // log.
  return conf ? conf->workflows : std::nullopt;
}

// Returns none for an entity that does not craft, and for an unknown name, which is logged.
rt::Ref<ICraftWorkflowData> Find(const rt::Ref<SWEntity>& entity, const std::string& name) {
  const std::optional<Workflows> workflows = WorkflowsOf(entity);
  for (const rt::Ref<ICraftWorkflowData>& workflow : OrEmpty(workflows))
    if (!workflow.IsNull() && workflow->GetName() == name) return workflow;
  // Holds for an empty list too: an entity with a crafting section and no workflows logs the
  // error, while one without the section stays silent.
  if (workflows) Log().Error(entity, "找不到名为\"{0}\"的craft workflow", name);
  return nullptr;
}

// Gives null for an absent progress and also for a controller of another class. Callers treat both
// as having no progress, so TryCraft presents the result at once.
rt::Ref<CraftProgressControllerBase> ControllerOf(const rt::Ref<ICraftProgressConf>& progress) {
  return progress.IsNull() ? nullptr : rt::Cast<CraftProgressControllerBase>(progress->GetController());
}

void Require(const rt::Ref<SWEntity>& entity) {
  if (!Plainkit::IsValid(entity)) throw rt::ArgumentNullException("ent");
}

}  // namespace

EntityCraftingProcessor::EntityCraftingProcessor() {
  // One unit serves all workflows of this class, so it must keep no state of a single craft; what
  // a craft needs travels in the arguments and the callback.
  InstallUnit<CompositeRecipeCraftWorkflowConf>(rt::New<CompositeRecipeCraftingPU>());
}

void EntityCraftingProcessor::TryCraft(rt::Ref<SWEntity> ent, const std::string& workflowName) {
  Require(ent);
  // The copy keeps the name intact for the later log lines, even if the caller's string changes
  // during the condition check.
  const std::string name = workflowName;
  Log().Debug(ent, "entity:{0}, 准备开始合成流程: {1}", ent->GetName(), name);
  // Stops only for a running progress that shares itself with all workflows. A second start of the
  // same workflow without that flag gets past here and is caught by the unit.
  if (EntityCraftingExtensions::IsCrafting(ent)) return Log().Info(ent, "有其他workflow正在合成，且被进度被独占。");
  const rt::Ref<ICraftWorkflowData> workflow = Find(ent, name);
  if (workflow.IsNull()) return;
  // Takes the class of the object rather than the interface, since units are installed per
  // workflow class.
  const rt::Type& type = workflow->AsObject().GetType();
  const rt::Ref<IEntityCraftingProcessUnit> unit = FindUnit(type);
  if (unit.IsNull()) return Log().Error(ent, "找不到\"{0}\"匹配的ProcessUnit", std::string(type.GetFullName()));
  // Looked at after the unit, so a missing unit is reported even where the condition would fail.
  // No condition counts as passed.
  const rt::Ref<IEntityCondition> condition = workflow->GetCondition();
  if (!condition.IsNull() && !condition->Check(ent))
    return Log().Info(ent, "\"{0}\"的craft workflow的条件判断未通过", name);
  unit->TryCraft(ent, workflow);
}

void EntityCraftingProcessor::TryCancel(rt::Ref<SWEntity> ent, const std::string& workflowName) {
  Require(ent);
  Log().Debug(ent, "entity:{0}, 准备取消合成流程: {1}", ent->GetName(), workflowName);
  if (const rt::Ref<ICraftWorkflowData> workflow = Find(ent, workflowName)) TryCancel(workflow);
}

// The workflow must not be null; both callers check that first.
void EntityCraftingProcessor::TryCancel(const rt::Ref<ICraftWorkflowData>& workflow) {
  const rt::Ref<ICraftProgressConf> progress = workflow->GetProgress();
  const auto controller = ControllerOf(progress);
  if (!controller) return;
  // Fetched before the cancel, so the log line has its entity whatever the cancel does to the
  // controller.
  const rt::Ref<SWEntity> entity = controller->GetOwnerEntity();
  if (controller->Cancel(progress)) Log().Info(entity, "合成\"{0}\"已取消", OrEmpty(workflow->GetName()));
}

void EntityCraftingProcessor::TryCancelAll(rt::Ref<SWEntity> ent) {
  Require(ent);
  Log().Debug(ent, "entity:{0}, 准备取消所有合成流程", ent->GetName());
  const std::optional<Workflows> workflows = WorkflowsOf(ent);
  for (const rt::Ref<ICraftWorkflowData>& workflow : OrEmpty(workflows))
    if (!workflow.IsNull()) TryCancel(workflow);
}

void CompositeRecipeCraftingPU::TryCraft(rt::Ref<SWEntity> entity, rt::Ref<ICraftWorkflowData> workflowData) {
  const auto workflow = rt::Cast<CompositeRecipeCraftWorkflowConf>(workflowData);
  if (workflow.IsNull()) throw rt::NotSupportedException("workflowData");
  // Comes before the running check, so an error from a recipe reaches the caller even while this
  // workflow is running.
  const rt::Ref<CommonRecipeCraftResult> result = workflow->_coreLogic->GetResult(entity);
  const rt::Ref<ICraftProgressConf> progress = workflow->GetProgress();
  const auto controller = ControllerOf(progress);
  // Tested before the empty result, so a repeated start is logged as already running and not as a
  // failed craft.
  if (controller && controller->CheckIsRunning(progress)) return Log().Info(entity, "{0}当前正在合成中..", entity);
  if (!result) return Log().Info(entity, "{0}合成不成功", entity);
  if (!controller) return PresentResult(entity, workflow, result);

  // The callback can run after this call has returned. It therefore copies references to the unit,
  // entity, workflow and result, where a plain `this` would not keep the unit alive.
  const rt::Ref self(this);
  controller->BeginProgress(progress, result, [=] { self->PresentResult(entity, workflow, result); });
}

void CompositeRecipeCraftingPU::PresentResult(const rt::Ref<SWEntity>& entity,
                                              const rt::Ref<CompositeRecipeCraftWorkflowConf>& workflow,
                                              const rt::Ref<CommonRecipeCraftResult>& result) {
  // Without this record the craft ends here and its result is dropped, even after a full progress.
  if (!workflow->_resultPresentConf)
    return Log().Error(entity, "ent：{0}的workflow对象：{1}没有设置ResultPresenter实例", entity,
                       std::string(workflow->GetType().GetFullName()));
  // Looked up only now, so the controller has to be on the entity when the progress ends, not just
  // when it starts.
  const auto controller = entity->GetController<CompositeCraftResultPresentController>();
  if (!controller) return Log().Error(entity, "ent：{0}无法找到{1}", entity, "CompositeCraftResultPresentController");
  controller->Present(workflow->_resultPresentConf, result);
}

void EntityCraftingExtensions::CancelCraftsOf(const rt::Ref<SWEntity>& entity, const rt::Ref<SWEntity>& ingredient) {
  // Only the entity is checked. The ingredient must not be null, as its instance id is read for
  // each workflow that has a controller.
  if (!Plainkit::IsValid(entity)) return;
  const std::optional<Workflows> workflows = WorkflowsOf(entity);
  for (const rt::Ref<ICraftWorkflowData>& workflow : OrEmpty(workflows))
    if (const auto controller = workflow.IsNull() ? nullptr : ControllerOf(workflow->GetProgress()))
      controller->CancelCraftsOf(ingredient->GetInstanceId());
}

bool EntityCraftingExtensions::IsCrafting(const rt::Ref<SWEntity>& entity) {
  if (!Plainkit::IsValid(entity)) return false;
  const std::optional<Workflows> workflows = WorkflowsOf(entity);
  return std::ranges::any_of(OrEmpty(workflows), [&](const rt::Ref<ICraftWorkflowData>& workflow) {
    const rt::Ref<ICraftProgressConf> progress = workflow.IsNull() ? nullptr : workflow->GetProgress();
    // Running alone is not enough. If "bake" runs without the share flag, this stays false and
    // another workflow may start; with the flag it is true and TryCraft refuses any.
    return !progress.IsNull() && progress->GetShareAllProgress() && IsCrafting(entity, progress);
  });
}

bool EntityCraftingExtensions::IsCrafting(const rt::Ref<SWEntity>& entity,
                                          const rt::Ref<ICraftWorkflowData>& workflow) {
  return !workflow.IsNull() && IsCrafting(entity, workflow->GetProgress());
}

bool EntityCraftingExtensions::IsCrafting(const rt::Ref<SWEntity>& entity,
                                          const rt::Ref<ICraftProgressConf>& progress) {
  // The other two overloads end here. The entity serves only as a validity check; the controller
  // comes from the progress record.
  const auto controller = Plainkit::IsValid(entity) ? ControllerOf(progress) : nullptr;
  return controller && controller->CheckIsRunning(progress);
}

}  // namespace Kestrum::Nimbo::SimWorld::Crafting
