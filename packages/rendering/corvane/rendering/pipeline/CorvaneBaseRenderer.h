#pragma once
#include "rendering/corvane/rendering/pipeline/CorvaneRenderFeature.h"

namespace Corvane::Rendering {

// Decides for each camera which passes run, and runs them in the order of their events. Passes of one event keep the
// order of their sources: the derived renderer, the built-in three, the camera's components, the features. A pass,
// component or feature that throws is logged, and the frame goes on without it.
class CorvaneBaseRenderer : public rt::Object {
  RT_OBJECT(CorvaneBaseRenderer)
  // An absent feature is ignored.
  void AddFeature(const rt::Ref<CorvaneRenderFeature>& feature);
  void AddFeature(const std::vector<rt::Ref<CorvaneRenderFeature>>& features);
  // Calls OnClean of each feature and forgets them.
  void ClearFeature(CorvaneRenderContext& context);
  // Adds to the current camera's passes. An absent pass is logged as an error.
  void AddPass(const rt::Ref<CorvaneBaseRenderPass>& pass);
  void AddPass(const RenderPasses& passes);
  // Returns the first of the current camera's passes that is a U, or none.
  template <class U>
  rt::Ref<U> GetPass() const {
    for (const auto& pass : m_Passes) {
      if (rt::Ref<U> found = rt::Cast<U>(pass)) return found;
    }
    return nullptr;
  }

  // These two stand around a camera and its stack.
  void StartRenderLoop(CorvaneRenderContext& context) { OnStartRenderLoop(context); }
  void EndRenderLoop(CorvaneRenderContext& context) { OnEndRenderLoop(context); }
  // Draws the context's current camera.
  void Render(CorvaneRenderContext& context);
  bool IsDisposed() const { return m_IsDisposed; }
  void Dispose();

 protected:
  CorvaneBaseRenderer();
  virtual void OnStartRenderLoop(CorvaneRenderContext& context) {}
  virtual void OnEndRenderLoop(CorvaneRenderContext& context) {}
  virtual void OnSetupRender(CorvaneRenderContext& context) {}
  // Adds the renderer's own passes with AddPass.
  virtual void OnInitializePasses(CorvaneRenderContext& context) = 0;
  virtual void OnCleanupRender(CorvaneRenderContext& context) {}
  virtual void OnDispose() {}

 private:
  void SetupRender(CorvaneRenderContext& context);
  void InitializePasses(CorvaneRenderContext& context);
  void SetupRenderPasses(CorvaneRenderContext& context);
  template <class Test>
  void KeepPasses(Test test);
  void CleanupRender(CorvaneRenderContext& context);

  RenderPasses m_Passes;
  rt::Ref<CorvaneBaseRenderPass> m_StartPass, m_SkyboxPass, m_StorePass, m_FinalPass;
  std::vector<rt::Ref<CorvaneRenderFeature>> m_Features;
  bool m_IsDisposed = false;
};

// Makes a pass with that profiler tag.
template <class Pass, class... Arguments>
rt::Ref<Pass> NewPass(std::string_view tag, Arguments&&... arguments) {
  auto pass = rt::New<Pass>(std::forward<Arguments>(arguments)...);
  pass->SetProfilerTag(tag);
  return pass;
}

}  // namespace Corvane::Rendering
