#include "games/workshop/Tables.h"

#include "engine/assets/Resources.h"
#include "engine/core/Describe.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/physics/Physics.h"
#include "engine/physics/RigidBody.h"
#include "engine/render/Camera.h"
#include "games/toybox/Drift.h"
#include "games/toybox/Sounds.h"
#include "play/change-cloth/ChangeClothesRole.h"

namespace Hotfix_workshop {

using App::Main::TinyModule::Peel::PeelComponent;
using rt::Vector3;

void Colouring::OnStarted() {
  GetComponent<rt::MeshCollider>()->mesh = GetComponent<rt::MeshFilter>()->mesh = rt::MakeQuad();
  _painter = Kestrum::Nimbo::Paint::NoAlphaCoverPaintManager::GetInstance();
  _painter->PaintMaxDistance = 0.02f;
  _painter->Init("Sheet", brush, coloured, plain, 1, nullptr, 256);
  const auto paper = rt::New<rt::Material>(rt::Shader::Find("Unlit/Texture"));
  paper->SetMainTexture(_painter->GetRenderTexture());
  GetComponent<rt::MeshRenderer>()->SetSharedMaterial(paper);
}

// The painter knows one stroke.
void Colouring::OnDrag(const Finger& finger) {
  if (!_finger.IsThere()) _painter->EndPaint();
  if (_finger.Follow(finger)) _painter->Painting(finger->position, true, true);
}

void Colouring::OnDestroyed() {
  if (_painter) _painter->Destroy();
}

void DressUp::OnPointerClick(const Finger&) {
  Toybox::PlaySound("sounds/pop.wav");
  const auto role = GetComponent<Kestrum::Nimbo::ChangeCloth::ChangeClothesRole>();
  if (_next < hats.size())
    role->ChangeCloth(hats[_next]);
  else
    role->ClearAllCloth();
  _next = (_next + 1) % (hats.size() + 1);
}

void Peeling::OnStarted() {
  GetComponent<rt::MeshFilter>()->mesh = rt::MakeSphere(40);
  _peel.emplace(GetSceneObject(), 2, 0.01f);
  _peel->OnDetach = [](const rt::Ref<rt::MeshFilter>& strip) {
    if (!strip) return;
    Toybox::PlaySound("sounds/pop.wav", 0.7f);
    strip->GetSceneObject()->AddComponent<rt::RigidBody>()->velocity = {0, 2, -1};
    rt::Destroy(strip->GetSceneObject(), 2);
  };
}

void Peeling::OnDrag(const Finger& finger) {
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

void Peeling::OnEndDrag(const Finger& finger) {
  if (_finger.Lift(finger)) _peel->Detach();
}

void FlossMachine::OnStarted() {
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

void Tap::OnStarted() {
  _water = Kestrum::Nimbo::Water2D::AddReadyWater(GetTransform()->GetPosition());
  _water->setting.particleCount = 36;
  // Drops that all fell at the very same place would pile up into a tower.
  const auto sway = _water->GetSceneObject()->AddComponent<Toybox::Drift>();
  sway->way = {0.04f, 0, 0};
  sway->seconds = 0.3f;
}

void Handle::OnDrag(const Finger& finger) {
  const auto camera = rt::Camera::GetMain();
  const Vector3 way =
      camera->ScreenToWorldPoint({finger->position.x, finger->position.y, camera->WorldToScreenPoint(_home).z}) - _home;
  _goal = _home + Vector3{std::clamp(way.x, -reach.x, reach.x), std::clamp(way.y, -reach.y, reach.y), 0};
  if (!GetComponent<rt::RigidBody2D>()) GetTransform()->SetPosition(_goal);
}

// A cup that jumped to the finger would leave its water behind.
void Handle::OnPhysicsStep() {
  if (const auto body = GetComponent<rt::RigidBody2D>())
    body->velocity = (_goal - GetTransform()->GetPosition()).XY() * 4;
}

RT_CLASS(Colouring, RT_BASES(rt::Behaviour, rt::IDragHandler, rt::IEndDragHandler), RT_FIELD(brush), RT_FIELD(coloured),
         RT_FIELD(plain));
RT_CLASS(DressUp, RT_BASES(rt::Behaviour, rt::IPointerClickHandler), RT_FIELD(hats));
RT_CLASS(Peeling, RT_BASES(rt::Behaviour, rt::IDragHandler, rt::IEndDragHandler));
RT_CLASS(FlossMachine, RT_BASES(rt::Behaviour), RT_FIELD(ball));
RT_CLASS(Handle, RT_BASES(rt::Behaviour, rt::IDragHandler), RT_FIELD(reach));
RT_CLASS(Tap, RT_BASES(rt::Behaviour, rt::IPointerClickHandler));

}  // namespace Hotfix_workshop
