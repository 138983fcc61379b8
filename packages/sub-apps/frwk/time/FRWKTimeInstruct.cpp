/*
 * Passes the engine's frame, physics step and late frame on to a root time node, the last two only
 * while something in its tree awaits that phase.
 */
#include "sub-apps/frwk/time/FRWKTimeInstruct.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Time.h"

namespace Ferrowick {

void FRWKTimeInstruct::OnFrame() { _time->Operate(OperateType::Frame, rt::Time::GetDeltaTime()); }

void FRWKTimeInstruct::OnPhysicsStep() {
  if (_time->GetFixedUpdateEnabled()) _time->Operate(OperateType::FixedFrame, rt::Time::GetPhysicsStep());
}

void FRWKTimeInstruct::OnLateFrame() {
  if (_time->GetLateUpdateEnabled()) _time->Operate(OperateType::LateFrame, rt::Time::GetDeltaTime());
}

RT_CLASS(FRWKTimeInstruct, RT_BASES(rt::Behaviour));

}  // namespace Ferrowick
