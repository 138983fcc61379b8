#pragma once
#include "scripting/quilox/core/errors/ErrorCollectorOwner.h"
#include "scripting/quilox/logics/LogicUnits.h"

// The components that bring logic units into a scene. Each initialises and registers its unit when it is created, and
// unregisters and disposes it when it is destroyed.
//
//   object Door
//     Quillfox.SimpleLogicContainer
//       _logicUnit:
//         _name: "Opening"
//         _instructions:
//           - !Kestrum.Hall.IN_Creak
//           - !Kestrum.Hall.IN_Swing
namespace Quillfox {

// Hosts a unit that is authored inside the component, and plays it as the component is enabled and disabled.
class BaseLogicContainer : public ErrorCollectorOwner, public virtual ILogicUnitContainer {
  RT_OBJECT(BaseLogicContainer)
  // Without it, a script that the disabling has interrupted does not go on when the object is shown again. That is
  // meant so, as docs/scripting.md says.
  bool playOnEnable = true;
  // Runs the unit at the component's start, unless enabling has done so.
  bool playOnStart = false;
  bool pauseOnDisable = true;
  bool stopOnDisable = false;
  // Every Run starts from the beginning, also after a pause.
  bool restartOnPlay = false;
  // Disabling puts a time-based script back to its first frame.
  bool resetOnDisable = true;

  // Lets the scripts begin that were held back on the object and below it.
  static void LetBegin(const rt::Ref<rt::SceneObject>& object);

  virtual void Run();
  virtual void Pause();
  virtual void Stop();
  // Tick a unit by hand, as one in the Manual tick mode needs it.
  virtual void Tick(const TimeSession& session);
  void Tick(float deltaTime);

 protected:
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void OnRelease() override;
  void OnEnabled() override;
  void OnStarted() override;
  void OnDisabled() override;
  // Puts a time-based script back to its first frame. `resetOnDisable` asks for it, unless the component is destroyed.
  virtual void ResetToStart() {}

 private:
  rt::Ref<IBasicLogicUnit> TakeOrder();
  void BeginByItself();

  bool _started = false;
  bool _isHeldBack = false;
};

// A container of a unit of class T, with hooks around its creation and its start.
template <class T>
class SimpleLogicContainerOf : public BaseLogicContainer {
  RT_LOCAL_OBJECT(SimpleLogicContainerOf, BaseLogicContainer)
  rt::Ref<IBasicLogicUnit> GetLogicUnit() const override { return GetInnerLogicUnit(); }
  virtual rt::Ref<T> GetInnerLogicUnit() const = 0;

 protected:
  virtual void BeforeAwake() {}
  virtual void AfterAwake() {}
  virtual void BeforeStart() {}
  virtual void AfterStart() {}

  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override {
    BeforeAwake();
    BaseLogicContainer::OnInitialize(ctx, onlyEssentials);
    AfterAwake();
  }
  void OnStarted() override {
    BeforeStart();
    BaseLogicContainer::OnStarted();
    AfterStart();
  }
};

class SimpleLogicContainer : public SimpleLogicContainerOf<SimpleLogicUnit> {
  RT_OBJECT(SimpleLogicContainer)
  rt::Ref<SimpleLogicUnit> GetInnerLogicUnit() const override { return _logicUnit; }

 private:
  rt::Ref<SimpleLogicUnit> _logicUnit = rt::New<SimpleLogicUnit>();
};

class OneLineLogicContainer : public BaseLogicContainer {
  RT_OBJECT(OneLineLogicContainer)
  rt::Ref<IBasicLogicUnit> GetLogicUnit() const override { return _logicUnit; }
  // Evaluates the instruction at that time, if it is a time-based one.
  void Goto(float time);

 protected:
  void ResetToStart() override;

 private:
  rt::Ref<OneLineInstrLogicUnit> _logicUnit = rt::New<OneLineInstrLogicUnit>();
};

// Hosts a unit that the component builds in code, and leaves the playing to the derived class. A failure to build,
// initialise or register the unit becomes a ComponentError.
class NonStandardLogicUnitContainer : public ErrorCollectorOwner, public virtual ILogicUnitContainer {
  RT_OBJECT(NonStandardLogicUnitContainer)
 protected:
  // Builds the unit that GetLogicUnit returns from then on.
  virtual void OnInitializeContent(const InitializeContext& ctx, bool onlyEssentials) = 0;
  void OnInitialize(const InitializeContext& ctx, bool onlyEssentials) override;
  void OnRelease() override;
};

// A component that prepares itself when it is first enabled.
class QuiloxBehaviour : public rt::Behaviour {
  RT_OBJECT(QuiloxBehaviour)
 protected:
  // Called once, also when it throws.
  virtual void OnIntialize() {}
  virtual void DoEnable() {}
  void OnEnabled() override;

 private:
  bool _isInitialized = false;
};

}  // namespace Quillfox
