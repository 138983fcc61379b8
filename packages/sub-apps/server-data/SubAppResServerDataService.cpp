/*
 * Builds a sub-app's model from the structure file in its folder on the resource server.
 * LoadDataAsync reads the installed version, derives the folder's address, and loads the file once
 * for each pair of address and version, keeping the result in a static map. BuildModel turns the
 * file's keys and hashes into resources whose archives lie in that same folder. What the file does
 * not tell, such as sizes and the entry, is filled with made-up values.
 */
#include "sub-apps/server-data/SubAppResServerDataService.h"

#include <algorithm>

#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/tasks/Delay.h"
#include "engine/text/Guid.h"
#include "foundation/app-starter/AppLanguages.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/dl/DL.h"
#include "services/zqv/save/Save.h"
#include "sub-apps/server-data/SubAppDataHelper.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace App::Main {

using ::Kestrum::Nimbo::AppStarter::AppLanguages;
using namespace ::Kestrum::Nimbo::SubAppSys;
using ::Kestrum::Zaziv::Core3D::AppCfg3D;
using ZQV::Log;

namespace {

constexpr const char* kSaveRegion = ".nimbo";
constexpr const char* kSwitchKey = "DownloadSegmentsFromResServer";
constexpr int64_t kAssumedSize = 100000;  // the structure file names none
constexpr double kPollInterval = 0.1;

// One load and its outcome. With data it is done, with errorOccured it is given up. A completed
// task with neither means that the load failed, and the next call starts another.
struct DataHolder : rt::Object {
  RT_LOCAL_OBJECT(DataHolder)
  rt::Ref<SubAppModel> data;
  bool errorOccured = false;  // for good
  rt::Task<> loadingTask;
};

// By address and version: a sub-app may be updated meanwhile.
rt::OrderedMap<std::string, rt::Ref<DataHolder>>& DataSet() {
  static rt::OrderedMap<std::string, rt::Ref<DataHolder>> dataSet;
  return dataSet;
}

auto ReadVersion(const std::string& appId) {
  return SubAppManUtil::LoadVersion(SubAppMan::GetData(appId, true)->GetWritableFolder());
}

// With the fidelity "X4" the prefix is "x4_". The file key "x4_en[s$intro]" then gives the key
// "en[s$intro]" and the address requestUrl + "x4_en[s$intro].zip". The code archive has no prefix,
// as it does not depend on the fidelity.
rt::Ref<SubAppModel> BuildModel(const std::string& appId, const std::string& version, const std::string& requestUrl,
                                const SubAppStructInfo& structure) {
  auto makeResource = [&](const std::string& key, const std::string& fileKey, const std::string& hash) {
    return rt::New<KeyResourceModel>(key, hash, kAssumedSize, std::vector{requestUrl + fileKey + ".zip"});
  };
  // The same archives are there in each fidelity.
  const std::string prefix = rt::ToLower(SubAppDataHelper::GetFidelityString(false)) + "_";

  auto model = rt::New<SubAppModel>();
  // A new one for each model, so it cannot be used to find the sub-app on the business server.
  model->Guid = rt::Guid::New().ToText("N");
  model->Id = model->Name = appId;
  model->VersionCode = model->LowestMainVersion = version;
  model->Entry = model->CoverImageUrl = "fakeInfo";
  model->DefaultResource =
      makeResource("default", prefix + "default", structure.GetPresetFileHashValue(prefix + "default"));
  model->CodeResource = makeResource("code", "code", structure.GetPresetFileHashValue("code"));

  const std::vector<std::string> languages = SubAppResServerDataService::GetLanguages();
  // Keys and hashes are parallel lists. If their lengths differ, the entries without a partner are
  // left out.
  size_t count = std::min(structure.presetFileHashKeys.size(), structure.presetFileHashValues.size());
  for (size_t i = 0; i < count; ++i) {
    const std::string& fileKey = structure.presetFileHashKeys[i];
    // Drops the archives of the other fidelity, and the base and code archives, which were added
    // above.
    if (!fileKey.starts_with(prefix) || fileKey.ends_with("default") || fileKey.ends_with("code")) continue;
    std::string key = fileKey.substr(prefix.size());
    auto resource = makeResource(key, fileKey, structure.presetFileHashValues[i]);
    // Segments are taken in every language, but a plain key counts as a language only if the app
    // lists it. Other keys are dropped.
    if (key.find('$') != std::string::npos)
      model->SegmentResources.push_back(resource);
    else if (std::find(languages.begin(), languages.end(), key) != languages.end())
      model->LangResources.push_back(resource);
  }
  return model;
}

// Runs detached from the call that started it, so it owns its arguments and reports through the
// holder.
rt::Task<> LoadDataInternal(std::string appId, std::string version, std::string requestUrl,
                            rt::Ref<DataHolder> holder) {
  auto file = co_await ZQV::DL::GetUrlAsync(requestUrl + SubAppStructInfo::FILE_NAME);
  // Thrown before errorOccured is set, so a failed download can be tried again. A file that
  // arrives but cannot be read is given up for good.
  if (auto error = file->GetException()) std::rethrow_exception(error);

  auto json =
      ::Kestrum::Brio::KSJson::DeserializeSafeMode(ZQV::DownloadDetailExtensions::ResultString(file).value_or(""));
  auto structure = json && json->IsDictionary() ? json->To<rt::Ref<SubAppStructInfo>>() : nullptr;
  if (!structure) {
    holder->errorOccured = true;
    Log::Error("无法解析目标子包(" + appId + ")app.struct.json文件");
    co_return;
  }
  holder->data = BuildModel(appId, version, requestUrl, *structure);
}

}  // namespace

