// The constants that EngineGraphics publishes to every shader. "Corvane/Common.glsl" declares them.
#include "engine/core/Log.h"
#include "engine/render/SceneLighting.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Time.h"
#include "rendering/corvane/core/GraphicsInfo.h"
#include "rendering/corvane/core/ShapeExtensions.h"
#include "rendering/corvane/rendering/graphics/EngineGraphics.h"

namespace Corvane::Rendering {
namespace {

// The names of each block's members, in their order.
namespace Constants {
// The names of the two constant buffers, which carry the same values as the single globals listed
// below.
const rt::PropertyId CameraPropertiesId("CameraProperties"), GlobalPropertiesId("GlobalProperties");
// UploadCameraProperties pairs these names with its array of vectors by index, so both must keep
// the same order.
const rt::PropertyId CameraVectors[] = {"_WorldSpaceCameraPos", "_ScreenParams",      "_ZBufferParams",
                                        "_ProjectionParams",    "engine_OrthoParams", "_RebuildParams"};
// Each row names a matrix and then its inverse. The rows follow the order of the matrices array in
// UploadCameraProperties.
const rt::PropertyId CameraMatrices[][2] = {{"_CameraProjection", "_CameraInvProjection"},
                                            {"engine_MatrixV", "engine_MatrixInvV"},
                                            {"glstate_matrix_projection", "engine_MatrixInvP"},
                                            {"engine_MatrixVP", "engine_MatrixInvVP"},
                                            {"engine_PreviousMatrixVP", "engine_PreviousMatrixInvVP"},
                                            {"engine_NoJitterMatrixVP", "engine_NoJitterMatrixInvVP"}};
// The order is that of the vectors array in SetupGlobalProperties, which is also the layout
// written to the GlobalProperties buffer. A new entry has to go into the same place in both.
const rt::PropertyId GlobalVectors[] = {"_Time",
                                        "_SinTime",
                                        "_CosTime",
                                        "engine_DeltaTime",
                                        "_SubtractiveShadowColor",
                                        "_EnvironmentColor",
                                        "_EnvironmentCubeMapHDR",
                                        "engine_FogColor",
                                        "engine_FogParams"};
const rt::PropertyId EnvironmentCubeMap("_EnvironmentCubeMap"), HDR("HDR");
}  // namespace Constants

bool IsLinear() { return rt::GraphicsCapabilities::Get().colorSpace == rt::ColorSpace::Linear; }

// Applies the curve to red, green and blue only; alpha passes through unchanged.
rt::Color Convert(rt::Color color, float (*convert)(float)) {
  return {convert(color.r), convert(color.g), convert(color.b), color.a};
}
rt::Vector4 ToVector(rt::Color color) { return {color.r, color.g, color.b, color.a}; }

// Works in linear space and converts back at the end if the project is in gamma space. The first
// entry of the ambient probe, where there is one, replaces the flat ambient colour.
rt::Color GetEnvironmentColor(const rt::RenderSettings& scene) {
  rt::Color light = Convert(scene.ambientLight, &rt::GammaToLinear);
  if (scene.ambientProbe)
    light = {scene.ambientProbe->front().x, scene.ambientProbe->front().y, scene.ambientProbe->front().z};
  light.a = 1;
  light = light * scene.reflectionIntensity;
  return IsLinear() ? light : Convert(light, &rt::LinearToGamma);
}

}  // namespace

rt::Color ToActiveColorSpace(rt::Color srgb) { return IsLinear() ? Convert(srgb, &rt::GammaToLinear) : srgb; }

// A camera other than the current one is made current first. Null, or the current camera again,
// skips that part and only computes and publishes the constants anew, which UploadCameraProperties
// relies on when the bound target has changed.
void EngineGraphics::SetupCameraProperties(rt::Ref<EngineCamera> camera) {
  if (camera && camera != m_CurrentCamera) {
    const rt::Ref<rt::Camera> own = camera->GetPointer();
    m_CurrentCamera = camera;
    m_CurrentCameraType = own->kind;
    camera->SetupProjectionMatrix();
    if (m_Context) {
      // What was recorded so far is handed over first, so that it stays ahead of the context's own
      // camera setup.
      SubmitCommand();
      m_Context->SetupCameraProperties(own);
      NoteBound({});
    }
    if (!camera || !own) return;  // a listener has destroyed it
  }
  // Also reached when null is passed before a camera has been set.
  if (!m_CurrentCamera) return rt::LogError("setup camera properties is failed. current camera is null.");
  ComputeCameraConstants();
  // The whole struct is passed as an array of one element, so the count is 1 and not the number of
  // vectors.
  SetBufferData(m_CameraProperties, std::span(&m_Constants, 1), 1);
  // The keyword is only switched on here; it goes off with the others once the camera has been
  // drawn.
  if (m_CurrentCamera->GetHDR()) SetShaderKeyword(Constants::HDR, true);
  UploadCameraProperties();
}

// Fills m_Constants from the current camera, which must not be null. The result depends on the
// target bound at this moment, because the vertical flip differs between the back buffer and a
// texture.
void EngineGraphics::ComputeCameraConstants() {
  // Six vectors and six pairs of 4x4 matrices make 6 + 6 * 2 * 4 = 54 vectors of 16 bytes, 864
  // bytes in all. The check catches padding or a new member that the shaders' block does not have.
  static_assert(sizeof(CameraConstants) == 54 * 16);
  const EngineCamera& c = *m_CurrentCamera;
  const rt::Vector3 eye = c.GetPosition();
  // The size actually drawn: a viewport of 1920 x 1080 at a scale of 0.5 gives 960 x 540.
  const rt::Vector2 size = c.GetViewport().Size() * c.GetRenderScale();
  const rt::Vector4 projectionParams = GetProjectionParams(c.GetNearClipPlane(), c.GetFarClipPlane(), !IsBackBuffer());
  const rt::Matrix4x4 view = c.GetViewMatrix();
  auto forDevice = [&](const rt::Matrix4x4& projection) {
    return GetGPUProjectionMatrix(projection, projectionParams.x < 0);
  };
  auto withInverse = [](const rt::Matrix4x4& matrix) { return Invertible{matrix, matrix.Inverse()}; };
  // cameraProjection keeps the projection as the camera gives it, while the other projections are
  // converted for the device. The previous matrices get the flip of the present target, so that
  // both frames can be compared in one space.
  m_Constants = {
      .position = {eye.x, eye.y, eye.z, 1},
      .screenParams = {size.x, size.y, 1 + 1 / size.x, 1 + 1 / size.y},
      .zBufferParams = GetZBufferParams(c.GetNearClipPlane(), c.GetFarClipPlane()),
      .projectionParams = projectionParams,
      .orthoParams = GetOrthoParams(c.GetOrthographic(), c.GetOrthographicSize(), c.GetAspect()),
      .rebuildParams =
          GetRebuildParams(c.GetOrthographic(), c.GetOrthographicSize(), c.GetFieldOfView(), c.GetAspect()),
      .cameraProjection = withInverse(c.GetProjectionMatrix()),
      .view = {view, Matrix4x4Extension::FastInverse(view)},
      .projection = withInverse(forDevice(c.GetProjectionMatrix())),
      .viewProjection = withInverse(forDevice(c.GetProjectionMatrix()) * view),
      .previousViewProjection = withInverse(forDevice(c.GetPreviousProjectionMatrix()) * c.GetPreviousViewMatrix()),
      .noJitterViewProjection = withInverse(forDevice(c.GetRawProjectionMatrix()) * view),
  };
}

// Call this after binding a target. If the flip no longer fits that target, it goes through
// SetupCameraProperties(nullptr), which computes the constants again and calls back here; the
// signs then agree, so this happens once.
void EngineGraphics::UploadCameraProperties() {
  const CameraConstants& c = m_Constants;
  // Only x is compared, so near and far can be zero here.
  if (GetProjectionParams(0, 0, !IsBackBuffer()).x != c.projectionParams.x) return SetupCameraProperties(nullptr);
  const rt::Vector4 vectors[] = {c.position,         c.screenParams, c.zBufferParams,
                                 c.projectionParams, c.orthoParams,  c.rebuildParams};
  const Invertible* matrices[] = {
      &c.cameraProjection,      &c.view, &c.projection, &c.viewProjection, &c.previousViewProjection,
      &c.noJitterViewProjection};
  // The values are also set one by one, since SetGlobalConstantBuffer does nothing on a device
  // without constant buffers.
  for (size_t i = 0; i < std::size(vectors); ++i) SetGlobalVector(Constants::CameraVectors[i], vectors[i]);
  for (size_t i = 0; i < std::size(matrices); ++i) {
    SetGlobalMatrix(Constants::CameraMatrices[i][0], matrices[i]->matrix);
    SetGlobalMatrix(Constants::CameraMatrices[i][1], matrices[i]->inverse);
  }
  SetGlobalConstantBuffer(Constants::CameraPropertiesId, m_CameraProperties);
}

void EngineGraphics::CleanCameraProperties() {
  // Undoes the projection set up in SetupCameraProperties. The camera stays the current one.
  if (m_CurrentCamera) m_CurrentCamera->ResetProjectionMatrix();
}

void EngineGraphics::SetupGlobalProperties() {
  const rt::RenderSettings& scene = rt::RenderSettings::Get();
  const float t = float(rt::Time::GetTime()), delta = rt::Time::GetDeltaTime(), smooth = rt::Time::GetSmoothDeltaTime();
  // The active scene's own lighting, if found, overrides fog colour and density; the fog distances
  // still come from the render settings.
  const rt::Ref<rt::SceneLighting> own = rt::SceneLighting::FindActive(rt::SceneManager::GetActiveScene());
  const rt::Color fogColor = own ? own->GetFogColor() : scene.fogColor;
  const float fogDensity = own ? own->GetFogDensity() : scene.fogDensity;
  // The last two fog parameters form a linear ramp. With start 10 and end 60 they are -0.02 and
  // 1.2, so distance * -0.02 + 1.2 gives 1 at the start and 0 at the end.
  const float fogLength = scene.fogEndDistance - scene.fogStartDistance;
  const std::array<rt::Vector4, 9> vectors{{
      {t * 0.05f, t, t * 2, t * 3},
      {std::sin(t / 8), std::sin(t / 4), std::sin(t / 2), std::sin(t)},
      {std::cos(t / 8), std::cos(t / 4), std::cos(t / 2), std::cos(t)},
      {delta, 1 / delta, smooth, 1 / smooth},
      ToVector(ToActiveColorSpace(scene.subtractiveShadowColor)),
      ToVector(GetEnvironmentColor(scene)),
      scene.reflectionDecodeValues,
      ToVector(ToActiveColorSpace(fogColor)),
      {fogDensity * 1.201122f, fogDensity / 0.6931472f, -1 / fogLength, scene.fogEndDistance / fogLength},
  }};
  for (size_t i = 0; i < vectors.size(); ++i) SetGlobalVector(Constants::GlobalVectors[i], vectors[i]);
  // A texture cannot be a member of the constant buffer, so it is set on its own.
  SetGlobalTexture(Constants::EnvironmentCubeMap, scene.reflectionTexture);
  SetBufferData(m_GlobalProperties, vectors, int(vectors.size()));
  SetGlobalConstantBuffer(Constants::GlobalPropertiesId, m_GlobalProperties);
}

// Near 1 and far 100 give {-99, 100, -0.99, 1}, or {99, 1, 0.99, 0.01} with a reversed depth
// buffer. A plane at zero counts as a reciprocal of 0, which avoids a division by zero.
rt::Vector4 EngineGraphics::GetZBufferParams(float near, float far) {
  auto reciprocal = [](float value) { return rt::Approximately(value, 0) ? 0 : 1 / value; };
  const float y = far * reciprocal(near), x = 1 - y, z = x * reciprocal(far), w = y * reciprocal(far);
  return GraphicsInfo::Get().ReversedZBuffer ? rt::Vector4{-x, x + y, -z, z + w} : rt::Vector4{x, y, z, w};
}

// x is -1 only when a texture is drawn on a device whose UVs start at the top; callers read its
// sign as the flip.
rt::Vector4 EngineGraphics::GetProjectionParams(float near, float far, bool renderToTexture) {
  return {GraphicsInfo::Get().UVStartsAtTop && renderToTexture ? -1.0f : 1.0f, near, far, 0};
}

rt::Vector4 EngineGraphics::GetOrthoParams(bool orthographic, float size, float aspect) {
  return {size * aspect, size, 0, orthographic ? 1.0f : 0.0f};
}

// Scale and offset that turn a screen UV into a place on the view plane. An orthographic size of 5
// with aspect 2 gives {20, 10, -10, -5}, so UV 0 lands on (-10, -5) and UV 1 on (10, 5). In
// perspective the plane lies at distance 1.
rt::Vector4 EngineGraphics::GetRebuildParams(bool orthographic, float size, float fieldOfView, float aspect) {
  const float half = orthographic ? size : std::tan(fieldOfView * rt::kDegToRad / 2);
  return {2 * half * aspect, 2 * half, -half * aspect, -half};
}

rt::Matrix4x4 EngineGraphics::GetGPUProjectionMatrix(rt::Matrix4x4 m, bool flip) {
  if (flip) m.At(1, 1) = -m.At(1, 1);
  if (!GraphicsInfo::Get().ReversedZBuffer) return m;
  // A perspective matrix takes w from the view depth, so this element is zero only without
  // perspective.
  const bool orthographic = m.At(3, 2) == 0;
  // Computes z' = -0.5 * z + 0.5 * w, with the second part being half of the w row. Depth -1 at
  // the near plane becomes 1, and depth 1 at the far plane becomes 0.
  m.SetRow(2, m.GetRow(2) * -0.5f + (orthographic ? rt::Vector4{0, 0, 0, 0.5f} : rt::Vector4{0, 0, -0.5f, 0}));
  return m;
}

// The rows are the view's axes in world space, and the view looks along its negative z: face 0
// looks along +x, face 1 along -x. A face outside 0 to 5 returns the identity, without the
// position.
rt::Matrix4x4 EngineGraphics::GetCubemapViewMatrix(int face, rt::Vector3 position) {
  static constexpr rt::Vector3 rows[6][3] = {{{0, 0, -1}, {0, 1, 0}, {-1, 0, 0}}, {{0, 0, 1}, {0, 1, 0}, {1, 0, 0}},
                                             {{1, 0, 0}, {0, 0, -1}, {0, -1, 0}}, {{1, 0, 0}, {0, 0, 1}, {0, 1, 0}},
                                             {{1, 0, 0}, {0, 1, 0}, {0, 0, -1}},  {{-1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
  rt::Matrix4x4 view = rt::Matrix4x4::Identity();
  if (face < 0 || face > 5) return view;
  for (int i = 0; i < 3; ++i) {
    const rt::Vector3 axis = rows[face][i];
    // Moves the position to the origin: for face 0 at (2, 3, 4) the last column is 4, -3, 2.
    view.SetRow(i, {axis.x, axis.y, axis.z, -rt::Dot(axis, position)});
  }
  return view;
}

// Maps clip space to one tile of an atlas, with x, y and depth in 0 to 1. Expects depth from -w to
// w, so a matrix already converted for reversed depth does not fit. With two tiles across and
// offset 1, the centre x = 0 becomes (1 + 0.5) * 0.5 = 0.75.
rt::Matrix4x4 EngineGraphics::ConvertVPToAtlasVP(rt::Matrix4x4 m, rt::Vector2 offset, rt::Vector2 reciprocalCount) {
  const rt::Vector4 w = m.GetRow(3);
  m.SetRow(0, (w * offset.x + (m.GetRow(0) + w) * 0.5f) * reciprocalCount.x);
  m.SetRow(1, (w * offset.y + (m.GetRow(1) + w) * 0.5f) * reciprocalCount.y);
  m.SetRow(2, (m.GetRow(2) + w) * 0.5f);
  return m;
}

}  // namespace Corvane::Rendering
