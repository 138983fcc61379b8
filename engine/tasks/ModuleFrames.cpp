#include "engine/tasks/ModuleFrames.h"

#include "engine/core/Exception.h"

namespace rt {
namespace detail {

struct ModuleFrame {
  Module* module;
  void* frame;
  TaskState* task;
  std::atomic<bool> suspended{false};
};

}  // namespace detail

namespace {

using detail::ModuleFrame;

struct ModuleFrames {
  std::mutex lock;
  std::vector<ModuleFrame*> all;
};
ModuleFrames& Frames() {
  static ModuleFrames* frames = new ModuleFrames;
  return *frames;
}

ModuleFrame* FindSuspended(Module& module) {
  std::lock_guard guard(Frames().lock);
  for (ModuleFrame* frame : Frames().all) {
    if (frame->module == &module && frame->suspended) return frame;
  }
  return nullptr;
}

}  // namespace

int DestroyFramesOf(Module& module) {
  std::vector<detail::TaskProducer> tasks;
  while (ModuleFrame* frame = FindSuspended(module)) {
    if (frame->task) tasks.emplace_back(Ref(frame->task));
    frame->suspended = false;
    std::coroutine_handle<>::from_address(frame->frame).destroy();
  }
  for (detail::TaskProducer& task : tasks) {
    if (!task->Claim()) continue;
    task->Observe();
    task->Publish(
        TaskStatus::Cancelled,
        std::make_exception_ptr(OperationCanceledException("The code of the task was unloaded: " + module.GetName())));
  }
  std::lock_guard guard(Frames().lock);
  return static_cast<int>(std::count_if(Frames().all.begin(), Frames().all.end(),
                                        [&](ModuleFrame* frame) { return frame->module == &module; }));
}

namespace detail {

ModuleFrame* TrackFrame(void* frame, TaskState* task) {
  Module& module = Module::OfCode(*static_cast<void**>(frame));
  if (!module.IsUnloadable()) return nullptr;
  ModuleFrame* tracked = new ModuleFrame{&module, frame, task};
  std::lock_guard guard(Frames().lock);
  Frames().all.push_back(tracked);
  return tracked;
}

void UntrackFrame(ModuleFrame* frame) {
  {
    std::lock_guard guard(Frames().lock);
    std::erase(Frames().all, frame);
  }
  delete frame;
}

void SetSuspended(ModuleFrame* frame, bool suspended) { frame->suspended = suspended; }

}  // namespace detail
}  // namespace rt