bool SubAppResServerDataService::GetDownloadSegmentFromResServer() {
  return ZQV::Save::GetRegions()->Get(kSaveRegion)->GetValue<bool>(kSwitchKey);
}
void SubAppResServerDataService::SetDownloadSegmentFromResServer(bool value) {
  ZQV::Save::GetRegions()->Get(kSaveRegion)->SetValue(kSwitchKey, value);
}

// A main app's folder is named by the branch, another's by the version. An empty name gives no
// address, as it would lead to the folder above.
std::optional<std::string> SubAppResServerDataService::GetRequestUrl(const std::string& appId) {
  auto folder = AppCfg3D::IsMainApp(appId) ? LoadBranch(appId) : LoadVersion(appId);
  if (!folder || folder->empty()) return {};
  return GetRequestUrl(appId, *folder);
}
// On Android, version 1.2.0 of "shop" lies in "subapp/shop/android/1.2.0/" below BaseUrl. For a
// main app the platform comes last, after the branch. A standalone app's folder has neither
// platform nor version. Whatever is not Android counts as "ios".
std::string SubAppResServerDataService::GetRequestUrl(const std::string& appId, const std::string& versionOrBranch) {
  const std::string platform = ::Kestrum::Zaziv::DidavUrezi::IsAndroid() ? "android" : "ios";
  const auto& app = AppCfg3D::Default;
  if (app && app->IsStandalone()) return BaseUrl + "standalone/" + appId + "/";
  if (AppCfg3D::IsMainApp(appId))
    return BaseUrl + "main/" + app->appType + "/" + versionOrBranch + "/" + platform + "/";
  return BaseUrl + "subapp/" + appId + "/" + platform + "/" + versionOrBranch + "/";
}

std::optional<std::string> SubAppResServerDataService::LoadVersion(const std::string& appId) {
  auto version = ReadVersion(appId);
  if (version && !version->IsEmpty()) return version->GetVersion();
  Log::Error("无法读取当前子包的版本信息");
  return {};
}
std::optional<std::string> SubAppResServerDataService::LoadBranch(const std::string& appId) {
  auto version = ReadVersion(appId);
  // The version "0.0.0" with revision "0" is treated like one that could not be read.
  if (!version || (version->GetVersion() == "0.0.0" && version->GetRevision() == "0")) {
    Log::Error("无法读取子包(" + appId + ")的版本信息");
    return {};
  }
  // An empty branch is logged but still returned; GetRequestUrl turns it away.
  if (version->GetBranch().empty()) Log::Error("无法获取子包(" + appId + ")的分支名称");
  return version->GetBranch();
}

std::vector<std::string> SubAppResServerDataService::GetLanguages() { return AppLanguages::ToArray(true); }

rt::Task<rt::Ref<SubAppModel>> SubAppResServerDataService::LoadDataAsync(std::string appId, rt::CancelToken token) {
  const auto version = LoadVersion(appId), requestUrl = GetRequestUrl(appId);
  if (!version || !requestUrl) co_return nullptr;
  rt::Ref<DataHolder>& entry = DataSet()[*requestUrl + *version];
  if (!entry) entry = rt::New<DataHolder>();
  // A copy of the reference, because the map may be cleared or changed while this coroutine waits.
  const rt::Ref<DataHolder> holder = entry;
  if (holder->errorOccured) co_return nullptr;
  // A task that has completed without data does not return here, but goes on to a new load.
  if (holder->data || (holder->loadingTask && !holder->loadingTask.IsCompleted())) co_return holder->data;

  holder->loadingTask = LoadDataInternal(appId, *version, *requestUrl, holder);
  // The task is polled and not awaited. A caller who cancels ends just the waiting, while the load
  // goes on and its result is kept. A failed load gives this caller null and not the exception.
  holder->loadingTask.Forget();
  while (!holder->loadingTask.IsCompleted()) co_await rt::Delay(kPollInterval, rt::Clock::Unscaled, token);
  co_return holder->data;
}

// Copied during static initialisation, before start-up code can set another address. The reset
// therefore brings back the built-in one.
static const std::string usualBaseUrl = SubAppResServerDataService::BaseUrl;
static const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  DataSet().clear();
  SubAppResServerDataService::BaseUrl = usualBaseUrl;
});

}  // namespace App::Main
