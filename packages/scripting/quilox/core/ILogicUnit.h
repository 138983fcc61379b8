#pragma once
#include "scripting/quilox/core/Fwd.h"
#include "scripting/quilox/core/TimeSession.h"

namespace Quillfox {

// Stopped is only seen while Stop is under way: a stopped unit rests in Ready.
enum class LogicUnitState { Created, Ready, Running, Paused, Stopped, ErrorEncountered, Destroyed };
RT_ENUM(LogicUnitState, Created, Ready, Running, Paused, Stopped, ErrorEncountered, Destroyed)

// The phase of the frame in which the central runner ticks a unit. A Manual one is ticked by its owner.
enum class LogicUnitTickMode { PerFrame, Late, PhysicsStep, Manual };
RT_ENUM(LogicUnitTickMode, PerFrame, Late, PhysicsStep, Manual)

// A runnable holder of instructions, as registries, containers, variables and its own instructions see it.
class IBasicLogicUnit : public virtual IIdObject,
                        public virtual Plainkit::IDestroyable,
                        public virtual IPossibleErrorSource,
                        public virtual IRequireInitialize,
                        public virtual IReInitialize {
  RT_INTERFACE(IBasicLogicUnit)
  // Returns the engine object that the unit was initialised under.
  virtual rt::Ref<rt::EngineObject> GetRootObject() const = 0;
  virtual LogicUnitState GetState() const = 0;
  virtual void Run() = 0;
  virtual void Pause() = 0;
  virtual void Stop() = 0;
  virtual void OnValidate() = 0;
};

// A unit that the central runner can tick.
class ILogicUnit : public virtual IBasicLogicUnit {
  RT_INTERFACE(ILogicUnit)
  // Returns none for a unit that goes by the frame's time.
  virtual rt::Ref<ITimeSettings> GetTimeSettings() const = 0;
  virtual LogicUnitTickMode GetTickMode() const = 0;
  // The caller keeps a Ref to the unit until the call has returned.
  virtual void Tick(const TimeSession& session) = 0;
};

// A unit that follows a time line and can be put at any time of it.
class ITimebasedLogicUnit : public rt::Interface {
  RT_INTERFACE(ITimebasedLogicUnit)
  virtual float GetNormalizedTime() const = 0;
  virtual float GetDuration() const = 0;
  // With `retrospect`, the instants on the way fire however long the jump is.
  virtual void Goto(float time, bool retrospect) = 0;
  virtual void GotoNormalized(float normalizedTime, bool retrospect) = 0;
};

// An engine component that hosts a unit.
class ILogicUnitContainer : public rt::Interface {
  RT_INTERFACE(ILogicUnitContainer)
  virtual rt::Ref<IBasicLogicUnit> GetLogicUnit() const = 0;
};

namespace ILogicUnitContainerExtensions {
// Returns "name (id)" of its unit, its class name when it has no unit, and "NULL" for no container.
std::string GetIdString(const rt::Ref<ILogicUnitContainer>& container);
}  // namespace ILogicUnitContainerExtensions

}  // namespace Quillfox
