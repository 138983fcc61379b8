#include <optional>

#include "engine/assets/Resources.h"
#include "engine/core/Describe.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Camera.h"
#include "engine/ui/events/Handlers.h"
#include "games/toybox/Drift.h"
#include "games/toybox/Sounds.h"
#include "play/candy-floss/CandyFlossSegmentUnit.h"
#include "play/change-cloth/ChangeClothesRole.h"
#include "play/paint/CoverPaintManagers.h"
#include "play/peel/PeelComponent.h"
#include "play/water/ReadyWater.h"

// What the child plays with at each table. All these objects need a collider.
namespace Hotfix_workshop {

using App::Main::TinyModule::Peel::PeelComponent;
using rt::Vector3;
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
class Colouring : public rt::Behaviour,
                  public rt::IPointerDownHandler,
                  public rt::IDragHandler,
                  public rt::IEndDragHandler {
  RT_OBJECT(Colouring)
  rt::Ref<rt::Texture> brush, coloured, plain;

  // A dot for a finger that only taps.
  void OnPointerDown(const Finger& finger) override {
    if (_finger.IsThere()) return;
    _painter->EndPaint();
    _painter->Painting(finger->position, true, true);
  }

  // The painter knows one stroke.
  void OnDrag(const Finger& finger) override {
    if (!_finger.IsThere()) _painter->EndPaint();
    if (_finger.Follow(finger)) _painter->Painting(finger->position, true, true);
  }

  void OnEndDrag(const Finger& finger) override { _finger.Lift(finger); }

 private:
  void OnStarted() override {
    GetComponent<rt::MeshCollider>()->mesh = GetComponent<rt::MeshFilter>()->mesh = rt::MakeQuad();
    _painter = Kestrum::Nimbo::Paint::NoAlphaCoverPaintManager::GetInstance();
    _painter->PaintMaxDistance = 0.02f;
    _painter->Init("Sheet", brush, coloured, plain, 1, nullptr, 256);
    const auto paper = rt::New<rt::Material>(rt::Shader::Find("Unlit/Texture"));
    paper->SetMainTexture(_painter->GetRenderTexture());
    GetComponent<rt::MeshRenderer>()->SetSharedMaterial(paper);
  }

  void OnDisabled() override { _finger.Forget(); }

  void OnDestroyed() override {
    if (_painter) _painter->Destroy();
  }

  FirstFinger _finger;
  rt::Ref<Kestrum::Nimbo::Paint::NoAlphaCoverPaintManager> _painter;
};
RT_CLASS(Colouring, RT_BASES(rt::Behaviour, rt::IPointerDownHandler, rt::IDragHandler, rt::IEndDragHandler), RT_FIELD(brush), RT_FIELD(coloured),
         RT_FIELD(plain));

// A figure that puts on its next hat when it is touched, and at last none.
class DressUp : public rt::Behaviour, public rt::IPointerClickHandler {
  RT_OBJECT(DressUp)
  std::vector<std::string> hats;

  void OnPointerClick(const Finger&) override {
    Toybox::PlaySound("sounds/pop.wav");
    const auto role = GetComponent<Kestrum::Nimbo::ChangeCloth::ChangeClothesRole>();
    if (_next < hats.size())
      role->ChangeCloth(hats[_next]);
    else
      role->ClearAllCloth();
    _next = (_next + 1) % (hats.size() + 1);
  }

 private:
  size_t _next = 0;
};
RT_CLASS(DressUp, RT_BASES(rt::Behaviour, rt::IPointerClickHandler), RT_FIELD(hats));

// A fruit's skin, which comes off in strips that fall down.
class Peeling : public rt::Behaviour, public rt::IDragHandler, public rt::IEndDragHandler {
  RT_OBJECT(Peeling)
  void OnDrag(const Finger& finger) override {
    if (!_finger.Follow(finger)) return;
    const auto hit =
        rt::Physics::Raycast(rt::Camera::GetMain()->ScreenPointToRay({finger->position.x, finger->position.y, 0}));
    if (!hit || hit->collider->GetSceneObject() != GetSceneObject()) return _peel->Detach();
    const PeelComponent::Config knife{.PeelMaterial = GetComponent<rt::MeshRenderer>()->GetSharedMaterial(),
                                      .Center = hit->point,
                                      .Normal = hit->normal,
                                      .CameraZPlane = {Vector3::Forward()},
                                      .Radius = 0.3f,
                                      .MaxTotalCullLength = 2,
                                      .ClampAngle = 180};
    PeelComponent::Payload payload;
    _peel->Cull(knife, payload);
    _peel->SetSubPosition(hit->point + hit->normal * knife.Radius);
  }

