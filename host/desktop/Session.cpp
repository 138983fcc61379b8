#include "host/desktop/Session.h"

#include <fcntl.h>
#include <unistd.h>

#include <cstdio>

#include "engine/audio/AudioRecorder.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Number.h"
#include "engine/device/Application.h"
#include "engine/device/InputFeed.h"
#include "engine/device/Screen.h"
#include "engine/files/File.h"
#include "engine/files/FileHandle.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Threads.h"
#include "engine/tasks/Time.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/natives/GameStatus.h"
#include "host/desktop/Look.h"
#include "host/desktop/TouchCheck.h"
#include "host/desktop/Window.h"
#include "host/stage/Remains.h"
#include "host/stage/Visit.h"
#include "services/zqv/log/default/LogUploader.h"
#include "services/zqv/scene/Scene.h"

namespace host {
namespace {

using Kestrum::Zaziv::Natives::GameStatus;

constexpr int kFrameRate = 60;
constexpr int kDragFrames = 8;
constexpr int kSetUpFrames = 3;  // in which a scene's components make what they need
constexpr int kVisitFrameRate = 30;
constexpr double kWait = 0.05;  // between looks at what is being loaded, in seconds
constexpr int kMostWaits = 200;
// In seconds.
constexpr double kDownload = 2;  // it takes a moment, as on a phone
constexpr double kLongestStart = 60, kLongestExit = 10, kLongestThread = 10;

Stage::Options MakeOptions(const CommandLine& line, const std::vector<std::string>& games) {
  Stage::Options options{.storage = line.storage,
                         .language = line.language,
                         .games = line.games,
                         .installed = {Session::kHall},
                         .downloadSeconds = kDownload,
                         .cheats = true,
                         .isDebugBuild = line.debug};
  for (const std::string& id : games) {
    if (id == Session::kHall) continue;
    (id == line.game ? options.installed : options.offered).push_back(id);
  }
  return options;
}

bool RunUntil(double seconds, const std::function<bool()>& condition) {
  for (const double end = rt::Time::GetRealTime() + seconds; !condition(); rt::MainLoop::RunFrame()) {
    if (rt::Time::GetRealTime() > end) return false;
  }
  return true;
}

// Each is as long on every machine: time stands still while something is loaded or downloaded.
void PassVisitFrame() {
  for (int waits = 0; waits < kMostWaits && rt::OutsideWork::GetCount() > 0 && !rt::detail::WaitForPost(kWait); ++waits)
    rt::MainLoop::RunFrame();
  rt::Time::MoveManualClock(1.0 / kVisitFrameRate);
  rt::MainLoop::RunFrame();
}

bool IsSwitchingScenes() {
  auto session = ZQV::Scene::GetCurrentSession();
  return session && session->GetState() != ZQV::Scene::SwitchSessionState::Ended;
}

// Drawing each frame of a visit on the processor would take minutes. What was drawn last is held until the next frame,
// so that none may be left out when a game goes.
void DrawFewFrames() {
  std::vector<rt::LoopPhase> phases = rt::MainLoop::GetPhases();
  for (rt::LoopPhase& phase : phases)
    for (rt::LoopStep& step : phase.steps) {
      if (step.name != "Render") continue;
      step.run = [run = step.run] {
        const bool isLeaving = IsSwitchingScenes() || Kestrum::Zaziv::DidavUrezi::GameExiting();
        if (isLeaving || rt::Time::GetFrameCount() % 10 == 0) run();
      };
    }
  rt::MainLoop::SetPhases(phases);
}

// On a machine without a sound card the libraries under the engine print a dozen lines.
void OpenSound() {
  const rt::FileHandle errors = dup(STDERR_FILENO), nowhere = open("/dev/null", O_WRONLY);
  dup2(nowhere, STDERR_FILENO);
  const bool isOpen = rt::AudioOutput::OpenDevice();
  dup2(errors, STDERR_FILENO);
  if (!isOpen) std::puts("no sound: there is no device for it");
}

std::string FindFreeName(const std::filesystem::path& folder) {
  for (int number = 1;; ++number) {
    const std::string path = folder / (std::to_string(number) + ".png");
    if (!rt::File::Exists(path)) return path;
  }
}

}  // namespace

Session::Session(CommandLine line, const std::vector<std::string>& games)
    : _line(std::move(line)),
      _stage(MakeOptions(_line, games)),
      _report(rt::New<Report>(_line.game, _stage.GetInstalledGames(), _line.log)) {
  ZQV::Impl::Log::Default::LogUploader::LOG_SERVER = _line.logServer;
  _report->Begin();
  _stage.onProgress = [this](const std::string& text) { OnProgress(text); };
  _stage.GetHost().AnswerWith("util/showToast", [this](const std::string& arguments) {
    _toast = rt::ScriptedHost::ReadArgument(arguments, "toastStr");
    std::printf("toast: %s\n", _toast.c_str());
    return std::nullopt;
  });
}

Session::~Session() { _report->End(); }

void Session::OnProgress(const std::string& text) {
  constexpr std::string_view kStatus = "status ";
  std::optional<GameStatus> status;
  if (text.starts_with(kStatus)) status = GameStatus(rt::TryParse<int>(text.substr(kStatus.size())).value_or(-1));
  if (_line.milestones) std::puts(status ? ("status " + rt::EnumName(*status)).c_str() : text.c_str());
  if (status == GameStatus::GameStart) _hasStarted = true;
  if (status == GameStatus::Error || status == GameStatus::PackError) {
    _hasFailed = true;
    _report->Fail("the game could not be started");
  }
}

void Session::Start() {
  rt::Screen::Get().SetResolution(_line.width, _line.height, false);
  rt::GraphicsDevice::Get();
  rt::Time::SetTargetFrameRate(kFrameRate);
  _stage.Start();
  rt::MainLoop::RunFrame();
}

void Session::PlayInWindow(Window& window, const std::filesystem::path& pictures) {
  OpenSound();
  const int samples = rt::GraphicsDevice::Get().IsSoftware() ? 1 : kSmoothSamples;
  rt::GraphicsDevice::Get().SetScreenSamples(samples);
  window.onPictureKey = [=] { rt::Guarded([&] { WritePicture(FindFreeName(pictures), samples); }); };
  window.onTreeKey = &PrintTree;
  Start();
  _stage.LoadGame(_line.game);
  while (window.ReadInput() && !_stage.HasExited() && !rt::Application::IsQuitting()) {
    rt::MainLoop::RunFrame();
    WatchScene();
    if (!_toast.empty()) window.ShowToast(std::exchange(_toast, {}));
    // A phone's app covers the way between two games. Here the last picture stays.
    if (rt::SceneManager::GetActiveScene()->GetName() != "__Empty__") window.Show();
  }
  Leave();
}

void Session::PlayUnseen() {
  Start();
  _stage.LoadGame(_line.game);
  if (WaitForGame()) {
    auto pass = [this](int frames) {
      while (frames-- > 0) RunEvenFrame();
    };
    for (const CommandLine::Touch& touch : _line.touches) pass(touch.framesBefore), Touch(touch);
    pass(_line.frames.value_or(kFrameRate));
    if (!_line.picture.empty()) rt::Guarded([&] { WritePicture(_line.picture); });
    if (_line.tree) PrintTree();
  }
  Leave();
}

bool Session::WaitForGame() {
  if (RunUntil(kLongestStart, [&] { return _hasFailed || (_hasStarted && !IsSwitchingScenes()); })) return !_hasFailed;
  _report->Fail("the game's start does not end");
  return false;
}

// So many frames are the same time in the game on every machine. A switch of games puts the clock back.
void Session::RunEvenFrame() {
  rt::Time::SetCaptureFrameRate(kFrameRate);
  rt::MainLoop::RunFrame();
  WatchScene();
}

void Session::WatchScene() {
  _framesOfScene = _hasStarted && !IsSwitchingScenes() ? _framesOfScene + 1 : 0;
  if (_framesOfScene == kSetUpFrames) WarnOfLostTouches();
}

void Session::Touch(CommandLine::Touch touch) {
  auto at = [&](float share) {
    const rt::Vector2 place = touch.from + (touch.to - touch.from) * share;
    return rt::Vector2(place.x, float(_line.height - 1) - place.y);
  };
  // What has just been shown can be hit only when it has been drawn.
  RunEvenFrame();
  rt::InputFeed::TouchDown(0, at(0));
  for (int frame = 1; frame <= kDragFrames; ++frame) {
    RunEvenFrame();
    rt::InputFeed::TouchMove(0, at(float(frame) / kDragFrames));
  }
  RunEvenFrame();
  rt::InputFeed::TouchUp(0);
  RunEvenFrame();
}

void Session::PlayVisit(const std::filesystem::path& folder) {
  Start();
  DrawFewFrames();
  rt::Time::UseManualClock(true);
  int count = 0;
  Visit visit(_stage, &PassVisitFrame, [&](const std::string& scene) {
    WritePicture(folder / (std::to_string(++count) + "-" + scene + ".png"));
  });
  rt::AudioRecorder recorder;
  visit.Run();
  const std::string sound = folder / "visit.wav";
  rt::File::WriteAllBytes(sound, rt::EncodeWav(recorder.Take()));
  std::printf("sound: %s\n", sound.c_str());

  auto lookAround = [] {
    for (int frame = 0; frame < 2 * kVisitFrameRate; ++frame) PassVisitFrame();
    return Remains();
  };
  const Remains first = lookAround();
  const int threads = CountThreads();
  visit.Return();
  if (const Remains second = lookAround(); second != first)
    _report->Fail(rt::Format("there was {0}, and after another visit {1}", first.Describe(), second.Describe()));
  rt::Time::UseManualClock(false);
  if (!RunUntil(kLongestThread, [&] { return CountThreads() <= threads; }))
    _report->Fail(rt::Format("there were {0} threads, and after another visit {1}", threads, CountThreads()));
  Leave();
}

// As on a phone. The pause comes first because it writes the saves, whatever becomes of the game's exit.
void Session::Leave() {
  if (!_stage.HasExited()) {
    rt::Application::SetPaused(true);
    rt::Application::SetPaused(false);
    _stage.ExitGame();
    if (!RunUntil(kLongestExit, [&] { return _stage.HasExited(); })) _report->Fail("the game's exit does not end");
  }
  rt::Application::Quit();
}

}  // namespace host
