#pragma once
#include "rendering/corvane/core/Volumes.h"
#include "rendering/corvane/rendering/pipeline/CorvaneRenderFeature.h"
#include "rendering/tundri/Tundri3DAttachment.h"

namespace Kestrum::Tundri3D {

// Draws the tufts that a camera sees, in batches of one strand mesh. A material's pass 0 gets the instances, with four
// vectors for each in the constant buffer "TUNDRI3D"; its pass 1 gets static meshes. "Tundri3D/Fur" is such a shader.
class Tundri3DRenderPass : public ::Corvane::Rendering::CorvaneBaseRenderPass {
  RT_OBJECT(Tundri3DRenderPass)
  using Context = ::Corvane::Rendering::CorvaneRenderContext;
  using Graphics = ::Corvane::Rendering::EngineGraphics;
  static inline const rt::PropertyId ID_TUNDRI3D{"TUNDRI3D"};

  explicit Tundri3DRenderPass(::Corvane::Rendering::CorvanePassEvent event) : CorvaneBaseRenderPass(event) {}

 protected:
  bool OnInitialized(Context& context) override;
  void OnExecute(Context& context) override;
  void OnClearnup(Context& context) override { m_Attachments.clear(); }

 private:
  // The elements that one material draws. Those of each mesh start where they do in the attachment's own grouping.
  struct Cascade {
    rt::Ref<rt::Material> material;
    std::vector<int> counts, indexMap;
  };

  bool Accept(const Tundri3DAttachment& attachment);
  void RenderTundri(Graphics& graphics, const Tundri3DAttachment& attachment, const ::Corvane::Math::Volume& volume);
  void Cull(const Tundri3DAttachment& attachment, const ::Corvane::Math::Volume& volume, rt::Vector3 eye);
  void DrawTundris(Graphics& graphics, const Tundri3DAttachment& attachment, const Cascade& cascade);

  std::vector<rt::Ref<Tundri3DAttachment>> m_Attachments;
  std::vector<const Tundri3DMap*> m_Maps;
  std::array<Cascade, 2> m_Cascades;
  std::vector<rt::Matrix4x4> m_Transforms;
  std::vector<rt::Vector4> m_Vectors;
};

// Fur is drawn by pipelines whose asset lists this.
class Tundri3DFeature : public ::Corvane::Rendering::CorvaneRenderFeature {
  RT_OBJECT(Tundri3DFeature)
 protected:
  void OnEnabled() override;

 private:
  ::Corvane::Rendering::CorvanePassEvent m_PassEvent = ::Corvane::Rendering::CorvanePassEvent::BeforeRenderingOpaques;
  int m_PassEventOffset = 1;
};

}  // namespace Kestrum::Tundri3D
