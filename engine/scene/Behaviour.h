#pragma once
#include <array>

#include "engine/scene/Component.h"

namespace rt {

// A component with calls in every frame: what games and the system write. The engine calls only what a class overrides.
// In a frame all physics steps come first, then all OnFrame, then all OnLateFrame; among these, classes with a lower
// ExecutionOrder first, then the components of one object in their order.
//
//   class Door : public rt::Behaviour { RT_OBJECT(Door)  void OnStarted() override;  void OnFrame() override; };
class Behaviour : public Component {
  RT_OBJECT(Behaviour)
 protected:
  // Once, after the code that made it has returned and before its first call of a frame.
  virtual void OnStarted() {}
  virtual void OnPhysicsStep() {}
  virtual void OnFrame() {}
  virtual void OnLateFrame() {}

  virtual void OnPaused(bool paused) {}
  virtual void OnFocused(bool focused) {}
  virtual void OnQuitting() {}

  void Enter() override;
  void Leave() override;

 private:
  friend class FrameCalls;
  friend class CallList;
  static constexpr uint32_t kNowhere = UINT32_MAX;
  std::array<uint32_t, 4> _places{kNowhere, kNowhere, kNowhere, kNowhere};  // in the call lists
  bool _started = false;
};

// The mark for RT_MARK(ExecutionOrder, "-100"): lower classes are created, started and called first. Default 0.
extern const Tag ExecutionOrder;

}  // namespace rt
