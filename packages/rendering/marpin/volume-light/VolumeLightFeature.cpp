#include "rendering/marpin/volume-light/VolumeLightFeature.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/tasks/Time.h"
#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/core/GraphicsInfo.h"
#include "rendering/corvane/math/Algorithm.h"
#include "rendering/corvane/rendering/lighting/CorvaneLightingPass.h"
#include "rendering/corvane/rendering/pipeline/CorvaneBaseRenderer.h"

namespace Marpin::Rendering {

RT_CLASS(VolumeLightFeature, RT_BASES(Corvane::Rendering::CorvaneRenderFeature), RT_FIELD(m_LowQuality));

namespace {

namespace Base = ::Corvane::Rendering;

const rt::PropertyId kConeBottom("_ConeBottom"), kConeTop("_ConeTop"), kParams0("_VLightParams0"),
    kParams1("_VLightParams1"), kParams2("_VLightParams2"), kParams3("_VLightParams3"), kParams4("_VLightParams4"),
    kColor("_VLightColor"), kNoise("_DensityNoise2D"), kPrevious("_PreviousTexture"),
    kPreviousDepth("_PreviousDepthTexture"), kGaussianParams("_GaussianParams");
const rt::PropertyId kBeams("_VolumeLight"), kPreviousBeams("_PreviousVolumeLight"), kTempBlur("_TempBlur");
const rt::PropertyId kHighQuality("VOLUME_LIGHT_HIGH");

// A box that reaches behind the eye has no rectangle that its corners span: it may be seen anywhere.
rt::Rect AreaOnScreen(const ::Corvane::Math::Box3D& box, const rt::Camera& camera) {
  rt::Vector3 corners[8];
  box.GetCorners(corners);
  const auto behind =
      std::ranges::count_if(corners, [&](rt::Vector3 corner) { return camera.WorldToViewportPoint(corner).z <= 0; });
  return behind == 0 ? box.GetViewport(camera) : behind == 8 ? rt::Rect() : rt::Rect{0, 0, 1, 1};
}

void Bind(Base::EngineGraphics& graphics, const rt::TargetId& target) {
  graphics.SetColorRenderTarget(target, rt::LoadAction::DontCare, rt::StoreAction::Store);
}

}  // namespace

class VolumeLightFeature::VolumeLightPass : public Base::CorvaneBaseRenderPass {
  RT_OBJECT(VolumeLightPass)
  using Context = Base::CorvaneRenderContext;
  enum PASSES { SCREEN_RAY_MARCHING, MESH_RAY_MARCHING, APPLY, BLUR, TEMPORYARY };

  VolumeLightPass() : CorvaneBaseRenderPass(Base::CorvanePassEvent::AfterRenderingTransparents) {}
  bool LowQuality = true;

 protected:
  bool OnInitialized(Context& context) override {
    const Base::EngineCamera& camera = context.GetEngineCamera();
    if (context.GetCurrentCamera()->kind != rt::CameraKind::Game) return false;
    if (!camera.GetCreateDepthTexture() || ::Corvane::GraphicsInfo::Get().GraphicsLevel < 45) return false;
    if (!m_CoreMaterial &&
        !::Corvane::Core::Ensure(m_CoreMaterial, rt::Shader::Find("Hidden/VolumeLight/Core"), Base::kHideAndDontSave))
      return false;
    if (!LowQuality && !(camera.GetCreateMotionTexture() && camera.GetIsStoreDepthTexture())) return false;
    CollectBeams(*context.GetCurrentCamera());
    UseCameraTargets(context);
    SetDepthStoreAction(rt::StoreAction::DontCare);
    return !m_Lights.empty();
  }

  void OnExecute(Context& context) override {
    Base::EngineGraphics& graphics = context.GetGraphics();
    graphics.UploadCameraProperties();
    if (!LowQuality) graphics.SetShaderKeyword(kHighQuality, true);
    rt::RenderTextureDescriptor half = context.GetColorDescriptor();
    half.width = std::max(half.width >> 1, 1);
    half.height = std::max(half.height >> 1, 1);
    const rt::Rect whole = ::Corvane::RenderTextureDescriptorExtension::GetViewport(half);
    graphics.GetTemporaryRT(kBeams, half);
    Bind(graphics, kBeams);
    graphics.SetViewport(whole);
    graphics.SetGlobalVector(kParams4, {whole.width, whole.height, 0, 0});
    graphics.ClearRenderTarget(false, true, {});
    for (const Beam& beam : m_Lights) {
      if (beam.light && beam.light->IsActiveAndEnabled()) DrawBeam(graphics, beam, whole.Size());
    }
    graphics.SetViewport(whole);

    const rt::TargetId result = LowQuality ? rt::TargetId(kBeams) : Accumulate(context, half);
    SetRenderTarget(graphics);
    graphics.SetGlobalTexture(Base::CustomRenderTextures::Source, result);
    graphics.DrawFullScreen(m_CoreMaterial, APPLY);
    graphics.ReleaseTemporaryRT(kBeams);
  }

  void OnClearnup(Context&) override { m_Lights.clear(); }

 private:
  struct Beam {
    rt::Ref<VolumeLight> light;
    int slot;       // in the lighting pass
    rt::Rect area;  // in shares of the picture
  };

