// The two kinds of atlases that CorvaneLightingPass draws. "Corvane/Shadows.glsl" reads them.
#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/core/GraphicsInfo.h"
#include "rendering/corvane/core/ShapeExtensions.h"
#include "rendering/corvane/rendering/lighting/CorvaneLightComponet.h"
#include "rendering/corvane/rendering/lighting/CorvaneLightingPass.h"
#include "rendering/corvane/rendering/lighting/LightingHelper.h"

namespace Corvane::Rendering {
namespace {

const rt::PropertyId kShadowmaps("_Shadowmaps"), kCastData("_ShadowCastBufferData"), kCastBuffer("SHADOW_CAST_BUFFER"),
    kCookieAtlas("_LightCookiesAltas");
const rt::PropertyId MAIN_SHADOW("MAIN_SHADOW"), MAIN_CASCADE_SHADOW("MAIN_CASCADE_SHADOW"), HARD_SHADOW("HARD_SHADOW"),
    SOFT_SHADOW("SOFT_SHADOW"), LEGACY_SHADOW_MAPS("LEGACY_SHADOWMAPS"), LIGHT_COOKIE("LIGHT_COOKIE");

// ReserveShadow and ComputeSplit both ask here, so that the number of tiles and the number of
// splits agree.
CascadeConfig CascadeOf(const rt::Light& light) {
  const rt::Ref<CorvaneLightComponet> settings = light.GetComponent<CorvaneLightComponet>();
  return settings ? settings->GetCascade() : CascadeConfig();
}

// A higher quality means a shallower level and so a larger tile, each step doubling its side. At
// quality 3 a tile is eight times as wide as at 0.
int ShadowLevelOf(const rt::Light& light) {
  const bool hasOwn = light.shadowResolution != rt::ShadowResolution::FromSettings;
  const int quality = int(hasOwn ? light.shadowResolution : rt::RenderSettings::Get().shadowResolution);
  return CorvaneLightingPass::MAX_SHADOW_QUAD_TREE_LEVEL - std::clamp(quality, 0, 3);
}

// Chooses the tile whose side is nearest to the cookie's.
int CookieLevelOf(const rt::Texture& cookie, int atlasSide) {
  const int side = (cookie.GetWidth() + cookie.GetHeight()) / 2;
  // The limits lie halfway between the tile sides. In an atlas of 1024 the tiles are 1024, 512 and
  // 256 wide, so 768 and 384 divide them, and a cookie of 500 takes level 1.
  return side >= atlasSide * 3 / 4 ? 0 : side >= atlasSide * 3 / 8 ? 1 : 2;
}

// Cuts an atlas down to the corner that its tiles lie in, and returns its new side.
template <class Job>
int Merge(const TileAtlases& atlases, std::vector<Job>& jobs, int side) {
  const int count = atlases.GetMergeCount();
  // The index stays while the level drops, so a tile keeps its size in texels: level 2 of 2048 and
  // level 0 of 512 are both 512 wide. This has to run once, after the last tile is reserved and
  // before a viewport or scale is read.
  for (Job& job : jobs) job.tile.level -= count;
  return std::max(side >> count, 1);
}

// Also turns the bias into what the shaders expect for that kind of light.
std::optional<rt::ShadowSplit> ComputeSplit(const rt::CullingResults& visible, int lightIndex, int splitIndex, int side,
                                            bool soft, rt::Vector2& bias) {
  const rt::VisibleLight& light = visible.lights[lightIndex];
  if (!light.light || side < 1) return {};
  // A point light's bias goes on as it is; the other types convert it below.
  bias = {light.light->shadowBias, light.light->shadowNormalBias};
  if (light.type == rt::LightType::Spot) {
    LightingHelper::ComputeSpotShadowBias(bias, light.spotAngle, light.range, side, soft);
    return rt::ComputeSpotShadow(visible, lightIndex);
  }
  if (light.type == rt::LightType::Point) {
    auto split =
        rt::ComputePointShadow(visible, lightIndex, splitIndex, LightingHelper::ComputePointShadowBias(side, soft));
    // The flipped view goes back to the caller, which uses it both to draw the face and to look it
    // up, so the two stay in step.
    if (split) split->view.SetRow(1, split->view.GetRow(1) * -1);
    return split;
  }
  const CascadeConfig cascade = CascadeOf(*light.light);
  auto split = rt::ComputeDirectionalShadow(visible, lightIndex, splitIndex, cascade.GetCascadeCount(),
                                            cascade.GetCascadeSplits(), side, light.light->shadowNearPlane);
  // Unlike a spot light's, this bias depends on the projection and has to wait for the split.
  if (split) LightingHelper::ComputeDirectionalShadowBias(bias, split->projection, side, soft);
  return split;
}

rt::Matrix4x4 WorldToCookie(const rt::Light& light) {
  const rt::Transform& place = *light.GetTransform();
  // The scale is left at one so that a scaled object does not stretch its cookie.
  rt::Matrix4x4 view =
      Matrix4x4Extension::FastInverse(rt::Matrix4x4::TRS(place.GetPosition(), place.GetRotation(), rt::Vector3::One()));
  rt::Matrix4x4 projection = rt::Matrix4x4::Ortho(-0.5f, 0.5f, -0.5f, 0.5f, -0.5f, 0.5f);
  if (light.type == rt::LightType::Spot) {
    projection = rt::Matrix4x4::Perspective(light.spotAngle, 1, 0.001f, light.range);
    view.SetRow(1, view.GetRow(1) * -1);
  } else {
    for (int i = 0; i < 3; ++i) projection.At(i, i) *= light.cookieSize;
  }
  // This maps to the whole cookie, not to its tile. The tile's offset and scale travel apart in
  // m_LightCookieParams, while a shadow's are folded into its matrix.
  return EngineGraphics::ConvertVPToAtlasVP(projection * view, {0, 0}, {1, 1});
}

}  // namespace

// Books a tile and a job for each cube face, cascade or cone. A job's place in m_ShadowJobs is
// also its place in the matrix, parameter and sphere arrays, so the light's record needs only the
// first index. The slot must hold a light, and its cascades may not outnumber kMostTilesAtOnce.
void CorvaneLightingPass::ReserveShadow(int slot, rt::LightType type) {
  const rt::Light& light = *m_Lights[slot];
  const int count = type == rt::LightType::Directional ? CascadeOf(light).GetCascadeCount() : 1;
  const int slices = type == rt::LightType::Point ? 6 : count, first = int(m_ShadowJobs.size());
  AtlasTile tiles[TileAtlases::kMostTilesAtOnce];
  // Checked before tiles are taken, so that a light whose jobs do not all fit takes none.
  if (first + slices > m_Capacity) return;
  // Legacy shadow maps are a plain 2D texture without slices, so they have room for one atlas.
  if (!m_ShadowAtlases.Reserve(ShadowLevelOf(light), m_LegacyShadowmaps ? 1 : m_Capacity, std::span(tiles, slices)))
    return;
  if (!(light.shadowStrength > 0)) return;
  for (int i = 0; i < slices; ++i) m_ShadowJobs.push_back({slot, i, tiles[i]});
  RecordOf(slot).shadowmapIndex = float(first);
  // A point light counts as one map although it has six jobs.
  RecordOf(slot).shadowmapCount = float(count);
  m_MultiShadows |= slot != 0;
}

// Draws what ReserveShadow booked, so the lights must have been reserved before. Each slice is
// bound and cleared once and then takes its own jobs.
void CorvaneLightingPass::SetupShadows(CorvaneRenderContext& context) {
  if (m_ShadowJobs.empty() || m_ShadowmapsResolution == TextureResolution::_0) return;
  EngineGraphics& graphics = context.GetGraphics();
  const int side = Merge(m_ShadowAtlases, m_ShadowJobs, int(m_ShadowmapsResolution));
  graphics.GetTemporaryRT(
      kShadowmaps,
      {.width = side,
       .height = side,
       .color = rt::TextureFormat::None,
       .depth = rt::TextureFormat::D16,
       .dimension = m_LegacyShadowmaps ? rt::TextureDimension::Tex2D : rt::TextureDimension::Tex2DArray,
       .slices = m_ShadowAtlases.GetCount(),
       .depthCompare = true},
      rt::FilterMode::Bilinear);
  m_ShadowCastBuffer =
      graphics.GetTemporaryBuffer(rt::GraphicsBuffer::Target::Constant, SHADOW_CAST_DATA_SIZE, sizeof(rt::Vector4));
  graphics.BeginSample("Shadows");
  for (int atlas = 0; atlas < m_ShadowAtlases.GetCount(); ++atlas) {
    graphics.SetDepthRenderTarget(rt::TargetId(kShadowmaps).At(0, atlas), rt::LoadAction::DontCare,
                                  rt::StoreAction::Store);
    // A default tile has level 0 and covers the whole atlas. The clear must reach all of it, since
    // the old content is not loaded.
    graphics.SetViewport(AtlasTile().GetViewport(side));
    graphics.ClearRenderTarget(true, false, {});
    for (int record = 0; record < std::ssize(m_ShadowJobs); ++record) {
      if (m_ShadowJobs[record].tile.atlasIndex == atlas) DrawShadow(context, record, side);
    }
  }
  // The first job tells whether the main light casts a shadow, which works only if slot 0 is
  // reserved before the others.
  if (m_ShadowJobs[0].slot == 0)
    graphics.SetShaderKeyword(RecordOf(0).shadowmapCount < 2 ? MAIN_SHADOW : MAIN_CASCADE_SHADOW, true);
  if (m_ShadowType != ShadowType::None)
    graphics.SetShaderKeyword(m_ShadowType == ShadowType::Soft ? SOFT_SHADOW : HARD_SHADOW, true);
  if (m_LegacyShadowmaps) graphics.SetShaderKeyword(LEGACY_SHADOW_MAPS, true);
  graphics.EndSample("Shadows");
}

// Draws the casters of one job into its tile and fills the record with the same number. Without a
// split only the sphere is written, and the record's matrix and parameters keep their older
// values.
void CorvaneLightingPass::DrawShadow(CorvaneRenderContext& context, int record, int atlasSide) {
  EngineGraphics& graphics = context.GetGraphics();
  const auto& [slot, splitIndex, tile] = m_ShadowJobs[record];
  rt::Vector2 bias;
  const std::optional<rt::ShadowSplit> split =
      ComputeSplit(context.GetCullingInfo(), m_LightIndices[slot], splitIndex, atlasSide >> tile.level,
                   m_ShadowType == ShadowType::Soft, bias);
  // Nothing lies in an empty sphere, so that a light destroyed since the culling casts no shadow.
  m_ShadowSpheres[record] = split ? split->cullingSphere : rt::Vector4();
  if (!split) return;
  const rt::Ref<rt::Light> light = m_Lights[slot];
  const std::string name = light->GetSceneObject()->GetName();
  const rt::Vector4 position = RecordOf(slot).position;
  // The cast compiles only while ShadowCastData is exactly SHADOW_CAST_DATA_SIZE vectors long.
  const auto cast = std::bit_cast<std::array<rt::Vector4, SHADOW_CAST_DATA_SIZE>>(ShadowCastData{
      .lightPosition = position.XYZ(),
      .range = position.w,
      .bias = bias,
      .matrixVP =
          EngineGraphics::GetGPUProjectionMatrix(split->projection, GraphicsInfo::Get().UVStartsAtTop) * split->view});
  graphics.BeginSample(name);
  graphics.SetViewport(tile.GetViewport(atlasSide));
  // The same data goes out as a vector array and as a constant buffer. Each record refills the one
  // buffer, so this must come before its draw.
  graphics.SetGlobalVectorArray(kCastData, cast);
  graphics.SetBufferData(m_ShadowCastBuffer, cast, SHADOW_CAST_DATA_SIZE);
  graphics.SetGlobalConstantBuffer(kCastBuffer, m_ShadowCastBuffer);
  graphics.DrawShadows({&context.GetCullingInfo(), m_LightIndices[slot], *split});
  graphics.EndSample(name);

  // Drawing took the projection in the device's form, but the lookup matrix starts from the plain
  // one. With a reversed depth buffer near is 1 and far is 0, so z is negated to run the same way
  // as the stored depth.
  rt::Matrix4x4 projection = split->projection;
  if (GraphicsInfo::Get().ReversedZBuffer) projection.SetRow(2, projection.GetRow(2) * -1);
  m_ShadowMatrices[record] =
      EngineGraphics::ConvertVPToAtlasVP(projection * split->view, tile.GetCell(), {tile.GetScale(), tile.GetScale()});
  m_ShadowParams[record] = {float(tile.atlasIndex), bias.x, bias.y, light->shadowStrength};
}

void CorvaneLightingPass::ReserveCookies() {
  m_CookieJobs.clear();
  m_CookieAtlases.Clear();
  for (int slot = 0; slot < std::ssize(m_Lights); ++slot) {
    const rt::Ref<rt::Light>& light = m_Lights[slot];
    if (!light || !light->cookie || light->type == rt::LightType::Point) continue;
    AtlasTile tile;
    // A failed request does not end the loop, because a later and smaller cookie may still fit.
    if (!m_CookieAtlases.Reserve(CookieLevelOf(*light->cookie, int(m_CookieResolution)), m_Capacity, {&tile, 1}))
      continue;
    RecordOf(slot).cookieIndex = float(m_CookieJobs.size());
    m_CookieJobs.push_back({slot, tile});
  }
}

void CorvaneLightingPass::SetupLightCookies(CorvaneRenderContext& context) {
  if (m_CookieResolution < TextureResolution::_256) return;
  if (!Core::Ensure(m_CopyColor, context.GetShader(CorvaneRenderContext::Constants::CopyColorShaderId),
                    kHideAndDontSave))
    return;
  // Comes after the checks, so that no record gets the index of a cookie that will not be drawn.
  ReserveCookies();
  if (m_CookieJobs.empty()) return;
  EngineGraphics& graphics = context.GetGraphics();
  const int side = Merge(m_CookieAtlases, m_CookieJobs, int(m_CookieResolution));
  graphics.GetTemporaryRT(kCookieAtlas,
                          {.width = side,
                           .height = side,
                           .dimension = rt::TextureDimension::Tex2DArray,
                           .slices = m_CookieAtlases.GetCount()},
                          rt::FilterMode::Bilinear);
  graphics.BeginSample("Lighting Cookie");
  for (int atlas = 0; atlas < m_CookieAtlases.GetCount(); ++atlas) {
    graphics.SetColorRenderTarget(rt::TargetId(kCookieAtlas).At(0, atlas), rt::LoadAction::DontCare,
                                  rt::StoreAction::Store);
    graphics.SetViewport(AtlasTile().GetViewport(side));
    // White is neutral as a factor, so places without a cookie leave the light as it is.
    graphics.ClearRenderTarget(false, true, rt::Color::White());
    for (int cookie = 0; cookie < std::ssize(m_CookieJobs); ++cookie) {
      if (m_CookieJobs[cookie].tile.atlasIndex == atlas) DrawCookie(graphics, cookie, side);
    }
  }
  graphics.SetShaderKeyword(LIGHT_COOKIE, true);
  graphics.EndSample("Lighting Cookie");
}

void CorvaneLightingPass::DrawCookie(EngineGraphics& graphics, int cookie, int atlasSide) {
  const auto& [slot, tile] = m_CookieJobs[cookie];
  graphics.SetViewport(tile.GetViewport(atlasSide));
  graphics.SetGlobalTexture(CustomRenderTextures::Source, m_Lights[slot]->cookie);
  graphics.DrawFullScreen(m_CopyColor, 0);
  // A tile at level 1 in cell (1, 0) has scale 0.5 and so starts at (0.5, 0) of the atlas.
  const rt::Vector2 offset = tile.GetCell() * tile.GetScale();
  m_LightCookieMatrices[cookie] = WorldToCookie(*m_Lights[slot]);
  m_LightCookieParams[cookie] = {float(tile.atlasIndex), offset.x, offset.y, tile.GetScale()};
}

// Call this only after the last draw that samples the atlases.
void CorvaneLightingPass::ReleaseAtlases(EngineGraphics& graphics) {
  graphics.ReleaseTemporaryRT(kCookieAtlas);
  graphics.ReleaseTemporaryRT(kShadowmaps);
}

}  // namespace Corvane::Rendering
