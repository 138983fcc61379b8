#include "play/art/Blurs.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/device/Application.h"
#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/graphics/Immediate.h"
#include "engine/graphics/ShaderSupport.h"
#include "engine/graphics/Texture2D.h"
#include "engine/render/RenderPipeline.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/events/PhysicsRaycaster.h"
#include "rendering/marpin/pipeline/MarpinRenderCamera.h"

#define SHARED_VALUES RT_STATIC_FIELD(ChangeValue), RT_STATIC_FIELD(ChangeValue2), RT_STATIC_FIELD(ChangeValue3)

namespace KestrumPostProcessing {

RT_CLASS(PostEffectBase, RT_BASES(rt::Behaviour), RT_FIELD(shader));
RT_CLASS(RadialBlurEffect, RT_BASES(PostEffectBase, rt::IImageEffect), RT_FIELD(blurFactor), RT_FIELD(lerpFactor),
         RT_FIELD(iteration), RT_FIELD(downSampleFactor), RT_FIELD(blurCenter));
RT_CLASS(SeparableBlur, RT_BASES(rt::Behaviour), RT_FIELD(DownSampleNum), RT_FIELD(BlurSpreadSize),
         RT_FIELD(BlurIterations), RT_FIELD(MaskTex));
RT_CLASS(MaskBlur, RT_BASES(SeparableBlur), RT_FIELD(BlurShader), RT_FIELD(isMask));
RT_CLASS(MaskBlurEffect, RT_BASES(MaskBlur, rt::IImageEffect, rt::IEditorHooks), SHARED_VALUES);
RT_CLASS(MaskBlurEffect_Layer, RT_BASES(MaskBlur, rt::IImageEffect), RT_FIELD(selectiveRenderLayer), SHARED_VALUES);
// Its picture is taken when all that appears together with it is there.
RT_CLASS(FrameBlurEffect, RT_BASES(MaskBlur), RT_MARK(rt::ExecutionOrder, "1000"), RT_FIELD(BlurCameras),
         RT_FIELD(FrameBlurMaterial), RT_FIELD(TargetCam), RT_FIELD(len), RT_FIELD(isDisableBlurCam));
RT_CLASS(MaterialFrameBlurEffect, RT_BASES(MaskBlur), RT_FIELD(destRT).With(rt::NotSerialized), RT_FIELD(sourceTex));
RT_CLASS(RapidBlurEffect, RT_BASES(SeparableBlur, rt::IImageEffect), RT_FIELD(CurShader), SHARED_VALUES);
RT_CLASS(Blur, RT_BASES(rt::Behaviour, rt::IImageEffect), RT_FIELD(iterations), RT_FIELD(blurSpread),
         RT_FIELD(DownSample), RT_FIELD(blurShader));

namespace {

constexpr rt::TextureFormat kDefaultFormat = rt::TextureFormat::RGBA8;

// A texture from the pool, for as long as this lives. It has at least one pixel.
class Borrowed {
 public:
  Borrowed(int width, int height, rt::TextureFormat format)
      : _texture(rt::RenderTexture::GetTemporary(
            {.width = std::max(width, 1), .height = std::max(height, 1), .color = format})) {}
  Borrowed(const rt::Texture& like, int halvings, rt::TextureFormat format)
      : Borrowed(like.GetWidth() >> std::clamp(halvings, 0, 30), like.GetHeight() >> std::clamp(halvings, 0, 30),
                 format) {}
  Borrowed(const Borrowed&) = delete;
  ~Borrowed() { rt::RenderTexture::ReleaseTemporary(_texture); }
  const Target& Get() const { return _texture; }

  // Takes the place of a new texture of the same size, which `draw` fills from the present one.
  void Rework(rt::TextureFormat format, auto draw) {
    Borrowed next(*_texture, 0, format);
    draw(_texture, next._texture);
    std::swap(_texture, next._texture);
  }

