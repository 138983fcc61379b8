#include "services-2d/sub-app-store/data/BundleServerInfo.h"

#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"
#include "services-2d/app-data/AppUtil.h"
#include "services-2d/app-data/BuildInModulesCtrl.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/host-bridge/NativeProtocol.h"
#include "services-2d/sub-app-store/data/ResponseData.h"

namespace Kestrum::App {

using General::GeneralBundleServerInfo;
using Model = rt::Ref<BundleSubAppDataModel>;
using Parameters = IBundleServerInfo::Parameters;

namespace {

const std::string firstBaseUrl = IBundleServerInfo::DefaultBaseUrl;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { IBundleServerInfo::DefaultBaseUrl = firstBaseUrl; });

std::string GetUrl(const std::string& path) {
  const std::string base = IBundleServerInfo::GetBaseUrl(2);
  return AppUtil::UrlCombine(base.empty() ? IBundleServerInfo::DefaultBaseUrl : base, {path});
}

std::string ChooseResourceType(const std::string& code) {
  return code == IBundleServerInfo::AlternativeResourceType ? code : IBundleServerInfo::DefaultResourceType;
}

Parameters WithGame(Parameters parameters) {
  parameters["Lang"] = Info::Lang;
  if (!Info::GameProductInfo.empty()) parameters["gameProductInfo"] = Info::GameProductInfo;
  return parameters;
}

template <class Answer>
Model Unpack(const Net::Request::JsonResponse& response) {
  const auto data = response->GetResult();
  return data ? data->To<Answer>().ToDataModel() : nullptr;
}

}  // namespace

std::string IBundleServerInfo::GetBaseUrl(int type) { return Modules::Native::NativeProtocol::GetBaseUrl(type); }

std::string IBundleServerInfo::GetFallbackVersion() {
  if (!Info::VersionCode.empty()) return Info::VersionCode;
  const auto main = BuildInModulesCtrl::GetBuildInModule(SubAppManageUtil::MAIN_NAME);
  return main ? main->GetVersion()->VersionCode : "";
}

std::string BundleServerInfo::GetFallbackPackageName() { return Info::GetPackageCode(); }

std::string BundleServerInfo::GetServerUrl() const { return GetUrl("/MatrixPackage/GetMatrixSubPackageData"); }

Parameters BundleServerInfo::GetParameters(const std::string& packageName, const std::string& resourceTypeCode,
                                           const std::string& version) const {
  const std::string chosen = version.empty() ? GetFallbackVersion() : version;
  return WithGame({{"PackageCode", packageName.empty() ? GetFallbackPackageName() : packageName},
                   {"DimensionID", 3},
                   {"GECocos2DVerCode", chosen},
                   {"GeEngine2DVerCode", chosen},
                   {"ResourceTypeCode", ChooseResourceType(resourceTypeCode)}});
}

Model BundleServerInfo::UnpackServerData(const Net::Request::JsonResponse& response) const {
  return Unpack<BundleSubAppResponseData>(response);
}

int64_t GeneralBundleServerInfo::ConvertVersionToNumber(const std::string& version) {
  std::vector<int> parts;
  for (const std::string& part : rt::Split(version, ".")) parts.push_back(rt::Parse<int>(part));
  parts.resize(4);
  int64_t number = 0;
  for (int part : parts) {
    if (part >= 100) throw rt::ArgumentException(rt::Format("版本号部分 {0} 超过了两位数范围(0-99)", part));
    number = number * 100 + part;
  }
  return number;
}

std::string GeneralBundleServerInfo::GetServerUrl() const { return GetUrl("/PackageData/GetProductPackageDataList"); }

Parameters GeneralBundleServerInfo::GetParameters(const std::string& /*packageName*/,
                                                  const std::string& resourceTypeCode,
                                                  const std::string& version) const {
  const int64_t number = ConvertVersionToNumber(version.empty() ? GetFallbackVersion() : version);
  return WithGame({{"GECocos2DVerID", number},
                   {"GEEngine2D", number},
                   {"ZURezara3R", number},
                   {"ResourceTypeCode", ChooseResourceType(resourceTypeCode)},
                   {"IsReadProductLang", 0}});
}

Model GeneralBundleServerInfo::UnpackServerData(const Net::Request::JsonResponse& response) const {
  return Unpack<GeneralBundleSubAppResponseData>(response);
}

}  // namespace Kestrum::App
