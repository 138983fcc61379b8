/*
 * Turns a folder with entries into a sub-app that SubAppSystem can launch. The bundle loader finds
 * the folder by id or takes it as given, reads the entries through ReadFolder and adds the
 * version. The developer loader steps in for "__dev__" and builds the sub-app from the project's
 * Config folder. Two switches, noSceneSwitching and Global::isBundle, are static and outlast a
 * single load.
 */
#include "games-2d/launch-2d/SubAppLoaders.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "foundation/ksjson/KSJson.h"
#include "games-2d/framework/Global.h"
#include "games-2d/launch-2d/LaunchProcedures.h"
#include "services-2d/app-data/AppConfig.h"
#include "services-2d/app-data/BuildInModulesCtrl.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/app-data/VersionCache.h"
#include "services-2d/log/LogManager.h"
#include "services-2d/sub-app-launch/SubAppSystem.h"

namespace Kestrum::Framework::Launcher {

RT_CLASS(BundleSubAppLoader, RT_BASES(SubAppSys::ISubAppLoader));
RT_CLASS(DevModeSubAppLoader, RT_BASES(BundleSubAppLoader));

using Files = ::Kestrum::App::SubAppManageUtil;
using SubAppSys::SubAppLaunchArgs;
using SubAppSys::SubAppVersionInfo;

namespace {

// Relative to the current directory, so it is found only when the process runs in the project's
// root.
constexpr const char* kConfigFolder = "Assets/MainGame/AddressableAssetsData/Config";

const rt::StateReset reset(rt::Until::ProcessEnds, [] { DevModeSubAppLoader::noSceneSwitching = false; });

using LogLine = void (Log::ILog::*)(const rt::Box&);

// The member pointer lets the caller choose the level: Load writes as Info, LoadByPath as
// CrashReport.
void Write(LogLine line, const std::string& text) {
  (*Log::LogManager::GetLogger<BundleSubAppLoader>().*line)(rt::Box(text));
}

// JSON that can be parsed but is no array, such as {}, throws here. A missing or unreadable file
// does not get this far.
SubAppLaunchArgs::EntryList ToEntries(const rt::Ref<Brio::KSJsonObject>& json) {
  return json->AsArray<rt::Ref<SubAppSys::SubAppEntryData>>();
}

// Returns none when the folder has no entries that can be read.
rt::Ref<SubAppLaunchArgs> ReadFolder(const std::string& root, bool isStreamingAssets, LogLine line) {
  Write(line, "当前子包资源目录：" + root);
  const std::string path = rt::Path::Combine(root, Files::FILE_NAME_ENTRIES);
  if (!Files::FileExists(path, isStreamingAssets)) {
    Write(line, "在子包目录下无法找到entries.json");
    return nullptr;
  }
  const auto entries = Brio::KSJson::Deserialize(Files::ReadAllText(path, isStreamingAssets));
  if (!entries) {
    Write(line, "无法读取子包目录下的entries.json");
    return nullptr;
  }
  const auto args = rt::New<SubAppLaunchArgs>();
  // The preloader later looks for the catalog in this same folder.
  args->SetResourceRoot(root);
  args->SetEntries(ToEntries(entries));
  return args;
}

// Unlike ReadFolder it logs nothing and sets no resource root. Missing or unreadable entries still
// give a sub-app, one for which SetEntries was not called.
SubAppRef MakeDeveloped(const std::string& id, const std::string& folder, SubAppLaunchMode mode) {
  const auto args = rt::New<SubAppLaunchArgs>();
  args->SetNoSceneSwitching(DevModeSubAppLoader::noSceneSwitching);
  const std::string path = rt::Path::Combine(folder, Files::FILE_NAME_ENTRIES);
  if (rt::File::Exists(path)) {
    if (const auto entries = Brio::KSJson::Deserialize(rt::File::ReadAllText(path)))
      args->SetEntries(ToEntries(entries));
  }
  return rt::New<SubAppSys::SubApp>(id, mode, args, rt::New<SubAppVersionInfo>());
}

}  // namespace

SubAppRef BundleSubAppLoader::Load(const std::string& id, SubAppLaunchMode mode) {
  rt::Ref<::Kestrum::App::IBuildInModule> module;
  // Fills the module only for a built-in id, which is why both uses below ask isBuildIn first.
  const bool isBuildIn = ::Kestrum::App::BuildInModulesCtrl::TryGetBuildInModule(id, module);
  const std::string root =
      isBuildIn ? module->GetResourceRoot() : SubAppSys::SubAppSystem::GetManager()->GetSubAppResourceRoot(id);
  const bool isStreamingAssets = isBuildIn && module->GetUseStreamingAssetsPath();
  const auto args = ReadFolder(root, isStreamingAssets, &Log::ILog::Info);
  if (!args) return nullptr;
  const std::string versionPath = rt::Path::Combine(root, Files::FILE_NAME_VERSION);
  rt::Ref<SubAppVersionInfo> version;
  if (Files::FileExists(versionPath, isStreamingAssets))
    version = ::Kestrum::App::Cache::VersionCache::GetInstance()->GetOrCreate(versionPath);
  // Covers a missing version file as well as a null result of the cache, so the sub-app gets a
  // version info in either case.
  return rt::New<SubAppSys::SubApp>(id, mode, args, version ? version : rt::New<SubAppVersionInfo>());
}

SubAppRef BundleSubAppLoader::LoadByPath(const std::string& id, const std::string& path, SubAppLaunchMode mode) {
  // A given path is read as an ordinary folder, never as streaming assets, so plain file access is
  // enough for the version below.
  const auto args = ReadFolder(path, false, &Log::ILog::CrashReport);
  if (!args) return nullptr;
  const std::string versionPath = rt::Path::Combine(path, Files::FILE_NAME_VERSION);
  const auto version = rt::File::Exists(versionPath) ? SubAppVersionInfo::FromJson(rt::File::ReadAllText(versionPath))
                                                     : rt::New<SubAppVersionInfo>();
  return rt::New<SubAppSys::SubApp>(id, mode, args, version);
}

// This is no coroutine: the exception leaves at the call itself, before there is a task to await.
rt::Task<SubAppRef> BundleSubAppLoader::LoadAsync(std::string, SubAppLaunchMode) {
  throw rt::NotImplementedException("this loader is not asynchronous");
}
rt::Task<SubAppRef> BundleSubAppLoader::LoadAsyncByPath(std::string, std::string, SubAppLaunchMode) {
  throw rt::NotImplementedException("this loader is not asynchronous");
}

SubAppRef DevModeSubAppLoader::Load(const std::string& id, SubAppLaunchMode mode) {
  if (id != SpecialProjectCodes::DevMode) return BundleSubAppLoader::Load(id, mode);
  // The fixed folder wins over that of the module. Without it, a "moduleName" of "farm" leads to
  // "Assets/MainGame/farm/Config".
  if (rt::Directory::Exists(kConfigFolder)) return MakeDeveloped(id, kConfigFolder, mode);
  const std::string module = ::Kestrum::App::AppConfig::GetApp()->GetString("moduleName", "");
  return MakeDeveloped(id, "Assets/MainGame/" + module + "/Config", mode);
}

SubAppRef DevModeSubAppLoader::LoadByPath(const std::string& id, const std::string& path, SubAppLaunchMode mode) {
  // The path decides here, not the id: "draft" with the path "__dev__" is read from the working
  // folder. The flag is global and keeps the value of the latest load by path, while Load leaves
  // it alone.
  Framework::App::Global::isBundle = path != SpecialProjectCodes::DevMode;
  return Framework::App::Global::isBundle ? BundleSubAppLoader::LoadByPath(id, path, mode)
                                          : MakeDeveloped(id, kConfigFolder, mode);
}

rt::Task<SubAppRef> DevModeSubAppLoader::LoadAsync(std::string id, SubAppLaunchMode mode) {
  // The synchronous Load does the work, so this succeeds although IsAsyncLoader is false. For
  // other ids the exception of the base comes out through the task, since it is thrown inside a
  // coroutine.
  if (id == SpecialProjectCodes::DevMode) co_return Load(id, mode);
  co_return co_await BundleSubAppLoader::LoadAsync(id, mode);
}
rt::Task<SubAppRef> DevModeSubAppLoader::LoadAsyncByPath(std::string id, std::string path, SubAppLaunchMode mode) {
  // Goes through LoadByPath, so Global::isBundle becomes false here too.
  if (path == SpecialProjectCodes::DevMode) co_return LoadByPath(id, path, mode);
  co_return co_await BundleSubAppLoader::LoadAsyncByPath(id, path, mode);
}

}  // namespace Kestrum::Framework::Launcher