 private:
  Target _texture;
};

void Blit(const rt::Ref<rt::Texture>& from, const Target& to, const rt::Ref<rt::Material>& material = nullptr,
          int pass = 0) {
  auto commands = rt::New<rt::CommandBuffer>();
  commands->Blit(from, to, material, pass);
  rt::GraphicsDevice::Get().Execute(*commands);
}

void BlurBothAxes(Borrowed& picture, rt::TextureFormat format, const rt::Ref<rt::Material>& material, int firstPass) {
  for (int pass : {firstPass, firstPass + 1})
    picture.Rework(format, [&](const Target& from, const Target& to) { Blit(from, to, material, pass); });
}

bool CanRun(const rt::Ref<rt::Shader>& shader) { return shader && rt::IsSupported(*shader); }

void ExpectShader(const rt::Ref<rt::Shader>& shader, const rt::Component& blur) {
  if (!shader) rt::LogWarning("The blur on '" + blur.GetName() + "' has no shader.");
}

rt::Ref<rt::Material> MakeMaterial(const rt::Ref<rt::Shader>& shader, rt::HideFlags flags = rt::HideFlags::NotSaved) {
  if (!CanRun(shader)) return nullptr;
  auto material = rt::New<rt::Material>(shader);
  material->SetHideFlags(flags);
  return material;
}

void Release(Target& texture) {
  if (texture) texture->Release();
  texture = nullptr;
}

template <class Effect>
void SetShared(std::tuple<int, float, int> values) {
  std::tie(Effect::ChangeValue, Effect::ChangeValue2, Effect::ChangeValue3) = values;
}

template <class Effect>
void Share(Effect& effect) {
  SetShared<Effect>(effect.followed = {effect.DownSampleNum, effect.BlurSpreadSize, effect.BlurIterations});
}

template <class Effect>
void FollowShared(Effect& effect) {
  if (!rt::Application::Get().isPlaying) return;
  auto follow = [](auto& own, auto& shared, auto& followed) {
    if (own != followed) shared = own;
    own = followed = shared;
  };
  auto& [downSamples, spread, iterations] = effect.followed;
  follow(effect.DownSampleNum, Effect::ChangeValue, downSamples);
  follow(effect.BlurSpreadSize, Effect::ChangeValue2, spread);
  follow(effect.BlurIterations, Effect::ChangeValue3, iterations);
}

rt::Ref<rt::Material> coneMaterial;  // of all components of the class Blur
const rt::StateReset reset([] {
  coneMaterial = nullptr;
  SetShared<MaskBlurEffect>({});
  SetShared<MaskBlurEffect_Layer>({});
  SetShared<RapidBlurEffect>({});
});

}  // namespace

rt::Ref<rt::Material> PostEffectBase::GenerateMaterial(const rt::Ref<rt::Shader>& shader) {
  return MakeMaterial(shader);
}

rt::Ref<rt::Material> PostEffectBase::Get_Material() {
  if (!_material) _material = GenerateMaterial(shader);
  return _material;
}

void PostEffectBase::OnStarted() { ExpectShader(shader, *this); }

void RadialBlurEffect::OnRenderImage(const Target& source, const Target& destination) {
  const rt::Ref<rt::Material> material = Get_Material();
  if (!material) return Blit(source, destination);
  Borrowed picture(*source, downSampleFactor, source->GetFormat());
  Blit(source, picture.Get());
  material->SetInt("_BlurIteration", iteration);
  material->SetFloat("_BlurFactor", blurFactor);
  material->SetVector("_BlurCenter", {blurCenter.x, blurCenter.y, 0, 0});
  picture.Rework(source->GetFormat(), [&](const Target& from, const Target& to) { Blit(from, to, material, 0); });
  material->SetTexture("_BlurTex", picture.Get());
  material->SetFloat("_LerpFactor", lerpFactor);
  Blit(source, destination, material, 1);
}

void SeparableBlur::OnDisabled() { rt::DestroyImmediate(std::exchange(_material, nullptr)); }

const rt::Ref<rt::Material>& SeparableBlur::UseMaterial(const rt::Ref<rt::Shader>& shader) {
  if (!_material) _material = MakeMaterial(shader, rt::HideFlags::Hidden | rt::HideFlags::NotSaved);
  return _material;
}

float SeparableBlur::GetSpread(int iteration) const {
  return std::ldexp(BlurSpreadSize, -std::max(DownSampleNum, 0)) + iteration;
}

void SeparableBlur::Combine(const rt::Ref<rt::Texture>& sharp, const Target& blurred, const Target& destination,
                            int pass) {
  _material->SetTexture("_MaskTex", MaskTex ? MaskTex : rt::Ref<rt::Texture>(rt::Texture2D::Black()));
  _material->SetTexture("_BlurTex", blurred);
  Blit(sharp, destination, _material, pass);
}

void MaskBlur::BlurInto(const rt::Ref<rt::Texture>& source, rt::TextureFormat format, const Target& destination,
                        bool masked) {
  if (!_material) return;
  Borrowed picture(*source, DownSampleNum, format);
  Blit(source, picture.Get());
  for (int i = 0; i < BlurIterations; ++i) {
    _material->SetFloat("_BlurSize", GetSpread(i));
    BlurBothAxes(picture, kDefaultFormat, _material, 0);
  }
  masked ? Combine(source, picture.Get(), destination, 2) : Blit(picture.Get(), destination);
}

void MaskBlur::BlurCameraImage(const Target& source, const Target& destination) {
  if (!BlurShader || !UseMaterial(BlurShader)) return Blit(source, destination);
  BlurInto(source, source->GetFormat(), destination, isMask);
}

bool MaskBlur::RenewMaterial() {
  if (BlurShader)
    rt::GraphicsDevice::Get();  // without it no shader is checked, and cameras draw nothing
  else
    rt::LogError("BlurShader必须设置值");
  _material = MakeMaterial(BlurShader);
  return bool(_material);
}

Target MaskBlur::MakeResult(int width, int height) const {
  const int divisor = std::max(DownSampleNum, 1);
  return rt::New<rt::RenderTexture>(std::max(width / divisor, 1), std::max(height / divisor, 1));
}

void MaskBlurEffect::OnStarted() { ExpectShader(BlurShader, *this); }

void MaskBlurEffect::OnValidate() { Share(*this); }

void MaskBlurEffect_Layer::OnStarted() {
  Share(*this);
  BlurShader = rt::Shader::Find(ShaderName);
}

void MaskBlurEffect_Layer::OnFrame() { FollowShared(*this); }

void FrameBlurEffect::OnEnabled() {
  OnDisabled();
  if (!RenewMaterial()) return;
  const rt::Screen& screen = rt::Screen::Get();
  const Target picture = sourceRT = rt::New<rt::RenderTexture>(screen.width, screen.height);
  const Target result = destRT = MakeResult(screen.width, screen.height);
  // The cameras may have the quad in view, where it would hide what is behind it.
  const rt::Ref<rt::Renderer> quad = GetComponent<rt::Renderer>();
  const bool isShown = quad && quad->GetEnabled();
  if (isShown) quad->SetEnabled(false);
  rt::Canvas::ForceUpdateCanvases();  // what has changed on them in this frame is seen too
  for (const auto& camera : std::vector(BlurCameras)) {
    if (!camera) continue;
    const Target own = camera->GetTargetTexture();
    camera->SetTargetTexture(picture);
    rt::RenderLoop::Render(camera);
    camera->SetTargetTexture(own);
  }
  if (isShown) quad->SetEnabled(true);
  BlurInto(picture, picture->GetFormat(), result, isMask && MaskTex);
  FrameBlurMaterial->SetMainTexture(result);
  CreatBackground();
  for (const auto& camera : BlurCameras) {
    if (!camera || !isDisableBlurCam || !camera->GetEnabled()) continue;
    _resting.push_back({camera, camera->GetCullingMask()});
    TakeTouchesOf(*camera);
    // Without the base of its stack, the camera of the backdrop would draw nothing.
    const auto stack = camera->GetComponent<Marpin::Rendering::MarpinRenderCamera>();
    if (stack && std::ranges::count(stack->GetOverlays(), TargetCam))
      camera->SetCullingMask(0);
    else
      camera->SetEnabled(false);
  }
}

void FrameBlurEffect::TakeTouchesOf(const rt::Camera& resting) {
  const auto own = resting.GetComponent<rt::PhysicsRaycaster>();
  if (!TargetCam || !own || !own->GetEnabled() || TargetCam->GetComponent<rt::PhysicsRaycaster>()) return;
  _raycaster = TargetCam->GetSceneObject()->AddComponent(own->GetType());
}

void FrameBlurEffect::OnLateFrame() {
  if (destRT && TargetCam) CreatBackground();
}

void FrameBlurEffect::OnDisabled() {
  for (const Resting& each : std::exchange(_resting, {})) {
    if (!each.camera) continue;
    each.camera->SetCullingMask(each.cullingMask);
    each.camera->SetEnabled(true);
  }
  // At once: another blur may follow in this frame.
  if (const auto raycaster = std::exchange(_raycaster, nullptr)) rt::DestroyImmediate(raycaster);
  Release(destRT);
  Release(sourceRT);
}

void FrameBlurEffect::CreatBackground() {
  camelen = TargetCam->GetFarClipPlane() - len;
  if (TargetCam->GetIsOrthographic()) {
    scale = 2 * TargetCam->GetOrthographicSize();
  } else {
    angle = TargetCam->GetFieldOfView() / 2;
    scale = 2 * camelen * std::tan(angle * rt::kDegToRad);
  }
  const rt::Ref<rt::Transform>&eye = TargetCam->GetTransform(), &quad = GetTransform();
  quad->SetPositionAndRotation(eye->GetPosition() + eye->GetForward() * camelen, eye->GetRotation());
  quad->SetLocalScale(rt::Vector3::One());
  const rt::Vector3 inherited = quad->GetLossyScale();
  if (inherited.x * inherited.y * inherited.z == 0) return;
  const float width = scale * TargetCam->GetPixelWidth() / TargetCam->GetPixelHeight();
  quad->SetLocalScale({width / inherited.x, scale / inherited.y, 1 / inherited.z});
}

void MaterialFrameBlurEffect::OnEnabled() {
  if (!RenewMaterial()) return Release(destRT);
  // Pictures that show the texture go on showing it.
  const Target fitting = MakeResult(sourceTex->GetWidth(), sourceTex->GetHeight());
  if (!destRT || destRT->GetDescriptor() != fitting->GetDescriptor()) {
    Release(destRT);
    destRT = fitting;
  }
  OnTexBlur(sourceTex, destRT);
}

void MaterialFrameBlurEffect::OnDestroyed() { Release(destRT); }

void MaterialFrameBlurEffect::OnTexBlur(const rt::Ref<rt::Texture>& source, const Target& destination) {
  BlurInto(source, kDefaultFormat, destination, isMask && MaskTex);
}

void RapidBlurEffect::OnStarted() {
  Share(*this);
  CurShader = rt::Shader::Find(ShaderName);
}

void RapidBlurEffect::OnFrame() { FollowShared(*this); }

void RapidBlurEffect::OnRenderImage(const Target& source, const Target& destination) {
  if (!CurShader || !UseMaterial(CurShader)) return Blit(source, destination);
  _material->SetFloat("_DownSampleValue", GetSpread(0));
  source->SetFilterMode(rt::FilterMode::Bilinear);
  Borrowed picture(*source, DownSampleNum, source->GetFormat());
  Blit(source, picture.Get(), _material, 0);
  for (int i = 0; i < BlurIterations; ++i) {
    _material->SetFloat("_DownSampleValue", GetSpread(i));
    BlurBothAxes(picture, source->GetFormat(), _material, 1);
  }
  Combine(source, picture.Get(), destination, 3);
}

void Blur::OnStarted() {
  ExpectShader(blurShader, *this);
  if (!CanRun(blurShader)) SetEnabled(false);
}

void Blur::OnDisabled() { rt::DestroyImmediate(std::exchange(coneMaterial, nullptr)); }

void Blur::OnRenderImage(const Target& source, const Target& destination) {
  if (!coneMaterial) coneMaterial = MakeMaterial(blurShader);
  if (!coneMaterial) return Blit(source, destination);
  auto tap = [](const Target& from, const Target& to, float d) {
    const rt::Immediate::ActiveTarget scope(to);
    rt::Immediate::BlitMultiTap(from, to, coneMaterial, {{{-d, -d}, {-d, d}, {d, d}, {d, -d}}});
  };
  const int divisor = std::max(DownSample, 1);
  Borrowed picture(source->GetWidth() / divisor, source->GetHeight() / divisor, kDefaultFormat);
  tap(source, picture.Get(), 1);
  for (int i = 0; i < iterations; ++i)
    picture.Rework(kDefaultFormat, [&](const Target& from, const Target& to) { tap(from, to, 0.5f + i * blurSpread); });
  Blit(picture.Get(), destination);
}

}  // namespace KestrumPostProcessing
