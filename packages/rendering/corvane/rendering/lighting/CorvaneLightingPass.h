#pragma once
#include "rendering/corvane/rendering/lighting/LightTilesManager.h"
#include "rendering/corvane/rendering/lighting/TileAtlases.h"
#include "rendering/corvane/rendering/pipeline/CorvaneBaseRenderPass.h"

namespace Corvane::Rendering {

enum class ShadowType { None, Hard, Soft };
RT_ENUM(ShadowType, None, Hard, Soft)

// Gives each light that the camera sees a slot, draws the lights' cookies and shadows into atlases, and publishes the
// tables that "Corvane/Lighting.glsl" reads. Slot 0 holds the main light, which reaches every object; objects or screen
// tiles list the others. A light, shadow or cookie for which the tables have no room is left out.
//
// The resolutions and the tiled culling last for one camera: its owner configures it before each.
class CorvaneLightingPass : public CorvaneBaseRenderPass {
  RT_OBJECT(CorvaneLightingPass)
  static int MAX_LIGHTS_COUNT() { return CorvaneRenderContext::GetMaxLightsCount(); }
  static constexpr int LIGHTING_DATA_SIZE = 6, SHADOW_CAST_DATA_SIZE = 6;
  static constexpr int MAX_SHADOW_QUAD_TREE_LEVEL = 3, MAX_LIGHT_COOKIE_QUAD_TREE_LEVEL = 2;

  // One light as shaders read it; LightingHelper says what the numbers are.
  struct LightData {
    static LightData Identity() { return {.position = {0, 0, 1, 0}, .up = {0, 1}}; }
    rt::Vector4 position;
    rt::Vector2 up, forward;
    rt::Vector3 color;
    float padding = 0;
    rt::Vector4 attenuation;
    float cookieIndex = 0;  // MAX_LIGHTS_COUNT for none
    float shadowmapIndex = 0;
    float shadowmapCount = 0;   // a point light's six faces count as one
    float renderingLayers = 0;  // the bits of the mask
    rt::Vector4 occlusionProbesChannel;
  };

  CorvaneLightingPass();
  // Returns the current camera's lights by slot. A destroyed one keeps its slot.
  const std::vector<rt::Ref<rt::Light>>& GetLights() const { return m_Lights; }
  LightData GetLightData(int slot) const;

  // Without kernels or volume textures the lights are culled for each object all the same.
  void UseTilesCulling(LightTilesManager::Resolution resolution);
  // Below 256 there are no cookies.
  void ConfigureCookie(TextureResolution resolution) { m_CookieResolution = resolution; }
  // At 0 there are no shadows.
  void ConfigureShadows(TextureResolution resolution, ShadowType type);

 protected:
  bool OnInitialized(CorvaneRenderContext& context) override;
  void OnExecute(CorvaneRenderContext& context) override;
  void OnClearnup(CorvaneRenderContext& context) override;

 private:
  // One slice of a shadow. Its place in the list is its place in the shadow tables.
  struct ShadowJob {
    int slot, shadowSplitIndex;  // the split is a cascade or a cube's face
    AtlasTile tile;
  };
  // Its place in the list is its place in the cookie tables.
  struct CookieJob {
    int slot;
    AtlasTile tile;
  };
  // What the casters of one slice are drawn with.
  struct ShadowCastData {
    rt::Vector3 lightPosition;
    float range;
    rt::Vector2 bias, padding0;
    rt::Matrix4x4 matrixVP;
  };

  LightData& RecordOf(int slot);
  void SetupLights(CorvaneRenderContext& context);
  void AddLight(CorvaneRenderContext& context, int visibleIndex);
  void SetupLightTiles(CorvaneRenderContext& context);
  void SetupShaderProperties(CorvaneRenderContext& context);
  void UploadTables(EngineGraphics& graphics);

  // These stand in ShadowsAndCookies.cpp.
  void ReserveShadow(int slot, rt::LightType type);
  void SetupShadows(CorvaneRenderContext& context);
  void DrawShadow(CorvaneRenderContext& context, int record, int atlasSide);
  void ReserveCookies();
  void SetupLightCookies(CorvaneRenderContext& context);
  void DrawCookie(EngineGraphics& graphics, int cookie, int atlasSide);
  void ReleaseAtlases(EngineGraphics& graphics);

  const int m_Capacity = MAX_LIGHTS_COUNT();
  TextureResolution m_ShadowmapsResolution = TextureResolution::_0, m_CookieResolution = TextureResolution::_0;
  LightCullingType m_LightCulling = LightCullingType::PerObject;
  ShadowType m_ShadowType = ShadowType::None;
  LightTilesManager m_TileManager;

  std::vector<rt::Ref<rt::Light>> m_Lights;
  std::vector<int> m_LightIndices;  // each slot's place among the visible lights
  std::vector<rt::Vector4> m_LightSpheres;
  std::vector<ShadowJob> m_ShadowJobs;
  std::vector<CookieJob> m_CookieJobs;
  TileAtlases m_ShadowAtlases{MAX_SHADOW_QUAD_TREE_LEVEL, m_Capacity};
  TileAtlases m_CookieAtlases{MAX_LIGHT_COOKIE_QUAD_TREE_LEVEL, m_Capacity};
  bool m_MultiShadows = false;     // a light other than the main one has a shadow
  bool m_LegacyShadowmaps = true;  // the device has one plain shadow map, and no array of them

  // The tables keep their length, and their unused entries keep old values.
  std::vector<rt::Vector4> m_LightingBufferData, m_ShadowSpheres, m_ShadowParams, m_LightCookieParams;
  std::vector<rt::Matrix4x4> m_ShadowMatrices, m_LightCookieMatrices;

  rt::Ref<rt::Material> m_CopyColor;
  EngineGraphics::Buffer m_LightBoundingSpheresBuffer, m_ShadowCastBuffer, m_LightShadowBuffer;
};

}  // namespace Corvane::Rendering
