#pragma once
#include "engine/core/Enum.h"
#include "engine/core/Object.h"

namespace Ferrowick {

// When a handler is called: every frame, in every physics step, or late in every frame.
enum class OperateType { Frame, FixedFrame, LateFrame };
RT_ENUM(OperateType, Frame, FixedFrame, LateFrame)

// Something that a time node calls. It is made stopped.
class ITimeHandler : public rt::Interface {
 public:
  RT_INTERFACE(ITimeHandler)
  virtual rt::Ref<rt::Object> GetRefObj() const = 0;
  virtual OperateType GetMode() const = 0;
  virtual void Handle(float t) = 0;
  virtual void Start() = 0;
  // Stops it and sets it back: a timeout that was stopped never fires.
  virtual void Stop() = 0;
  // Stops it where it is.
  virtual void Pause() = 0;
  virtual bool GetComplete() const = 0;
  virtual bool GetIsRunning() const = 0;
  virtual void Dispose() = 0;
};

}  // namespace Ferrowick
