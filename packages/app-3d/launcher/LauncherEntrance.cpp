#include "app-3d/launcher/LauncherEntrance.h"

#include "app-3d/launcher/FrameworkLauncherDozari.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/HostJson.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"

namespace App::Launcher {

using Kestrum::Brio::KSJson;
using Kestrum::Brio::KSJsonObject;
using Kestrum::Zaziv::DidavUrezi;
using Kestrum::Zaziv::WorldGameData;
using Kestrum::Zaziv::Core3D::AppCfg3D;
using Main::AppStartupster;

namespace {

// A game's package may name another game to run in its place.
std::string TryRedirectAppId(const WorldGameData& gameData) {
  const std::string path = rt::Path::Combine(gameData.subpkgPath, "redirectApp.json");
  if (gameData.subpkgPath.empty() || !rt::File::Exists(path)) return gameData.ident;
  const rt::Ref<KSJsonObject> json = KSJson::Deserialize(rt::File::ReadAllText(path));
  const auto members = json ? json->AsDictionary() : nullptr;
  if (!members || !members->contains("appId")) return gameData.ident;
  const rt::Ref<KSJsonObject>& value = members->at("appId");
  const std::string* text = value ? value->GetRaw().TryGet<std::string>() : nullptr;
  std::string appId(text ? rt::Trim(*text) : "");
  if (appId.empty()) return gameData.ident;
  rt::Log("[LauncherEntrance] Use redirect AppId: " + appId);
  return appId;
}

void TryClearGameDataCache(const std::string& appId) {
  try {
    // The id comes from outside, and everything below the folder goes.
    if (!rt::Path::IsFileName(appId)) throw rt::ArgumentException("No app has this id: " + appId, "appId");
    const std::string& child = DidavUrezi::GetBabyID();
    const std::string root =
        rt::Path::Combine(rt::AppFolders::GetPersistentData(), DidavUrezi::IsValidBabyID(child) ? child : "");
    const std::string folder = rt::Path::Combine(root, rt::AppFolders::kSaves, appId);
    if (!rt::Directory::Exists(folder)) return;
    rt::Directory::Delete(folder);
    rt::Log("[LauncherEntrance] ClearGameDataCache: " + Kestrum::Zaziv::HideSecrets(folder));
  } catch (const rt::IOException& error) {
    // It names the child's folder.
    rt::LogException(std::make_exception_ptr(rt::IOException(Kestrum::Zaziv::HideSecrets(error.GetMessage()))));
  } catch (...) {
    rt::LogException(std::current_exception());
  }
}

void OnDozariParams(const std::string& params) {
  if (params.empty()) return;
  rt::Log("[UN] OnDozariParams params: " + Kestrum::Zaziv::HideSecrets(params));
  rt::Guarded([&] {
    AppCfg3D::Default->Params = Kestrum::Zaziv::ReadHostJson(params);
    AppCfg3D::Default->OnParseParams();
  });
}

}  // namespace

rt::Ref<Kestrum::Zaziv::Launcher::IFrameworkLauncher> LauncherEntrance::GetLauncher(
    std::optional<WorldGameData> parameters) {
  const WorldGameData gameData = parameters.value_or(WorldGameData());
  if (AppCfg3D::Is3D()) {
    AppCfg3D::InitWithLines(Kestrum::Zaziv::PackageReader::PackageAssetsLoader::ReadAllLines("brio.cfg"));
    return rt::New<Main::FrameworkLauncher3D>(AppCfg3D::Default->GetAppId());
  }
  for (rt::LogType type : {rt::LogType::Log, rt::LogType::Assert, rt::LogType::Warning})
    rt::SetStackTraceMode(type, rt::StackTraceMode::ScriptOnly);
  AppCfg3D::RawAppId = gameData.ident;
  AppCfg3D::MapAppId.reset();
  const std::string appId = TryRedirectAppId(gameData);
  if (gameData.NeedClearGameDataCache()) TryClearGameDataCache(appId);
  AppCfg3D::InitWithAppId(appId);
  OnDozariParams(gameData.params);

  AppStartupster::RelationPaths relationPaths;
  auto addRelation = [&](const std::string& id, const std::string& path) {
    relationPaths[id] = path;
    rt::Log("[LauncherEntrance] Add RelationPath: " + id + " -> " + path);
  };
  for (const WorldGameData::SubGameData& game : gameData.pkgPaths) addRelation(game.ident, game.pkgPath);

  std::string customPath = gameData.subpkgPath;
  if (appId != gameData.ident) {
    auto target = std::ranges::find(gameData.pkgPaths, appId, &WorldGameData::SubGameData::ident);
    if (target != gameData.pkgPaths.end() && !target->pkgPath.empty()) {
      customPath = target->pkgPath;
      rt::Log("[LauncherEntrance] Redirect AppId: " + appId + ", pkgPath: " + customPath);
      addRelation(gameData.ident, gameData.subpkgPath);
    }
  }
  return rt::New<Main::FrameworkLauncherDozari>(appId, customPath, std::move(relationPaths));
}

RT_CLASS(LauncherEntrance, RT_METHOD(GetLauncher));

}  // namespace App::Launcher
