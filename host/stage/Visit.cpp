#include "host/stage/Visit.h"

#include <algorithm>

#include "engine/core/Exception.h"
#include "engine/device/InputFeed.h"
#include "engine/files/Directory.h"
#include "engine/files/Path.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/scene/SceneObject.h"
#include "engine/tasks/Time.h"
#include "engine/ui/RectTransform.h"
#include "foundation/union/natives/GameStatus.h"

namespace host {

using Kestrum::Zaziv::Natives::GameStatus;

namespace {

constexpr double kPatience = 60;

rt::Vector2 FindOnScreen(const rt::SceneObject& object) {
  const rt::Ref<rt::Transform>& transform = object.GetTransform();
  // Windows lie over everything, and their place is one on the screen.
  if (rt::RectTransform* rect = transform->AsRect())
    return rect->TransformPoint({rect->GetRect().Center().x, rect->GetRect().Center().y, 0}).XY();
  auto collider = object.GetComponent<rt::Collider>();
  rt::Vector3 middle = collider ? collider->GetBounds().center : transform->GetPosition();
  return rt::Camera::GetMain()->WorldToScreenPoint(middle).XY();
}

}  // namespace

void Visit::Run() {
  _stage.LoadGame("hall");
  WaitForStatus(int(GameStatus::GameStart));
  WaitForObject("/UI_Root/Container/HUDLayer/UI_Hud");
  Pass(1);
  _onScene("hall");
  Touch("/Friends/Bunny");
  Pass(0.3);
  _onScene("friend");
  Pass(2.5);
  Touch("/House/Door");
  WaitForObject("/UI_Root/Container/WindowLayer/UI_Win_Door/Go");
  Pass(0.5);
  _onScene("door");
  Touch("/UI_Root/Container/WindowLayer/UI_Win_Door/Go");
  WaitForObject("/UI_Root/Container/WindowLayer/UI_Win_Door/Progress");
  WaitFor("half of the installation", [] {
    auto bar = rt::SceneObject::Find("/UI_Root/Container/WindowLayer/UI_Win_Door/Progress/Bar");
    return !bar || bar->GetTransform()->AsRect()->GetSize().x > 150;
  });
  _onScene("installation");
  WaitForObject("/Frog");
  WaitForObject("/UI_Root/Container/HUDLayer/UI_Hud/Home");
  Pass(1);
  _onScene("pond");
  Touch("/Leaves/Leaf");
  Pass(1.1);
  _onScene("frog");
  Pass(1);
  PressBackKey();
  WaitForObject("/Friends/Bunny");
  WaitForObject("/UI_Root/Container/HUDLayer/UI_Hud");
  Pass(1);
  _onScene("home");
  _stage.ExitGame();
  WaitForStatus(int(GameStatus::ExitSuccess));
  WaitFor("the end of the exit",
          [&] { return std::ranges::count(_stage.GetHost().GetMilestones(), "50.900.9999 ExitGame.Over!") > 0; });
  if (rt::Directory::Exists(rt::Path::Combine(_stage.GetInstalledGames(), "pairs"))) RunPairs();
}

void Visit::RunPairs() {
  Pass(1.1);  // no second tap
  _stage.LoadGame("pairs");
  WaitForObject("/Card");
  Pass(1.5);
  _onScene("pairs");
  Touch("/Card");
  Pass(0.6);
  _onScene("card");
  PressBackKey();
  WaitFor("the exit of the card game", [&] { return _stage.HasExited(); });
}

void Visit::PressBackKey() {
  rt::InputFeed::KeyDown(rt::KeyCode::Escape);
  Pass(0.1);
  rt::InputFeed::KeyUp(rt::KeyCode::Escape);
}

void Visit::Pass(double seconds) {
  for (double end = rt::Time::GetRealTime() + seconds; rt::Time::GetRealTime() < end;) _runFrame();
}

void Visit::WaitFor(const std::string& what, const std::function<bool()>& condition) {
  for (double end = rt::Time::GetRealTime() + kPatience; !condition(); _runFrame()) {
    if (rt::Time::GetRealTime() > end) throw rt::TimeoutException("The visit waits in vain for " + what);
  }
}
void Visit::WaitForObject(const std::string& path) {
  WaitFor(path, [&] { return bool(rt::SceneObject::Find(path)); });
}
void Visit::WaitForStatus(int status) {
  WaitFor("the status " + std::to_string(status),
          [&] { return std::ranges::count(_stage.GetHost().GetStatuses(), std::to_string(status)) > 0; });
}

void Visit::Touch(const std::string& path) {
  rt::InputFeed::TouchDown(0, FindOnScreen(*rt::SceneObject::Find(path)));
  Pass(0.05);
  rt::InputFeed::TouchUp(0);
  _runFrame();
}

}  // namespace host
