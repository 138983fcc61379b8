#pragma once
#include "engine/core/Event.h"
#include "engine/render/RenderContext.h"
#include "engine/scene/content/DataAsset.h"

namespace rt {

// Draws the frame: called once, after all components, with the active cameras from the lowest depth to the highest.
class RenderPipeline : public Object {
  RT_OBJECT(RenderPipeline)
 public:
  virtual void Render(RenderContext& context, const std::vector<Ref<Camera>>& cameras) = 0;
  // Another pipeline takes its place.
  virtual void Dispose() {}
};

// Content that makes a pipeline.
class RenderPipelineAsset : public DataAsset {
  RT_OBJECT(RenderPipelineAsset)
 public:
  virtual Ref<RenderPipeline> CreatePipeline() = 0;
};

// Settings that all pipelines of a class share.
class RenderPipelineGlobalSettings : public DataAsset {
  RT_OBJECT(RenderPipelineGlobalSettings)
};

// Who draws. Without a pipeline asset the engine's own simple renderer does.
class RenderLoop {
 public:
  static Ref<RenderPipelineAsset> GetDefaultPipeline();
  // Counts from the next frame on.
  static void SetDefaultPipeline(const Ref<RenderPipelineAsset>& asset);
  // By the pipeline's class; none takes them away.
  static void SetGlobalSettings(const Type& pipeline, const Ref<RenderPipelineGlobalSettings>& settings);
  static Ref<RenderPipelineGlobalSettings> GetGlobalSettings(const Type& pipeline);

  // Culls, tells the listeners and draws. Nothing reaches a screen or texture before GraphicsDevice::Get() has been
  // called once: whoever wants to see pictures calls it, and frames of other tests cost no drawing.
  static void RenderFrame();
  // One camera at once, also a disabled one.
  static void Render(const Ref<Camera>& camera);
  // What lies over all cameras draws itself here, on the screen.
  static Event<CommandBuffer&> DrawingOverlay;
  // The last frame's commands, until a scene ends.
  static const CommandBuffer& GetCommands();

  // As in a fresh process.
  static void Reset();
};

}  // namespace rt
