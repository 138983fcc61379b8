#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/Authored.h"
#include "engine/scene/content/Copy.h"
#include "engine/ui/Text.h"
#include "foundation/ksjson/KSJson.h"
#include "services-2d/app-data/LoadGameData.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/event-listener/CustomEventListener.h"
#include "services-2d/log/LogManager.h"

// A panel on which developers launch 2D games without a host. Its games lie in folders of the persistent data, to which
// it can copy those that the application package brings.
namespace Kestrum::Modules::SubAppSys::World {

using EventListener::CustomEventListener;
using EventListener::EventCategory;
using Files = App::SubAppManageUtil;
using rt::Path::Combine;

// A button that sends a launch, as the parameters of the host's "LoadGame", to "CommonAction" on the bus.
class WorldButtonTest : public rt::Behaviour {
  RT_OBJECT(WorldButtonTest)
  void SetInfo(const std::string& info) {
    _info = info;
    const auto record = Brio::KSJson::Deserialize(info);
    const auto members = record ? record->AsDictionary() : nullptr;
    title = members && members->contains("ident") ? members->at("ident")->AsString().value_or("") : "";
  }

  void UpdateUI() {
    if (TitleText) TitleText->SetText(title);
  }

  void OnButtonClick() {
    const rt::OrderedMap<std::string, std::string> message{{"params", _info}};
    CustomEventListener::DispatchEvent(EventCategory::CommonAction, "LoadGame", Brio::KSJson::Serialize(message));
  }

  rt::Ref<rt::Text> TitleText;

 private:
  void OnEnabled() override { UpdateUI(); }

  std::string _info;
  std::string title;
};
RT_CLASS(WorldButtonTest, RT_BASES(rt::Behaviour), RT_FIELD(TitleText), RT_METHOD(OnButtonClick));

class WorldPanelTest : public rt::Behaviour {
  RT_OBJECT(WorldPanelTest)
  static std::string GetGamePath() { return Combine(rt::AppFolders::GetPersistentData(), "Worlds", "Games"); }
  static std::string GetGameDataPath() { return Combine(rt::AppFolders::GetPersistentData(), "Worlds", "GameDatas"); }

  // Returns the launches that the panel offers, as JSON texts.
  static std::vector<std::string> GetInfo() {
    struct Launch {
      const char *id, *title, *graftType;
      bool hasModules = false;   // brings the folders of its modules
      bool hasCommon = false;    // reads "Common" from a folder of its own
      bool hasGameData = false;  // installs its sub-apps below a data root
    };
    static constexpr Launch kLaunches[] = {
        {"Pairs", "配对", ""},
        {"Shapes", "形状", "", false, false, true},
        {"Farm", "农场", "GRAFT_VYR", false, true},
        {"Garden", "花园", "GRAFT_VYR", true, true},
        {"Kitchen", "厨房", "GRAFT_PXT"},
        {"Letters", "字母", "GRAFT_DLM", true},
        {"Numbers", "数字", "GRAFT_DLM_TEST", true},
        {"Colors", "颜色", "GRAFT_DLM_TEST_OLD", true, false, true},
    };
    std::vector<std::string> infos;
    for (const Launch& launch : kLaunches) {
      const auto data = rt::New<App::LoadGameData>();
      const std::string graftType = launch.graftType, games = Combine(GetGamePath(), graftType);
      data->ident = launch.id;
      data->title = launch.title;
      data->subpkgPath = Combine(games, launch.id);
      data->language = "zh";
      data->endReward = "1";
      data->packageType = graftType.empty() ? "1" : "2";
      data->graftType = graftType;
      if (launch.hasCommon) data->basepkgPath = Combine(games, "Common");
      if (launch.hasGameData) data->gameDataPath = Combine(GetGameDataPath(), launch.id);
      if (launch.hasModules) {
        const std::string age = graftType == "GRAFT_DLM_TEST_OLD" ? "old" : "new";
        const std::string modules =
            graftType.starts_with("GRAFT_DLM") ? Combine(GetGamePath(), "GRAFT_DLM", age) : games;
        for (const std::string id : {"Common", "Cards"}) data->pkgPaths.push_back({id, Combine(modules, id), ""});
      }
      infos.push_back(Brio::KSJson::Serialize(data));
    }
    return infos;
  }

  // Makes a button for each launch.
  void InitUi() {
    rt::Log("-----WorldPanelTest-----");
    Infos = GetInfo();
    for (const std::string& info : Infos) CreateButton(info);
  }

  void CreateButton(const std::string& info) {
    const auto button = rt::Copy(ButtonSceneObject, ButtonSceneObject->GetTransform()->GetParent());
    button->GetComponent<WorldButtonTest>()->SetInfo(info);
    button->SetActive(true);
  }

  void OnButtonCopys() { CopyToWorld(); }

  static void CopyToWorld() {
    CopyFiles("Worlds/GameDatas", GetGameDataPath(), "Worlds/GameDatas/");
    CopyFiles("Worlds/Games", GetGamePath(), "Worlds/Games/");
  }

  // Copies the files of a folder in the package. `prefix` is what their names there begin with. A file that cannot be
  // copied is passed over.
  static void CopyFiles(const std::string& srcPath, const std::string& destPath, const std::string& prefix) {
    Log::LogManager::GetLogger<WorldPanelTest>()->Info("srcPath:" + srcPath + ", destPath:" + destPath);
    if (!Files::DirectoryExists(srcPath, true)) return;
    rt::Directory::Create(destPath);
    for (const std::string& file : Files::GetFiles(srcPath, true, "*", Files::Search::AllBelow)) {
      try {
        const std::string target = Combine(destPath, file.starts_with(prefix) ? file.substr(prefix.size()) : file);
        rt::Directory::Create(rt::Path::GetDirectoryName(target));
        rt::File::WriteAllBytes(target, Files::ReadAllBytes(file, true));
      } catch (const rt::Exception&) {
        // The others are worth having without it.
      }
    }
  }

  rt::Ref<rt::SceneObject> ButtonSceneObject;  // the first button, which is never shown
  std::vector<std::string> Infos;

 private:
  void OnStarted() override { InitUi(); }
};
RT_CLASS(WorldPanelTest, RT_BASES(rt::Behaviour), RT_FIELD(ButtonSceneObject), RT_FIELD(Infos).With(rt::NotSerialized),
         RT_METHOD(OnButtonCopys));

}  // namespace Kestrum::Modules::SubAppSys::World
