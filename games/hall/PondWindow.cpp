/*
 * Shows the way to the pond game. The window switches between button and progress bar, and the
 * mediator reacts to the button: it launches the game at once if it is playable, or else downloads
 * it and launches it when that is done. InitFinder has to run before the mediator's OnInitData,
 * which already uses the button.
 */
#include "games/hall/PondWindow.h"

#include "app-3d/hotfix-core/AppCore.h"
#include "app-3d/hotfix-core/mvc/MvcUtil.h"
#include "engine/core/Describe.h"
#include "engine/ui/RectTransform.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"
#include "sub-apps/sub-app-system/super-download/SubAppSuperDownloadMan.h"

namespace Hotfix_hall {

using namespace Hotfix::Core;
using namespace ::Kestrum::Nimbo::SubAppSys;
using namespace ::Kestrum::Nimbo::SubAppSys::SuperDownload;

// The check, the download and the launch all use this one id, so they can't come to mean different
// games.
static constexpr const char* kPond = "pond";

void PondWindow::InitFinder() {
  go = FindWidget<rt::Button>(transform, "Go");
  _title = FindWidget<rt::Text>(transform, "Title");
  _progress = FindObject("Progress", transform);
  _bar = transform->Find("Progress/Bar");
}
void PondWindow::InitMediator() { MvcUtil::InitViewMediator(this, rt::New<PondMediator>(this)); }

void PondWindow::ShowButton() {
  go->GetSceneObject()->SetActive(true);
  _progress->SetActive(false);
}
void PondWindow::ShowProgress(float progress) {
  go->GetSceneObject()->SetActive(false);
  _progress->SetActive(true);
  // The bar has round ends, so it never is shorter than it is high.
  float room = _progress->GetTransform()->AsRect()->GetSize().x - 10;
  // The width runs from 34 at progress 0 to the full room at 1. With a track 434 wide, room is
  // 424, and a quarter of the way gives 34 + 0.25 * 390 = 131.5.
  _bar->AsRect()->SetSize(rt::Axis::Horizontal, rt::Lerp(34, room, progress));
}
void PondWindow::ShowFailure() {
  ShowButton();
  _title->SetText(AppCore::GetText("8"));
}

PondMediator::PondMediator(const rt::Ref<PondWindow>& window) : ViewMediator("Pond", window), _window(window) {}

void PondMediator::OnInitData() { _window->go->onClick->AddListener({rt::WeakRef(this), &PondMediator::OnGo}); }

void PondMediator::OnGo() {
  if (SubAppMan::GetData(kPond, true)->CheckPlayable(CheckAccuracy::Medium, SegmentsDownloadPolicy::None))
    return SubAppSystem::Launch(kPond);
  // Hides the button too, so no second download can be started by a press while this one runs.
  _window->ShowProgress(0);
  auto options = DownloadOptions::ForSubApp(kPond, false, SubAppDownloadMode::Manual);
  Entry entry = SubAppSuperDownloadMan::GetCurrent()->AddDownload(options, false);
  entry->SetCancellationToken(GetToken())
      ->SetCallbackProgress({this, &PondMediator::OnProgress})
      ->SetCallbackDone({this, &PondMediator::OnInstalled});
}

void PondMediator::OnProgress(Entry entry) { _window->ShowProgress(entry->GetProgress()); }

void PondMediator::OnInstalled(Entry entry) {
  // Any exception ends here with the button shown again, so the launch below follows only a
  // download that ended without one.
  if (entry->GetException()) return _window->ShowFailure();
  _window->ShowProgress(1);
  SubAppSystem::Launch(kPond);
}

}  // namespace Hotfix_hall

RT_CLASS(Hotfix_hall::HudWindow, RT_BASES(Hotfix::Core::WindowView));
RT_CLASS(Hotfix_hall::PondWindow, RT_BASES(Hotfix::Core::WindowView));
RT_CLASS(Hotfix_hall::PondMediator, RT_BASES(Hotfix::Core::ViewMediator));
