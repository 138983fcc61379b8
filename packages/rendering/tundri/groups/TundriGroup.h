#pragma once
#include "engine/scene/TransformAccessArray.h"
#include "rendering/tundri/groups/Tundri.h"

namespace Kestrum::Tundri {

// Keeps the strands below it on their places of a skinned surface, and gives each one's material its lean as
// "_TundriStrength": a wave that travels over the fur, or the press of a collider. "Tundri/Strand" is such a shader.
class TundriGroup : public TundriSway {
  RT_OBJECT(TundriGroup)
  static inline const rt::PropertyId StrengthId{"_TundriStrength"};

  // The wave starts at this share of its period, and its phase grows by the difference with each unit of the way.
  float GetPeriodOffset() const { return m_PeriodOffset; }
  void SetPeriodOffset(float offset) { m_PeriodOffset = rt::Clamp01(offset); }
  float GetDifference() const { return m_Difference; }
  void SetDifference(float difference) { m_Difference = std::max(difference, 0.0f); }
  const rt::Ref<TundriAttacher>& GetAttacher() const { return m_Attacher; }
  void SetAttacher(const rt::Ref<TundriAttacher>& attacher) { m_Attacher = attacher; }
  // Each is a centre's x and y, a factor for the wave's speed, and a radius. They last for one frame, as colliders do.
  std::vector<rt::Vector4>& GetSpeeds() { return m_Speeds; }

  // Binds every strand to the triangle whose middle is nearest.
  void PrecomputeTundri();

 protected:
  void OnLateFrame() override;  // Animations have moved the skin by then.
  void OnDisabled() override;

 private:
  struct Data {
    float mixer, strength, result;
    int attachIndex;
    rt::Vector3 attachPosition;
    float timer;
  };
  struct ComputeJob;
  void ReadStrands(const std::vector<rt::Ref<Tundri>>& strands);

  float m_PeriodOffset = 0.5f, m_Difference = 5;
  rt::Ref<TundriAttacher> m_Attacher;
  std::vector<rt::Vector4> m_Speeds;
  std::vector<rt::Ref<Tundri>> m_Strands;
  std::vector<Data> m_Datas;
  std::optional<rt::TransformAccessArray> m_Transforms;
};

}  // namespace Kestrum::Tundri
