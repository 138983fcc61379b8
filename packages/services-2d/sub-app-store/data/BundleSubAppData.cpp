#include "services-2d/sub-app-store/data/BundleSubAppData.h"

#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/files/AppFolders.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/lua/LuaExport.h"
#include "engine/text/Version.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/DidavUrezi.h"
#include "services-2d/app-data/BuildInModulesCtrl.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/host-bridge/NativeProtocol.h"
#include "services-2d/log/LogManager.h"
#include "services-2d/sub-app-store/data/BundleServerInfo.h"

RT_CLASS(Kestrum::App::BundleSubAppData, RT_STATIC_FIELD(HasData), RT_METHOD(Request), RT_METHOD(RequestForLua),
         RT_METHOD(GetServerData), RT_METHOD(GetSubAppData), RT_METHOD(GetDataInfo), RT_METHOD(IsNeedUpdate),
         RT_METHOD(IsSubAppNeedBaner), RT_METHOD(ShowToast));
RT_LUA(Kestrum::App::BundleSubAppData);
RT_LUA(Kestrum::App::BundleSubAppDataModel);
RT_LUA(Kestrum::App::ResourceModel);
RT_LUA(Kestrum::App::KeyResourceModel);

namespace Kestrum::App {

using Brio::KSJson;
using SubAppSys::SubAppVersionInfo;
using Model = rt::Ref<BundleSubAppDataModel>;

namespace {

Model _serverData;
const rt::StateReset reset([] {
  _serverData = nullptr;
  BundleSubAppData::HasData = false;
});

rt::Ref<Log::ILog> Logger() { return Log::LogManager::GetLogger<BundleSubAppData>(); }
void WarnOfCaught() { Logger()->Warn(rt::ToText(std::current_exception())); }

rt::Task<> Report(rt::Task<bool> request, rt::Action<bool> callback) {
  bool hasData = false;
  try {
    hasData = co_await request;
  } catch (...) {
    WarnOfCaught();
  }
  if (callback) callback(hasData);
}

rt::Version ReadVersion(const std::string& text) {
  return rt::Version::Parse(text.empty() ? SubAppVersionInfo::EmptyVersion : text);
}

}  // namespace

rt::Task<bool> BundleSubAppData::RequestForSuccess(std::string packageName, std::string resourceType,
                                                   std::string version, int requestType) {
  rt::Ref<IBundleServerInfo> server = rt::New<BundleServerInfo>();
  if (requestType == 1) server = rt::New<General::GeneralBundleServerInfo>();
  Net::Request::StringMap query;
  for (const auto& [name, value] : server->GetParameters(packageName, resourceType, version))
    query[name] = rt::Format("{0}", value);
  const rt::CancelToken gameExit = Zaziv::DidavUrezi::GetGameExitToken();
  const auto response = co_await Net::Request::KSServerGetAsync(server->GetServerUrl(), query, {}, 10);
  // The next game has a list of its own.
  if (gameExit.IsCancelled() || !response || response->GetException()) co_return false;
  const Model model = server->UnpackServerData(response);
  if (!model) co_return false;
  _serverData = model;
  SaveServerData(model);
  if (Logger()->IsDebugEnabled()) Logger()->Debug(response->GetResult()->ToString());
  co_return true;
}

rt::Task<bool> BundleSubAppData::RequestAsync(std::string packageName, std::string resourceType, std::string version,
                                              int requestType) {
  HasData = co_await RequestForSuccess(packageName, resourceType, version, requestType);
  co_return HasData;
}

void BundleSubAppData::Request(const std::string& packageName, const std::string& resourceTypeCode,
                               const std::string& version, rt::Action<bool> callback) {
  if (callback) Report(RequestAsync(packageName, resourceTypeCode, version), callback).Forget();
}

void BundleSubAppData::RequestForLua(rt::Action<bool> callback) {
  Report(RequestAsync("", IBundleServerInfo::DefaultResourceType, ""), std::move(callback)).Forget();
}

Model BundleSubAppData::GetServerData() { return _serverData; }

rt::Ref<SubAppModel> BundleSubAppData::GetSubAppData(const std::string& subAppId) {
  if (!_serverData) _serverData = LoadServerData();
  return GetDataInfo(subAppId);
}

rt::Ref<SubAppModel> BundleSubAppData::GetDataInfo(const std::string& subAppId) {
  if (!_serverData) return nullptr;
  auto found = std::ranges::find_if(_serverData->SubApps, [&](const auto& app) { return app && app->Id == subAppId; });
  return found == _serverData->SubApps.end() ? nullptr : *found;
}

bool BundleSubAppData::IsNeedUpdate(const std::string& subAppId, const rt::Ref<SubAppVersionInfo>& record) {
  if (!record || rt::IsBlank(record->VersionCode) || record->VersionCode == SubAppVersionInfo::EmptyVersion)
    return true;
  const auto mainModule = BuildInModulesCtrl::GetBuildInModule(SubAppManageUtil::MAIN_NAME);
  if (!mainModule) throw rt::InvalidOperationException("There is no main module to tell whether " + subAppId + " runs");
  const rt::Version main = rt::Version::Parse(mainModule->GetVersion()->VersionCode);
  const auto offered = GetSubAppData(subAppId);
  if (!offered || rt::IsBlank(offered->VersionCode)) return main < ReadVersion(record->LowestMainVersion);
  return main < ReadVersion(offered->LowestMainVersion.value_or("")) ||
         ReadVersion(offered->VersionCode) > ReadVersion(record->VersionCode);
}

bool BundleSubAppData::IsSubAppNeedBaner(const std::string& subAppId) {
  const auto app = GetSubAppData(subAppId);
  const auto funInfo = app ? app->SubPackageFunInfo : std::nullopt;
  const auto value = funInfo ? KSJson::DeserializeSafeMode(funInfo->funData) : nullptr;
  const auto switches = value ? value->AsDictionary() : nullptr;
  return !switches || !switches->contains("banner") || switches->at("banner")->AsInt() == 1;
}

void BundleSubAppData::ShowToast(const std::string& text) { Modules::Native::NativeProtocol::ShowToast(text); }

std::string BundleSubAppData::GetSaveServerDataPath() {
  // Before a product has named the game's folder, the file would lie in the working directory.
  const std::string& root =
      Info::GameRecordDataPath.empty() ? rt::AppFolders::GetPersistentData() : Info::GameRecordDataPath;
  return rt::Path::Combine(root, SubAppManageUtil::SUB_APP_FOLDER_NAME, SERVER_DATA_FILE_NAME);
}

Model BundleSubAppData::LoadServerData() try {
  const std::string path = GetSaveServerDataPath();
  return rt::File::Exists(path) ? KSJson::Deserialize<Model>(rt::File::ReadAllText(path)) : nullptr;
} catch (...) {
  WarnOfCaught();
  return nullptr;
}

void BundleSubAppData::SaveServerData(const rt::Box& data) try {
  const std::string text = KSJson::Serialize(data), path = GetSaveServerDataPath();
  Modules::Native::NativeProtocol::SetSharedPreferences("KS_SUB_APP_PACKAGE_DATA", text);
  rt::Directory::Create(rt::Path::GetDirectoryName(path));
  rt::File::ReplaceAllText(path, text);
} catch (...) {
  WarnOfCaught();
}

}  // namespace Kestrum::App
