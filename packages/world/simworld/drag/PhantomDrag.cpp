/*
 * Shows the phantom at the place where the drag began, moves it with each update while the drag
 * lasts, and puts it away when the result comes. A drag that is reset sends a visible phantom back
 * to its start and hides it on arrival; other results hide it at once. That flight is kept in a
 * field, since it can outlast the drag and run into the next one.
 */
#include "world/simworld/drag/PhantomDrag.h"

#include "saving/stowbin-hybrid/Marks.h"
#include "world/simworld/SimWorldUtil.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/running-tasks/RunningTaskMan.h"
#include "world/simworld/settings/PhysicsSettings.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(PhantomDragController, RT_BASES(EntityDragControllerBase));
RT_CLASS(PhantomDragConf, RT_BASES(EntityDragConfBase), STOWBIN_RECORD, STOWBIN_TAG(EntityMoveConf, 2));

void PhantomDragController::OnSelfInitialized() {
  EntityDragControllerBase::OnSelfInitialized();
  _phantomCtrl = GetOwnerEntity()->GetController<EntityPhantomControllerBase>();
  if (!_phantomCtrl) throw rt::NullReferenceException("无法获取EntityPhantomControllerBase");
}

void PhantomDragController::BeginDrag(const Data& data) {
  if (!GetOwnerEntity()) return;
  // The last phantom may still be on its way back, and would hide this one when it arrives.
  if (_flight) std::exchange(_flight, nullptr)->Cancel();
  StartDrag(data);
  RunActions(GetOwnerEntity(), _dragConf->onDragStart);
  // If no drag is in progress after the start actions, the phantom stays hidden.
  if (!GetIsDragging()) return;
  _phantomTrans = _phantomCtrl->Show();
  if (!_phantomTrans) return;
  _phantomTrans->SetPosition(_originPos);
  const rt::Ref<PhysicsSettings> settings = PhysicsSettings::GetCurrent();
  // Only the root's layer is compared, so a phantom whose root is already there skips the walk
  // through its children.
  if (_phantomTrans->GetSceneObject()->GetLayer() != settings->layerIgnoreRaycast)
    SimWorldUtil::TransformSetLayer(_phantomTrans, settings->layerIgnoreRaycast, settings->depthOfSetLayer);
}

void PhantomDragController::Update(::Quillfox::TimeSession) {
  if (GetIsDragging() && _phantomTrans) _phantomTrans->SetPosition(Approach(_phantomTrans->GetPosition()));
}

void PhantomDragController::OnDragResult(EntityDragResult result, const EntityDropContext& ctx, const rt::RayHit&) {
  if (result != EntityDragResult::Reset || !_phantomTrans || !_phantomTrans->GetSceneObject()->GetActiveInHierarchy())
    return _phantomCtrl->Hide();
  FlyBack(ctx.Entity);
}

void PhantomDragController::FlyBack(const rt::Ref<SWEntity>& entity) {
  constexpr float kDuration = 0.15f;
  _flight = EntityExtensions::MoveInTime(_phantomTrans, _originPos, kDuration);
  // The weak reference lets the controller go while the phantom is still in flight.
  _flight->AddFinishCallback({rt::WeakRef(_phantomCtrl), &EntityPhantomControllerBase::Hide},
                             RunningTask::CallbackPolicy::All);
  RunningTaskExtensions::AddRunningTask(entity, _flight, RunningTask::AddPolicy::OverrideSameName);
}

}  // namespace Kestrum::Nimbo::SimWorld
