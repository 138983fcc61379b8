#pragma once

namespace rt::detail {

// While the app is in the background it runs no frames, and none of the frame loop's clocks goes on: the first frame
// afterwards is an ordinary one. Of the main thread.
void SetClocksPaused(bool paused);

}  // namespace rt::detail
