#pragma once
#include "rendering/corvane/rendering/passes/CopyPasses.h"

namespace Corvane::Rendering {

// Scales a camera's picture up to the size of its output, helped by a history of the frames before. The camera has its
// super resolution set to SGSR, and creates a depth and a motion texture.
class SnapdragonGameSuperResolution : public rt::Behaviour, public ISuperResolution {
  RT_OBJECT(SnapdragonGameSuperResolution)
  enum class Pass { CONVERT, UPSCALE, COPY };

  // A component that is created without one takes "Hidden/Corvane/SGSR".
  const rt::Ref<rt::Shader>& GetCoreShader() const { return m_CoreShader; }
  void SetCoreShader(const rt::Ref<rt::Shader>& shader) { m_CoreShader = shader; }

  bool Initialize(::Ruvik::IRuvikGraphics& graphics) override;
  // The first frame, and the first of another output size, is a plain copy.
  void Execute(::Ruvik::IRuvikGraphics& graphics, const rt::TargetId& source,
               const rt::RenderTextureDescriptor& sourceDescriptor, const rt::TargetId& destination,
               const rt::RenderTextureDescriptor& destinationDescriptor) override;

 protected:
  void OnCreated() override;
  void OnDisabled() override { ReleaseHistory(); }
  void OnDestroyed() override;

 private:
  void Upscale(::Ruvik::IRuvikGraphics& graphics, const rt::TargetId& source, const rt::RenderTextureDescriptor& from,
               const rt::RenderTextureDescriptor& to);
  void Draw(::Ruvik::IRuvikGraphics& graphics, Pass pass, const rt::TargetId& target,
            const rt::RenderTextureDescriptor& descriptor);
  void ReleaseHistory();

  rt::Ref<rt::Shader> m_CoreShader;
  bool m_FullSamples = false;  // reads more texels, for a sharper picture
  rt::Ref<rt::Material> m_CoreMaterial;
  rt::Ref<rt::RenderTexture> m_PreviousTexture;
};

}  // namespace Corvane::Rendering
