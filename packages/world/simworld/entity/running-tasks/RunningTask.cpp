/*
 * Lets a piece of work end once and tells the callbacks why it ended. The subclasses for a
 * coroutine, a timer and a tracker tie themselves to their source when they are made. Finish first
 * calls OnFinish, where a subclass stops or releases its source, and then the callbacks that want
 * the reason. If the source answers the stop by calling Finish again, that call does nothing.
 */
#include "world/simworld/entity/running-tasks/RunningTask.h"

#include "engine/core/Describe.h"
#include "foundation/plainkit/CancellationTokenSourceExtensions.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/internal/WorldLog.h"
#include "world/simworld/time-zone/TimeZoneMember.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(RunningTask);
RT_CLASS(RunningTaskAsync, RT_BASES(RunningTask));
RT_CLASS(RunningTaskCodeTimer, RT_BASES(RunningTask));
RT_CLASS(RunningTaskQuilox, RT_BASES(RunningTask));
RT_CLASS(RunningTaskManual, RT_BASES(RunningTask));

void RunningTask::AddFinishCallback(rt::Action<> action, CallbackPolicy policy) {
  if (!action) return;
  // When the task is over the action runs at once, whatever its policy says. While the task is
  // finishing it still joins the list, and the loop in TryInvokeFinishCallback reaches it.
  if (_isFinished)
    LogFailure(action);
  else
    (*_callbacks)->push_back({std::move(action), policy});
}

void RunningTask::Finish(FinishReason reason) {
  if (_isFinished || _isFinishing) return;
  // A callback may drop the last outside reference. This one is declared before end and so
  // outlives it, which lets the destructor of End still use the task.
  const rt::Ref<RunningTask> self(this);
  _isFinishing = true;
  // The destructor closes the task even if OnFinish throws. It sets _isFinished before it drops
  // the list, because AddFinishCallback uses the list until then.
  struct End {
    RunningTask& task;
    ~End() {
      task._isFinishing = false;
      task._isFinished = true;
      task._callbacks.reset();
    }
  } end{*this};
  OnFinish(reason);
  TryInvokeFinishCallback(reason);
}

void RunningTask::TryInvokeFinishCallback(FinishReason reason) {
  // A callback may add others.
  for (size_t i = 0; i < (*_callbacks)->size(); ++i) {
    // A copy, because a callback that adds another can make the vector move its elements.
    const CallbackInfo info = (**_callbacks)[i];
    // The policy holds one bit for each reason: a reason with the value 2 is tested with the mask
    // 4.
    if (int(info.callbackPolicy) & (1 << int(reason))) LogFailure(info.callback);
  }
}

void RunningTask::Error(const std::string& message) {
  Error(std::make_exception_ptr(RunningTaskErrorException(message)));
}

void RunningTask::Error(const std::exception_ptr& exception) {
  // The exception is logged even where the task is over already and Finish does nothing.
  GetWorldLogger()->Exception(exception);
  Finish(FinishReason::ErrorEncountered);
}

RunningTaskAsync::RunningTaskAsync(RecordText name, const rt::Task<>& task, rt::Ref<rt::CancelSource> tokenSrc)
    : RunningTask(std::move(name)), _tokenSrc(std::move(tokenSrc)) {
  if (!task) throw rt::ArgumentNullException("task");
  Follow(task).Forget();
}

rt::Task<> RunningTaskAsync::Follow(rt::Task<> task) {
  co_await task.End();
  const std::exception_ptr error = task.GetError();
  if (!error)
    Finish(FinishReason::Success);
  else if (rt::IsError<rt::OperationCanceledException>(error))
    Finish(FinishReason::Cancelled);
  else
    Error(error);
}

void RunningTaskAsync::OnFinish(FinishReason) { Plainkit::Terminate(_tokenSrc); }

RunningTaskCodeTimer::RunningTaskCodeTimer(RecordText name, const rt::Ref<SWEntity>& ent, float timeout)
    : RunningTask(std::move(name)), _ent(ent) {
  if (!ent) throw rt::ArgumentNullException("ent");
  _timer = ent->GetTimeZone()->AddTimeout(timeout, {this, &RunningTaskCodeTimer::OnTimeout});
}

void RunningTaskCodeTimer::OnFinish(FinishReason reason) {
  if (reason == FinishReason::Success) return;
  // The task does not keep its entity alive, so there may be no clock left to take the timer from.
  const rt::Ref<SWEntity> ent = _ent.Lock();
  const rt::Ref<TimeZoneMember> clock = ent ? ent->GetTimeZone() : nullptr;
  // An entity that is just being released has none any more.
  if (clock) clock->RemoveTimer(_timer);
}

RunningTaskQuilox::RunningTaskQuilox(RecordText name, rt::Ref<::Quillfox::Lib::InstructionRunTracker> tracker)
    : RunningTask(std::move(name)), _tracker(std::move(tracker)) {
  using enum ::Quillfox::Lib::InstructionRunTracker::CompleteType;
  if (_tracker.IsNull()) throw rt::ArgumentNullException("tracker");
  // A run that is over calls nobody any more.
  if (_tracker->GetCompleted()) {
    // Nobody can have added a callback during construction; one that is added later runs at once.
    Finish(FinishReason::Success);
    return;
  }
  // The callbacks hold the task, so it lives as long as the tracker keeps them, even without other
  // references.
  const rt::Ref<RunningTaskQuilox> self(this);
  _tracker->AddCompleteCallback([self] { self->Finish(FinishReason::Success); }, Success);
  _tracker->AddCompleteCallback([self] { self->Finish(FinishReason::ErrorEncountered); }, Failure);
  _tracker->AddCompleteCallback([self] { self->Finish(FinishReason::Cancelled); }, Cancelled);
}

void RunningTaskQuilox::OnFinish(FinishReason) {
  // The tracker reports the stop as a cancellation, which finds the task finishing already.
  if (!_tracker->GetCompleted()) _tracker->Stop();
}

}  // namespace Kestrum::Nimbo::SimWorld
