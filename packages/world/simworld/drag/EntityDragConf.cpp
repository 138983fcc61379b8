#include "world/simworld/drag/EntityDragConf.h"

#include "saving/stowbin-hybrid/Marks.h"
#include "world/simworld/drag/DragKinds.h"
#include "world/simworld/drag/EntityDragController.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/SWEntity.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(IDragPositionCalculator, RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(IDragPositionLimit, RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(IDragReleaseHandler, RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(IDragResultHandler, RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(EntityDragConfBase, RT_BASES(EntityMoveConf), STOWBIN_FIELD(0, dragPosCalcaulator),
         STOWBIN_FIELD(1, dragPosLimiter), STOWBIN_FIELD(2, pivotOffset), STOWBIN_FIELD(3, keepMouseOffset),
         STOWBIN_FIELD(4, onDragStart), STOWBIN_FIELD(5, onDragEnd), STOWBIN_FIELD(6, releasable),
         STOWBIN_FIELD(7, dragReleaseHandler), STOWBIN_FIELD(8, dragResultHandler));
RT_CLASS(EntityDragConf, RT_BASES(EntityDragConfBase), STOWBIN_RECORD, STOWBIN_TAG(EntityMoveConf, 0),
         RT_FIELD(resetPolicyOnDrag).With(rt::Serialized));

#define PIECES                                                                                                         \
  STOWBIN_FIELD(0, dragReleaseHandler), STOWBIN_FIELD(1, dragResultHandler), STOWBIN_FIELD(2, dragPositionCalculator), \
      STOWBIN_FIELD(3, dragPositionLimiter)
RT_CLASS(EntityDragSettingsConf, RT_BASES(IStageModuleConf), STOWBIN_RECORD, STOWBIN_TAG(IStageModuleConf, 0), PIECES);
RT_CLASS(EntityDragDefaultSettings, RT_BASES(Settings::ISettingsSection), STOWBIN_RECORD,
         STOWBIN_TAG(Settings::ISettingsSection, 1), PIECES);

namespace {

template <class T>
rt::Ref<T> Choose(const rt::Ref<T>& own, const rt::Ref<SWEntity>& ent, rt::Ref<T> DragPieces::*piece) {
  if (own) return own;
  const rt::Ref<SimWorldStage> stage = EntityExtensions::GetStage(ent);
  const auto ofStage = stage ? stage->GetConf<EntityDragSettingsConf>() : nullptr;
  if (ofStage && (*ofStage).*piece) return (*ofStage).*piece;
  return (*EntityDragDefaultSettings::GetCurrent()).*piece;
}

}  // namespace

const rt::Type& EntityDragConf::GetControllerType() const { return EntityDragController::StaticType(); }

rt::Ref<EntityControllerBase> EntityDragConf::Create(rt::Ref<SWEntity> entity) {
  return rt::New<EntityDragController>(entity);
}

DragPieces::DragPieces()
    : dragReleaseHandler(rt::New<DefaultDragReleaseHandler>()),
      dragResultHandler(rt::New<LifeLikeDragResultHandler>()),
      dragPositionCalculator(rt::New<DefaultDragCalculator>()) {}

rt::Ref<IDragReleaseHandler> EntityDragConfExtensions::ReleaseHandler(const rt::Ref<EntityDragConfBase>& conf,
                                                                      const rt::Ref<SWEntity>& ent) {
  return Choose(conf->dragReleaseHandler, ent, &DragPieces::dragReleaseHandler);
}
rt::Ref<IDragResultHandler> EntityDragConfExtensions::DragResultHandler(const rt::Ref<EntityDragConfBase>& conf,
                                                                        const rt::Ref<SWEntity>& ent) {
  return Choose(conf->dragResultHandler, ent, &DragPieces::dragResultHandler);
}
rt::Ref<IDragPositionCalculator> EntityDragConfExtensions::DragPositionCalculator(
    const rt::Ref<EntityDragConfBase>& conf, const rt::Ref<SWEntity>& ent) {
  return Choose(conf->dragPosCalcaulator, ent, &DragPieces::dragPositionCalculator);
}
rt::Ref<IDragPositionLimit> EntityDragConfExtensions::DragPositionLimiter(const rt::Ref<EntityDragConfBase>& conf,
                                                                          const rt::Ref<SWEntity>& ent) {
  return Choose(conf->dragPosLimiter, ent, &DragPieces::dragPositionLimiter);
}

}  // namespace Kestrum::Nimbo::SimWorld
