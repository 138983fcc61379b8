#pragma once
#include <optional>

#include "engine/core/Enum.h"
#include "engine/tasks/Pools.h"
#include "engine/tasks/Task.h"
#include "scripting/quilox/lib/logics/InstructionsRunner.h"
#include "world/simworld/Fwd.h"

namespace Kestrum::Nimbo::SimWorld {

// Something that an entity is busy with for a while. It ends once, with a reason, and then calls those who wait for it.
//
//   auto task = rt::New<RunningTaskCodeTimer>("wait", entity, 2);
//   task->AddFinishCallback({rt::WeakRef(this), &Fish::Dive}, RunningTask::CallbackPolicy::OnSucess);
//   RunningTaskExtensions::AddRunningTask(entity, task);
class RunningTask : public rt::Object {
  RT_OBJECT(RunningTask)
  enum class FinishReason { Success = 0, ErrorEncountered = 1, Cancelled = 2 };
  RT_NESTED_ENUM(FinishReason, Success, ErrorEncountered, Cancelled)
  // Flags: for which reasons a callback is called.
  enum class CallbackPolicy { None = 0, OnSucess = 1, OnError = 2, OnCancelled = 4, All = 65535 };
  RT_NESTED_ENUM(CallbackPolicy, None, OnSucess, OnError, OnCancelled, All)
  friend constexpr CallbackPolicy operator|(CallbackPolicy a, CallbackPolicy b) {
    return CallbackPolicy(int(a) | int(b));
  }
  // What becomes of a running task when one of the same name is added. With Empty it goes on, and the new one is
  // cancelled.
  enum class AddPolicy { Empty = 0, OverrideSameName = 1 };
  RT_NESTED_ENUM(AddPolicy, Empty, OverrideSameName)

  const RecordText& GetName() const { return _name; }
  bool GetIsFinished() const { return _isFinished; }
  // On a finished task the action runs at once, whatever the policy. Its errors are logged.
  void AddFinishCallback(rt::Action<> action, CallbackPolicy policy);
  void Cancel() { Finish(FinishReason::Cancelled); }
  // Ends it at once, as if it had come to its end.
  void Complete() { Finish(FinishReason::Success); }

 protected:
  explicit RunningTask(RecordText name) : _name(std::move(name)) {}
  // Only the first call does anything. What OnFinish throws leaves the task finished, and its callbacks uncalled.
  void Finish(FinishReason reason);
  // Logs the error and finishes.
  void Error(const std::string& message);
  void Error(const std::exception_ptr& exception);
  virtual void OnFinish(FinishReason reason) = 0;

 private:
  struct CallbackInfo {
    rt::Action<> callback;
    CallbackPolicy callbackPolicy;
  };
  void TryInvokeFinishCallback(FinishReason reason);

  const RecordText _name;
  std::optional<rt::PooledList<CallbackInfo>> _callbacks{std::in_place};  // until it is finished
  bool _isFinishing = false;
  bool _isFinished = false;
};

using rt::Exception;
RT_EXCEPTION(RunningTaskErrorException, Exception);

// Ends as the operation does.
class RunningTaskAsync : public RunningTask {
  RT_OBJECT(RunningTaskAsync)
  // `tokenSrc` may be missing. It is cancelled and disposed when the task finishes.
  RunningTaskAsync(RecordText name, const rt::Task<>& task, rt::Ref<rt::CancelSource> tokenSrc = nullptr);

 protected:
  void OnFinish(FinishReason reason) override;

 private:
  rt::Task<> Follow(rt::Task<> task);
  const rt::Ref<rt::CancelSource> _tokenSrc;
};

// Ends when so many seconds have passed on the entity's clock.
class RunningTaskCodeTimer : public RunningTask {
  RT_OBJECT(RunningTaskCodeTimer)
  RunningTaskCodeTimer(RecordText name, const rt::Ref<SWEntity>& ent, float timeout);

 protected:
  void OnFinish(FinishReason reason) override;

 private:
  void OnTimeout() { Finish(FinishReason::Success); }
  const rt::WeakRef<SWEntity> _ent;
  int _timer = 0;
};

// Ends with the run of an instruction, and stops it when it is cancelled.
class RunningTaskQuilox : public RunningTask {
  RT_OBJECT(RunningTaskQuilox)
  RunningTaskQuilox(RecordText name, rt::Ref<::Quillfox::Lib::InstructionRunTracker> tracker);

 protected:
  void OnFinish(FinishReason reason) override;

 private:
  const rt::Ref<::Quillfox::Lib::InstructionRunTracker> _tracker;
};

// Ends when it is told to.
class RunningTaskManual : public RunningTask {
  RT_OBJECT(RunningTaskManual)
  explicit RunningTaskManual(RecordText name) : RunningTask(std::move(name)) {}
  void ManualFinish(FinishReason reason) { Finish(reason); }

 protected:
  void OnFinish(FinishReason) override {}
};

}  // namespace Kestrum::Nimbo::SimWorld