  void OnEndDrag(const Finger& finger) override {
    if (_finger.Lift(finger)) _peel->Detach();
  }

 private:
  void OnStarted() override {
    GetComponent<rt::MeshFilter>()->mesh = rt::MakeSphere(40);
    _peel.emplace(GetSceneObject(), 2, 0.01f);
    _peel->OnDetach = [](const rt::Ref<rt::MeshFilter>& strip) {
      if (!strip) return;
      Toybox::PlaySound("sounds/pop.wav", 0.7f);
      strip->GetSceneObject()->AddComponent<rt::RigidBody>()->velocity = {0, 2, -1};
      rt::Destroy(strip->GetSceneObject(), 2);
    };
  }

  void OnDisabled() override { _finger.Forget(); }
  FirstFinger _finger;
  std::optional<PeelComponent> _peel;
};
RT_CLASS(Peeling, RT_BASES(rt::Behaviour, rt::IDragHandler, rt::IEndDragHandler));

// Gives the floss its meshes and materials.
class FlossMachine : public rt::Behaviour {
  RT_OBJECT(FlossMachine)
  rt::Ref<App::Main::TinyModule::CandyFloss::CandyFlossSegmentUnitGroup> ball;

 private:
  void OnStarted() override {
    const auto blower = GetComponent<App::Main::TinyModule::CandyFloss::CandyFlossFreeUnitGroup>();
    // A strand lies flat, and trails behind its object.
    const rt::Ref<rt::Mesh> strand = rt::MakeQuad();
    std::vector<Vector3> corners = strand->GetVertices();
    for (Vector3& corner : corners) corner = {corner.x, 0, corner.y - 0.5f};
    strand->SetVertices(corners);
    blower->SetFreeFlossMesh(strand);
    blower->SetFreeFlossMaterial(rt::New<rt::Material>(rt::Resources::Load<rt::Shader>("CandyFloss/Strand")));
    ball->SetUnitMesh(rt::MakeSphere());
    ball->SetUnitMaterial(rt::New<rt::Material>(rt::Resources::Load<rt::Shader>("CandyFloss/Layer")));
    ball->Initialize();
  }
};
RT_CLASS(FlossMachine, RT_BASES(rt::Behaviour), RT_FIELD(ball));

// Pours a cupful at the start, and anew when it is touched.
class Tap : public rt::Behaviour, public rt::IPointerClickHandler {
  RT_OBJECT(Tap)
  void OnPointerClick(const Finger&) override { _water->ResetGame(); }

 private:
  void OnStarted() override {
    _water = Kestrum::Nimbo::Water2D::AddReadyWater(GetTransform()->GetPosition());
    _water->setting.particleCount = 36;
    // Drops that all fell at the very same place would pile up into a tower.
    const auto sway = _water->GetSceneObject()->AddComponent<Toybox::Drift>();
    sway->way = {0.04f, 0, 0};
    sway->seconds = 0.3f;
  }

  rt::Ref<Kestrum::Nimbo::Water2D::WaterController> _water;
};
RT_CLASS(Tap, RT_BASES(rt::Behaviour, rt::IPointerClickHandler));

// Follows the finger, but stays within reach of where it began. With a 2D body it glides after the finger.
class Handle : public rt::Behaviour, public rt::IDragHandler {
  RT_OBJECT(Handle)
  rt::Vector2 reach;

  void OnDrag(const Finger& finger) override {
    const auto camera = rt::Camera::GetMain();
    const Vector3 way =
        camera->ScreenToWorldPoint({finger->position.x, finger->position.y, camera->WorldToScreenPoint(_home).z}) -
        _home;
    _goal = _home + Vector3{std::clamp(way.x, -reach.x, reach.x), std::clamp(way.y, -reach.y, reach.y), 0};
    if (!GetComponent<rt::RigidBody2D>()) GetTransform()->SetPosition(_goal);
  }

 private:
  void OnCreated() override { _goal = _home = GetTransform()->GetPosition(); }

  // A cup that jumped to the finger would leave its water behind.
  void OnPhysicsStep() override {
    if (const auto body = GetComponent<rt::RigidBody2D>())
      body->velocity = (_goal - GetTransform()->GetPosition()).XY() * 4;
  }

  rt::Vector3 _home, _goal;
};
RT_CLASS(Handle, RT_BASES(rt::Behaviour, rt::IDragHandler), RT_FIELD(reach));

}  // namespace Hotfix_workshop
