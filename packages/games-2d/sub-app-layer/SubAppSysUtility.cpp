#include "games-2d/sub-app-layer/SubAppSysUtility.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/lua/LuaExport.h"
#include "foundation/ksjson/KSJson.h"
#include "games-2d/framework/DataStatisticsUtilities.h"
#include "games-2d/framework/ErrorLogger.h"
#include "games-2d/framework/Global.h"
#include "services-2d/app-data/BuildInModulesCtrl.h"
#include "services-2d/host-bridge/NativeProtocol.h"
#include "services-2d/host-bridge/OpenProtocol.h"
#include "services-2d/log/LogManager.h"
#include "services-2d/util/TimeUtilities.h"

RT_CLASS(Kestrum::Modules::SubAppSys::SubAppSysUtility, RT_METHOD(ShowToast), RT_METHOD(ShowVerify),
         RT_METHOD(GetAge4Umeng), RT_METHOD(GetSDAvailableSizeByte), RT_METHOD(SetSharedPreferences),
         RT_METHOD(GetSharedPreferences), RT_METHOD(SetSubModuleInfo), RT_METHOD(SetSubModuleInfos),
         RT_METHOD(MergeSubModuleInfo), RT_METHOD(ModuleEnter), RT_METHOD(ModuleExit),
         RT_METHOD(IsNeedCopyBuildInModule), RT_METHOD(CopyBuildInModule), RT_METHOD(OpenCocosData));
RT_LUA(Kestrum::Modules::SubAppSys::SubAppSysUtility);

