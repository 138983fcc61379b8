/*
 * Implements what an entity offers to interactors, and the numbers by which interactors are known.
 * The controller takes its interactions from the entity's PossibleInteractionsGroupConf and
 * registers their display, if there is one, with the InteractionsDisplayProcessor, which later
 * answers CheckVisibility. Listing and activating are separate paths over the same interactions:
 * GetPossibleInteractions filters them by their conditions, while ActivateAction finds one by
 * name, checks its conditions anew and hands its actions to the EntityActionProcessor. Visibility
 * plays no part in either, so callers ask for it themselves.
 */
#include "world/simworld/automations/Interactions.h"

#include "engine/core/StateReset.h"
#include "world/simworld/automations/EntityActionProcessor.h"
#include "world/simworld/automations/InteractionProcessors.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/internal/WorldLog.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(InteractorStore, RT_BASES(IEntityConfSection), STOWBIN_RECORD, STOWBIN_TAG(IEntityConfSection, 7),
         STOWBIN_FIELD(0, isPlayer), STOWBIN_FIELD(1, _useDynamicId), STOWBIN_FIELD(2, _id));
RT_CLASS(IInteractorSelector, RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(PlayerSelector, RT_BASES(IInteractorSelector), STOWBIN_RECORD, STOWBIN_TAG(IInteractorSelector, 0),
         STOWBIN_FIELD(0, anyPlayer));
RT_CLASS(AdvanceInteractorSelector, RT_BASES(IInteractorSelector), STOWBIN_RECORD, STOWBIN_TAG(IInteractorSelector, 1),
         STOWBIN_FIELD(0, playerOnly), STOWBIN_FIELD(1, selectMode), STOWBIN_FIELD(2, specifyId));
RT_CLASS(InteractionDisplayBase, RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute),
         STOWBIN_FIELD(0, onActions).With(Stowbin::Array), STOWBIN_FIELD(1, offActions).With(Stowbin::Array));
RT_CLASS(AlwaysOnInteractionDisplay, RT_BASES(InteractionDisplayBase), STOWBIN_RECORD,
         STOWBIN_TAG(InteractionDisplayBase, 0));
RT_CLASS(RangeInteractionDisplay, RT_BASES(InteractionDisplayBase), STOWBIN_RECORD,
         STOWBIN_TAG(InteractionDisplayBase, 1), STOWBIN_FIELD(11, selector), STOWBIN_FIELD(12, radius));
RT_CLASS(PossibleInteraction, STOWBIN_RECORD, STOWBIN_FIELD(0, name), STOWBIN_FIELD(1, metadata),
         STOWBIN_FIELD(2, selfCondition), STOWBIN_FIELD(3, interactorCondition),
         STOWBIN_FIELD(4, actions).With(Stowbin::Array));
RT_CLASS(PossibleInteractionsController, RT_BASES(EntityControllerBase));
RT_CLASS(PossibleInteractionsGroupConf, RT_BASES(IEntityConfSection, ICreateEntityController), STOWBIN_RECORD,
         STOWBIN_TAG(IEntityConfSection, 10), STOWBIN_FIELD(0, interactions).With(Stowbin::Array),
         STOWBIN_FIELD(1, display));

namespace {

// Holds the number drawn last. It starts at 255 and is raised before use, so the first draw gives
// 256, the lowest number that IsDynamicId accepts.
int32_t dynamicIdSeed = InteractorStore::kMaxFixedId;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { dynamicIdSeed = InteractorStore::kMaxFixedId; });

}  // namespace

// The destructor is pure virtual to keep the class abstract, but it still needs a body because the
// destructors of derived classes call it.
InteractionDisplayBase::~InteractionDisplayBase() = default;

int32_t InteractorStore::GenerateDynamicId() { return ++dynamicIdSeed; }

// Draws at most once: a dynamic interactor whose _id is still 0 gets, say, 256, and later calls
// return 256 because it already counts as dynamic. A number given through SetDynamicId before the
// first call is kept in the same way. Fixed numbers are returned as they are.
int32_t InteractorStore::GetId() {
  if (_useDynamicId && !IsDynamicId(_id)) _id = GenerateDynamicId();
  return _id;
}

