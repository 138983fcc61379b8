#include "tests/long-day/Monkey.h"

#include <malloc.h>

#include <csignal>
#include <thread>

#include "engine/core/text/Text.h"
#include "engine/device/Application.h"
#include "engine/device/Device.h"
#include "engine/device/InputFeed.h"
#include "engine/device/Screen.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Collider2D.h"
#include "engine/render/Camera.h"
#include "engine/render/RenderPipeline.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/Button.h"
#include "engine/ui/RectTransform.h"
#include "foundation/app-starter/AppStartupSystem.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/natives/GameStatus.h"
#include "host/stage/Remains.h"
#include "services-2d/prefs/Preferences.h"
#include "services/zqv/save/Save.h"
#include "services/zqv/scene/Scene.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "sub-apps/sub-app-system/registry/SubAppManUtil.h"
#include "tests/kitchen/Toys.h"
#include "tests/long-day/Disk.h"
#include "tests/support/Games.h"

namespace test {
namespace {

using Kestrum::Nimbo::AppStarter::AppStartupSystem;
using Kestrum::Nimbo::SubAppSys::SubAppManUtil;
using Kestrum::Nimbo::SubAppSys::SubAppSystem;
using Kestrum::Zaziv::Natives::GameStatus;
using host::Remains;
using rt::InputFeed;
using Lines = std::vector<std::string>;

const Lines kInstalled = {"hall", "kitchen", "pairs", "stars"}, kOffered = {"pond", "story", "workshop"};
constexpr size_t kToys = 13;
// In seconds of the game.
constexpr double kSaveInterval = 10.5, kPatience = 60;

size_t IndexOf(const std::string& game) {
  const size_t index = size_t(std::ranges::find(kInstalled, game) - kInstalled.begin());
  return index < kInstalled.size() ? index : index + size_t(std::ranges::find(kOffered, game) - kOffered.begin());
}

bool Is2D(const std::string& game) { return game == "pairs"; }

rt::Ref<ZQV::Save::IRegion> GetRegion(const std::string& game) { return ZQV::Save::GetRegions()->Get(game, "monkey"); }
rt::Ref<Kestrum::Prefs::Preferences> GetPreferences(const std::string& game) {
  return Kestrum::Prefs::Preferences::GetPreferences(game + "/monkey");
}

// An installation that has failed or was cut short leaves a part of the game.
bool IsWhole(const std::string& folder) {
  const std::string record = rt::Path::Combine(folder, SubAppManUtil::HASH_FILE);
  return rt::File::Exists(record) &&
         rt::File::ReadAllText(record).find(SubAppManUtil::UNFINISHED_HASH) == std::string::npos;
}

// Without their places: one that was pushed after it had come to rest comes back where it rested.
std::string DescribeToys() {
  Lines toys;
  for (const auto& toy : Toys::GetEntities()) toys.push_back(toy->GetEntityId() + Toys::DescribeUse(toy));
  std::ranges::sort(toys);
  return rt::Join("\n", toys);
}

// Also when another game follows.
bool IsExiting() { return Kestrum::Zaziv::DidavUrezi::GetGameExitToken().IsCancelled(); }

}  // namespace

// What there is while no game runs.
struct Monkey::Level {
  Remains remains;
  int threads = host::CountThreads();
  int64_t heap = rt::GetMemoryUse().heap >> 10, memory = 0;  // in KB

