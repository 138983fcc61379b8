#pragma once
#include <functional>
#include <memory>
#include <span>

// Work that runs on all cores while the caller goes on. A job is a lambda, or a record with a method Execute; it is
// copied, starts as soon as its dependency has finished, and borrows its arrays until its handle is completed.
//
//   JobHandle squares = ScheduleParallel([=](int i) { values[i] *= values[i]; }, values.GetLength(), 64);
//   Schedule([=] { sum[0] = std::accumulate(values.begin(), values.end(), 0); }, squares).Complete();
//
// Any thread may schedule and complete, a job's body too.
namespace rt {

class Module;
namespace detail {
struct Job;
}

// Stands for a scheduled job and all that it depends on. The default one stands for nothing and is complete.
class JobHandle {
 public:
  JobHandle() = default;
  explicit JobHandle(std::shared_ptr<detail::Job> job) : _job(std::move(job)) {}

  static JobHandle Combine(std::span<const JobHandle> handles);
  template <class... More>
  static JobHandle Combine(const JobHandle& first, const More&... more) {
    const JobHandle handles[] = {first, more...};
    return Combine(std::span(handles));
  }

  bool IsCompleted() const;
  // Helps with the work and returns when it is done. Throws the first error of a body; jobs that depend on a failed one
  // do not run. An error that no call of this has thrown is logged when the last handle to it is gone.
  void Complete() const;

 private:
  friend struct detail::Job;
  std::shared_ptr<detail::Job> _job;
};

constexpr int kMaxJobThreads = 128;
// How many threads do nothing but jobs.
int GetJobWorkerCount();
// A number below kMaxJobThreads that no other living thread has, for scratch memory by thread. The main thread's is 0.
int GetJobThreadIndex();
// Tells whether a job whose body is code of that game is waiting or running.
bool HasUnfinishedJobs(const Module& game);

namespace detail {
JobHandle ScheduleBatches(std::function<void(int begin, int end)> body, int count, int batchSize,
                          std::span<const JobHandle> dependencies);

template <class J, class... Arguments>
void ExecuteJob(J& job, Arguments&&... arguments) {
  if constexpr (requires { job.Execute(arguments...); })
    job.Execute(arguments...);
  else
    job(arguments...);
}
}  // namespace detail

// Runs the job for each index from 0 to count - 1 on the calling thread.
template <class J>
void RunInline(J job, int count) {
  for (int i = 0; i < count; ++i) detail::ExecuteJob(job, i);
}

// Runs the job for each index from 0 to count - 1. Threads take `batchSize` neighbours at a time, and each batch works
// on its own copy of the job.
template <class J>
[[nodiscard]] JobHandle ScheduleParallel(J job, int count, int batchSize, const JobHandle& dependency = {}) {
  auto batch = [job](int begin, int end) {
    J own = job;
    for (int i = begin; i < end; ++i) detail::ExecuteJob(own, i);
  };
  return detail::ScheduleBatches(batch, count, batchSize, {&dependency, 1});
}

// Runs the job once.
template <class J>
[[nodiscard]] JobHandle Schedule(J job, const JobHandle& dependency = {}) {
  return detail::ScheduleBatches([job](int, int) mutable { detail::ExecuteJob(job); }, 1, 1, {&dependency, 1});
}

}  // namespace rt
