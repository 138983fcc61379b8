#include "foundation/union/launcher/FrameLauncher.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/device/Application.h"
#include "engine/files/ScriptFiles.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/FullFrameRate.h"
#include "engine/tasks/Time.h"
#include "engine/ui/events/EventSystem.h"
#include "foundation/union-sampler/TimeSampler.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/DizerUzevudu.h"
#include "foundation/union/HostJson.h"
#include "foundation/union/ProductUtils.h"
#include "foundation/union/StartupState.h"
#include "foundation/union/crash-report/CrashReportHelper.h"
#include "foundation/union/natives/GameStatusSender.h"
#include "foundation/union/natives/RoutingProtocol.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"

namespace Kestrum::Zaziv::Launcher {

using CrashReport::CrashReportHelper;
using Natives::GameStatus;
using Natives::GameStatusSender;
using Natives::RoutingProtocol;
using Sampler::TimeSampler;

namespace {

constexpr const char* kEntry2D = "Kestrum.E2d.Launcher.LauncherEntrance";
constexpr const char* kEntry3D = "App.Launcher.LauncherEntrance";
// Two loads within this time are one tap too many.
constexpr double kQuickly = 1.0;

void OnLowMemory() {
  CrashReportHelper::PrintLog("[UN] Application receives a low-memory notification from the device");
}

// A game that is being taken apart still lies on the screen, and could not answer.
class NoTouches {
 public:
  NoTouches() : _events(rt::EventSystem::GetCurrent()) { Allow(false); }
  ~NoTouches() { Allow(true); }

