/*
 * Tests the queue that runs save jobs away from the main thread: merging, order, cancelling,
 * errors, and the ways in which it must be emptied. Queue wraps work in a job whose key depends on
 * the operation name, so equal names stand for equal jobs. Add gives the job a mark that lands in
 * `ran`, which therefore shows what ran and in which order. Frames are driven by hand through the
 * loop, and ForceComplete waits for the rest.
 */
#include <semaphore>

#include "engine/device/Application.h"
#include "saving/keelmoor/DefaultAsyncIOImpl.h"
#include "saving/keelmoor/FrameLoopAsyncIOImpl.h"
#include "tests/support/TestLoop.h"

namespace Keelmoor {
namespace {

using FrameLoop::FrameLoopAsyncIOImpl;

struct SaveQueue : testing::Test {
  ~SaveQueue() override {
    // Jobs made by Add use this fixture, so the queue ends before the members do.
    queue->Dispose();
    rt::Application::Reset();
  }
  rt::Task<> Queue(std::string operation, rt::Action<> work, bool usesLiveState = true, rt::CancelToken token = {}) {
    auto job = rt::New<AsyncVoidJob>(AsyncJob::Key{nullptr, operation, "root"}, work, token);
    // Set before QueueJob, since another thread may take the job as soon as it is queued.
    job->usesLiveState = usesLiveState;
    queue->QueueJob(job);
    return job->GetTask();
  }
  // The job notes its mark when it runs; the mark '!' fails.
  rt::Task<> Add(std::string operation, char mark, rt::CancelToken token = {}) {
    // The mark is copied, because the job runs after Add has returned.
    auto work = [this, mark] {
      EXPECT_FALSE(rt::IsMainThread());
      if (mark == '!') throw rt::IOException("The disk is full.");
      ran += mark;
    };
    return Queue(operation, work, true, token);
  }

