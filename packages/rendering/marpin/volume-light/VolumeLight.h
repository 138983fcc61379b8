#pragma once
#include "engine/graphics/Mesh.h"
#include "engine/graphics/Texture2D.h"
#include "engine/scene/Behaviour.h"
#include "rendering/corvane/math/LightShapes.h"

namespace Marpin::Rendering {

// Shows the beam of the spot light beside it in the air, where the pipeline asset lists a VolumeLightFeature. Beside
// any other light, or none, it keeps its last values and shows nothing.
class VolumeLight : public rt::Behaviour {
  RT_OBJECT(VolumeLight)
  float GetAlpha() const { return m_Alpha; }
  void SetAlpha(float value) { m_Alpha = rt::Clamp01(value); }
  // The beam is this wide at the lamp.
  float GetNearRadius() const { return m_NearRadius; }
  void SetNearRadius(float value) { m_NearRadius = std::max(value, 0.0f); }
  // At 1 the beam looks the same from all sides; with less, it is brighter for those who look into the lamp.
  float GetScatter() const { return m_Scatter; }
  void SetScatter(float value) { m_Scatter = rt::Clamp01(value); }
  float GetDensity() const { return m_Density; }
  void SetDensity(float value) { m_Density = rt::Clamp01(value); }
  // The noise lies across the beam and drifts; its red thins the air out.
  const rt::Ref<rt::Texture2D>& GetDensityNoise2D() const { return m_DensityNoise2D; }
  void SetDensityNoise2D(const rt::Ref<rt::Texture2D>& value) { m_DensityNoise2D = value; }
  rt::Vector2 GetDensityNoiseTilling() const { return m_DensityNoiseTilling; }
  void SetDensityNoiseTilling(rt::Vector2 value) { m_DensityNoiseTilling = value; }
  rt::Vector2 GetDensityNoiseVelocity() const { return m_DensityNoiseVelocity; }
  void SetDensityNoiseVelocity(rt::Vector2 value) { m_DensityNoiseVelocity = value; }
  float GetDensityNoiseStrength() const { return m_DensityNoiseStrength; }
  void SetDensityNoiseStrength(float value) { m_DensityNoiseStrength = rt::Clamp01(value); }
  // Above 0 the fading at the rim moves inwards, below 0 outwards.
  float GetAngleFade() const { return m_AngleFade; }
  void SetAngleFade(float value) { m_AngleFade = std::clamp(value, -1.0f, 1.0f); }
  // The beam fades out over this last share of its length.
  float GetDistanceFade() const { return m_DistanceFade; }
  void SetDistanceFade(float value) { m_DistanceFade = rt::Clamp01(value); }
  // With it, the beam is drawn as a mesh, which covers fewer pixels and cannot be seen from inside.
  bool GetIgnoreInside() const { return m_IgnoreInside; }
  void SetIgnoreInside(bool value) { m_IgnoreInside = value; }

  // These are computed in every frame. The shader "Hidden/VolumeLight/Core" says what the vectors hold.
  const ::Corvane::Math::CappedCone& GetCone() const { return m_Cone; }
  rt::Vector4 GetParams0() const { return m_Params0; }
  rt::Vector4 GetParams1() const { return m_Params1; }
  rt::Vector4 GetParams2() const { return m_Params2; }
  rt::Vector4 GetColor() const { return m_Color; }
  const rt::Ref<rt::Mesh>& GetMesh() const { return m_Mesh; }

 protected:
  void OnEnabled() override;
  void OnDisabled() override;
  void OnLateFrame() override;

 private:
  void RebuildMesh();

  float m_Alpha = 1, m_NearRadius = 0.01f, m_Scatter = 0.9f, m_Density = 0.1f;
  rt::Ref<rt::Texture2D> m_DensityNoise2D;
  rt::Vector2 m_DensityNoiseTilling{1, 1}, m_DensityNoiseVelocity;
  float m_DensityNoiseStrength = 0.1f, m_AngleFade = 0, m_DistanceFade = 0.5f;
  bool m_IgnoreInside = false;

  rt::Ref<rt::Mesh> m_Mesh;
  ::Corvane::Math::CappedCone m_MeshCone, m_Cone;
  rt::Vector4 m_Params0, m_Params1, m_Params2, m_Color;
};

}  // namespace Marpin::Rendering
