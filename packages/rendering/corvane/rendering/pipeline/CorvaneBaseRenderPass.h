#pragma once
#include "rendering/corvane/rendering/pipeline/CorvaneRenderContext.h"

namespace Corvane::Rendering {

class CorvaneBaseRenderer;

// One step of a camera's work. Its owner makes it once; for each camera the renderer calls OnInitialized (say whether
// it runs, set its targets), CreateRendererListDescriptor, OnPrepare, OnExecute and OnClearnup. A pass that declines in
// OnInitialized or OnPrepare gets no further call.
//
//   bool OnInitialized(CorvaneRenderContext& context) override { UseCameraTargets(context); return true; }
//   void OnExecute(CorvaneRenderContext& context) override { SetRenderTarget(context.GetGraphics()); ... }
class CorvaneBaseRenderPass : public rt::Object {
  RT_OBJECT(CorvaneBaseRenderPass)
  CorvanePassEvent GetRenderEvent() const { return m_RenderEvent; }
  void SetRenderEvent(CorvanePassEvent event) { m_RenderEvent = event; }
  // It names the pass's commands and its warnings. A blank one is ignored.
  const std::string& GetProfilerTag() const { return m_ProfilerTag; }
  void SetProfilerTag(std::string_view tag);

  // A count outside 1 to 4 is refused with an error in the log.
  int GetNumTargets() const { return int(m_ColorTargets.size()); }
  void SetNumTargets(int count);
  // Setting no target sets its actions to DontCare. Other actions are refused with a warning while there is no target,
  // and so is loading a target that is cleared.
  const rt::TargetId& GetColorTarget() const { return m_ColorTargets[0].target; }
  void SetColorTarget(const rt::TargetId& target);
  rt::LoadAction GetColorLoadAction() const { return m_ColorTargets[0].load; }
  void SetColorLoadAction(rt::LoadAction action);
  rt::StoreAction GetColorStoreAction() const { return m_ColorTargets[0].store; }
  void SetColorStoreAction(rt::StoreAction action);
  const rt::TargetId& GetDepthTarget() const { return m_DepthTarget.target; }
  void SetDepthTarget(const rt::TargetId& target);
  rt::LoadAction GetDepthLoadAction() const { return m_DepthTarget.load; }
  void SetDepthLoadAction(rt::LoadAction action);
  rt::StoreAction GetDepthStoreAction() const { return m_DepthTarget.store; }
  void SetDepthStoreAction(rt::StoreAction action);

  // The viewport and the clears start anew for each camera: its whole render size, and none.
  rt::Rect GetViewport() const { return m_Viewport; }
  void SetViewport(rt::Rect viewport) { m_Viewport = viewport; }
  rt::Color GetClearColor() const { return m_ClearColor; }
  void SetClearColor(rt::Color color) { m_ClearColor = color; }
  bool GetIsClearColor() const { return m_IsClearColor; }
  void SetIsClearColor(bool clear) { m_IsClearColor = clear; }
  // Setting either value sets the depth's load action to DontCare.
  bool GetIsClearDepth() const { return m_IsClearDepth; }
  void SetIsClearDepth(bool clear);

  const EngineGraphics::Lists& GetRendererLists() const { return m_RendererLists; }
  // Returns the renderer that runs the pass for the current camera, and null between cameras.
  CorvaneBaseRenderer* GetParent() const { return m_Parent; }
  bool operator<(const CorvaneBaseRenderPass& other) const { return m_RenderEvent < other.m_RenderEvent; }
  bool operator>(const CorvaneBaseRenderPass& other) const { return other < *this; }

  bool TryInitialize(CorvaneBaseRenderer& renderer, CorvaneRenderContext& context);
  bool TryPrepare(CorvaneRenderContext& context);
  void Execute(CorvaneRenderContext& context);
  void Clearnup(CorvaneRenderContext& context);
  // Binds the pass's targets, sets its viewport and clears. Without a colour or a depth target it does nothing.
  void SetRenderTarget(::Ruvik::IRuvikGraphics& graphics);

 protected:
  explicit CorvaneBaseRenderPass(int numTargets = 1) { SetNumTargets(numTargets); }
  explicit CorvaneBaseRenderPass(CorvanePassEvent event, int numTargets = 1) : m_RenderEvent(event) {
    SetNumTargets(numTargets);
  }

  virtual bool OnInitialized(CorvaneRenderContext& context) { return true; }
  virtual void CreateRendererListDescriptor(std::vector<rt::RendererListDesc>& descriptors,
                                            CorvaneRenderContext& context) {}
  // By default a pass runs unless it has declared lists and all of them came out empty.
  virtual bool OnPrepare(CorvaneRenderContext& context);
  virtual void OnExecute(CorvaneRenderContext& context) = 0;
  virtual void OnClearnup(CorvaneRenderContext& context) {}

  // Makes the camera's colour and depth the pass's targets, both loaded and stored.
  void UseCameraTargets(const CorvaneRenderContext& context);
  // Describes what the camera sees of the opaque or the transparent queues with one of the tags, in the usual order
  // for them and without per-object data.
  static rt::RendererListDesc DescribeObjects(CorvaneRenderContext& context, const rt::PassTags& tags, bool isOpaque);

  std::vector<rt::command::TargetBinding> m_ColorTargets{kNoTarget};

 private:
  friend class CorvaneBaseRenderer;
  static inline const rt::command::TargetBinding kNoTarget{{}, rt::LoadAction::DontCare, rt::StoreAction::DontCare};
  // Logs the warning and returns true when the condition holds.
  bool Refuses(bool condition, std::string_view reason) const;

  std::string m_ProfilerTag = "Unknown Pass";
  CorvanePassEvent m_RenderEvent = CorvanePassEvent::BeforeRendering;
  rt::command::TargetBinding m_DepthTarget = kNoTarget;
  rt::Rect m_Viewport;
  rt::Color m_ClearColor;
  bool m_IsClearDepth = false, m_IsClearColor = false;
  CorvaneBaseRenderer* m_Parent = nullptr;
  EngineGraphics::Lists m_RendererLists;
  std::vector<rt::RendererListDesc> m_RendererListDescriptors;
};

using RenderPasses = std::vector<rt::Ref<CorvaneBaseRenderPass>>;

}  // namespace Corvane::Rendering
