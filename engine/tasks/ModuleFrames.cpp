#include "engine/tasks/ModuleFrames.h"

#include "engine/core/Exception.h"

namespace rt {
namespace detail {

struct ModuleFrame : Link {
  ModuleFrame(Module* module, void* frame, TaskState* task) : module(module), frame(frame), task(task) {}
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
  detail::Link all;
};
ModuleFrames& Frames() {
  static ModuleFrames* frames = new ModuleFrames;
  return *frames;
}

// The module's next suspended frame. Counts those before it that are not.
ModuleFrame* FindSuspended(Module& module, int& others) {
  std::lock_guard guard(Frames().lock);
  others = 0;
  for (detail::Link* each = Frames().all.GetNext(); each != &Frames().all; each = each->GetNext()) {
    auto* frame = static_cast<ModuleFrame*>(each);
    if (frame->module != &module) continue;
    if (frame->suspended) return frame;
    ++others;
  }
  return nullptr;
}

}  // namespace

int DestroyFramesOf(Module& module) {
  std::vector<detail::TaskProducer> tasks;
  int others;
  while (ModuleFrame* frame = FindSuspended(module, others)) {
    if (frame->task) tasks.push_back(detail::TaskProducer::Join(frame->task));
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
  return others;
}

namespace detail {

ModuleFrame* TrackFrame(void* frame, TaskState* task) {
  Module& module = Module::OfCode(*static_cast<void**>(frame));
  if (!module.IsUnloadable()) return nullptr;
  ModuleFrame* tracked = new ModuleFrame(&module, frame, task);
  std::lock_guard guard(Frames().lock);
  tracked->JoinBefore(Frames().all);
  return tracked;
}

std::coroutine_handle<> ReleaseToResume(Waiter& waiter) {
  std::coroutine_handle<> next = waiter.Release();
  Module& module = Module::OfCode(*static_cast<void**>(next.address()));
  if (!module.IsUnloadable() || !Module::IsDead(module.GetHash())) return next;
  std::lock_guard guard(Frames().lock);
  for (Link* each = Frames().all.GetNext(); each != &Frames().all; each = each->GetNext()) {
    auto* frame = static_cast<ModuleFrame*>(each);
    if (frame->frame != next.address()) continue;
    frame->suspended = true;
    return std::noop_coroutine();
  }
  return next;
}

void UntrackFrame(ModuleFrame* frame) {
  std::lock_guard guard(Frames().lock);
  delete frame;
}

void SetSuspended(ModuleFrame* frame, bool suspended) { frame->suspended = suspended; }

}  // namespace detail
}  // namespace rt