 private:
  void Allow(bool allowed) {
    if (_events) _events->SetEnabled(allowed);
  }
  const rt::Ref<rt::EventSystem> _events;
};

}  // namespace

void FrameLauncher::Initialize() {
  TimeSampler::Begin("[FrameLauncher] Initialize");
  ResetAll();
  auto& receiver = *DizerUzevudu::MessageReceiver;
  receiver.AddHandler(NativeMessage::CommonAction, "LoadGame", {rt::WeakRef(this), &FrameLauncher::OnActionLoadGame});
  receiver.AddHandler(NativeMessage::CommonAction, "StartGame", {rt::WeakRef(this), &FrameLauncher::OnActionStartGame});
  receiver.AddHandler(NativeMessage::CommonAction, "ExitGame", {rt::WeakRef(this), &FrameLauncher::OnActionExitGame});
  receiver.AddHandler(NativeMessage::CommonCallback, NativeMessage::CommonCallback_ScreenUpdate,
                      {rt::WeakRef(this), &FrameLauncher::OnScreenUpdate});
  InitAppConfig();
  PackageReader::PackageAssetsLoader::Initialize();
  DidavUrezi::Initialize();
  rt::Application::onLowMemory.Add(&OnLowMemory);
  m_2DLauncherType = rt::Type::Find(kEntry2D);
  m_3DLauncherType = rt::Type::Find(kEntry3D);
  if (CanAutoResolution()) receiver.OnAppFocus.Add({rt::WeakRef(this), &FrameLauncher::OnAppFocus});
  TimeSampler::End("[FrameLauncher] Initialize");
  CrashReportHelper::PrintLog("[UN] FrameLauncher Initialize Over!");
}

void FrameLauncher::Dispose() {
  rt::Application::onLowMemory.Remove(&OnLowMemory);
  EndTurn();
  if (m_TokenSource) m_TokenSource->Cancel();
  ResetAll();
  Launcher = nullptr;
}

void FrameLauncher::ResetAll() {
  m_Token = rt::CancelToken::Cancelled();
  // Who still waits for one of these would wait for ever.
  for (const rt::TaskSource<bool>& source : {PreloadSource, LoadGameSource, StartGameSource}) {
    if (source) source.TrySetCancelled();
  }
  IsLoadGame = IsStartGame = false;
  LoadGameMessage = StartGameMessage = ExitGameMessage = std::nullopt;
  PreloadSource = rt::TaskSource<bool>();
  LoadGameSource = rt::TaskSource<bool>();
  StartGameSource = rt::TaskSource<bool>();
  ExitGameSource = rt::TaskSource<bool>();
}

void FrameLauncher::InitAppConfig() {
  rt::Ref<Sampler::Clocker> scope = TimeSampler::Get("AppConfig.Initialize");
  std::optional<std::string> answer = RoutingProtocol::GetAppConfig();
  if (!answer || answer->empty()) return DidavUrezi::SetAppConfig(rt::New<AppConfig>());
  for (const std::string& json : UnwrapHostJson(*answer)) {
    auto config = rt::New<AppConfig>();
    if (!config->Parse(json)) continue;
    DidavUrezi::SetAppConfig(config);
    break;
  }
  if (!DidavUrezi::GetAppConfig()) {
    DidavUrezi::SetAppConfig(rt::New<AppConfig>());
    rt::LogError("[UN] 解析AppConfig失败，使用默认值");
  }
  std::string& language = DidavUrezi::GetAppConfig()->language;
  if (language.empty()) {
    std::optional<std::string> data;
    if (RoutingProtocol::Route("kestrum://base/getLanguage", data) && data && !data->empty()) {
      language = TrimQuotes(*data);
      rt::Log("[UN] AppConfig.Language (back): " + *data);
    }
  }
  if (language.empty()) {
    language = "zh";
    rt::Log("[UN] AppConfig.Language (fixed): zh");
  }
  ProductUtils::Initialize();
}

rt::Ref<IFrameworkLauncher> FrameLauncher::TryGetLauncher(const rt::Type* launcherType,
                                                          const std::optional<WorldGameData>& gameData) {
  if (!launcherType) throw rt::ArgumentException("launcherType is null", "launcherType");
  rt::Type::Found factory = launcherType->FindMember("GetLauncher", rt::MemberKind::StaticMethod);
  rt::Box argument = gameData ? rt::Box(*gameData) : rt::Box();
  rt::Box launcher = factory ? factory->invoke(nullptr, std::span(&argument, 1)) : rt::Box();
  if (launcher.IsEmpty()) throw rt::Exception("没有找到框架启动器：LauncherEntrance.GetLauncher");
  return launcher.Get<rt::Ref<IFrameworkLauncher>>();
}

void FrameLauncher::EndTurn() {
  ++m_Turn;
  if (auto waiting = std::exchange(m_NextLoad, nullptr)) waiting.TrySetCancelled();
}

void FrameLauncher::ReportFailure(const std::exception_ptr& error, const char* flow, uint32_t turn) const {
  const bool isOver = turn != m_Turn;
  if (rt::IsError<rt::OperationCanceledException>(error) &&
      (isOver || m_Token.IsCancelled() || DidavUrezi::GameExiting()))
    return CrashReportHelper::PrintLog(std::string("[UN] ") + flow + " canceled: " + rt::MessageOf(error));
  rt::LogException(error);
  if (!isOver) GameStatusSender::SendGameStatus(GameStatus::Error);
}

rt::Task<> FrameLauncher::LoadAsync(NativeMessage message) {
  DidavUrezi::SendGameState("20.010.0100 LoadGame.Enter");
  rt::Log("[UN] LoadGame message: " + HideSecrets(message.ToString()));
  std::optional<WorldGameData> gameData = WorldGameData::Parse(message.params);
  if (gameData) gameData->Dump();
  if (!AcceptLoad()) co_return;
  if (IsLoadGame || IsExiting() || m_NextLoad) EndTurn();
  const uint32_t turn = m_Turn;
  rt::Task<> steps = LoadSteps(std::move(message), std::move(gameData));
  co_await steps.End();
  if (steps.GetError()) ReportFailure(steps.GetError(), "LoadGame", turn);
}

bool FrameLauncher::AcceptLoad() {
  const double now = rt::Time::GetRealTime();
  if (m_LoadGameTime >= 0 && now - m_LoadGameTime <= kQuickly) {
    DidavUrezi::SendGameState(rt::Format("20.010.0200 LoadGame.Quickly | dt={0:F3}", now - m_LoadGameTime));
    return false;
  }
  m_LoadGameTime = now;
  return true;
}

rt::Task<> FrameLauncher::LeaveForNextLoad() {
  DidavUrezi::SendGameState("20.010.0300 LoadGame.Again");
  rt::Task<> exit = InvokeExitGameAsync({NativeMessage::CommonAction, "ExitGame", "{msg:\"enter again\"}"});
  co_await exit.End();
  if (exit.GetError()) rt::LogException(exit.GetError());
  ExitGameSource.TrySetResult(true);
  ResetAll();
  co_await rt::Delay(0.5, rt::Clock::Unscaled);
}

rt::Task<> FrameLauncher::LoadSteps(NativeMessage message, std::optional<WorldGameData> gameData) {
  const rt::FullFrameRate whileLoading;
  if (IsLoadGame || IsExiting()) {
    const uint32_t turn = m_Turn;
    m_NextLoad = rt::TaskSource<>();
    co_await LeaveForNextLoad();
    // The host has said exit meanwhile, or has asked for another game.
    if (turn != m_Turn) throw rt::OperationCanceledException();
  }
  rt::ScriptFiles::SetGiven({});  // a 2D game will name its own
  IsLoadGame = true;
  IsExitGame = false;
  LoadGameMessage = message;
  m_TokenSource = rt::New<rt::CancelSource>();
  m_Token = m_TokenSource->GetToken();
  DidavUrezi::SendGameState("20.010.0400 LoadGame.Start");
  if (auto waiting = std::exchange(m_NextLoad, nullptr)) waiting.TrySetResult();
  co_await OnLoadGame(message, gameData, m_Token);
  DidavUrezi::SendGameState("20.900.9999 LoadGame.Over");
}

rt::Task<> FrameLauncher::StartGameAsync(NativeMessage message) {
  const uint32_t turn = m_Turn;
  rt::Task<> steps = StartSteps(std::move(message));
  co_await steps.End();
  if (steps.GetError()) ReportFailure(steps.GetError(), "StartGame", turn);
}

rt::Task<> FrameLauncher::StartSteps(NativeMessage message) {
  DidavUrezi::SendGameState("30.010.0100 StartGame | " + message.ToString());
  // It is meant for the load that was accepted last.
  if (m_NextLoad) co_await m_NextLoad.GetTask();
  if (IsStartGame) CrashReportHelper::PrintLog("[UN] OnStartGame: Start Again!");
  IsStartGame = true;
  IsExitGame = false;
  StartGameMessage = message;
  DidavUrezi::SendGameState("30.010.0200 StartGame.Start");
  co_await OnStartGame(message);
  DidavUrezi::SendGameState("30.900.9999 StartGame.Over!");
}

rt::Task<> FrameLauncher::OnStartGame(NativeMessage message) {
  rt::TaskSource<bool> started = StartGameSource;
  co_await LoadGameSource.GetTask();
  m_Token.ThrowIfCancelled();
  co_await Launcher->StartGameAsync(message, m_Token);
  started.TrySetResult(true);
}

rt::Task<> FrameLauncher::ExitAsync(NativeMessage message) {
  rt::Task<> steps = ExitSteps(std::move(message));
  co_await steps.End();
  if (!steps.GetError()) co_return;
  rt::LogException(steps.GetError());
  GameStatusSender::SendGameStatus(GameStatus::Error);
}

rt::Task<> FrameLauncher::ExitSteps(NativeMessage message) {
  DidavUrezi::SendGameState("50.010.0100 ExitGame | " + message.ToString());
  if (IsExitGame) CrashReportHelper::PrintLog("[UN] OnExitGame: Start Again!");
  EndTurn();
  AcceptNextLoad();
  IsExitGame = true;
  ExitGameMessage = message;
  DidavUrezi::SendGameState("50.010.0200 ExitGame.Start");
  co_await OnExitGame(message);
  DidavUrezi::SendGameState("50.900.9999 ExitGame.Over!");
}

rt::Task<> FrameLauncher::OnExitGame(NativeMessage message) {
  rt::Task<> exit = InvokeExitGameAsync(message);
  co_await exit.End();
  rt::Log("[UN] OnExitGame: 0");
  ExitGameSource.TrySetResult(true);
  rt::Log("[UN] OnExitGame: 1");
  ResetAll();
  rt::Log("[UN] OnExitGame: 2");
  // The host must not take a game that would not end for one that has.
  exit.GetResult();
  GameStatusSender::SendGameStatus(GameStatus::ExitSuccess);
  CrashReportHelper::PrintLog("[UN] OnExitGame: Over!");
}

rt::Task<> FrameLauncher::InvokeExitGameAsync(NativeMessage message) {
  if (!IsExiting()) m_Exit = ExitLauncherAsync(std::move(message));
  return m_Exit;
}

rt::Task<> FrameLauncher::ExitLauncherAsync(NativeMessage message) {
  if (!Launcher) {
    CrashReportHelper::PrintLog("[UN] Launcher is Null");
    co_return;
  }
  DidavUrezi::BeginGameExit();
  if (m_TokenSource && !m_TokenSource->IsCancelled()) {
    rt::Guarded([&] { m_TokenSource->Cancel(); });
  }
  // A game that waits for its start gives up now, while there is still everything that it needs for that.
  StartGameSource.TrySetCancelled();
  DidavUrezi::SendGameState("50.010.0300 InvokeExitGame.Start");
  IsExitGame = true;
  const NoTouches noTouches;
  rt::Task<> exit;
  try {
    exit = Launcher->ExitGameAsync(message);
  } catch (...) {
    exit = rt::Task<>::FromError(std::current_exception());
  }
  co_await exit.End();
  // The handlers of a game that is gone must not stay, however it went.
  DizerUzevudu::MessageReceiver->ClearWeakHandlers();
  StartupState::ClearEverything();
  // The game may have answered the end of its scene with another one, or have one under way.
  rt::SceneManager::LoadScene("__Empty__");
  if (m_TokenSource) m_TokenSource->Dispose();
  m_TokenSource = nullptr;
  DidavUrezi::EndGameExit();
  if (exit.GetStatus() == rt::TaskStatus::Cancelled) {
    CrashReportHelper::PrintLog("[UN] InvokeExitGame canceled: " + rt::MessageOf(exit.GetError()));
    co_return;
  }
  exit.GetResult();
  DidavUrezi::SendGameState("50.800.9999 InvokeExitGame.Over!");
}

void FrameLauncher::OnScreenUpdate(const NativeMessage& message) {
  DidavUrezi::TrySetResolution(message.params, 10);
  // Scripts of 2D games may listen for it there.
  const NativeMessageHandler fallback = DizerUzevudu::MessageReceiver->Fallback;
  if (fallback && Launcher && Launcher->GetGameType() == WorldGameData::PACK_2D) fallback(message);
}

void FrameLauncher::OnAppFocus(bool focused) {
  if (!focused || !Launcher || Launcher->GetGameType() != WorldGameData::PACK_3D) return;
  std::optional<std::string> answer = RoutingProtocol::Invoke("kestrum://base/getScreenWH").data;
  rt::Log("[UN] OnTimerSetResolution: " + answer.value_or(""));
  if (!answer || answer->empty()) return;
  std::optional<rt::Vector2Int> size = ReadScreenSize(*answer);
  if (!size) return rt::LogError("[UN] JSON格式错误！ " + *answer);
  DidavUrezi::TrySetResolution(size->x, size->y, false, 10);
}

rt::Task<> FrameLauncher::RunSingleAsync(rt::Ref<IFrameworkLauncher> launcher) {
  if (!launcher) throw rt::ArgumentException("Launcher is null", "launcher");
  co_await launcher->PreloadAsync();
  GameStatusSender::SendGameStatus(GameStatus::EngineStart);
  DidavUrezi::SendGameState("10.10.0100 FrameLauncher.Preload.Success");
}

rt::Task<> FrameLauncherDozari::StartAsync() {
  RoutingProtocol::Clear();
  GameStatusSender::SendGameStatus(GameStatus::EngineStart);
  DidavUrezi::SendGameState("10.10.0266 Dozari.Framework.Init.OK");
  co_return;
}

rt::Task<> FrameLauncherDozari::OnLoadGame(NativeMessage message, std::optional<WorldGameData> gameData,
                                           rt::CancelToken token) {
  DidavUrezi::SendGameState("20.020.0100 OnLoadGame.0 | Init");
  DidavUrezi::BgmVolume = DidavUrezi::SoundVolume = 1;
  SoundSettings sound;
  if (DidavUrezi::TryParseSoundSettings(RoutingProtocol::GetSoundSetting().value_or(""), sound)) {
    DidavUrezi::BgmVolume = sound.bgVolume;
    DidavUrezi::SoundVolume = sound.soundEffectVolume;
  }
  if (!gameData) throw rt::NullReferenceException("the load request has no game data");
  DidavUrezi::HandleGameData(*gameData);
  CrashReportHelper::PutUserData("ModuleID", gameData->ident);
  Launcher = nullptr;
  const std::string& pack = gameData->packType;
  if (gameData->IsPack2D())
    Launcher = TryGetLauncher(m_2DLauncherType, gameData);
  else if (gameData->IsPack3D())
    Launcher = TryGetLauncher(m_3DLauncherType, gameData);
  if (Launcher) Launcher->SetGameType(pack);
  DidavUrezi::SendGameState("20.020.0200 OnLoadGame.1 | pack=" + pack);
  if (!Launcher) throw rt::Exception("Unknown pack type: " + pack);
  DidavUrezi::SendGameState("20.020.0300 OnLoadGame.2 | Preload");
  co_await Launcher->PreloadAsync();
  // After each wait it may have been told to exit, and the launcher and the sources may be the next game's.
  token.ThrowIfCancelled();
  DidavUrezi::SendGameState("20.020.0400 OnLoadGame.3 | Load.Game");
  co_await Launcher->LoadGameAsync(message, token);
  token.ThrowIfCancelled();
  DidavUrezi::SendGameState("20.800.0100 OnLoadGame.4 | Load.Game.OK");
  LoadGameSource.TrySetResult(true);
  if (Launcher->GetGameType() == WorldGameData::PACK_3D) GameStatusSender::SendGameStatus(GameStatus::GameLoaded);
  DidavUrezi::SendGameState("20.800.9999 OnLoadGame.OK");
}

rt::Task<> FrameLauncher2D::StartAsync() {
  rt::Log("[FrameLauncher2D] Init2DAsync Enter");
  Launcher = TryGetLauncher(m_2DLauncherType, std::nullopt);
  co_await RunSingleAsync(Launcher);
  rt::Log("[FrameLauncher2D] Init2DAsync Over!");
}

rt::Task<> FrameLauncher2D::OnLoadGame(NativeMessage message, std::optional<WorldGameData>, rt::CancelToken token) {
  co_await Launcher->LoadGameAsync(message, token);
  token.ThrowIfCancelled();
  LoadGameSource.TrySetResult(true);
  CrashReportHelper::PrintLog("[FrameLauncher2D] OnLoadGame remove GameLoaded 111");
}

rt::Task<> FrameLauncher3D::StartAsync() {
  rt::Log("[FrameLauncher3D] Init3DAsync Enter");
  RoutingProtocol::Clear();
  Launcher = TryGetLauncher(m_3DLauncherType, std::nullopt);
  if (!Launcher) throw rt::ArgumentException("Launcher3D is null", "launcher");
  co_await Launcher->PreloadAsync();
  GameStatusSender::SendGameStatus(GameStatus::EngineStart);
  rt::Log("[FrameLauncher3D] Start 3D Game Engine Success");
  rt::Log("[FrameLauncher3D] Init3DAsync Over!");
}

rt::Task<> FrameLauncher3D::OnLoadGame(NativeMessage message, std::optional<WorldGameData>, rt::CancelToken token) {
  co_await Launcher->LoadGameAsync(message, token);
  token.ThrowIfCancelled();
  LoadGameSource.TrySetResult(true);
  GameStatusSender::SendGameStatus(GameStatus::GameLoaded);
}

RT_CLASS(IFrameworkLauncher);
RT_CLASS(FrameLauncher);
RT_CLASS(FrameLauncherDozari, RT_BASES(FrameLauncher));
RT_CLASS(FrameLauncher2D, RT_BASES(FrameLauncher));
RT_CLASS(FrameLauncher3D, RT_BASES(FrameLauncher));

}  // namespace Kestrum::Zaziv::Launcher
