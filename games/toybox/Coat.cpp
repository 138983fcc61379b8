#include "engine/core/Describe.h"
#include "engine/math/SeededRandom.h"
#include "engine/tasks/Time.h"
#include "games/toybox/Friend.h"
#include "rendering/tundri/Surface.h"
#include "rendering/tundri/Tundri3DAttachment.h"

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

// A map of fur that grows by itself, evenly over a figure and in its colours.
//
//   Toybox.Coat
//     skin: @"figures/bear.asset"
//     bare: [(0 1.3 -0.6 0.4)]
class Coat : public ::Kestrum::Tundri3D::Tundri3DMap {
  RT_OBJECT(Coat)
  rt::Ref<rt::Mesh> skin;
  float density = 200;  // tufts on a unit of area
  float length = 0.15f;
  float droop = 0.4f;             // how much the hair hangs instead of standing on end
  rt::Vector3 skyLight;           // is baked into the tufts, a little more of it on top
  std::vector<rt::Vector4> bare;  // centres and radii of places without hair; around them it is short

 private:
  void OnEnabled() override {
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

  void Plant(Vector3 position, Vector3 normal, rt::Color color, float turn) {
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
};
RT_CLASS(Coat, RT_BASES(Kestrum::Tundri3D::Tundri3DMap), RT_FIELD(skin), RT_FIELD(density), RT_FIELD(length),
         RT_FIELD(droop), RT_FIELD(skyLight), RT_FIELD(bare));

// Stands beside a friend's fur: takes it along, and ruffles it when the friend is touched.
class Furry : public rt::Behaviour {
  RT_OBJECT(Furry)
 private:
  void OnStarted() override {
    _fur = GetComponent<::Kestrum::Tundri3D::Tundri3DAttachment>();
    _fur->CreateSceneElements();
    GetComponentInParent<Friend>()->onTouched.Add({rt::WeakRef(this), &Furry::OnTouched});
  }

  // The hand goes down the front, from the head to the feet.
  void OnFrame() override {
    constexpr float kStrokeSeconds = 0.7f;
    if (_stroke <= 0) return;
    const rt::Bounds box = _fur->GetBounds();
    _fur->Touch(box.center + box.extents * Vector3{0, _stroke * 2 - 1, -0.6f}, box.extents.x, 1);
    _stroke -= float(rt::Time::GetDeltaTime()) / kStrokeSeconds;
  }

  void OnTouched(const rt::Ref<Friend>& who) { _stroke = 1; }

  rt::Ref<::Kestrum::Tundri3D::Tundri3DAttachment> _fur;
  float _stroke = 0;  // runs down from 1 while a hand passes over the fur
};
RT_CLASS(Furry, RT_BASES(rt::Behaviour));

}  // namespace Toybox
