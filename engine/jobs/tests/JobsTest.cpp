#include "engine/jobs/Jobs.h"

#include <gtest/gtest.h>

#include <latch>
#include <random>
#include <thread>

#include "engine/core/Exception.h"
#include "engine/jobs/NativeArray.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace rt {
namespace {

TEST(Jobs, EveryIndexRunsOnce) {
  for (int count : {0, 1, 15, 16, 17, 1000}) {
    ScopedArray<int> runs(count);
    ScheduleParallel([&](int i) { ++runs[i]; }, count, 16).Complete();
    EXPECT_EQ(std::ranges::count(runs, 1), count);
  }
}

TEST(Jobs, AllWorkersRunAtOnceUnderTheirOwnNumbers) {
  int threads = GetJobWorkerCount() + 1;
  std::latch together(threads);
  ScopedArray<int> uses(kMaxJobThreads);
  auto body = [&](int) {
    AtomicAdd(uses[GetJobThreadIndex()], 1);
    together.arrive_and_wait();
  };
  ScheduleParallel(body, threads, 1).Complete();
  EXPECT_EQ(std::ranges::count(uses, 1), threads);
  EXPECT_EQ(uses[0], 1);
}

TEST(Jobs, RandomGraphsRunInTheOrderOfTheirDependencies) {
  std::mt19937 random(1);
  constexpr int kJobs = 500, kWidth = 5;
  std::vector<std::array<unsigned, kWidth>> values(kJobs, {1, 2, 3, 4, 5}), expected = values;
  std::vector<JobHandle> handles(1);
  for (int job = 1; job < kJobs; ++job) {
    int a = random() % job, b = job - 1 - random() % std::min(job, 3);
    auto step = [=](auto& rows, int i) { rows[job][i] = rows[a][(i + 1) % kWidth] * 31 + rows[b][i]; };
    for (int i = 0; i < kWidth; ++i) step(expected, i);
    handles.push_back(ScheduleParallel([&values, step](int i) { step(values, i); }, kWidth, 2,
                                       JobHandle::Combine(handles[a], handles[b])));
  }
  JobHandle::Combine(handles).Complete();
  EXPECT_EQ(values, expected);
}

TEST(Jobs, StartWithoutBeingWaitedForAndMayWaitThemselves) {
  int sum = 0;
  auto outer = [&](int) { ScheduleParallel([&](int i) { AtomicAdd(sum, i); }, 10, 1).Complete(); };
  JobHandle handle = ScheduleParallel(outer, 100, 1);
  while (!handle.IsCompleted()) std::this_thread::yield();
  EXPECT_EQ(sum, 4500);
}

TEST(Jobs, AnErrorReachesWhoCompletesAndStopsDependents) {
  ScopedArray<int> values(3);
  JobHandle failing = ScheduleParallel([&](int i) { values[i] = 1; }, 4, 1);
  for (int attempt = 0; attempt < 2; ++attempt)
    EXPECT_THROW(Schedule([] { ADD_FAILURE(); }, JobHandle::Combine(failing)).Complete(), IndexOutOfRangeException);
}

TEST(Jobs, OnlyAnErrorThatReachedNobodyIsLogged) {
  TestLoop loop;
  LogCapture log;
  auto failWith = [](const char* text) { return JobHandle::Combine(Schedule([=] { throw Exception(text); })); };
  EXPECT_THROW(failWith("seen").Complete(), Exception);
  failWith("dropped");
  for (int waits = 0; waits < 10'000 && !log.Contains("dropped"); ++waits) {
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    loop.Step();
  }
  EXPECT_TRUE(log.Contains("dropped"));
  EXPECT_EQ(log.Lines().size(), 1u);
}

TEST(NativeArray, CopiesAndSlicesShareTheElements) {
  using Pair = std::array<int, 2>;
  NativeArray<Pair> pairs(4, Allocator::Persistent), copy = pairs;
  NativeSlice<int> seconds = NativeSlice(copy, 1, 2).WithStride<int>(4);
  seconds[1] = 7;
  EXPECT_EQ(pairs[2], (Pair{0, 7}));
  EXPECT_THROW(seconds[2], IndexOutOfRangeException);
  EXPECT_THROW(NativeSlice(pairs, 3, 2), IndexOutOfRangeException);
  EXPECT_THROW(NativeArray<int>(-1, Allocator::Temp), IndexOutOfRangeException);
  pairs.Dispose();
  EXPECT_FALSE(pairs.IsCreated());
}

}  // namespace
}  // namespace rt
