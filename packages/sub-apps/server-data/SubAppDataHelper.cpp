/*
 * Supplies the data service with its settings and its storage: server address, app id, fidelity
 * and platform codes, and the sub-app list kept as JSON. LoadServerData prefers the cache file and
 * turns to a preset from the default sub-app when no cache exists or reading it throws. Both
 * sources go through Parse, which rejects a list that later version comparisons could not handle.
 * Overrides, the logger and the initialized flag share one file-wide state that ClearEverything
 * resets.
 */
#include "sub-apps/server-data/SubAppDataHelper.h"

#include <algorithm>

#include "engine/core/text/Text.h"
#include "engine/device/Application.h"
#include "engine/files/AppFolders.h"
#include "engine/files/File.h"
#include "engine/text/Version.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/package-reader/PathHelper.h"
#include "services/zqv/cheat/Cheat.h"
#include "services/zqv/fidi/FiDi.h"
#include "services/zqv/request/KSServerDataRequest.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace App::Main {

using ::Kestrum::Brio::KSJson;
using ::Kestrum::Nimbo::Product::KSServerDataRequest;
using namespace ::Kestrum::Nimbo::SubAppSys;
using ::Kestrum::Zaziv::DidavUrezi;
using ::Kestrum::Zaziv::Core3D::AppCfg3D;
using ::Kestrum::Zaziv::PackageReader::PathHelper;
using ZQV::FiDi;

namespace {

struct State {
  bool initialized = false;
  std::string customAppId;
  std::string resourceTypeCode;
  rt::Ref<ZQV::ILogger> logger;
} state;

// In the order of the servers' modes.
const std::vector<std::string> kServers = {"内测", "正式", "外测"};

// The position in kServers is the mode, so "正式" selects mode 1. Reordering the names would change
// which server each one stands for.
void OnServerChosen(std::string name) {
  KSServerDataRequest::SetServerMode(int(std::find(kServers.begin(), kServers.end(), name) - kServers.begin()));
}

std::string GetCachePath() {
  return PathHelper::Combine({rt::AppFolders::GetPersistentData(), rt::AppFolders::kGames3D,
                              SubAppDataHelper::SERVER_DATA_FILE_NAME});
}

std::string GetPresetPlatform() {
  if (DidavUrezi::IsAndroid()) return "android";
  if (DidavUrezi::IsIphone()) return "ios";
  if (DidavUrezi::IsHarmony()) return "ohos";
  rt::LogError("当前平台不支持读取预设子包数据");
  return "";
}

// One null entry or one unreadable version rejects the whole list. An empty MainVersion is
// accepted, while other text must parse, because the data service later parses it without a test.
bool IsSound(const BundleSubAppDataModel& model) {
  return (model.MainVersion.empty() || rt::Version::TryParse(model.MainVersion)) &&
         std::ranges::all_of(model.SubApps, [](const auto& subApp) { return subApp && subApp->HasSoundVersions(); });
}

// None for what could not be worked with.
rt::Ref<BundleSubAppDataModel> Parse(std::string_view text) {
  auto json = KSJson::DeserializeSafeMode(text);
  auto model = json ? json->To<rt::Ref<BundleSubAppDataModel>>() : nullptr;
  return model && IsSound(*model) ? model : nullptr;
}

// The name depends on platform and language: on Android with the language "en" it is
// "server-data-preset-android-en.json". Null when there is no default sub-app, no such file or no
// readable path for it.
rt::Ref<BundleSubAppDataModel> LoadPreset() {
  std::string path = "server-data-preset-" + GetPresetPlatform() + "-" + ZQV::Sys::GetInfo()->GetLanguage() + ".json";
  const auto& data = SubAppMan::GetDefaultSubAppData();
  if (!data || !data->FileExists(path)) return nullptr;
  auto readable = data->GetBetterPerfFilePathSync(path);
  return readable ? Parse(FiDi::ReadAllText(*readable)) : nullptr;
}

}  // namespace

// The flag is set before the cheat test, so later calls return at once even where cheats are
// disabled. GetServerUrl calls this itself.
void SubAppDataHelper::Init() {
  if (state.initialized) return;
  state.initialized = true;
  if (!DidavUrezi::CheatEnabled) return;
  if (auto group = ZQV::Cheat::GetGroup(ZQV::Cheat::GROUP_NIMBO, true))
    group->AddCheat(ZQV::Cheat::Entry::ListOptionsField("子包服务器", kServers[KSServerDataRequest::GetServerMode()],
                                                        kServers, &OnServerChosen));
}

