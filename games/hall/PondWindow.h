#pragma once
#include "app-3d/hotfix-core/mvc/ViewMediator.h"
#include "app-3d/hotfix-core/mvc/WindowView.h"
#include "engine/ui/Button.h"
#include "engine/ui/Text.h"
#include "sub-apps/sub-app-system/super-download/IDownloadEntry.h"

namespace Hotfix_hall {

// What to do here, in the device's language.
class HudWindow : public Hotfix::Core::WindowView {
  RT_OBJECT(HudWindow)
};

// The way to the pond: installs that game first if need be, and tells how far that is.
class PondWindow : public Hotfix::Core::WindowView {
  RT_OBJECT(PondWindow)
  void InitFinder() override;
  void InitMediator() override;

  void ShowButton();
  void ShowProgress(float progress);
  void ShowFailure();

  rt::Ref<rt::Button> go;

 private:
  rt::Ref<rt::SceneObject> _progress;
  rt::Ref<rt::Transform> _bar;
  rt::Ref<rt::Text> _title;
};

class PondMediator : public Hotfix::Core::ViewMediator {
  RT_OBJECT(PondMediator)
  explicit PondMediator(const rt::Ref<PondWindow>& window);
  void OnInitData() override;

 protected:
  std::vector<std::string> ListenNotices() override { return {}; }
  void HandleNotices(const std::string&, const Hotfix::Core::Args&) override {}

 private:
  using Entry = rt::Ref<::Kestrum::Nimbo::SubAppSys::SuperDownload::IDownloadEntry>;
  void OnGo();
  void OnProgress(Entry entry);
  void OnInstalled(Entry entry);

  const rt::Ref<PondWindow> _window;
};

}  // namespace Hotfix_hall
