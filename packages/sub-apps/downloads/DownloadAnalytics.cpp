// What a ModularSubAppDownloader tells the analytics.

#include "engine/core/text/Text.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/ksjson/KSJson.h"
#include "services/analytics/Analytics.h"
#include "services/zqv/dl/DownloadErrors.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/downloads/ModularSubAppDownloader.h"
#include "sub-apps/downloads/SubAppSuperDownloadException.h"
#include "sub-apps/downloads/asset-delivery/GADSubAppDownloadWrapper.h"
#include "sub-apps/server-data/SubAppDataService.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace App::Main {

using ::Kestrum::Brio::KSJson;
using ::Kestrum::Brio::KSJsonOptions;
using ::Kestrum::Nimbo::SubAppSys::SubAppSystem;
using ::Kestrum::Zaziv::Core3D::AppCfg3D;
using ::ZQV::Sys;

namespace {

std::string CurrentSubAppId() {
  return SubAppSystem::IsCurrentValid() ? SubAppSystem::GetCurrentSubApp()->GetAppId() : "N/A";
}

}  // namespace

// Builds the record in layers: the basic facts, the caller's additions, those of the modules, and
// the options. An error in the first three is logged and no record goes out, but it does not reach
// the download.
void ModularSubAppDownloader::SendRecord() {
  try {
    AnalyticsInfo record = MakeRecord();
    // The caller's additions may not replace a basic fact: a key that is already there is an
    // error.
    for (const auto& [key, value] : _moreInfo)
      if (!record.insert(key, value)) throw rt::ArgumentException("An item with the same key exists: " + key, "key");
    for (const Module& module : _modules) module->AddAnalyticsInfo(record);
    AddOptions(record);
    ::Kestrum::Nimbo::Product::Analytics::GetQastel()->Record(EVENT_NAME, record);
  } catch (...) {
    ::ZQV::Log::Exception(std::current_exception());
  }
}

ModularSubAppDownloader::AnalyticsInfo ModularSubAppDownloader::MakeRecord() const {
  constexpr int64_t megabyte = 1'048'576;
  // A cancelled download has an exception too, so it is told apart from a real error here. It
  // still gets the fields for failures below.
  AnalyticsInfo record = {{"eventType", !_exception                              ? "SUCCESS"
                                        : ::ZQV::IsCancelledDownload(_exception) ? "CANCEL"
                                                                                 : "ERROR"},
                          {"projectCode", AppCfg3D::Default->appType},
                          {"subAppId", _appId},
                          {"from", CurrentSubAppId()},
                          {"duration", int32_t((rt::DateTime::Now() - _startTime).GetTotalSeconds())}};
  if (_exception) record["errorType"] = NameDownloadError(_exception);
  record["region"] = Sys::GetInfo()->GetRegion();
  record["network"] = int32_t(Sys::GetInfo()->GetNetworkInfo());
  if (_exception) {
    // The current module knows best how far it got. The downloader's own stage stands in when
    // there is no module or it names none.
    std::string stage = _currentModule ? _currentModule->GetStage() : "";
    // Rounded down to tens of percent, so 0.47 becomes 40.
    record["progress"] = int32_t(GetProgress() * 10) * 10;
    record["stage"] = stage.empty() ? _stage : stage;
  }
  record["lang"] = _lang;
  record["modules"] = JoinModuleNames();
  if (_exception) {
    record["currentModule"] = _currentModule ? _currentModule->GetName() : "N/A";
  } else {
    record["filesCount"] = _filesCount;
    record["sizeTotal"] = _bytes / megabyte;
  }
  record["spec"] = int32_t(Sys::GetPerf()->GetOverall());
  record["useGAD"] = GetAssetDeliveryUse();
  if (_exception || (AppCfg3D::Default->IsMain() && SubAppDataService::Current))
    record["isPreset"] = int32_t(SubAppDataService::Current->IsPresetData());
  return record;
}

void ModularSubAppDownloader::AddOptions(AnalyticsInfo& record) const {
  if (!_options) {
    record["downloadMode"] = -1;
    return;
  }
  // Errors are caught here as well, so bad options cost their own fields and not the whole record.
  try {
    record["downloadMode"] = _options->DownloadMode;
    auto options = rt::New<KSJsonOptions>();
    // Fields with default values are left out, which keeps the record short. Going through JSON
    // turns the typed data into plain keys and values.
    options->dontSerializeDefaultValues = true;
    auto data = KSJson::Deserialize(KSJson::Serialize(_options->AnalyticsData, options));
    // Unlike the caller's additions, these replace a value that is already in the record under the
    // same key.
    for (const auto& [key, value] : *data->AsDictionary()) record[key] = value;
  } catch (...) {
    ::ZQV::Log::Error(::ZQV::LoggedError{std::current_exception()});
  }
}

std::string ModularSubAppDownloader::JoinModuleNames() const {
  std::vector<std::string> names;
  for (const Module& module : _modules) names.push_back(module->GetName());
  return rt::Join(",", names);
}

// 0 means that no module wraps asset delivery, 1 that one does but was not activated, and 2 that
// it was. The first wrapper found decides.
int32_t ModularSubAppDownloader::GetAssetDeliveryUse() const {
  for (const Module& module : _modules)
    if (auto wrapper = rt::Cast<GADSubAppDownloadWrapper>(module)) return wrapper->GetActivated() ? 2 : 1;
  return 0;
}

}  // namespace App::Main