rt::Ref<ZQV::ILogger> SubAppDataHelper::GetLogger() {
  if (!state.logger) state.logger = ZQV::Log::GetLogger("SubAppDataService");
  return state.logger;
}

std::string SubAppDataHelper::GetServerUrl() {
  Init();
  int mode = KSServerDataRequest::GetServerMode();
  // Mode 0 uses the test host, the other modes share the production host. The mode is passed on as
  // well, so they can still be told apart.
  return KSServerDataRequest::GetMainstayBaseUrl(mode == 0 ? TestHost : ProductionHost, mode);
}

std::string SubAppDataHelper::GetAppId() {
  // An id set by SetCustomAppId goes before the others. Setting an empty one brings back the usual
  // choice.
  if (!state.customAppId.empty()) return state.customAppId;
  return AppCfg3D::IsDozari() ? HostAppId : rt::Application::Get().identifier;
}
void SubAppDataHelper::SetCustomAppId(std::string appId) { state.customAppId = std::move(appId); }

void SubAppDataHelper::ForceUseX2() { state.resourceTypeCode = "X2"; }
void SubAppDataHelper::ForceUseX4() { state.resourceTypeCode = "X4"; }
bool SubAppDataHelper::IsSD() { return ZQV::Sys::GetPerf()->GetOverall() < ZQV::Sys::PerfLevel::Average; }
std::string SubAppDataHelper::GetFidelityString(bool upperCase) {
  // A forced code goes before the device's level. Without one, a level below Average gives "X2"
  // and the rest "X4", or "x2" and "x4" when upperCase is false.
  if (!state.resourceTypeCode.empty()) return state.resourceTypeCode;
  std::string code = IsSD() ? "X2" : "X4";
  return upperCase ? code : rt::ToLower(code);
}

std::string SubAppDataHelper::GetPlatform() {
  if (DidavUrezi::IsAndroid()) return "android";
  return DidavUrezi::IsIphone() ? "ios" : "not_supported";
}
bool SubAppDataHelper::MatchSectionName(std::string_view key, std::string_view sectionType,
                                        std::string_view sectionName) {
  return SubAppManUtil::MatchSectionName(key, sectionType, sectionName);
}

SubAppDataHelper::LoadedData SubAppDataHelper::LoadServerData() {
  auto info = ZQV::Sys::GetInfo();
  // The cache path does not contain the language, so a list stored under the former language would
  // otherwise be loaded for the new one.
  if (info->GetLanguage() != info->GetLastLanguage()) {
    GetLogger()->Info("语言不对删除缓存数据");
    DeleteServerData();
  }
  std::string path = GetCachePath();
  if (FiDi::FileExists(path)) {
    try {
      FiDi::Bytes bytes = FiDi::ReadAllBytes(path);
      return {Parse({reinterpret_cast<const char*>(bytes.data()), bytes.size()})};
    } catch (...) {
      GetLogger()->Exception(std::current_exception());
    }
  }
  try {
    auto preset = LoadPreset();
    if (preset) GetLogger()->Info("已使用预设子包数据");
    // The preset flag is true only when a preset was really loaded, so an empty result does not
    // pass for one.
    return {preset, !preset.IsNull()};
  } catch (...) {
    GetLogger()->Exception(std::current_exception());
    return {};
  }
}

// A failed write is logged and not passed on, so a request still succeeds with the data in memory.
// The folder is created first, as it may not exist yet.
void SubAppDataHelper::SaveServerData(const rt::Ref<BundleSubAppDataModel>& model) {
  try {
    FiDi::CreateParentDirectory(GetCachePath());
    rt::File::ReplaceAllText(GetCachePath(), KSJson::Serialize(model));
  } catch (...) {
    GetLogger()->Exception(std::current_exception());
  }
}

// An empty path stands for the cache file.
void SubAppDataHelper::DeleteServerData(const std::string& path) {
  FiDi::DeleteFile(path.empty() ? GetCachePath() : path);
}

void SubAppDataHelper::ClearEverything() {
  // Drops the custom app id, the forced fidelity code and the logger too. The logger is made anew
  // at the next GetLogger, and Init runs again when next called.
  state = {};
  BundleSubAppDataModel::ClearEverything();
}

}  // namespace App::Main
