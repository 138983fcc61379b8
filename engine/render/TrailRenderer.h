#pragma once
#include "engine/render/Ribbon.h"

namespace rt {

// A ribbon along the way that its object has lately gone through the world, turned towards each camera. Width and
// colour run from the start values at the object to the end values at the oldest point.
class TrailRenderer : public Renderer {
  RT_OBJECT(TrailRenderer)
  TrailRenderer() { SetSharedMaterial(Ribbon::GetDefaultMaterial()); }

  float time = 5;  // seconds for which a point stays
  float startWidth = 1, endWidth = 1;
  Color startColor = Color::White(), endColor = Color::White();

  // Forgets the way so far, as disabling does: what to call after putting the object somewhere else.
  void Clear();

  Bounds GetBounds() const override;
  void CollectDraws(std::vector<RendererDraw>& draws) override;
  // The main loop calls it before the cameras draw.
  static void StepAll();

 protected:
  void Enter() override;
  void Leave() override;

 private:
  Ribbon::Look GetLook() const { return {startWidth, endWidth, startColor, endColor}; }
  void Step();

  std::vector<Vector3> _points;  // the newest first
  std::vector<double> _seenAt;   // when the object was at each of them last
  Ribbon _ribbon;
};

}  // namespace rt
