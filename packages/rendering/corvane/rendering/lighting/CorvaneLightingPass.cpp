/*
 * Turns the lights visible to one camera into slots and shader tables, from OnInitialized through
 * OnExecute to OnClearnup. Initialization drops the previous camera's lights, gives each accepted
 * light a slot and rewrites the culling results' index map from visible lights to slots. Execution
 * handles cookies and shadows, then publishes the tables and, for tiled culling, has m_TileManager
 * fill the tile textures. m_Lights, m_LightIndices and m_LightSpheres run in parallel by slot, as
 * do the records in m_LightingBufferData. Cleanup hands back the buffers and returns the
 * resolutions and culling to their defaults.
 */
#include "rendering/corvane/rendering/lighting/CorvaneLightingPass.h"

#include "engine/core/Describe.h"
#include "rendering/corvane/core/CollectionExtensions.h"
#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/core/GraphicsInfo.h"
#include "rendering/corvane/rendering/lighting/LightingHelper.h"

namespace Corvane::Rendering {

RT_CLASS(CorvaneLightingPass, RT_BASES(CorvaneBaseRenderPass));

namespace {

using LightData = CorvaneLightingPass::LightData;
// Records are written straight into the vector table, so a new field must keep the size a match:
// 24 floats make 6 vectors.
static_assert(sizeof(LightData) == CorvaneLightingPass::LIGHTING_DATA_SIZE * sizeof(rt::Vector4));

const rt::PropertyId kLightingParams("_LightingParams"), kLightingBufferData("_LightingBufferData"),
    kShadowMatrices("_ShadowMatrices"), kShadowSpheres("_ShadowSpheres"), kShadowParams("_ShadowParams"),
    kCookieMatrices("_LightCookieMatrices"), kCookieParams("_LightCoookieParams"),
    kTablesBuffer("LIGHTING_SHADOW_BUFFER"), kTileIndices("_LightTilesIndices"), kTileCounts("_LightTilesCount");
const rt::PropertyId LIGHT_TILES("_LIGHT_TILES"), SHADOW_MASK("SHADOW_MASK"), SUBTRACTIVE("MIXED_LIGHTING_SUBTRACTIVE"),
    MULTI_LIGHT("MULTI_LIGHT"), MULTI_SHADOW_LIGHT("MULTI_SHADOW_LIGHT"), LARGE_LIGHT_TABLES("LARGE_LIGHT_TABLES");

// A null light gets an inner angle of -1 and an empty layer mask. The mask is copied bit for bit,
// since conversion to float would round large values. An occlusion channel outside 0 to 3 leaves
// all four weights at zero.
LightData Describe(const rt::VisibleLight& visible, const rt::Ref<rt::Light>& light, int noCookie) {
  const rt::Color color = LightingHelper::GetLightColor(visible);
  const int channel = LightingHelper::GetBakedLightingInfo(light).occlusionChannel;
  return {
      .position = LightingHelper::GetLightPosition(visible),
      .up = LightingHelper::GetLightUpDirection(visible),
      .forward = LightingHelper::GetLightDirection(visible),
      .color = {color.r, color.g, color.b},
      .attenuation = LightingHelper::GetLightAttenuation(visible, 0, light ? light->innerSpotAngle : -1),
      .cookieIndex = float(noCookie),
      .renderingLayers = std::bit_cast<float>(light ? light->renderingLayerMask : 0),
      .occlusionProbesChannel = {float(channel == 0), float(channel == 1), float(channel == 2), float(channel == 3)}};
}

// The first light that is baked with more than its indirect light decides for all.
void SetupMixedLighting(CorvaneRenderContext& context, std::span<const rt::Ref<rt::Light>> lights) {
  // Lights come in slot order, so the main light is asked first. A shadow mask also has to be
  // requested as per-object data, while the subtractive mode needs the keyword alone.
  for (const rt::Ref<rt::Light>& light : lights) {
    const rt::MixedLightingMode mode = LightingHelper::GetBakedLightingInfo(light).mode;
    if (mode == rt::MixedLightingMode::IndirectOnly) continue;
    const bool hasMask = mode == rt::MixedLightingMode::Shadowmask;
    if (hasMask) context.SetDefaultPerObjectData(context.GetDefaultPerObjectData() | rt::PerObjectData::ShadowMask);
    return context.GetGraphics().SetShaderKeyword(hasMask ? SHADOW_MASK : SUBTRACTIVE, true);
  }
}

}  // namespace

// The tables are sized from m_Capacity, which works because that member is declared before them
// and is therefore initialized first.
CorvaneLightingPass::CorvaneLightingPass()
    : CorvaneBaseRenderPass(CorvanePassEvent::BeforeRenderingShadows),
      m_LightingBufferData(m_Capacity * LIGHTING_DATA_SIZE),
      m_ShadowSpheres(m_Capacity),
      m_ShadowParams(m_Capacity),
      m_LightCookieParams(m_Capacity),
      m_ShadowMatrices(m_Capacity),
      m_LightCookieMatrices(m_Capacity) {}

LightData CorvaneLightingPass::GetLightData(int slot) const {
  return const_cast<CorvaneLightingPass*>(this)->RecordOf(slot);
}
// The reference points into the table, so whatever is written through it is what gets uploaded
// later.
LightData& CorvaneLightingPass::RecordOf(int slot) {
  return Vector4ArrayExtension::GetData<LightData>(m_LightingBufferData, slot);
}

void CorvaneLightingPass::UseTilesCulling(LightTilesManager::Resolution resolution) {
  m_LightCulling = LightCullingType::PerTile;
  m_TileManager.SetTileResolution(resolution);
}

void CorvaneLightingPass::ConfigureShadows(TextureResolution resolution, ShadowType type) {
  m_ShadowmapsResolution = resolution;
  m_ShadowType = type;
}

bool CorvaneLightingPass::OnInitialized(CorvaneRenderContext& context) {
  m_Lights.clear();
  m_LightIndices.clear();
  m_LightSpheres.clear();
  m_ShadowJobs.clear();
  m_ShadowAtlases.Clear();
  m_MultiShadows = false;
  m_LegacyShadowmaps = !GraphicsInfo::Get().SupportedShadowArrayTextures;
  // Slot 0 gets a neutral record before the lights are added, so a camera without lights does not
  // keep the main light of the one before.
  RecordOf(0) = LightData::Identity();
  SetupLights(context);
  return true;
}

void CorvaneLightingPass::SetupLights(CorvaneRenderContext& context) {
  rt::CullingResults& visible = context.GetCullingInfo();
  std::vector<int>& map = visible.lightIndexMap;
  // An empty map has no first entry to hold the main light, and the sort below could not start one
  // past its beginning.
  if (map.empty()) return;
  LightingHelper::SetSunLightAtFirst(map, visible.lights, context.GetLights());
  // The main light stays in front, and the others follow in the order of their visible indices.
  std::sort(map.begin() + 1, map.end());
  for (int index : map) {
    // The cast turns a negative index into a huge one, so a single comparison rejects both ends of
    // the range. Once the tables are full, the remaining lights are passed over.
    if (size_t(index) < visible.lights.size() && std::ssize(m_Lights) < m_Capacity) AddLight(context, index);
  }
  SetupMixedLighting(context, m_Lights);

  // Objects know lights by slot, and need not be told of the main one.
  std::ranges::fill(map, -1);
  // The map is refilled by visible index. If light 2 is the main one of three, the slots hold
  // lights 2, 0, 1 and the map becomes {1, 2, -1}.
  for (int slot = 1; slot < std::ssize(m_Lights); ++slot) map.at(m_LightIndices[slot]) = slot;
}

void CorvaneLightingPass::AddLight(CorvaneRenderContext& context, int visibleIndex) {
  const rt::VisibleLight& visible = context.GetCullingInfo().lights[visibleIndex];
  // The slot is the list's length before the push, so the three lists must grow together here.
  const int slot = int(m_Lights.size());
  m_Lights.push_back(visible.light);
  m_LightIndices.push_back(visibleIndex);
  m_LightSpheres.push_back(VisibleLightExtension::GetBoundingSphere(visible));
  // A directional light has no extent of its own, so its radius is the far plane's distance, which
  // lets it reach the whole depth of the view.
  if (visible.type == rt::LightType::Directional)
    m_LightSpheres[slot].w = context.GetCurrentCamera()->GetFarClipPlane();
  RecordOf(slot) = Describe(visible, visible.light, m_Capacity);
  // The record is complete before any shadow is reserved for its slot. A light without caster
  // bounds reserves none.
  if (rt::GetShadowCasterBounds(context.GetCullingInfo(), visibleIndex)) ReserveShadow(slot, visible.type);
}

// The properties come last because the tables are copied to the GPU as they stand at that moment.
void CorvaneLightingPass::OnExecute(CorvaneRenderContext& context) {
  SetupLightCookies(context);
  SetupShadows(context);
  SetupShaderProperties(context);
}

void CorvaneLightingPass::SetupLightTiles(CorvaneRenderContext& context) {
  const rt::Ref<rt::ComputeShader> core = context.GetComputeShader(LightTilesManager::CoreId);
  // Falling back to per-object culling returns before the LIGHT_TILES keyword is set, so no tile
  // textures are announced that were never made.
  if (!core || !GraphicsInfo::Get().Supports3DTextures || !GraphicsInfo::Get().SupportsComputeShaders) {
    m_LightCulling = LightCullingType::PerObject;
    return;
  }
  EngineGraphics& graphics = context.GetGraphics();
  const int count = int(m_Lights.size());
  m_TileManager.SetCore(core);
  // The count must be set before the descriptors are asked for, as it decides the depth of the
  // index texture.
  m_TileManager.SetMaxLightCount(count);
  graphics.GetTemporaryRT(kTileIndices, m_TileManager.GetLightIndicesDescriptor());
  graphics.GetTemporaryRT(kTileCounts, m_TileManager.GetLightCountDescriptor());
  // The buffer has room for at least one sphere, even when there are no lights.
  m_LightBoundingSpheresBuffer = graphics.GetTemporaryBuffer(rt::GraphicsBuffer::Target::Structured, std::max(count, 1),
                                                             LightTilesManager::LIGHT_BUFFER_STRIDE);
  const rt::Matrix4x4 view = context.GetEngineCamera().GetViewMatrix();
  std::vector<rt::Vector4> spheres = Core::Array::Get<rt::Vector4>(m_Capacity);
  for (int slot = 0; slot < count; ++slot) {
    // A directional light's sphere goes with the camera, however far from the origin that is.
    const bool isEverywhere = RecordOf(slot).position.w == 0;
    const rt::Vector3 center = isEverywhere ? rt::Vector3() : view.MultiplyPoint3x4(m_LightSpheres[slot].XYZ());
    // The sign of z is turned, so a centre at -5 in view space is stored as a depth of 5.
    spheres[slot] = {center.x, center.y, -center.z, m_LightSpheres[slot].w};
  }
  // The borrowed array is sized for the full capacity, but only the filled entries are sent.
  graphics.SetBufferData(m_LightBoundingSpheresBuffer, spheres, count);
  Core::Array::Release(std::move(spheres));
  m_TileManager.Execute(graphics, m_LightBoundingSpheresBuffer, kTileIndices, kTileCounts);
  graphics.SetGlobalTexture(kTileIndices, kTileIndices);
  graphics.SetGlobalTexture(kTileCounts, kTileCounts);
  graphics.SetShaderKeyword(LIGHT_TILES, true);
}

void CorvaneLightingPass::SetupShaderProperties(CorvaneRenderContext& context) {
  EngineGraphics& graphics = context.GetGraphics();
  if (m_LightCulling == LightCullingType::PerTile) SetupLightTiles(context);
  // The two keywords exclude each other, and a lone main light sets neither.
  if (m_Lights.size() > 1) graphics.SetShaderKeyword(m_MultiShadows ? MULTI_SHADOW_LIGHT : MULTI_LIGHT, true);
  if (m_Capacity > 32) graphics.SetShaderKeyword(LARGE_LIGHT_TABLES, true);

  // Shadows fade over the last tenth of the squared distance.
  const float distance = context.GetCullingParameters().shadowDistance;
  // The squared distance times the scale, plus the offset, runs from 0 to 1 across the fade. For a
  // distance of 100, the end is 10000, the start 9000, the scale 0.001 and the offset -9, so 9500
  // gives 0.5. A distance of 0 gives a scale of 0 instead of a division by zero.
  const float end = distance * distance, start = 0.9f * end, scale = end > start ? 1 / (end - start) : 0;
  graphics.SetGlobalVector(kLightingParams, {float(m_Lights.size()), scale, -start * scale, 0});
  graphics.SetGlobalVectorArray(kLightingBufferData, m_LightingBufferData);
  graphics.SetGlobalMatrixArray(kShadowMatrices, m_ShadowMatrices);
  graphics.SetGlobalVectorArray(kShadowSpheres, m_ShadowSpheres);
  graphics.SetGlobalVectorArray(kShadowParams, m_ShadowParams);
  graphics.SetGlobalMatrixArray(kCookieMatrices, m_LightCookieMatrices);
  graphics.SetGlobalVectorArray(kCookieParams, m_LightCookieParams);
  if (GraphicsInfo::Get().SupportsConstantBuffer) UploadTables(graphics);
}

void CorvaneLightingPass::UploadTables(EngineGraphics& graphics) {
  // Each light takes 17 vectors: 6 for its record, 4 for each of two matrices and 1 for each of
  // three vector tables. A capacity of 32 makes 545 with the one extra.
  const int length = m_Capacity * 17 + 1;
  std::vector<rt::Vector4> block = Core::Array::Get<rt::Vector4>(length);
  std::byte* next = std::as_writable_bytes(std::span(block)).data();
  auto append = [&](const auto&... tables) {
    ((next = std::ranges::copy(std::as_bytes(std::span(tables)), next).out), ...);
  };
  // The tables are packed back to back without gaps, so their order here is the layout of the
  // constant buffer and must change only together with the shader's block.
  append(m_LightingBufferData, m_ShadowMatrices, m_ShadowSpheres, m_ShadowParams, m_LightCookieMatrices,
         m_LightCookieParams);
  m_LightShadowBuffer = graphics.GetTemporaryBuffer(rt::GraphicsBuffer::Target::Constant, length, sizeof(rt::Vector4));
  graphics.SetBufferData(m_LightShadowBuffer, block, length);
  graphics.SetGlobalConstantBuffer(kTablesBuffer, m_LightShadowBuffer);
  Core::Array::Release(std::move(block));
}

void CorvaneLightingPass::OnClearnup(CorvaneRenderContext& context) {
  EngineGraphics& graphics = context.GetGraphics();
  ReleaseAtlases(graphics);
  // Each member is emptied as its buffer is handed back, so a later camera that takes no such
  // buffer cannot release the old one again.
  for (EngineGraphics::Buffer* buffer : {&m_LightBoundingSpheresBuffer, &m_ShadowCastBuffer, &m_LightShadowBuffer})
    graphics.ReleaseTemporaryBuffer(std::exchange(*buffer, nullptr));
  m_Lights.clear();
  m_ShadowmapsResolution = m_CookieResolution = TextureResolution::_0;
  m_LightCulling = LightCullingType::PerObject;
}

}  // namespace Corvane::Rendering
