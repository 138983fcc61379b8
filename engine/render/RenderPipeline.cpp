#include "engine/render/RenderPipeline.h"

#include "engine/core/Describe.h"
#include "engine/core/ModuleRelease.h"
#include "engine/core/StateReset.h"
#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/render/SimplePipeline.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Time.h"

namespace rt {
namespace {

const MainLoop::OwnStep loopStep(MainLoop::kPostLateUpdate, MainLoop::kEndOfFrame,
                                 {"Render", &RenderLoop::RenderFrame});

struct State {
  Ref<RenderPipelineAsset> asset;
  Ref<RenderPipelineAsset> madeBy;  // the asset of the present pipeline
  Ref<RenderPipeline> pipeline;
  // The first ones, a game's, count again when a scene's have gone with it.
  struct Settings {
    Ref<RenderPipelineGlobalSettings> first, latest;
  };
  std::map<const Type*, Settings> settings;
  RenderContext context;
  bool isRendering = false;
  Ref<CommandBuffer> ownCommands = New<CommandBuffer>();  // the loop's own; kept for its memory, and empty between uses
};
State& GetState() {
  static State state;
  return state;
}

void DisposePipeline(State& state) {
  const Ref<RenderPipelineAsset> asset = state.madeBy;  // the pipeline's code may let go of it
  if (Ref<RenderPipeline> old = std::exchange(state.pipeline, nullptr)) Guarded([&] { old->Dispose(); }, asset.Get());
  PipelineSwitches::Get() = {};
}

Ref<RenderPipeline> UsePipeline(State& state) {
  if (state.pipeline && state.madeBy == state.asset && state.madeBy.IsNull() == !state.asset) return state.pipeline;
  DisposePipeline(state);
  state.madeBy = state.asset ? state.asset : nullptr;
  if (Ref<RenderPipelineAsset> asset = state.asset)
    Guarded([&] { state.pipeline = asset->CreatePipeline(); }, asset.Get());
  if (!state.pipeline) state.pipeline = New<SimplePipeline>();
  return state.pipeline;
}

// The last frame's commands and renderers may be a game's, whose code goes before the next one is drawn.
void LetGoOfLastFrame(const Ref<Scene>&) {
  if (!GetState().isRendering) GetState().context.BeginFrame();
  Visibility::Tidy();
}

void RunPipeline(State& state, const std::vector<Ref<Camera>>& cameras) {
  // Anew each time: whoever resets the scenes takes away the listener.
  SceneManager::SceneUnloaded.Remove(&LetGoOfLastFrame);
  SceneManager::SceneUnloaded.Add(&LetGoOfLastFrame);
  const bool before = std::exchange(state.isRendering, true);
  try {
    UsePipeline(state)->Render(state.context, cameras);
  } catch (...) {
    state.isRendering = before;
    throw;
  }
  state.isRendering = before;
}

void ExecuteOwnCommands(State& state) {
  state.context.Execute(*state.ownCommands);
  state.ownCommands->Clear();
}

// Frame values that all shaders may use.
void SetFrameValues(State& state) {
  static const PropertyId time("_Time");
  auto t = static_cast<float>(Time::GetTime());
  state.ownCommands->SetGlobal(time, Vector4{t / 20, t, t * 2, t * 3});
  ExecuteOwnCommands(state);
}

// Takes away the last frame where no camera draws over it. While nothing at all is drawn, it stays.
void ClearBars(State& state) {
  std::vector<Ref<Camera>> cameras = Camera::GetAll();
  std::erase_if(cameras, [](const Ref<Camera>& camera) { return bool(camera->GetTargetTexture()); });
  if (cameras.empty() && RenderLoop::DrawingOverlay.IsEmpty()) return;
  const Screen& screen = Screen::Get();
  for (const Ref<Camera>& camera : cameras) {
    const Rect area = camera->GetPixelRect();
    if (area.x <= 0 && area.y <= 0 && area.Max().x >= float(screen.width) && area.Max().y >= float(screen.height))
      return;
  }
  const Ref<CommandBuffer> commands = state.ownCommands;
  commands->SetCameraTarget(nullptr);
  commands->SetRenderTarget(TargetId::CameraTarget());
  commands->ClearRenderTarget(true, true, Color::Black());
  ExecuteOwnCommands(state);
}

void DrawOverlay(State& state) {
  const Ref<CommandBuffer> commands = state.ownCommands;
  commands->SetCameraTarget(nullptr);
  if (!RenderLoop::DrawingOverlay.IsEmpty()) {
    commands->SetRenderTarget(TargetId::CameraTarget());
    RenderLoop::DrawingOverlay.Raise(*commands);
  }
  ExecuteOwnCommands(state);
  state.context.Submit();
}

}  // namespace

Event<CommandBuffer&> RenderLoop::DrawingOverlay;

Ref<RenderPipelineAsset> RenderLoop::GetDefaultPipeline() { return GetState().asset; }
void RenderLoop::SetDefaultPipeline(const Ref<RenderPipelineAsset>& asset) { GetState().asset = asset; }

void RenderLoop::SetGlobalSettings(const Type& pipeline, const Ref<RenderPipelineGlobalSettings>& settings) {
  auto& [first, latest] = GetState().settings[&pipeline];
  if (!settings || !first) first = settings;
  latest = settings;
}
Ref<RenderPipelineGlobalSettings> RenderLoop::GetGlobalSettings(const Type& pipeline) {
  const auto& [first, latest] = GetState().settings[&pipeline];
  return latest ? latest : first;
}

void RenderLoop::RenderFrame() {
  State& state = GetState();
  bool draws = GraphicsDevice::Exists();
  if (draws) GraphicsDevice::Get().SetScreenSize(Screen::Get().width, Screen::Get().height);
  state.context.BeginFrame();
  SetFrameValues(state);
  ClearBars(state);
  Guarded([&] { RunPipeline(state, Camera::GetAll()); });
  DrawOverlay(state);
  Visibility::EndFrame();
  if (draws) GraphicsDevice::Get().EndFrame();
}

void RenderLoop::Render(const Ref<Camera>& camera) {
  if (!camera) throw ArgumentNullException("camera");
  State& state = GetState();
  if (state.isRendering) {
    // Asked for by a listener, such as a mirror: the pipeline and its commands are in the middle of another camera.
    RenderContext own;
    return New<SimplePipeline>()->Render(own, {camera});
  }
  RunPipeline(state, {camera});
  state.context.Submit();
}

const CommandBuffer& RenderLoop::GetCommands() { return *GetState().context.GetSubmitted(); }

void RenderLoop::Reset() {
  State& state = GetState();
  DisposePipeline(state);
  state.asset = state.madeBy = nullptr;
  state.settings.clear();
  DrawingOverlay.Clear();
}

static const StateReset reset(Until::ProcessEnds, &RenderLoop::Reset);
static const StateReset gameReset([] { RenderSettings::Get() = {}; });
// A game's own pipeline is still the present one when its code goes.
static const ModuleRelease release([](const Module& module) {
  State& state = GetState();
  const auto isOfModule = IsOf(module);
  if (isOfModule(state.pipeline) || isOfModule(state.madeBy)) {
    DisposePipeline(state);
    state.madeBy = nullptr;
  }
  if (isOfModule(state.asset)) state.asset = nullptr;
  std::erase_if(state.settings, [&](const auto& each) {
    const auto& [pipeline, settings] = each;
    return &pipeline->GetModule() == &module || isOfModule(settings.first) || isOfModule(settings.latest);
  });
});

RT_CLASS(RenderPipeline);
RT_CLASS(RenderPipelineAsset, RT_BASES(DataAsset));
RT_CLASS(RenderPipelineGlobalSettings, RT_BASES(DataAsset));

}  // namespace rt
