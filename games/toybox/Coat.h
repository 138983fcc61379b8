#pragma once
#include "games/toybox/Friend.h"
#include "rendering/tundri/Tundri3DAttachment.h"

namespace Toybox {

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

 protected:
  void OnEnabled() override;

 private:
  void Plant(rt::Vector3 position, rt::Vector3 normal, rt::Color color, float turn);
};

// Stands beside a friend's fur: takes it along, and ruffles it when the friend is touched.
class Furry : public rt::Behaviour {
  RT_OBJECT(Furry)
 protected:
  void OnStarted() override;
  void OnFrame() override;

 private:
  void OnTouched(const rt::Ref<Friend>& who) { _stroke = 1; }

  rt::Ref<::Kestrum::Tundri3D::Tundri3DAttachment> _fur;
  float _stroke = 0;  // runs down from 1 while a hand passes over the fur
};

}  // namespace Toybox
