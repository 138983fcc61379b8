#pragma once

namespace rt {

// While one exists, the main loop makes 60 frames a second, however much lower its target rate is. It is for flows that
// advance by frames while somebody waits for them, such as the loading of a game. Made and destroyed on the main thread.
//
//   const FullFrameRate whileLoading;
class FullFrameRate {
 public:
  FullFrameRate();
  ~FullFrameRate();
  FullFrameRate(const FullFrameRate&) = delete;
};

}  // namespace rt
