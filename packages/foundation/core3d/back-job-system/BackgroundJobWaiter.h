/*
 * Declares the waiter that a job awaits and BackgroundJobs queues, with a task source behind it.
 * BackgroundJobs calls SetComplete when a frame has room and CheckTimeout on those still waiting,
 * and drops a waiter once its task has ended.
 */
#pragma once
#include <limits>

#include "engine/tasks/CancelToken.h"
#include "engine/tasks/TaskSource.h"

namespace Kestrum::Zaziv::Core3D {

// A place in the queue of BackgroundJobs. The job awaits it and does its work when it goes on.
class IBackgroundJobWaiter : public rt::Interface {
 public:
  RT_INTERFACE(IBackgroundJobWaiter)
  virtual const std::string& GetId() const = 0;
  // Read when the waiter is sorted into the queue, so it must stay the same while it waits there.
  virtual int GetPriority() const = 0;
  virtual const rt::CancelToken& GetToken() const = 0;
  virtual rt::Task<bool> GetTask() const = 0;
  // Ends the task when its time is up.
  virtual void CheckTimeout() = 0;
  // BackgroundJobs reads the clock right after this call to charge the job's work to the frame.
  virtual void SetComplete() = 0;
  virtual void SetFailed(std::exception_ptr ex) = 0;
};

class BackgroundJobTimeoutException : public rt::Exception {
 public:
  std::string_view GetTypeName() const override { return "BackgroundJobTimeoutException"; }
};

class BackgroundJobWaiter : public rt::Object, public IBackgroundJobWaiter {
  RT_OBJECT(BackgroundJobWaiter)
  struct Options {
    // Infinity is later than any clock reading, so by default CheckTimeout does nothing and
    // throwOnTimeout has no effect.
    double expireTime = std::numeric_limits<double>::infinity();  // of rt::Time::GetAwakeTime
    int priority = 0;
    bool throwOnTimeout = false;
  };
  BackgroundJobWaiter() : BackgroundJobWaiter(Options(), {}) {}
  BackgroundJobWaiter(Options options, rt::CancelToken token);
  BackgroundJobWaiter(float timeout, int priority, rt::CancelToken token);

  const std::string& GetId() const override { return _id; }
  int GetPriority() const override { return OptionsData.priority; }
  const rt::CancelToken& GetToken() const override { return _token; }
  rt::Task<bool> GetTask() const override { return _tcs.GetTask(); }
  void CheckTimeout() override;
  void SetComplete() override;
  void SetFailed(std::exception_ptr ex) override;

  const Options OptionsData;

 private:
  // Shared by all waiters and counted without a lock, so they must be made on one thread.
  static inline int64_t _guid = 0;
  const std::string _id;
  const rt::CancelToken _token;
  rt::TaskSource<bool> _tcs;
  rt::CancelRegistration _registration;
};

}  // namespace Kestrum::Zaziv::Core3D
