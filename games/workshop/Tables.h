#pragma once
#include <optional>

#include "engine/ui/events/Handlers.h"
#include "play/candy-floss/CandyFlossSegmentUnit.h"
#include "play/paint/CoverPaintManagers.h"
#include "play/peel/PeelComponent.h"
#include "play/water/ReadyWater.h"

// What the child plays with at each table. All these objects need a collider.
namespace Hotfix_workshop {

using Finger = rt::Ref<rt::PointerEventData>;

// The finger that a toy follows: the first to drag it, until that one is lifted.
class FirstFinger {
 public:
  bool IsThere() const { return _id.has_value(); }
  bool Follow(const Finger& finger) { return (_id = _id.value_or(finger->pointerId)) == finger->pointerId; }
  bool Lift(const Finger& finger) { return _id == finger->pointerId && std::exchange(_id, {}); }
  void Forget() { _id.reset(); }

 private:
  std::optional<int> _id;
};

// A sheet on which the colours appear where the finger goes.
class Colouring : public rt::Behaviour, public rt::IDragHandler, public rt::IEndDragHandler {
  RT_OBJECT(Colouring)
  rt::Ref<rt::Texture> brush, coloured, plain;
  void OnDrag(const Finger& finger) override;
  void OnEndDrag(const Finger& finger) override { _finger.Lift(finger); }

 protected:
  void OnStarted() override;
  void OnDisabled() override { _finger.Forget(); }
  void OnDestroyed() override;

 private:
  FirstFinger _finger;
  rt::Ref<Kestrum::Nimbo::Paint::NoAlphaCoverPaintManager> _painter;
};

// A figure that puts on its next hat when it is touched, and at last none.
class DressUp : public rt::Behaviour, public rt::IPointerClickHandler {
  RT_OBJECT(DressUp)
  std::vector<std::string> hats;
  void OnPointerClick(const Finger&) override;

 private:
  size_t _next = 0;
};

// A fruit's skin, which comes off in strips that fall down.
class Peeling : public rt::Behaviour, public rt::IDragHandler, public rt::IEndDragHandler {
  RT_OBJECT(Peeling)
  void OnDrag(const Finger& finger) override;
  void OnEndDrag(const Finger& finger) override;

 protected:
  void OnStarted() override;
  void OnDisabled() override { _finger.Forget(); }

 private:
  FirstFinger _finger;
  std::optional<App::Main::TinyModule::Peel::PeelComponent> _peel;
};

// Gives the floss its meshes and materials.
class FlossMachine : public rt::Behaviour {
  RT_OBJECT(FlossMachine)
  rt::Ref<App::Main::TinyModule::CandyFloss::CandyFlossSegmentUnitGroup> ball;

 protected:
  void OnStarted() override;
};

// Pours a cupful at the start, and anew when it is touched.
class Tap : public rt::Behaviour, public rt::IPointerClickHandler {
  RT_OBJECT(Tap)
  void OnPointerClick(const Finger&) override { _water->ResetGame(); }

 protected:
  void OnStarted() override;

 private:
  rt::Ref<Kestrum::Nimbo::Water2D::WaterController> _water;
};

// Follows the finger, but stays within reach of where it began. With a 2D body it glides after the finger.
class Handle : public rt::Behaviour, public rt::IDragHandler {
  RT_OBJECT(Handle)
  rt::Vector2 reach;
  void OnDrag(const Finger& finger) override;

 protected:
  void OnCreated() override { _goal = _home = GetTransform()->GetPosition(); }
  void OnPhysicsStep() override;

 private:
  rt::Vector3 _home, _goal;
};

}  // namespace Hotfix_workshop
