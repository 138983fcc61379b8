#include "games-2d/sub-app-layer/world/WorldPanelTest.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/scene/content/Authored.h"
#include "engine/scene/content/Copy.h"
#include "foundation/ksjson/KSJson.h"
#include "services-2d/app-data/LoadGameData.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/event-listener/CustomEventListener.h"
#include "services-2d/log/LogManager.h"

namespace Kestrum::Modules::SubAppSys::World {

RT_CLASS(WorldButtonTest, RT_BASES(rt::Behaviour), RT_FIELD(TitleText), RT_METHOD(OnButtonClick));
RT_CLASS(WorldPanelTest, RT_BASES(rt::Behaviour), RT_FIELD(ButtonSceneObject), RT_FIELD(Infos).With(rt::NotSerialized),
         RT_METHOD(OnButtonCopys));

using EventListener::CustomEventListener;
using EventListener::EventCategory;
using Files = App::SubAppManageUtil;
using rt::Path::Combine;

// ---- A button

void WorldButtonTest::SetInfo(const std::string& info) {
  _info = info;
  const auto record = Brio::KSJson::Deserialize(info);
  const auto members = record ? record->AsDictionary() : nullptr;
  title = members && members->contains("ident") ? members->at("ident")->AsString().value_or("") : "";
}

void WorldButtonTest::UpdateUI() {
  if (TitleText) TitleText->SetText(title);
}

void WorldButtonTest::OnButtonClick() {
  const rt::OrderedMap<std::string, std::string> message{{"params", _info}};
  CustomEventListener::DispatchEvent(EventCategory::CommonAction, "LoadGame", Brio::KSJson::Serialize(message));
}

// ---- The panel

std::string WorldPanelTest::GetGamePath() { return Combine(rt::AppFolders::GetPersistentData(), "Worlds", "Games"); }
std::string WorldPanelTest::GetGameDataPath() {
  return Combine(rt::AppFolders::GetPersistentData(), "Worlds", "GameDatas");
}

std::vector<std::string> WorldPanelTest::GetInfo() {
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
      const std::string modules = graftType.starts_with("GRAFT_DLM") ? Combine(GetGamePath(), "GRAFT_DLM", age) : games;
      for (const std::string id : {"Common", "Cards"}) data->pkgPaths.push_back({id, Combine(modules, id), ""});
    }
    infos.push_back(Brio::KSJson::Serialize(data));
  }
  return infos;
}

void WorldPanelTest::InitUi() {
  rt::Log("-----WorldPanelTest-----");
  Infos = GetInfo();
  for (const std::string& info : Infos) CreateButton(info);
}

void WorldPanelTest::CreateButton(const std::string& info) {
  const auto button = rt::Copy(ButtonSceneObject, ButtonSceneObject->GetTransform()->GetParent());
  button->GetComponent<WorldButtonTest>()->SetInfo(info);
  button->SetActive(true);
}

void WorldPanelTest::CopyToWorld() {
  CopyFiles("Worlds/GameDatas", GetGameDataPath(), "Worlds/GameDatas/");
  CopyFiles("Worlds/Games", GetGamePath(), "Worlds/Games/");
}

void WorldPanelTest::CopyFiles(const std::string& srcPath, const std::string& destPath, const std::string& prefix) {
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

}  // namespace Kestrum::Modules::SubAppSys::World
