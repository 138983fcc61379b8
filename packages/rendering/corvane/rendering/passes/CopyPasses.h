#pragma once
#include "rendering/corvane/rendering/pipeline/CorvaneBaseRenderPass.h"

// The built-in passes that copy the camera's targets. None of them runs for a camera that draws straight to the screen.
namespace Corvane::Rendering {

// Binds the camera's targets before all other passes, and clears them as its flags say. Temporaries first get the picture
// that the camera is to leave in place.
class CorvaneStartPass : public CorvaneBaseRenderPass {
  RT_OBJECT(CorvaneStartPass)
  CorvaneStartPass() : CorvaneBaseRenderPass(CorvanePassEvent(INT32_MIN)) {}

 protected:
  bool OnInitialized(CorvaneRenderContext& context) override;
  void OnExecute(CorvaneRenderContext& context) override;

 private:
  void TakePicture(CorvaneRenderContext& context);

  rt::Ref<rt::Material> m_Material;
};

// Publishes the picture as it is at the pass's event as "_CameraColorTexture".
class CorvaneCopyColorPass : public CorvaneBaseRenderPass {
  RT_OBJECT(CorvaneCopyColorPass)
  explicit CorvaneCopyColorPass(CorvanePassEvent event) : CorvaneBaseRenderPass(event) {}

 protected:
  bool OnInitialized(CorvaneRenderContext& context) override;
  void OnExecute(CorvaneRenderContext& context) override;
  void OnClearnup(CorvaneRenderContext& context) override;

 private:
  rt::Ref<rt::Material> m_Material;
  std::optional<CorvanePassEvent> m_CurrentEvent;  // the event that the buffer is named after
  rt::PropertyId m_BufferId = 0;
};

// Publishes the depth as it is at the pass's event as "_CameraDepthTexture".
class CorvaneCopyDepthPass : public CorvaneBaseRenderPass {
  RT_OBJECT(CorvaneCopyDepthPass)
  explicit CorvaneCopyDepthPass(CorvanePassEvent event) : CorvaneBaseRenderPass(event) {}

 protected:
  bool OnInitialized(CorvaneRenderContext& context) override;
  void OnExecute(CorvaneRenderContext& context) override;
  void OnClearnup(CorvaneRenderContext& context) override;

 private:
  rt::Ref<rt::Material> m_Material;
};

// Has the camera keep its colour and depth for the next frame, where it wants that.
class CorvaneStorePass : public CorvaneBaseRenderPass {
  RT_OBJECT(CorvaneStorePass)
  CorvaneStorePass() : CorvaneBaseRenderPass(CorvanePassEvent::AfterRendering + -1) {}

 protected:
  bool OnInitialized(CorvaneRenderContext& context) override;
  void OnExecute(CorvaneRenderContext& context) override;
};

// Implemented by the component beside a camera that scales its picture up to the output's size.
class ISuperResolution : public rt::Interface {
 public:
  RT_INTERFACE(ISuperResolution)
  // Tells whether it can work in this frame.
  virtual bool Initialize(::Ruvik::IRuvikGraphics& graphics) = 0;
  virtual void Execute(::Ruvik::IRuvikGraphics& graphics, const rt::TargetId& source,
                       const rt::RenderTextureDescriptor& sourceDescriptor, const rt::TargetId& destination,
                       const rt::RenderTextureDescriptor& destinationDescriptor) = 0;
};

// Brings the picture to the context's output target, unless it was drawn there.
class CorvaneFinalPass : public CorvaneBaseRenderPass {
  RT_OBJECT(CorvaneFinalPass)
  CorvaneFinalPass() : CorvaneBaseRenderPass(CorvanePassEvent::AfterRendering) {}

 protected:
  bool OnInitialized(CorvaneRenderContext& context) override;
  void OnExecute(CorvaneRenderContext& context) override;

 private:
  rt::Ref<rt::Material> m_Material;
};

}  // namespace Corvane::Rendering
