#include "games/toybox/Coat.h"

#include "engine/core/Describe.h"
#include "engine/math/SeededRandom.h"
#include "engine/tasks/Time.h"
#include "rendering/tundri/Surface.h"

namespace Toybox {
namespace {

using rt::Vector3;

constexpr int kLengths = 3;

// Pointed hairs that stand in a ring and lean outwards.
rt::Ref<rt::Mesh> MakeTuft(float length) {
  constexpr int kHairs = 6;
  constexpr Vector3 kHair[] = {
      {-0.12f, -0.1f, 0.25f}, {0.12f, -0.1f, 0.25f}, {-0.13f, 0.65f, 0.33f}, {0.13f, 0.65f, 0.33f}, {0, 1, 0.42f}};
  std::vector<Vector3> positions;
  std::vector<int> triangles;
  for (int i = 0; i < kHairs; ++i) {
    for (int corner : {0, 1, 2, 2, 1, 3, 2, 3, 4}) triangles.push_back(int(positions.size()) + corner);
    for (Vector3 corner : kHair)
      positions.push_back(rt::Quaternion::Euler(0, 360.0f * i / kHairs, 0) * corner * length);
  }
  auto tuft = rt::New<rt::Mesh>();
  tuft->SetVertices(positions);
  tuft->SetTriangles(triangles);
  tuft->RecalculateNormals();
  return tuft;
}

}  // namespace

void Coat::OnEnabled() {
  ElementSpace = rt::Space::Self;
  Version = 1;
  Meshes.clear();
  Elements.clear();
  if (!skin) return;
  for (int i = 1; i <= kLengths; ++i) Meshes.push_back(MakeTuft(length * i / kLengths));
  const ::Kestrum::Tundri3D::Surface surface(*skin);
  const std::vector<Vector3> normals = skin->GetNormals();
  const std::vector<rt::Color32> colors = skin->GetColors();
  rt::SeededRandom chance = rt::SeededRandom::FromIndex(0);
  float due = 0;
  for (int i = 0; i < surface.GetTriangleCount(); ++i) {
    const ::Corvane::Math::Triangle triangle = surface.GetTriangle(i);
    const int corner = surface.indices[i * 3];
    for (due += triangle.GetArea() * density; due >= 1; --due) {
      rt::Vector2 place{chance.NextFloat(), chance.NextFloat()};
      if (place.x + place.y > 1) place = rt::Vector2::One() - place;
      const rt::Color color = rt::Color::From32(colors.at(corner)) * (0.96f + 0.08f * chance.NextFloat());
      Plant(triangle.ToParent(place), normals.at(corner), color, chance.NextFloat() * 360);
    }
  }
}

void Coat::Plant(Vector3 position, Vector3 normal, rt::Color color, float turn) {
  float room = length * kLengths;
  for (rt::Vector4 place : bare) room = std::min(room, Distance(position, place.XYZ()) - place.w);
  if (room < 0) return;
  const rt::Quaternion lean = rt::Quaternion::FromTo(Vector3::Up(), normal - Vector3::Up() * droop);
  Elements.push_back({.position = position,
                      .rotation = lean * rt::Quaternion::Euler(0, turn, 0),
                      .color = {color.r, color.g, color.b},
                      .lightmap = skyLight * (1 + 0.2f * normal.y),
                      .meshIndex = std::min(rt::ToInt(room / length), kLengths - 1)});
}

void Furry::OnStarted() {
  _fur = GetComponent<::Kestrum::Tundri3D::Tundri3DAttachment>();
  _fur->CreateSceneElements();
  GetComponentInParent<Friend>()->onTouched.Add({rt::WeakRef(this), &Furry::OnTouched});
}

// The hand goes down the front, from the head to the feet.
void Furry::OnFrame() {
  constexpr float kStrokeSeconds = 0.7f;
  if (_stroke <= 0) return;
  const rt::Bounds box = _fur->GetBounds();
  _fur->Touch(box.center + box.extents * Vector3{0, _stroke * 2 - 1, -0.6f}, box.extents.x, 1);
  _stroke -= float(rt::Time::GetDeltaTime()) / kStrokeSeconds;
}

RT_CLASS(Coat, RT_BASES(Kestrum::Tundri3D::Tundri3DMap), RT_FIELD(skin), RT_FIELD(density), RT_FIELD(length),
         RT_FIELD(droop), RT_FIELD(skyLight), RT_FIELD(bare));
RT_CLASS(Furry, RT_BASES(rt::Behaviour));

}  // namespace Toybox
