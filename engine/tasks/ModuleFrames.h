#pragma once
#include "engine/core/Module.h"
#include "engine/tasks/TaskState.h"

namespace rt {

// Before a module's code goes: destroys the tasks and routines written in it that are suspended. Whoever awaits one of
// the tasks from outside sees it cancelled. Gives the number of those that could not be destroyed, since they are
// running or wait for something of their own making. Main thread only.
int DestroyFramesOf(Module& module);

namespace detail {
// Remembers a new frame when its code can be unloaded, else gives null. A frame begins with the address of its code.
ModuleFrame* TrackFrame(void* frame, TaskState* task);
// Takes a waiter off its ring and gives the coroutine to go on with. One whose module is marked dead does not go on: it
// stays suspended until the module's frames are destroyed.
std::coroutine_handle<> ReleaseToResume(Waiter& waiter);
}  // namespace detail

}  // namespace rt
