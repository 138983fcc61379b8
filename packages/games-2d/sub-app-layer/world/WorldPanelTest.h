#pragma once
#include "engine/scene/Behaviour.h"
#include "engine/ui/Text.h"

// A panel on which developers launch 2D games without a host. Its games lie in folders of the persistent data, to which
// it can copy those that the application package brings.
namespace Kestrum::Modules::SubAppSys::World {

// A button that sends a launch, as the parameters of the host's "LoadGame", to "CommonAction" on the bus.
class WorldButtonTest : public rt::Behaviour {
  RT_OBJECT(WorldButtonTest)
  void SetInfo(const std::string& info);
  void UpdateUI();
  void OnButtonClick();

  rt::Ref<rt::Text> TitleText;

 protected:
  void OnEnabled() override { UpdateUI(); }

 private:
  std::string _info;
  std::string title;
};

class WorldPanelTest : public rt::Behaviour {
  RT_OBJECT(WorldPanelTest)
  static std::string GetGamePath();
  static std::string GetGameDataPath();
  // Returns the launches that the panel offers, as JSON texts.
  static std::vector<std::string> GetInfo();

  // Makes a button for each launch.
  void InitUi();
  void CreateButton(const std::string& info);
  void OnButtonCopys() { CopyToWorld(); }
  static void CopyToWorld();
  // Copies the files of a folder in the package. `prefix` is what their names there begin with. A file that cannot be
  // copied is passed over.
  static void CopyFiles(const std::string& srcPath, const std::string& destPath, const std::string& prefix);

  rt::Ref<rt::SceneObject> ButtonSceneObject;  // the first button, which is never shown
  std::vector<std::string> Infos;

 protected:
  void OnStarted() override { InitUi(); }
};

}  // namespace Kestrum::Modules::SubAppSys::World
