#pragma once
#include "rendering/universe-simulator/SimulatedMap.h"

namespace UniverseSimulator {

// The clouds of a planet, which a finger wipes away and stirs, and which close again. With the shader
// "Hidden/UniverseSimulator/Atmosphere" the control map holds their density in red, the direction of a vortex in green
// and blue, and its strength in alpha. Main thread only.
//
//   clouds.SetUtils(shader);  clouds.SetBrush(dot);  clouds.Initialize();
//   clouds.Draw(touchedUV, deltaTime);  clouds.Simulate(deltaTime);
class AtmosphereSimulator {
 public:
  enum class PASSES { IN, OUT };

  const rt::Ref<rt::Texture>& GetBrush() const { return m_Bursh; }
  void SetBrush(const rt::Ref<rt::Texture>& brush) { m_Bursh = brush; }
  const rt::Ref<rt::Shader>& GetUtils() const { return m_Utils; }
  void SetUtils(const rt::Ref<rt::Shader>& shader) { m_Utils = shader; }
  // These count pixels. The map takes a new size at the next Initialize.
  int GetWidth() const { return m_Width; }
  void SetWidth(int width) { m_Width = ToSize(width); }
  int GetHeight() const { return m_Height; }
  void SetHeight(int height) { m_Height = ToSize(height); }
  int GetBrushSize() const { return m_BrushSize; }
  void SetBrushSize(int size) { m_BrushSize = ToSize(size); }

  // The brush takes so much density away in a second, and time brings so much back.
  float GetAlphaFadeOut() const { return m_AlphaFadeOut; }
  void SetAlphaFadeOut(float rate) { m_AlphaFadeOut = std::max(rate, 0.0f); }
  float GetAlphaFadeIn() const { return m_AlphaFadeIn; }
  void SetAlphaFadeIn(float rate) { m_AlphaFadeIn = std::max(rate, 0.0f); }
  // Each stamp brings this share of a vortex, and a second takes so much away.
  float GetVortexFadeIn() const { return m_VortexFadeIn; }
  void SetVortexFadeIn(float share) { m_VortexFadeIn = std::max(share, 0.0f); }
  float GetVortexFadeOut() const { return m_VortexFadeOut; }
  void SetVortexFadeOut(float rate) { m_VortexFadeOut = std::max(rate, 0.0f); }

  // It is there from Initialize to Dispose; at other times Simulate and Draw do nothing.
  const rt::Ref<rt::RenderTexture>& GetControlMap() const { return m_Map.GetTexture(); }
  void Initialize();
  void Simulate(float deltaTime);
  // The stamp goes round the left and right edges.
  void Draw(rt::Vector2 uv, float deltaTime);
  void Dispose() { m_Map.Dispose(); }

 private:
  static int ToSize(int pixels) { return std::clamp(pixels, 16, 8192); }
  void DrawPiece(rt::CommandBuffer& command, rt::Rect piece, float brushStart) const;

  rt::Ref<rt::Texture> m_Bursh;
  rt::Ref<rt::Shader> m_Utils;
  int m_Width = 1024, m_Height = 512, m_BrushSize = 128;
  float m_AlphaFadeOut = 7, m_AlphaFadeIn = 0.2f, m_VortexFadeIn = 0.75f, m_VortexFadeOut = 0.2f;
  SimulatedMap m_Map;
};

}  // namespace UniverseSimulator
