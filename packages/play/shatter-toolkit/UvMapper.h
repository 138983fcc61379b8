#pragma once
#include "engine/scene/Behaviour.h"

namespace Kestrum::Nimbo::ShatterToolkit {

// Gives the points of a cut their tangents and texture coordinates, for the half above the plane and that below.
class UvMapper : public rt::Behaviour {
  RT_OBJECT(UvMapper)
  using Tangents = std::vector<rt::Vector4>;
  using Uvs = std::vector<rt::Vector2>;
  virtual void Map(std::span<const rt::Vector3> points, rt::Vector3 planeNormal, Tangents& tangentsA,
                   Tangents& tangentsB, Uvs& uvsA, Uvs& uvsB);

 protected:
  // Turns places in the plane, which lie between these two corners, into texture coordinates. The object's scale makes
  // a unit that long in the world, across the plane and up.
  virtual void Fit(Uvs& uvs, rt::Vector2 min, rt::Vector2 max, rt::Vector2 unit) const = 0;
};

// Stretches the texture over each cut.
class TargetUvMapper : public UvMapper {
  RT_OBJECT(TargetUvMapper)
  rt::Vector2 tiling = rt::Vector2::One(), offset;
  bool square = false;           // the texture keeps its shape
  bool centerMeshOrigo = false;  // its middle lies over the mesh's origin

 protected:
  void Fit(Uvs& uvs, rt::Vector2 min, rt::Vector2 max, rt::Vector2 unit) const override;
};

// Gives the texture the same size on all cuts.
class WorldUvMapper : public UvMapper {
  RT_OBJECT(WorldUvMapper)
  rt::Vector2 scale = rt::Vector2::One();

 protected:
  void Fit(Uvs& uvs, rt::Vector2 min, rt::Vector2 max, rt::Vector2 unit) const override;
};

}  // namespace Kestrum::Nimbo::ShatterToolkit
