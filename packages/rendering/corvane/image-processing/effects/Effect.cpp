#include "rendering/corvane/image-processing/effects/Effect.h"

#include "engine/core/Log.h"
#include "rendering/corvane/core/Core.h"

namespace Corvane::Rendering {

EffectRecorder::EffectRecorder(::Ruvik::IRuvikGraphics& graphics, const rt::Ref<rt::Material>& material,
                               std::string_view tag)
    : _graphics(graphics), _material(material), _tag(tag) {
  _graphics.BeginSample(_tag);
}

void EffectRecorder::Take(rt::PropertyId id, const rt::RenderTextureDescriptor& descriptor) const {
  _graphics.GetTemporaryRT(id, descriptor, rt::FilterMode::Bilinear);
}

void EffectRecorder::Draw(const rt::TargetId& target, const rt::RenderTextureDescriptor& size, int pass) const {
  _graphics.SetColorRenderTarget(target, rt::LoadAction::DontCare, rt::StoreAction::Store);
  _graphics.SetViewport(RenderTextureDescriptorExtension::GetViewport(size));
  _graphics.DrawFullScreen(_material, pass);
}

void EffectRecorder::Draw(const rt::TargetId& source, const rt::TargetId& target,
                          const rt::RenderTextureDescriptor& size, int pass) const {
  _graphics.SetGlobalTexture(CustomRenderTextures::Source, source);
  Draw(target, size, pass);
}

bool EffectImplement::Initialize(Graphics&) {
  if (Core::Ensure(m_CoreMaterial, m_CoreShader, kHideAndDontSave)) return true;
  if (_kind.missingShaderError) rt::LogError(_kind.missingShaderError);
  return false;
}

// The material is destroyed at the end of the frame, so an effect that is switched off after its Initialize can still
// be executed.
void EffectImplement::Dispose() { Core::Destroy(m_CoreMaterial); }

bool EffectImplement::RequireDepth(Graphics& graphics, const char* error) {
  const bool hasDepth = graphics.GetCurrentCamera()->GetCreateDepthTexture();
  if (!hasDepth) rt::LogError(error);
  return hasDepth;
}

}  // namespace Corvane::Rendering