  void CollectBeams(const rt::Camera& camera) {
    m_Lights.clear();
    const auto lighting = GetParent()->GetPass<Base::CorvaneLightingPass>();
    for (int slot = 0; lighting && slot < std::ssize(lighting->GetLights()); ++slot) {
      const rt::Ref<rt::Light>& light = lighting->GetLights()[slot];
      if (!light || light->type != rt::LightType::Spot) continue;
      const rt::Ref<VolumeLight> volume = light->GetComponent<VolumeLight>();
      if (!volume || !volume->IsActiveAndEnabled()) continue;
      const rt::Rect area = AreaOnScreen(volume->GetCone().GetBox(), camera);
      if (area.width > 0 && area.height > 0) m_Lights.push_back({volume, slot, area});
    }
  }

  void DrawBeam(Base::EngineGraphics& graphics, const Beam& beam, rt::Vector2 size) {
    const VolumeLight& light = *beam.light;
    const ::Corvane::Math::CappedCone& cone = light.GetCone();
    const float jitter = ::Corvane::Math::Algorithm::GetHalton(int(rt::Time::GetFrameCount() % 32) + 1, 2) * 32;
    graphics.SetGlobalVector(kConeBottom, {cone.bottom.x, cone.bottom.y, cone.bottom.z, cone.bottom_radius});
    graphics.SetGlobalVector(kConeTop, {cone.top.x, cone.top.y, cone.top.z, cone.top_radius});
    graphics.SetGlobalVector(kParams0, light.GetParams0());
    graphics.SetGlobalVector(kParams1, light.GetParams1());
    graphics.SetGlobalVector(kParams2, light.GetParams2());
    graphics.SetGlobalVector(kParams3,
                             {light.GetDensityNoiseStrength(), jitter, float(beam.slot), light.GetDistanceFade()});
    graphics.SetGlobalVector(kColor, light.GetColor());
    graphics.SetGlobalTexture(kNoise, light.GetDensityNoise2D() ? light.GetDensityNoise2D() : rt::Texture2D::White());

    // A mesh needs the whole viewport back after another beam's rectangle.
    const rt::Rect area = light.GetIgnoreInside() ? rt::Rect{0, 0, 1, 1} : beam.area;
    graphics.SetViewport({area.x * size.x, area.y * size.y, area.width * size.x, area.height * size.y});
    if (!light.GetIgnoreInside()) return graphics.DrawScreen(area, m_CoreMaterial, SCREEN_RAY_MARCHING);
    // The mesh has the cone's size in the world already, whatever the lamp's scale.
    const rt::Matrix4x4 place =
        rt::Matrix4x4::TRS(cone.bottom, light.GetTransform()->GetRotation(), rt::Vector3::One());
    graphics.DrawMesh(light.GetMesh(), place, m_CoreMaterial, MESH_RAY_MARCHING);
  }

  // Blends this frame's beams into the camera's history, and returns that.
  rt::TargetId Accumulate(Context& context, const rt::RenderTextureDescriptor& half) {
    Base::EngineGraphics& graphics = context.GetGraphics();
    const Base::EngineCamera& camera = context.GetEngineCamera();
    const rt::Ref<rt::RenderTexture> history = graphics.PeekRenderTexture(int(camera.GetInstanceID()), half);
    if (!history->deviceObject) {
      Bind(graphics, history);
      graphics.ClearRenderTarget(false, true, {});
    }
    graphics.GetTemporaryRT(kPreviousBeams, history->GetDescriptor(), rt::FilterMode::Bilinear);
    graphics.CopyTexture(history, kPreviousBeams);
    graphics.SetGlobalTexture(kPrevious, kPreviousBeams);
    graphics.SetGlobalTexture(kPreviousDepth, camera.GetPreviousDepthTexture());
    Filter(graphics, kBeams, history, TEMPORYARY);
    graphics.ReleaseTemporaryRT(kPreviousBeams);

    graphics.GetTemporaryRT(kTempBlur, half);
    graphics.SetGlobalVector(kGaussianParams, {1, 0, 0, 0});
    Filter(graphics, history, kTempBlur, BLUR);
    graphics.SetGlobalVector(kGaussianParams, {0, 1, 0, 0});
    Filter(graphics, kTempBlur, history, BLUR);
    graphics.ReleaseTemporaryRT(kTempBlur);
    return history;
  }

  void Filter(Base::EngineGraphics& graphics, const rt::TargetId& source, const rt::TargetId& destination,
              PASSES pass) {
    Bind(graphics, destination);
    graphics.SetGlobalTexture(Base::CustomRenderTextures::Source, source);
    graphics.DrawFullScreen(m_CoreMaterial, pass);
  }

  std::vector<Beam> m_Lights;
  rt::Ref<rt::Material> m_CoreMaterial;
};
RT_CLASS(VolumeLightFeature::VolumeLightPass, RT_BASES(Base::CorvaneBaseRenderPass));

VolumeLightFeature::VolumeLightFeature() : m_Pass(rt::New<VolumeLightPass>()) {}
void VolumeLightFeature::OnEnabled() { m_Passes = {m_Pass}; }

const Base::RenderPasses& VolumeLightFeature::GetRenderPasses() {
  m_Pass->LowQuality = m_LowQuality;
  return m_Passes;
}

}  // namespace Marpin::Rendering
