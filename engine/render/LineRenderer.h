#pragma once
#include "engine/render/Ribbon.h"

namespace rt {

// A ribbon through given points, turned towards each camera. Width and colour run from the start values at the first
// point to the end values at the last.
class LineRenderer : public Renderer {
  RT_OBJECT(LineRenderer)
  LineRenderer() { SetSharedMaterial(Ribbon::GetDefaultMaterial()); }

  std::vector<Vector3> positions;
  bool useWorldSpace = true;  // else the positions are in the space of its object; widths never are
  float startWidth = 1, endWidth = 1;
  Color startColor = Color::White(), endColor = Color::White();

  Bounds GetBounds() const override { return Ribbon::GetBounds(GetWorldPositions(), GetLook()); }
  void CollectDraws(std::vector<RendererDraw>& draws) override;

 private:
  Ribbon::Look GetLook() const { return {startWidth, endWidth, startColor, endColor}; }
  std::span<const Vector3> GetWorldPositions() const;

  Ribbon _ribbon;
  mutable std::vector<Vector3> _inWorld;
};

}  // namespace rt
