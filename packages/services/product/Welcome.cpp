#include "services/product/Welcome.h"

#include "engine/core/StateReset.h"
#include "engine/device/Application.h"
#include "engine/tasks/Delay.h"
#include "foundation/core3d/extensions/CancellationTokenSourceExtensions.h"
#include "foundation/union/natives/GameStatusSender.h"
#include "services/zqv/log/Log.h"

namespace Kestrum::Nimbo::Product {

using Zaziv::Natives::GameStatusSender;

rt::Ref<rt::CancelSource> Welcome::_overlayTokenSrc;
rt::Ref<rt::CancelSource> Welcome::_sceneTokenSrc;

namespace {

void Info(const char* text) {
  if (rt::Ref<::ZQV::ILogger> logger = ::ZQV::Log::GetLogger("[Welcome]")) logger->Info(std::string(text));
}

void End(rt::Ref<rt::CancelSource>& source) {
  Zaziv::Core3D::SafeDispose(source);
  source = nullptr;
}

rt::CancelToken Renew(rt::Ref<rt::CancelSource>& source) {
  End(source);
  source = rt::New<rt::CancelSource>();
  return source->GetToken();
}

// False when the token was cancelled.
rt::Task<bool> WaitFor(const bool* condition, rt::CancelToken token) {
  while (!*condition && !token.IsCancelled()) {
    rt::Task<> step = rt::Delay(0.1, rt::Clock::Unscaled, token);
    co_await step.End();
  }
  co_return !token.IsCancelled();
}

}  // namespace

rt::Task<> Welcome::EnterSceneAsync() {
  if (SceneEntered) co_return;
  Info("EnterSceneAsync 0...");
  rt::CancelToken token = Renew(_sceneTokenSrc);
  Info("EnterSceneAsync IsGameStarted Wait...");
  if (!co_await WaitFor(&GameStatusSender::IsGameStarted, token)) co_return;
  Info("EnterSceneAsync Complete!!!");
  GameStatusSender::EnterWelcomeScene();
  SceneEntered = true;
}

rt::Task<> Welcome::EnterAsync() {
  if (IsShown) co_return;
  rt::CancelToken token = Renew(_overlayTokenSrc);
  Info("EnterAsync IsGameStarted Wait...");
  if (!co_await WaitFor(&GameStatusSender::IsGameStarted, token)) co_return;
  Info("EnterAsync SceneEntered Wait...");
  if (!co_await WaitFor(&SceneEntered, token)) co_return;
  Info("EnterAsync Complete!!!");
  GameStatusSender::ShowWelcomeOverlay();
  IsShown = true;
}

void Welcome::EnterScene() {
  if (!rt::Application::Get().isEditor) EnterSceneAsync().Forget();
}

void Welcome::Enter() {
  if (!rt::Application::Get().isEditor) EnterAsync().Forget();
}

void Welcome::Leave() {
  if (rt::Application::Get().isEditor) return;
  Info("Leave 0...");
  End(_overlayTokenSrc);
  Info("Leave 1...");
  if (!GameStatusSender::IsGameStarted || !SceneEntered || !IsShown) return;
  GameStatusSender::RemoveWelcomeOverlay();
  Info("Leave 2...");
  IsShown = false;
}

void Welcome::LeaveScene() {
  if (rt::Application::Get().isEditor) return;
  Info("LeaveScene 0...");
  End(_sceneTokenSrc);
  Info("LeaveScene 1...");
  if (!GameStatusSender::IsGameStarted || !SceneEntered) return;
  Info("LeaveScene 2...");
  GameStatusSender::LeaveWelcomeScene();
  SceneEntered = false;
}

void Welcome::Skip() { ::ZQV::Log::Error("Skip功能在近期版本已经失效，并且会导致欢迎遮罩无法关闭问题，请勿使用！"); }

void Welcome::ClearEverything() {
  End(_overlayTokenSrc);
  End(_sceneTokenSrc);
  SceneEntered = IsShown = false;
  InitState = InitializeState::NotInitialized;
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &Welcome::ClearEverything);

}  // namespace Kestrum::Nimbo::Product
