// What a ModularSubAppDownloader tells the analytics.
#include <algorithm>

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

int32_t SecondsSince(const rt::DateTime& start) { return int32_t((rt::DateTime::Now() - start).GetTotalSeconds()); }

}  // namespace

void ModularSubAppDownloader::SendRecord(AnalyticsInfo (ModularSubAppDownloader::*make)() const) {
  try {
    AnalyticsInfo record = (this->*make)();
    for (const auto& [key, value] : _moreInfo)
      if (!record.insert(key, value)) throw rt::ArgumentException("An item with the same key exists: " + key, "key");
    for (const Module& module : _modules) module->AddAnalyticsInfo(record);
    AddOptions(record);
    ::Kestrum::Nimbo::Product::Analytics::GetQastel()->Record(EVENT_NAME, record);
  } catch (...) {
    ::ZQV::Log::Exception(std::current_exception());
  }
}

ModularSubAppDownloader::AnalyticsInfo ModularSubAppDownloader::MakeErrorRecord() const {
  std::string stage = _currentModule ? _currentModule->GetStage() : "";
  return {{"eventType", ::ZQV::IsCancelledDownload(_exception) ? "CANCEL" : "ERROR"},
          {"projectCode", AppCfg3D::Default->appType},
          {"subAppId", _appId},
          {"from", CurrentSubAppId()},
          {"duration", SecondsSince(_startTime)},
          {"errorType", NameDownloadError(_exception)},
          {"region", Sys::GetInfo()->GetRegion()},
          {"network", int32_t(Sys::GetInfo()->GetNetworkInfo())},
          {"progress", int32_t(GetProgress() * 10) * 10},
          {"stage", stage.empty() ? _stage : stage},
          {"lang", _lang},
          {"modules", JoinModuleNames()},
          {"currentModule", _currentModule ? _currentModule->GetName() : "N/A"},
          {"spec", int32_t(Sys::GetPerf()->GetOverall())},
          {"useGAD", GetAssetDeliveryUse()},
          {"isPreset", int32_t(SubAppDataService::Current->IsPresetData())}};
}

ModularSubAppDownloader::AnalyticsInfo ModularSubAppDownloader::MakeSuccessRecord() const {
  constexpr int64_t megabyte = 1'048'576;
  AnalyticsInfo record = {{"eventType", "SUCCESS"},
                          {"projectCode", AppCfg3D::Default->appType},
                          {"subAppId", _appId},
                          {"from", CurrentSubAppId()},
                          {"duration", SecondsSince(_startTime)},
                          {"region", Sys::GetInfo()->GetRegion()},
                          {"network", int32_t(Sys::GetInfo()->GetNetworkInfo())},
                          {"lang", _lang},
                          {"modules", JoinModuleNames()},
                          {"filesCount", _filesCount},
                          {"sizeTotal", _bytes / megabyte},
                          {"spec", int32_t(Sys::GetPerf()->GetOverall())},
                          {"useGAD", GetAssetDeliveryUse()}};
  if (AppCfg3D::Default->IsMain() && SubAppDataService::Current)
    record["isPreset"] = int32_t(SubAppDataService::Current->IsPresetData());
  return record;
}

void ModularSubAppDownloader::AddOptions(AnalyticsInfo& record) const {
  if (!_options) {
    record["downloadMode"] = -1;
    return;
  }
  try {
    record["downloadMode"] = _options->DownloadMode;
    auto options = rt::New<KSJsonOptions>();
    options->dontSerializeDefaultValues = true;
    auto data = KSJson::Deserialize(KSJson::Serialize(_options->AnalyticsData, options));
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

int32_t ModularSubAppDownloader::GetAssetDeliveryUse() const {
  for (const Module& module : _modules)
    if (auto wrapper = rt::Cast<GADSubAppDownloadWrapper>(module)) return wrapper->GetActivated() ? 2 : 1;
  return 0;
}

}  // namespace App::Main
