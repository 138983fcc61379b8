#pragma once
#include "app-3d/hotfix-core/mvc/WindowView.h"
#include "engine/ui/Button.h"
#include "engine/ui/Text.h"

namespace Hotfix_hall {

// What to do here, in the device's language.
class HudWindow : public Hotfix::Core::WindowView {
  RT_OBJECT(HudWindow)
};

// Behind the door of the house. The hall has a name for it in every language, and a picture.
constexpr const char* kPond = "pond";

// What a child reads for a game: for all but the pond, its id.
std::string GetTitle(const std::string& game);

// The 2D games. The host app installs them, and loads them in place of this app.
std::vector<std::string> GetHostGames();

// The way to a game, whose id it is shown with: installs that game first if need be, and tells how far that is.
class DoorWindow : public Hotfix::Core::WindowView {
  RT_OBJECT(DoorWindow)
  void InitFinder() override;
  void InitMediator() override;

  std::string GetGame() const { return data.at(0).Get<std::string>(); }
  void ShowGame();
  void ShowButton();
  void ShowProgress(float progress);
  void ShowFailure();

  rt::Ref<rt::Button> go;

 private:
  rt::Ref<rt::SceneObject> _progress;
  rt::Ref<rt::Transform> _bar;
  rt::Ref<rt::Text> _title;
};

}  // namespace Hotfix_hall