void InteractorStore::SetDynamicId(int32_t id) {
  if (!_useDynamicId) throw rt::NotSupportedException("不是动态交互者，无法设置动态id");
  // The limit itself is refused: 255 throws, 256 is accepted.
  if (!IsDynamicId(id)) throw rt::ArgumentException(fmt::format("动态id的值不能小于等于{}", kMaxFixedId));
  _id = id;
}

// A missing condition counts as met. The interactor's condition is checked only after the entity's
// own has passed.
bool PossibleInteraction::IsPossible(const rt::Ref<SWEntity>& entity, const rt::Ref<SWEntity>& interactor) const {
  return (!selfCondition || selfCondition->Check(entity)) &&
         (!interactorCondition || interactorCondition->Check(interactor));
}

PossibleInteractionsController::PossibleInteractionsController(rt::Ref<SWEntity> entity)
    : EntityControllerBase(entity), _piGrpConf(entity->entityConf->GetSection<PossibleInteractionsGroupConf>()) {
  if (!_piGrpConf)
    throw rt::NullReferenceException(
        fmt::format("cannot found PossibleInteractionsGroupConf in entity:{}", entity->GetInstanceId()));
  if (_piGrpConf->display) InteractionsDisplayProcessor::GetInstance()->Register(entity, _piGrpConf->display);
}

void PossibleInteractionsController::OnDispose() {
  // The processor may already be gone when the controller is disposed, so this asks for it without
  // requiring it, unlike the constructor.
  if (auto processor = InteractionsDisplayProcessor::GetInstanceMaybe())
    processor->Unregister(GetOwnerEntity(), _piGrpConf->display);
  EntityControllerBase::OnDispose();
}

void PossibleInteractionsController::ActivateAction(rt::Ref<SWEntity> interactor, const std::string& name) {
  // Keeps the controller alive until the call returns, even if the actions release the last other
  // reference to it.
  rt::Ref self(this);
  rt::Ref<SWEntity> entity = GetOwnerEntity();
  if (!entity) return;
  auto log = GetWorldLogger();
  for (const auto& interaction : OrEmpty(_piGrpConf->interactions)) {
    // The first interaction of this name settles the call. If one of its conditions fails, a later
    // one with the same name is not tried.
    if (!interaction || OrEmpty(interaction->name) != name) continue;
    // The conditions are checked one by one here, not through IsPossible, so that the log tells
    // which of them failed.
    if (interaction->selfCondition && !interaction->selfCondition->Check(entity))
      return log->Info("无法执行交互，自身条件判定不满足, entity:{0}", entity);
    if (interaction->interactorCondition && !interaction->interactorCondition->Check(interactor))
      return log->Info("无法执行交互，交互者条件判定不满足, entity:{0}", entity);
    return EntityActionProcessor::GetInstance()->Process(entity, interaction->actions);
  }
  log->Info(entity, "无法找到名为{0}的interaction, entity:{1}", name, entity);
}

std::vector<rt::Ref<PossibleInteraction>> PossibleInteractionsController::GetPossibleInteractions(
    const rt::Ref<SWEntity>& interactor) const {
  std::vector<rt::Ref<PossibleInteraction>> possible;
  // Keeps the order of the conf, and entries that are null are passed over.
  for (const auto& interaction : OrEmpty(_piGrpConf->interactions))
    if (interaction && interaction->IsPossible(GetOwnerEntity(), interactor)) possible.push_back(interaction);
  return possible;
}

int PossibleInteractionsController::GetPossibleInteractions(const rt::Ref<SWEntity>& interactor,
                                                            std::span<std::string> names) const {
  int count = 0;
  for (const auto& interaction : GetPossibleInteractions(interactor)) {
    // The names that fit are written before the throw: with three possible interactions and room
    // for two, both places are filled and the third name raises the exception. Places beyond the
    // returned count are left untouched.
    if (size_t(count) >= names.size()) throw rt::IndexOutOfRangeException();
    names[count++] = OrEmpty(interaction->name);
  }
  return count;
}

bool PossibleInteractionsController::CheckVisibility() const {
  return InteractionsDisplayProcessor::GetInstance()->CheckVisibility(GetOwnerEntity());
}

}  // namespace Kestrum::Nimbo::SimWorld