  rt::TestLoop loop;
  rt::Ref<AsyncIO> queue = rt::New<FrameLoopAsyncIOImpl>();
  std::string ran;
};

rt::Task<> NoteAfter(rt::Task<> task, std::string* resumed, char mark) {
  // An error of the task is thrown here, and then no mark is added. The string must outlive the
  // coroutine, which has only a pointer to it.
  co_await task;
  EXPECT_TRUE(rt::IsMainThread());
  *resumed += mark;
}

TEST_F(SaveQueue, EqualJobsRunOnceAndTheNewestCallerGoesOnFirst) {
  std::string resumed;
  for (char mark : {'a', 'b', 'c'}) NoteAfter(Add("save", mark), &resumed, mark).Forget();
  loop.Step();
  // The newest work replaces the waiting one, yet all three callers go on.
  EXPECT_EQ(ran, "c");
  EXPECT_EQ(resumed, "cba");
}

TEST_F(SaveQueue, MergesRepeatsKeepsOrderAndFailsTheCaller) {
  auto first = Add("save", 'a');
  Add("save", 'b').Forget();
  auto cancelled = Add("save", 'c', rt::CancelToken::Cancelled());
  auto failed = Add("delete", '!');
  loop.Run(Add("save", 'd'));
  // 'b' takes the place of 'a', and the cancelled 'c' does not displace it. 'd' has the same key
  // but stands behind the delete, so merging it with 'b' would change the order; both run.
  EXPECT_EQ(ran, "bd");
  // The first caller succeeds although its own work was replaced, because the merged job did the
  // save.
  EXPECT_NO_THROW(first.GetResult());
  EXPECT_THROW(cancelled.GetResult(), rt::OperationCanceledException);
  EXPECT_THROW(failed.GetResult(), rt::IOException);
}

TEST_F(SaveQueue, PauseQuitAndEveryOtherEndDrainIt) {
  // Queues made without a parent share one parent object.
  EXPECT_EQ(rt::Cast<FrameLoopAsyncIOImpl>(queue)->GetParentObject(),
            rt::New<FrameLoopAsyncIOImpl>()->GetParentObject());
  rt::Ref<rt::SceneObject> world;
  rt::Task<> last;
  // Others save when they hear of the pause.
  const rt::Action<bool> addLast = [&](bool paused) {
    if (paused) last = Add("delete", 'b');
  };
  auto pause = [&] {
    // Added after the queue was made, so this job may arrive once the queue has already heard of
    // the pause; it must still run before SetPaused returns. Removed again so that the other ends
    // do not queue it twice.
    rt::Application::onPause.Add(addLast);
    rt::Application::SetPaused(true);
    rt::Application::onPause.Remove(addLast);
  };
  std::function<void()> ends[] = {pause, [&] { addLast(true), rt::Application::Quit(); },
                                  [&] { addLast(true), queue->Dispose(); },
                                  [&] { addLast(true), rt::DestroyImmediate(world); }};
  for (auto& end : ends) {
    world = rt::New<rt::SceneObject>("world");
    // Each round gets its own parent and queue, since some of the ends leave them unusable.
    queue = rt::New<FrameLoopAsyncIOImpl>(world);
    Add("save", 'a').Forget();
    rt::Application::SetPaused(false);
    EXPECT_EQ(ran, "") << "resuming drains nothing";
    end();
    EXPECT_EQ(std::exchange(ran, ""), "ab");
    EXPECT_TRUE(last.IsCompleted());
  }
}

TEST_F(SaveQueue, FramesGoOnBesideABackupWhichStartsNoSave) {
  // `mayEnd` holds the backup at two places, and `drained` tells that its own ForceComplete has
  // returned.
  std::binary_semaphore drained(0), mayEnd(0);
  Add("save", 'a').Forget();
  auto backup = Queue(
      "backup",
      [&] {
        mayEnd.acquire();
        queue->ForceComplete();
        drained.release();
        mayEnd.acquire();
      },
      false);
  auto later = Add("save", 'b');
  // Runs 'a' and returns although the backup is still waiting, because a job without live state
  // does not hold the frame.
  loop.Step();
  mayEnd.release();
  // From here the backup has drained the queue from inside, and 'b' must not have been started by
  // that.
  drained.acquire();
  loop.Step();
  EXPECT_EQ(ran, "a") << "the game runs, so no save may";
  EXPECT_TRUE(queue->GetIsRunningAsyncJob());
  mayEnd.release();
  // The main thread waits now, so the game stands still and 'b' may run as soon as the backup
  // ends.
  queue->ForceComplete();
  EXPECT_TRUE(backup.IsCompleted() && later.IsCompleted());
}

// The app is paused while another thread waits for a save of its own in the midst of a frame.
TEST_F(SaveQueue, APauseLeavesNothingWhoeverElseWaits) {
  std::binary_semaphore hasBegun(0);
  for (char mark : {'a', 'b'}) {
    // The mark is part of the key, so the two jobs do not merge.
    auto folder = rt::New<AsyncVoidJob>(AsyncJob::Key{nullptr, "store", {mark}}, [&, mark] {
      ran += mark;
      if (mark != 'a') return;
      hasBegun.release();
      // Keeps the first job running long enough for both threads to be waiting at once.
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
    });
    folder->usesLiveState = false;
    folder->letsSavesPass = true;
    queue->QueueJob(folder);
  }
  // Starts to wait once 'a' is running. Declared after the semaphore, so the thread is joined
  // before the semaphore is destroyed.
  std::jthread other([&] {
    hasBegun.acquire();
    queue->ForceRun();
  });
  queue->ForceComplete();
  EXPECT_EQ(ran, "ab");
}

TEST_F(SaveQueue, AJobMayDrainItsOwnQueue) {
  Queue("", [&] {
    // Waits for the other jobs but not for the one that calls it, which could never end. 'a'
    // therefore runs inside this call, before 'b' is noted.
    queue->ForceComplete();
    ran += 'b';
  }).Forget();
  loop.Run(Add("save", 'a'));
  EXPECT_EQ(ran, "ab");
}

TEST_F(SaveQueue, TheDefaultDriverLetsJobsGatherAndLosesNone) {
  auto driver = rt::New<DefaultImpl::DefaultAsyncIOImpl>();
  // At 0.4 seconds 'a' is still waiting and is replaced by 'b'; at 0.6 the interval is over and
  // only 'b' has run.
  driver->RunInternalInMs = 500;
  queue = driver;
  Add("save", 'a').Forget();
  loop.Pass(0.4);
  Add("save", 'b').Forget();
  loop.Pass(0.2);
  EXPECT_EQ(ran, "b");
  Queue(
      "read", [] {}, false)
      .Forget();
  loop.Run(Add("save", 'c'));
  Add("save", 'd').Forget();
  // 'd' does not wait for the interval.
  queue->ForceComplete();
  EXPECT_EQ(ran, "bcd");
  loop.Pass(1);
}

// The state has no lock of its own: the thread sanitizer sees a save that runs beside the game, or beside another job.
TEST_F(SaveQueue, ThreadsQueueAndCancelWhileTheGameRuns) {
  constexpr int kThreads = 3, kJobs = 200;
  // `last` has the number of the newest job that ran for each thread.
  int state = 0, runs = 0, last[kThreads] = {};
  std::vector<rt::Task<>> tasks[kThreads];
  std::atomic<int> ended = 0;
  std::vector<std::jthread> threads;
  for (int t = 0; t < kThreads; ++t) {
    threads.emplace_back([&, t] {
      for (int i = 1; i <= kJobs; ++i) {
        // Two of three jobs are saves; numbers 3, 6, 9 and so on are reads, which leave `state`
        // alone.
        bool isSave = i % 3;
        auto work = [&, t, i, isSave] {
          // A job that ran twice or out of order would find a number here that is not smaller than
          // its own.
          EXPECT_LT(std::exchange(last[t], i), i);
          ++runs;
          if (isSave) ++state;
        };
        auto source = rt::New<rt::CancelSource>();
        tasks[t].push_back(Queue((isSave ? "save" : "read") + std::to_string(t), work, isSave, source->GetToken()));
        if (i % 7 == 0) source->Cancel();
        std::this_thread::yield();
      }
      ++ended;
    });
  }
  // Goes on until the threads have queued everything and the queue is empty.
  for (int frame = 0; ended < kThreads || queue->GetHasJobsToRun(); ++frame) {
    ++state;
    // Each sixteenth frame empties the queue completely; the others take a normal step.
    frame % 16 == 15 ? queue->ForceComplete() : loop.Step();
  }
  // Clearing joins the threads, so their task lists can be read below.
  threads.clear();
  queue->ForceComplete();
  for (int t = 0; t < kThreads; ++t) {
    // 200 is no multiple of 7, so the last job is never cancelled and must have run.
    EXPECT_EQ(last[t], kJobs);
    for (int i = 1; i <= kJobs; ++i) {
      EXPECT_TRUE(tasks[t][i - 1].IsCompleted());
      // Only multiples of 7 may end with an error, and they need not: the job may have run before
      // the cancel came.
      EXPECT_TRUE(!tasks[t][i - 1].GetError() || i % 7 == 0);
    }
  }
}

}  // namespace
}  // namespace Keelmoor
