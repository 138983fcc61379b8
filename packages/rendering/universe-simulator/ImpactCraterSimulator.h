#pragma once
#include "rendering/universe-simulator/SimulatedMap.h"

namespace UniverseSimulator {

// The craters of a planet, as a map of two channels that starts at zero. With the shader
// "Hidden/UniverseSimulator/ImpactCrater" a stamp brings the brush's red and green, as far as the weight's red says.
// Main thread only.
class ImpactCraterSimulator {
 public:
  // The sizes are kept within 32 to 4096 pixels.
  ImpactCraterSimulator(int width, int height, const rt::Ref<rt::Shader>& drawer);

  bool IsSupported() const;
  int GetBaseWidth() const { return m_BaseWidth; }
  int GetBaseHeight() const { return m_BaseHeight; }
  const rt::Ref<rt::Texture>& GetBrushMap() const { return m_BrushMap; }
  void SetBrushMap(const rt::Ref<rt::Texture>& texture) { m_BrushMap = texture; }
  const rt::Ref<rt::Texture>& GetWeightMap() const { return m_WeightMap; }
  void SetWeightMap(const rt::Ref<rt::Texture>& texture) { m_WeightMap = texture; }
  int GetBrushSize() const { return m_BrushSize; }
  void SetBrushSize(int pixels) { m_BrushSize = std::clamp(pixels, 4, 4096); }

  // It is there until Dispose; after that Draw and Fade do nothing.
  const rt::Ref<rt::RenderTexture>& GetCraterMap() const { return m_Map.GetTexture(); }
  // The stamp goes round all four edges.
  void Draw(rt::Vector2 uv);
  // Brings all of the map nearer to zero by the amount, whatever its sign.
  void Fade(float value);
  void Dispose() { m_Map.Dispose(); }

 private:
  const int m_BaseWidth, m_BaseHeight;
  rt::Ref<rt::Texture> m_BrushMap, m_WeightMap;
  int m_BrushSize = 32;
  SimulatedMap m_Map;
};

}  // namespace UniverseSimulator
