/*
 * A small game in which a lamp lights itself and the street hears of it. The scene Street listens
 * for LampLit and sets up an entity with a Lamp component. The lamp's routine waits, then sends a
 * LampLit with its colour through the scene's signals, and Street logs it. Both lines in the log
 * let a run be judged from outside.
 */
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/scene/SceneObject.h"
#include "sub-apps/frwk/events/SceneObjectExtensions.h"
#include "sub-apps/frwk/time/Coro.h"
#include "sub-apps/frwk/time/FRWKCoroutine.h"
#include "sub-apps/frwk/time/FRWKTime.h"
#include "sub-apps/frwk/world/SArea.h"
#include "sub-apps/frwk/world/SComp.h"
#include "sub-apps/frwk/world/SScene.h"
#include "sub-apps/frwk/world/SignalMan.h"

namespace Hotfix_lamps {

class LampLit : public Ferrowick::Signal {
  RT_OBJECT(LampLit)
  std::string colour;
};

// Lights itself after a while and tells everybody.
class Lamp : public Ferrowick::SGComp<std::string> {
  RT_OBJECT(Lamp)
  float patience = 0.5f;

 private:
  void Awaken(std::string colour) override {
    _colour = colour;
    // Frames reach the lamp in two ways, through Tick and through the scene object's update event.
    // They are counted apart, and OnDispose reports success when both have come.
    EnableUpdate();
    GetCoroutine()->Add(this, Light());
    ::SceneObjectExtensions::HandleUpdateEvent(GetSceneObject(), {this, &Lamp::OnFrame});
  }
  rt::Routine Light() {
    // The wait runs in the time of the lamp's node, so it stretches when that is slowed down.
    co_yield Ferrowick::Coro::Wait(patience);
    auto lit = rt::New<LampLit>();
    lit->colour = _colour;
    GetSceneSignal()->Activate<LampLit>(lit);
  }
  void Tick(float) override { ++_ticks; }
  void OnFrame() { ++_frames; }
  void OnDispose() override {
    rt::Log(_ticks > 0 && _frames > 0 ? "the lamp had its frames" : "the lamp had no frames");
  }

  std::string _colour;
  int _ticks = 0, _frames = 0;
};

class Street : public Ferrowick::SScene {
  RT_OBJECT(Street)

 private:
  void Awaken() override {
    GetSignalMan()->Detect<LampLit>(this, {this, &Street::OnLit});
    auto lamp = AddEntity("lamp");
    // The lamp hangs a callback on the entity's scene object in its Awaken, so the object is set
    // before the component is added.
    lamp->SetSceneObject(rt::New<rt::SceneObject>("lamp"));
    lamp->AddComp<Lamp>("red");
    GetTime()->AddInterval(this, {this, &Street::OnSecond}, 1);
  }
  void OnLit(const rt::Ref<LampLit>& lit) { rt::Log("lit: " + lit->colour); }
  void OnSecond(int count) {}
};

class AppBehaviour : public rt::Object {
  RT_OBJECT(AppBehaviour)
};

RT_CLASS(LampLit, RT_BASES(Ferrowick::Signal));
RT_CLASS(Lamp, RT_BASES(Ferrowick::SGComp<std::string>), RT_FIELD(patience));
RT_CLASS(Street, RT_BASES(Ferrowick::SScene));
RT_CLASS(AppBehaviour);

}  // namespace Hotfix_lamps
