#include "play/art/Mirror.h"

#include "engine/core/Describe.h"
#include "engine/graphics/Winding.h"
#include "engine/render/RenderPipeline.h"
#include "engine/render/SimpleSettings.h"

namespace Kestrum::Nimbo::Art {

RT_CLASS(Mirror, RT_BASES(rt::Component, rt::IRendererListener), RT_FIELD(m_DisablePixelLights),
         RT_FIELD(m_TextureSize), RT_FIELD(m_ClipPlaneOffset), RT_FIELD(m_IsFlatMirror), RT_FIELD(m_ReflectLayers));

namespace {

// With it the materials of the app's pipeline take the lights from the simple renderer.
const rt::PropertyId kSimpleLights("SIMPLE_LIGHTS");
bool s_InsideRendering = false;

// The engine's settings for as long as a reflection is drawn.
class Reflecting {
 public:
  explicit Reflecting(bool disablePixelLights) {
    s_InsideRendering = rt::Winding::isInverted = true;
    rt::ShaderGlobals::GetKeywords().Enable(kSimpleLights);
    if (disablePixelLights) rt::LightQuality::pixelLightCount = 0;
  }
  Reflecting(const Reflecting&) = delete;
  ~Reflecting() {
    s_InsideRendering = rt::Winding::isInverted = false;
    rt::ShaderGlobals::GetKeywords().Disable(kSimpleLights);
    rt::LightQuality::pixelLightCount = _pixelLights;
  }

 private:
  const int _pixelLights = rt::LightQuality::pixelLightCount;
};

rt::Matrix4x4 ReflectionIn(rt::Vector3 normal, float distance) {
  const float plane[] = {normal.x, normal.y, normal.z, distance};
  rt::Matrix4x4 matrix = rt::Matrix4x4::Identity();
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 4; ++column) matrix.At(row, column) -= 2 * plane[row] * plane[column];
  return matrix;
}

}  // namespace

void Mirror::OnWillRender(const rt::Ref<rt::Camera>& camera) {
  const auto renderer = GetComponent<rt::Renderer>();
  if (!GetEnabled() || !renderer || !renderer->GetEnabled() || !renderer->GetSharedMaterial() || !camera ||
      s_InsideRendering)
    return;
  const Reflecting scope(m_DisablePixelLights);
  const rt::Ref<rt::Camera> reflection = CreateMirrorObjects(camera);
  const rt::Vector3 eye = camera->GetTransform()->GetPosition();
  UpdateCameraModes(*camera, *reflection);
  Aim(*camera, *reflection);
  reflection->SetCullingMask(m_ReflectLayers & ~(1 << 4));
  reflection->SetTargetTexture(m_ReflectionTexture);
  rt::RenderLoop::Render(reflection);
  reflection->GetTransform()->SetPosition(eye);
  for (const auto& material : renderer->GetSharedMaterials())
    if (material && material->HasProperty("_Ref")) material->SetTexture("_Ref", m_ReflectionTexture);
}

void Mirror::Aim(const rt::Camera& source, rt::Camera& reflection) const {
  const rt::Vector3 position = GetTransform()->GetPosition(), eye = source.GetTransform()->GetPosition();
  const rt::Vector3 normal = m_IsFlatMirror ? GetTransform()->GetUp() : (position - eye).Normalized();
  const rt::Matrix4x4 mirrored = ReflectionIn(normal, -Dot(normal, position) - m_ClipPlaneOffset);
  const rt::Matrix4x4 view = source.GetWorldToCameraMatrix() * mirrored;
  reflection.SetWorldToCameraMatrix(view);

  // The near plane lies in the mirror, so that nothing behind the glass is seen.
  const rt::Vector3 point = view.MultiplyPoint(position + normal * m_ClipPlaneOffset);
  const rt::Vector3 facing = view.MultiplyVector(normal).Normalized();
  reflection.SetProjectionMatrix(source.CalculateObliqueMatrix({facing.x, facing.y, facing.z, -Dot(point, facing)}));

  const rt::Vector3 angles = source.GetTransform()->GetEulerAngles();
  reflection.GetTransform()->SetPosition(mirrored.MultiplyPoint(eye));
  reflection.GetTransform()->SetEulerAngles({0, angles.y, angles.z});
}

rt::Ref<rt::Camera> Mirror::CreateMirrorObjects(const rt::Ref<rt::Camera>& camera) {
  if (!m_ReflectionTexture || m_OldReflectionTextureSize != m_TextureSize) {
    rt::DestroyImmediate(m_ReflectionTexture);
    m_ReflectionTexture =
        rt::New<rt::RenderTexture>(m_TextureSize, m_TextureSize, rt::TextureFormat::RGBA8, rt::TextureFormat::D16);
    m_ReflectionTexture->SetName(fmt::format("__MirrorReflection{}", GetInstanceID()));
    m_ReflectionTexture->SetHideFlags(rt::HideFlags::NotSaved);
    m_OldReflectionTextureSize = m_TextureSize;
  }
  rt::Ref<rt::Camera>& reflection = m_ReflectionCameras[camera];
  if (reflection) return reflection;
  auto object =
      rt::New<rt::SceneObject>(fmt::format("Mirror Refl Camera id{} for {}", GetInstanceID(), camera->GetInstanceID()));
  object->SetHideFlags(rt::HideFlags::Hidden | rt::HideFlags::NotSaved);
  object->GetTransform()->SetPositionAndRotation(GetTransform()->GetPosition(), GetTransform()->GetRotation());
  reflection = object->AddComponent<rt::Camera>();
  reflection->SetEnabled(false);
  object->AddComponent<rt::Skybox>();
  return reflection;
}

void Mirror::UpdateCameraModes(const rt::Camera& source, rt::Camera& reflection) {
  // A camera that draws over another one's picture keeps that, but the reflection would keep its own last picture.
  const bool drawsOver =
      source.GetClearFlags() == rt::CameraClear::Depth || source.GetClearFlags() == rt::CameraClear::Nothing;
  reflection.SetClearFlags(drawsOver ? rt::CameraClear::SolidColor : source.GetClearFlags());
  reflection.SetBackgroundColor(source.GetBackgroundColor());
  if (source.GetClearFlags() == rt::CameraClear::Skybox) {
    const auto sky = source.GetComponent<rt::Skybox>(), own = reflection.GetComponent<rt::Skybox>();
    own->SetEnabled(sky && sky->material);
    if (own->GetEnabled()) own->material = sky->material;
  }
  reflection.SetNearClipPlane(source.GetNearClipPlane());
  reflection.SetFarClipPlane(source.GetFarClipPlane());
  reflection.SetIsOrthographic(source.GetIsOrthographic());
  reflection.SetFieldOfView(source.GetFieldOfView());
  reflection.SetAspect(source.GetAspect());
  reflection.SetOrthographicSize(source.GetOrthographicSize());
}

void Mirror::OnDisabled() {
  rt::DestroyImmediate(std::exchange(m_ReflectionTexture, nullptr));
  for (const auto& [camera, reflection] : std::exchange(m_ReflectionCameras, {}))
    rt::DestroyImmediate(reflection->GetSceneObject());
}

}  // namespace Kestrum::Nimbo::Art
