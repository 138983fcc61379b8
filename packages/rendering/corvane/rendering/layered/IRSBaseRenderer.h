#pragma once
#include "engine/render/Renderer.h"
#include "engine/scene/Behaviour.h"
#include "rendering/corvane/rendering/graphics/EngineGraphics.h"
#include "rendering/corvane/rendering/pipeline/CorvanePassEvent.h"

namespace Corvane::Rendering {

// A component beside a renderer that has it drawn as a layer: alone, cut out to its rectangle on the screen, reworked
// there, and put onto the camera's picture by the combiner shader ("Corvane/ISR/Over", "Corvane/ISR/Add" or one's own).
// It takes an IRSBaseFeature in the pipeline asset, and a camera with a readable buffer.
class IRSBaseRenderer : public rt::Behaviour {
  RT_OBJECT(IRSBaseRenderer)
  // The enabled ones form a list that starts with the one enabled last.
  static rt::Ref<IRSBaseRenderer> GetCurrent();
  rt::Ref<IRSBaseRenderer> GetPrevious() const { return m_Previous.Lock(); }
  rt::Ref<IRSBaseRenderer> GetNext() const { return m_Next.Lock(); }

  const rt::Ref<rt::Renderer>& GetRenderer() const { return m_Renderer; }
  const rt::Ref<rt::Shader>& GetCombinerShader() const { return m_CombinerShader; }
  void SetCombinerShader(const rt::Ref<rt::Shader>& shader) { m_CombinerShader = shader; }
  // Returns the material of the combiner shader, which IsValid makes.
  const rt::Ref<rt::Material>& GetCombiner() const { return m_Combiner; }
  // Cameras draw the layer when their culling mask has one of these bits.
  int GetLayer() const { return m_Layer; }
  void SetLayer(int mask) { m_Layer = mask; }

  virtual CorvanePassEvent GetPassEvent() const = 0;
  virtual void SetPassEvent(CorvanePassEvent event) = 0;
  virtual int GetPassOffset() const = 0;
  virtual void SetPassOffset(int offset) = 0;
  // It is asked once a frame; one that answers false is left out of that frame.
  virtual bool IsValid();
  // Returns the box that the layer takes on the screen, which reaches from -1 to 1.
  virtual rt::Bounds GetClipBounds(const rt::Matrix4x4& clipMatrix);
  // Returns true when it has written the destination, which is then combined in place of the source.
  virtual bool OnPostProcessing(::Ruvik::IRuvikGraphics& graphics, const rt::TargetId& source,
                                const rt::TargetId& destination, const rt::RenderTextureDescriptor& descriptor) {
    return false;
  }
  // The camera's targets, which the descriptor describes, are bound; the viewport is still the layer's rectangle.
  virtual void OnCombined(EngineGraphics& graphics, const rt::RenderTextureDescriptor& descriptor) {}

 protected:
  void OnCreated() override;
  void OnEnabled() override;
  void OnDisabled() override;
  void OnDestroyed() override;

 private:
  rt::WeakRef<IRSBaseRenderer> m_Previous, m_Next;
  rt::Ref<rt::Renderer> m_Renderer;
  rt::Ref<rt::Shader> m_CombinerShader;
  int m_Layer = 1;
  rt::Ref<rt::Material> m_Combiner;
};

}  // namespace Corvane::Rendering
