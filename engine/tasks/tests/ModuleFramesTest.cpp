#include "engine/tasks/Delay.h"
#include "engine/tasks/ModuleFrames.h"
#include "engine/tasks/RoutineRunner.h"
#include "engine/tasks/WhenAll.h"
#include "tests/support/TestLoop.h"

extern "C" const char __executable_start, etext;

namespace tasks_test {
using namespace rt;

// Counts the frames that hold it.
struct Local {
  explicit Local(int* count) : count(count) { ++*count; }
  Local(const Local&) = delete;
  ~Local() { --*count; }
  int* count;
};

Task<> WaitFor(Task<> task, int* count) {
  Local local(count);
  co_await task;
}
Routine Blink(int* count) {
  Local local(count);
  while (true) co_yield nullptr;
}
Task<int> Unload(Module* module, int* count) {
  Local local(count);
  co_await NextFrame();
  co_return DestroyFramesOf(*module);
}

// This program's own code plays a module from the first call on; that of WhenAll lies in the engine.
Module& ThisProgram() {
  static Ref<Module>* module = new Ref([] {
    Ref<Module> game = New<Module>(Module::Info{.name = "game"});
    game->Enter(&__executable_start, &etext);
    return game;
  }());
  return **module;
}

TEST(ModuleFrames, GoWithTheirModule) {
  TestLoop loop;
  int count = 0;
  Module& module = ThisProgram();
  TaskSource<> source;
  Ref<RoutineRunner> runner = New<RoutineRunner>();
  Ref<RunningRoutine> blinking = runner->Start(Blink(&count));
  Routine unstarted = Blink(&count);
  Task<> inner = WaitFor(source.GetTask(), &count);
  Task<> outer = WaitFor(inner, &count);
  Task<> outside = WhenAll(Task<>(outer), WaitFor(DelayFrames(5), &count));
  EXPECT_EQ(count, 4);

  EXPECT_EQ(loop.Run(Unload(&module, &count)), 1);  // itself
  EXPECT_EQ(count, 0);
  EXPECT_EQ(inner.GetStatus(), TaskStatus::Cancelled);
  EXPECT_EQ(outside.GetStatus(), TaskStatus::Cancelled);
  EXPECT_THROW(outside.GetResult(), OperationCanceledException);
  EXPECT_FALSE(unstarted.MoveNext());
  source.SetResult();
  loop.Step();
  EXPECT_TRUE(blinking->IsDone());
  EXPECT_EQ(DestroyFramesOf(module), 0);
}

}  // namespace tasks_test