namespace Kestrum::Modules::SubAppSys {
namespace {

using App::BuildInModulesCtrl;
using Brio::KSJson;
using EventListener::CustomEventListener;
using Framework::App::Global;
using Native::NativeProtocol;
using Native::OpenProtocol;

constexpr const char* kList = "child_package_list";
constexpr const char* kVerified = "VERIFY_CALLBACK";

rt::Ref<Log::ILog> Logger() { return Log::LogManager::GetLogger<SubAppSysUtility>(); }

// Returns none for a text that is no record, which is logged.
std::optional<StorageData::StorageInfo> ReadInfo(const std::string& text) {
  try {
    const auto value = KSJson::Deserialize(text);
    if (value) return value->To<StorageData::StorageInfo>();
    Logger()->Error("序列化json失败");
  } catch (...) {
    Logger()->Error("序列化json失败");
    Logger()->Error(rt::ToText(std::current_exception()));
  }
  return {};
}

StorageData ReadList() {
  const std::string text = SubAppSysUtility::GetSharedPreferences(kList, "[]");
  return {KSJson::Deserialize<std::vector<StorageData::StorageInfo>>(text)};
}

void Note(const std::optional<std::string>& moduleId, const SubAppSysUtility::Texts& state) {
  const std::string id = moduleId.value_or(Framework::App::RunningModule::CurrentModuleKey);
  if (BuildInModulesCtrl::IsBuildInModule(id)) return;
  SubAppSysUtility::SetSubModuleInfo(id, KSJson::Serialize(state));
}

}  // namespace

void SubAppSysUtility::ShowToast(const std::string& text) { NativeProtocol::ShowToast(text); }

void SubAppSysUtility::ShowVerify(int kind, const std::string& place, Answer callback, int showAdState) {
  CustomEventListener::RemoveEventListener(kVerified, nullptr, false);
  if (callback) CustomEventListener::AddEventListener(kVerified, std::move(callback), false);
  NativeProtocol::ShowVerify(
      KSJson::Serialize(OpenProtocol::Arguments{{"kind", kind}, {"place", place}, {"showAdState", showAdState}}));
}

int SubAppSysUtility::GetAge4Umeng() { return Framework::Utilities::DataStatisticsUtilities::GetAge4Umeng(); }

float SubAppSysUtility::GetSDAvailableSizeByte() {
  float size = -1;
  rt::Guarded([&] {
    const auto answer = OpenProtocol::Invoke("util/getSDAvailableSizeByte");
    if (answer.success) size = answer.data->AsFloat();
  });
  return size;
}

void SubAppSysUtility::SetSharedPreferences(const std::string& key, const std::string& value) {
  NativeProtocol::SetSharedPreferences(key, value);
}

std::string SubAppSysUtility::GetSharedPreferences(const std::string& key, const std::string& defaultValue) {
  return NativeProtocol::GetSharedPreferences(key, defaultValue);
}

bool SubAppSysUtility::SetSubModuleInfo(const std::string& moduleId, const std::optional<std::string>& info) {
  return info && !moduleId.empty() && SetSubModuleInfos({{moduleId, *info}});
}

bool SubAppSysUtility::SetSubModuleInfos(const Texts& infos) {
  if (!Global::IsSpaceManagementEnabled || infos.empty()) return false;
  std::vector<std::pair<std::string, StorageData::StorageInfo>> records;
  for (const auto& [id, text] : infos) {
    const auto record = ReadInfo(text);
    if (!record) return false;
    records.emplace_back(id, *record);
  }
  StorageData data;
  try {
    data = ReadList();
  } catch (const rt::Exception&) {
    Logger()->Error("the host's list of modules cannot be read", std::current_exception());
    return false;
  }
  for (const auto& [id, record] : records) data = MergeSubModuleInfo(id, record, std::move(data));
  SetSharedPreferences(kList, KSJson::Serialize(data.storageInfos));
  return true;
}

StorageData SubAppSysUtility::MergeSubModuleInfo(const std::string& moduleId, const StorageData::StorageInfo& info,
                                                 StorageData data) {
  using Record = StorageData::StorageInfo;
  auto find = [&](const std::string& id) {
    const Record* known = data.GetStorageInfo(id);
    return known ? *known : Record{.id = id};
  };
  Record own = find(moduleId);
  own.Merge(info);
  if (!info.parent.empty()) {
    Record parent = find(info.parent);
    parent.Merge({.subpkgPath = info.subpkgPath, .subsoundPath = info.subsoundPath, .isOpen = info.isOpen});
    data.AddStorageInfo(std::move(parent));
  }
  data.AddStorageInfo(std::move(own));
  return data;
}

void SubAppSysUtility::ModuleEnter(const std::optional<std::string>& moduleId) {
  Note(moduleId,
       {{"timestamp", std::to_string(Framework::Utilities::TimeUtilities::GetUtcNowTimeStamp())}, {"isOpen", "1"}});
}

void SubAppSysUtility::ModuleExit(const std::optional<std::string>& moduleId) { Note(moduleId, {{"isOpen", "0"}}); }

bool SubAppSysUtility::IsNeedCopyBuildInModule(const std::string& moduleId) {
  const auto module = BuildInModulesCtrl::GetBuildInModule(moduleId);
  return module && module->GetUseStreamingAssetsPath() && !module->CheckPer2SteamVersion(true);
}

rt::Task<bool> SubAppSysUtility::CopyBuildInModule(std::string moduleId, rt::Action<bool> callback) {
  bool isReady = true;
  if (IsNeedCopyBuildInModule(moduleId)) {
    const auto module = BuildInModulesCtrl::GetBuildInModule(moduleId);
    const bool hasFailed = co_await module->CopyFromStreamingAssets();
    module->SetUseStreamingAssetsPath(hasFailed);
    isReady = !hasFailed;
  }
  if (callback) callback(isReady);
  co_return isReady;
}

void SubAppSysUtility::OpenCocosData(const Texts& data) {
  const std::string json = KSJson::Serialize(data);
  const auto answer = OpenProtocol::Invoke("kestrum://game/openGame", OpenProtocol::Arguments{{"params", json}});
  Logger()->Info(answer.success ? "OpenModule success " : "OpenModule fail ");
  if (!Global::ErrorLogger) return;
  const std::string result = answer.data ? answer.data->ToString() : "";
  Global::ErrorLogger->WriteLog(rt::Format("url:game/openGame, params:{0}, result:{1}", json, result), false);
}

}  // namespace Kestrum::Modules::SubAppSys
