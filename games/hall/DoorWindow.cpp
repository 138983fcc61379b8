/*
 * Runs the window in front of a game. The window owns the widgets and switches them between
 * button, progress bar and failure text, while its mediator decides what a press on the button
 * leads to. The game's id arrives as the window's first argument, and both read it through
 * GetGame. A press goes one of three ways: a host game is routed to the host app, a playable
 * sub-app is launched, and any other is downloaded first, with callbacks for progress and for the
 * end. InitFinder has to fill the widget fields before a Show method uses them.
 */
#include "games/hall/DoorWindow.h"

#include "app-3d/hotfix-core/AppCore.h"
#include "app-3d/hotfix-core/mvc/MvcUtil.h"
#include "app-3d/hotfix-core/mvc/ViewMediator.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/UIImage.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/ksjson/KSJsonObject.h"
#include "services/zqv/request/Request.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"
#include "sub-apps/sub-app-system/super-download/IDownloadEntry.h"
#include "sub-apps/sub-app-system/super-download/SubAppSuperDownloadMan.h"

namespace Hotfix_hall {

using namespace Hotfix::Core;
using namespace ::Kestrum::Nimbo::SubAppSys;
using namespace ::Kestrum::Nimbo::SubAppSys::SuperDownload;

// Ids in the table get a translated text, as "kitchen" gets the text with key 9. Others get a
// capital first letter, so "farm" becomes "Farm". The id must not be empty, since substr(1) throws
// on an empty string.
std::string GetTitle(const std::string& game) {
  constexpr std::pair<std::string_view, const char*> kNamed[] = {
      {kPond, "5"}, {"kitchen", "9"}, {"pairs", "10"}, {"stars", "11"}, {"story", "12"}, {"workshop", "13"}};
  for (const auto& [id, key] : kNamed)
    if (id == game) return AppCore::GetText(key);
  return rt::ToUpper(game.substr(0, 1)) + game.substr(1);
}

// Missing parameters and a missing "HostGames" entry both give an empty list, so callers can
// search or loop without a check of their own.
std::vector<std::string> GetHostGames() {
  const auto& parameters = ::Kestrum::Zaziv::Core3D::AppCfg3D::Default->Params;
  const auto members = parameters ? parameters->AsDictionary() : nullptr;
  return members && members->contains("HostGames") ? members->at("HostGames")->AsArray<std::string>()
                                                   : std::vector<std::string>();
}

class DoorMediator : public ViewMediator {
  RT_OBJECT(DoorMediator)
  explicit DoorMediator(const rt::Ref<DoorWindow>& window) : ViewMediator("Door", window), _window(window) {}

  void OnInitData() override {
    _window->ShowGame();
    _window->go->onClick->AddListener({rt::WeakRef(this), &DoorMediator::OnGo});
  }

 private:
  using Entry = rt::Ref<IDownloadEntry>;

  std::vector<std::string> ListenNotices() override { return {}; }
  void HandleNotices(const std::string&, const Args&) override {}
  void OnGo() {
    const std::string game = _window->GetGame();
    // Host games come first, as they are opened by a route and never reach the sub-app calls
    // below. The id is put into the JSON as it is, so it must hold no quotes or backslashes:
    // "chess" gives {"ident":"chess"}.
    if (std::ranges::count(GetHostGames(), game) > 0)
      return ZQV::Request::Route("kestrum://game/openGame", {{"params", R"({"ident":")" + game + R"("})"}});
    if (SubAppMan::GetData(game, true)->CheckPlayable(CheckAccuracy::Medium, SegmentsDownloadPolicy::None))
      return SubAppSystem::Launch(game);
    // This also hides the button, so a second press can't add the same download again while this
    // one runs.
    _window->ShowProgress(0);
    auto options = DownloadOptions::ForSubApp(game, false, SubAppDownloadMode::Manual);
    Entry entry = SubAppSuperDownloadMan::GetCurrent()->AddDownload(options, false);
    entry->SetCancellationToken(GetToken())
        ->SetCallbackProgress({this, &DoorMediator::OnProgress})
        ->SetCallbackDone({this, &DoorMediator::OnInstalled});
  }

  void OnProgress(Entry entry) { _window->ShowProgress(entry->GetProgress()); }

  void OnInstalled(Entry entry) {
    if (GetToken().IsCancelled()) return;  // the window has been closed
    // What could not be updated, as without a net, is played as it is.
    const std::string game = _window->GetGame();
    if (entry->GetException() &&
        !SubAppMan::GetData(game, true)->CheckIsInstalled(CheckAccuracy::Medium, SegmentsDownloadPolicy::None)) {
      rt::LogWarning("The door to " + game + " stays closed: " + rt::MessageOf(entry->GetException()));
      return _window->ShowFailure();
    }
    _window->ShowProgress(1);
    SubAppSystem::Launch(game);
  }

  const rt::Ref<DoorWindow> _window;
};
RT_CLASS(DoorMediator, RT_BASES(ViewMediator));

void DoorWindow::InitFinder() {
  go = FindWidget<rt::Button>(transform, "Go");
  _title = FindWidget<rt::Text>(transform, "Title");
  _progress = FindObject("Progress", transform);
  _bar = transform->Find("Progress/Bar");
}
void DoorWindow::InitMediator() { MvcUtil::InitViewMediator(this, rt::New<DoorMediator>(this)); }

// Needs the widgets and the window's data. A game without a picture keeps the emblem, because the
// early return leaves both objects as they are.
void DoorWindow::ShowGame() {
  _title->SetText(GetTitle(GetGame()));
  const std::string picture = "pictures/" + GetGame() + ".png";
  if (!AppCore::GetRes()->HasAsset<rt::Sprite>(picture)) return;
  auto image = FindWidget<rt::UIImage>(transform, "Picture");
  image->SetSprite(AppCore::GetRes()->Load<rt::Sprite>(picture)->GetResult<rt::Sprite>());
  image->GetSceneObject()->SetActive(true);
  FindObject("Emblem", transform)->SetActive(false);
}
void DoorWindow::ShowButton() {
  go->GetSceneObject()->SetActive(true);
  _progress->SetActive(false);
}
void DoorWindow::ShowProgress(float progress) {
  _title->SetText(GetTitle(GetGame()));  // there may have been a failure
  go->GetSceneObject()->SetActive(false);
  _progress->SetActive(true);
  // The bar has round ends, so it never is shorter than it is high.
  float room = _progress->GetTransform()->AsRect()->GetSize().x - 10;
  // Progress 0 gives a width of 34 and progress 1 the full room. With a track 534 wide, room is
  // 524, and half way the bar is 34 + 0.5 * 490 = 279 wide.
  _bar->AsRect()->SetSize(rt::Axis::Horizontal, rt::Lerp(34, room, progress));
}
// The button comes back so that the child can try again. The failure text takes the place of the
// title until ShowProgress sets the title anew.
void DoorWindow::ShowFailure() {
  ShowButton();
  _title->SetText(AppCore::GetText("8"));
}

RT_CLASS(HudWindow, RT_BASES(Hotfix::Core::WindowView));
RT_CLASS(DoorWindow, RT_BASES(Hotfix::Core::WindowView));

}  // namespace Hotfix_hall