  Level() {
    malloc_trim(0);
    memory = rt::GetMemoryUse().allocated >> 10;
  }
  std::string ToString() const {
    return fmt::format("{} objects, {} modules, {} pieces of code, {} files, {} threads, {} KB in use of {}",
                       remains.objects, remains.modules, remains.mappedCode, remains.files, threads, heap, memory);
  }
  // Downloads start threads of their own when they are first needed, and open files. The driver that draws without a
  // graphics card keeps up to 70 MB of what a picture took until it draws as much again.
  bool IsAt(const Level& other, bool isDrawn) const {
    return remains.objects < other.remains.objects + 80 && remains.modules == other.remains.modules &&
           remains.mappedCode == 0 && remains.files < other.remains.files + 8 && threads < other.threads + 16 &&
           heap < other.heap + (isDrawn ? 100'000 : 16'000);
  }
};

Monkey::Monkey(const std::string& storage, uint32_t seed, Ledger& ledger)
    : _ledger(ledger),
      _framesPerDrawing(std::getenv("KESTRUM_DRAWN") ? std::atoi(std::getenv("KESTRUM_DRAWN")) : 0),
      _random(seed),
      _stage({.storage = storage,
              .games = GetBuiltGames(),
              .installed = kInstalled,
              .offered = kOffered,
              .cheats = true}) {
  rt::Screen::Get().SetResolution(1280, 720);
  rt::GraphicsDevice::Get();
  // Drawing every frame in software would take hours. Step() draws some of them.
  std::vector<rt::LoopPhase> phases = rt::MainLoop::GetPhases();
  for (rt::LoopPhase& phase : phases)
    std::erase_if(phase.steps,
                  [](const rt::LoopStep& step) { return step.name == "Render" || step.name == "ImmediateGui"; });
  rt::MainLoop::SetPhases(phases);
  _stage.Start();
  Step();
}

Monkey::~Monkey() {
  Disk::Empty();
  InputFeed::Reset();
  if (testing::Test::HasFailure()) {
    const Lines lines = _log.Lines();
    const size_t first = lines.size() > 60 ? lines.size() - 60 : 0;
    fmt::print("{}\n", rt::Join("\n", Lines(lines.begin() + ptrdiff_t(first), lines.end())));
  }
}

void Monkey::Step() {
  if (++_ledger.frames; _framesPerDrawing > 0 && _ledger.frames % _framesPerDrawing == 0) rt::RenderLoop::RenderFrame();
  // Time goes on although a server is silent, and stands still while our own threads are at work.
  if (_isOnline)
    _loop.StepWithWorkers();
  else
    rt::OutsideWork::GetCount() == 0 || rt::detail::WaitForPost(0.01), _loop.Step();
  Watch();
}
void Monkey::Pass(double seconds) {
  for (const double end = rt::Time::GetRealTime() + seconds; rt::Time::GetRealTime() < end;) Step();
}
bool Monkey::WaitFor(const std::string& what, const std::function<bool()>& condition) {
  for (const double end = rt::Time::GetRealTime() + kPatience; !condition(); Step()) {
    if (rt::Time::GetRealTime() < end) continue;
    ADD_FAILURE() << "waits in vain for " << what << ": " << _ledger.doing << "\n"
                  << rt::Join(" ", _stage.GetHost().GetStatuses()) << "\n"
                  << rt::Join("\n", _stage.GetHost().GetMilestones());
    return false;
  }
  return true;
}
bool Monkey::HasStatus(int status) {
  return std::ranges::count(_stage.GetHost().GetStatuses(), std::to_string(status)) > 0;
}

void Monkey::Play(int launches) {
  while (_ledger.launches < launches && !testing::Test::HasFailure()) PlayOneGame();
  if (!testing::Test::HasFailure()) Exit();
}

void Monkey::Die() {
  const int delay = Pick(Happens(2) ? 20'000 : 1'000'000);
  std::thread([delay] {
    usleep(useconds_t(delay));
    kill(getpid(), SIGKILL);
  }).detach();
  while (true) PlayOneGame();
}

void Monkey::PlayOneGame() {
  ChangeNetwork();
  ChangeDisk();
  Launch();
  if (testing::Test::HasFailure()) return;
  Romp(0.5 + Pick(8));
  if (!Happens(3)) Exit();
}

void Monkey::Launch() {
  Lines games = kInstalled;
  for (const std::string& game : kOffered)
    if (IsWhole(rt::Path::Combine(_stage.GetInstalledGames(), game))) games.push_back(game);
  const std::string game = games[size_t(Pick(int(games.size())))];
  _ledger.Do("loads " + game);
  ++_ledger.launches, ++_launches;
  // One second after another load this counts as a tap too many, also when the running game has just opened that one.
  do {
    Pass(1.1);
    _stage.GetHost().ClearCalls();
    _stage.LoadGame(game);
  } while (_stage.GetHost().GetMilestones().back().starts_with("20.010.0200 LoadGame.Quickly"));
  if (!_seen.contains(game)) _level = nullptr;
  if (Happens(5)) {
    for (int frames = Pick(40); frames > 0; --frames) Step();
    return;
  }
  auto hasFailed = [&] { return HasStatus(int(GameStatus::Error)) || HasStatus(int(GameStatus::PackError)); };
  if (!WaitFor("the start of " + game, [&] { return _running == game || hasFailed(); })) return;
  if (_isOnline && !Disk::IsFull()) EXPECT_FALSE(hasFailed()) << game;
}

void Monkey::Romp(double seconds) {
  _ledger.Do("romps in " + _running);
  for (const double end = rt::Time::GetRealTime() + seconds;
       rt::Time::GetRealTime() < end && !_stage.HasExited() && !testing::Test::HasFailure();) {
    switch (Pick(80)) {
      case 0:
        rt::Application::SetPaused(true);
        KeepCounts();
        rt::Time::MoveManualClock(Pick(90));
        rt::Application::SetPaused(false);
        break;
      case 1:
        rt::Application::SetFocused(false);
        Step();
        rt::Application::SetFocused(true);
        break;
      case 2:
        rt::Application::onLowMemory.Raise();
        break;
      case 3:
        Fold();
        break;
      case 4:
        rt::ScriptedHost::SendAction("WillPauseGame");
        break;
      case 5:
        InputFeed::KeyDown(rt::KeyCode::Escape);
        Step();
        InputFeed::KeyUp(rt::KeyCode::Escape);
        break;
      case 6:
        ChangeNetwork();
        break;
      case 7:
        ChangeDisk();
        break;
      case 8:
      case 9:
        CountUp();
        break;
      case 10:
        rt::Time::SetTimeScale(float(Pick(2)));
        break;
      default:
        Touch();
    }
    Pass(0.02 + Pick(10) * 0.02);
  }
  LetGo();
}

void Monkey::Exit() {
  LetGo();
  // Sometimes the kitchen comes to rest first: then all has to be found where it is now.
  std::string kitchen;
  if (_running == "kitchen" && Happens(2)) {
    _ledger.Do("waits until the toys lie still");
    rt::Time::SetTimeScale(1);
    Pass(6);
    if (_running == "kitchen") {
      kitchen = DescribeToys();
      for (const auto& toy : Toys::GetEntities())
        EXPECT_GT(toy->GetTransform()->GetPosition().y, -2) << toy->GetEntityId() << " fell off the table";
    }
  }
  _ledger.Do("leaves " + _running);
  if (!_stage.HasExited()) _stage.ExitGame();
  if (!WaitFor("the exit", [&] { return _stage.HasExited(); })) return;
  if (!Disk::IsFull() && _wasWell) std::snprintf(_ledger.kitchen, sizeof _ledger.kitchen, "%s", kitchen.c_str());
  if (!WaitFor("the end of all work", [] { return rt::OutsideWork::GetCount() == 0; })) return;
  Pass(1);
  EXPECT_EQ(rt::SceneManager::GetActiveScene()->GetName(), "__Empty__");
  EXPECT_EQ(rt::SceneManager::GetScenes().size(), 1u);
  CheckLog();
  CheckLevel();
  if (!testing::Test::HasFailure()) _log.Clear();
  _stage.GetServer().ForgetRequests();
  // The child makes room for a game that it has yet to see.
  if (Happens(4)) rt::Directory::Delete(rt::Path::Combine(_stage.GetInstalledGames(), kOffered[size_t(Pick(3))]));
}

void Monkey::Touch() {
  const int finger = Pick(2);
  if (!_isDown[finger]) {
    InputFeed::TouchDown(finger, FindTarget());
    _isDown[finger] = true;
  } else if (Happens(2)) {
    Happens(10) ? InputFeed::TouchCancel(finger) : InputFeed::TouchUp(finger);
    _isDown[finger] = false;
  } else {
    InputFeed::TouchMove(finger, FindTarget());
  }
}
void Monkey::LetGo() {
  for (int finger : {0, 1})
    if (std::exchange(_isDown[finger], false)) InputFeed::TouchUp(finger);
}

// Mostly something that can be touched.
rt::Vector2 Monkey::FindTarget() {
  std::vector<rt::Vector2> targets;
  const rt::Ref<rt::Camera> camera = rt::Camera::GetMain();
  auto add = [&](rt::Vector3 place) {
    if (camera) targets.push_back(camera->WorldToScreenPoint(place).XY());
  };
  for (const auto& button : rt::SceneManager::FindComponents<rt::Button>()) {
    if (rt::RectTransform* rect = button->GetTransform()->AsRect())
      targets.push_back(rect->TransformPoint({rect->GetRect().Center().x, rect->GetRect().Center().y, 0}).XY());
  }
  for (const auto& collider : rt::SceneManager::FindComponents<rt::Collider>()) add(collider->GetBounds().center);
  for (const auto& collider : rt::SceneManager::FindComponents<rt::Collider2D>())
    add(collider->GetTransform()->GetPosition());
  const rt::Screen& screen = rt::Screen::Get();
  std::erase_if(targets, [&](rt::Vector2 at) {
    return !(at.x >= 0 && at.x < float(screen.width) && at.y >= 0 && at.y < float(screen.height));
  });
  if (targets.empty() || Happens(5)) return {float(Pick(screen.width)), float(Pick(screen.height))};
  return targets[size_t(Pick(int(targets.size())))];
}

void Monkey::ChangeNetwork() {
  static const rt::LocalFault kFaults[] = {{.status = 503},      {.status = 200},    {.delay = 60},
                                           {.drop = true},       {.resetAfter = 99}, {.stallAfter = 999},
                                           {.bytesPerSecond = 9}};
  rt::LocalServer& server = _stage.GetServer();
  server.Behave();
  _isOnline = !Happens(3);
  const bool hasSignal = _isOnline || Happens(2);
  rt::Device::Get().reachability = hasSignal ? rt::NetworkReachability::Local : rt::NetworkReachability::None;
  if (!_isOnline) server.Misbehave("*", kFaults[size_t(Pick(int(std::size(kFaults))))]), _wasWell = false;
}

void Monkey::ChangeDisk() {
  // The last save of an exit either has room or has not.
  if (IsExiting()) return;
  _roomSince = rt::Time::GetRealTime();
  if (!Happens(4)) return Disk::Empty();
  Disk::Fill(Happens(2) ? 0 : Pick(100'000));
  _wasWell = false;
}

void Monkey::Fold() {
  LetGo();
  Step();
  const std::pair<int, int> sizes[] = {{1280, 720}, {2340, 1080}, {1000, 900}, {720, 1280}};
  const auto [width, height] = sizes[Pick(4)];
  rt::Screen::Get().SetResolution(width, height);
  rt::ScriptedHost::SendMessage("CommonCallback", "ScreenUpdate",
                                fmt::format(R"({{"screenWidth":{},"screenHeight":{}}})", width, height));
}

std::string Monkey::FindRunning() {
  if (_stage.HasExited() || IsExiting()) return "";
  if (SubAppSystem::IsCurrentValid()) {
    const auto& current = SubAppSystem::GetCurrentSubApp();
    return current->GetIsStarted() && !ZQV::Scene::HasSession() ? current->GetAppId() : "";
  }
  return HasStatus(int(GameStatus::GameStart)) && rt::SceneObject::Find("/Canvas/Turns") ? "pairs" : "";
}

void Monkey::Watch() {
  if (_wasExiting && !IsExiting()) {
    KeepCounts();
    _opened.clear();
  }
  _wasExiting = IsExiting();
  const std::string running = FindRunning();
  if (running == _running) {
    if (!running.empty() && rt::Time::GetRealTime() > std::max(_lastCount, _roomSince) + kSaveInterval) KeepCounts();
    return;
  }
  _running = running;
  if (!running.empty()) OnEntered(running);
}

void Monkey::OnEntered(const std::string& game) {
  Ledger::Count& count = _ledger.counts[IndexOf(game)];
  const int found = Is2D(game) ? GetPreferences(game)->GetInt("count", 0) : GetRegion(game)->GetValue<int>("count");
  EXPECT_TRUE(found >= count.kept && found <= count.written)
      << "the save of " << game << " has " << found << " in place of " << count.kept << " to " << count.written;
  count.written = found;
  if (!Is2D(game)) _opened.insert(game);
  if (_seen.insert(game).second) _level = nullptr;
  if (game == "kitchen") {
    LetGo();
    Pass(4);
    if (_running != game) return;
    if (_ledger.kitchen[0]) EXPECT_EQ(DescribeToys(), _ledger.kitchen);
    EXPECT_EQ(Toys::GetEntities().size(), kToys) << DescribeToys();
    _ledger.kitchen[0] = '\0';
  }
  CountUp();
}

void Monkey::CountUp() {
  if (_running.empty()) return;
  Ledger::Count& count = _ledger.counts[IndexOf(_running)];
  ++count.written;
  if (Is2D(_running)) {
    GetPreferences(_running)->SetInt("count", count.written);
    if (GetPreferences(_running)->Save()) count.kept = count.written;
  } else {
    GetRegion(_running)->SetValue("count", count.written);
  }
  _lastCount = rt::Time::GetRealTime();
}

// All that was written so far has to last.
void Monkey::KeepCounts() {
  if (Disk::IsFull()) return;
  for (const std::string& game : _opened) {
    Ledger::Count& count = _ledger.counts[IndexOf(game)];
    count.kept = count.written;
  }
}

void Monkey::CheckLog() {
  auto isKnown = [this](const std::string& line) {
    auto has = [&](const std::string& part) { return line.find(part) != line.npos; };
    return has("debug-console") ||                         // the app looks for it, and it is not installed here
           has("父实体拒绝了本次RemoveFromParent操作") ||  // a blender at work lets nothing go
           has("解压标签文件已移除") ||                    // an installation is complete
           has("_resourceManagers is null") ||             // a game was left before it had loaded anything
           has("A scene switch is already under way") ||   // two fingers on two doors
           // What the app knows of the games may come from an earlier process, with the address of that one's server.
           (has("down url error") && !has(_stage.GetServer().GetUrl("/")));
  };
  for (const rt::LogCapture::Entry& entry : _log.GetEntries())
    if ((entry.type == rt::LogType::Exception || entry.type == rt::LogType::Error) && !isKnown(entry.text)) {
      if (_wasWell)
        ADD_FAILURE() << _ledger.doing << ": " << entry.text << "\n" << entry.trace;
      else if (std::getenv("KESTRUM_LAUNCHES"))
        fmt::print("unwell: {}\n", entry.text);
    }
  _wasWell = _isOnline && !Disk::IsFull();
}

void Monkey::CheckLevel() {
  const Level now;
  if (std::getenv("KESTRUM_LAUNCHES")) fmt::print("launch {}: {}\n", _launches, now.ToString());
  // An exit that comes before the game has begun leaves the services as they are, for the next start.
  if (_launches < 10 || AppStartupSystem::IsPlaying()) return;
  if (!_level) _level = std::make_unique<Level>(now);
  EXPECT_TRUE(now.IsAt(*_level, _framesPerDrawing > 0)) << "from " << _level->ToString() << " to " << now.ToString();
}

}  // namespace test
