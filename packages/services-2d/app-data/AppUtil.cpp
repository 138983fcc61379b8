#include "services-2d/app-data/AppUtil.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/host-bridge/NativeUtility.h"

namespace Kestrum::App {

RT_CLASS(AppUtil, RT_METHOD(GetBuildTargetName), RT_METHOD(UrlCombine), RT_METHOD(GetNetworkType),
         RT_METHOD(IsNetEnabled), RT_METHOD(IsWifiEnabled), RT_METHOD(IsMobileNet), RT_METHOD(FreshNetworkType));
RT_CLASS(DeviceInfo, RT_METHOD(Init), RT_METHOD(GetPlatform), RT_METHOD(GetModel));

using Modules::Native::NativeUtility;

std::string AppUtil::GetStandaloneTargetName() { throw rt::NotSupportedException("不支持当前平台！"); }

std::string AppUtil::UrlCombine(const std::string& baseUrl, const std::vector<std::string>& urls) {
  if (baseUrl.empty()) throw rt::ArgumentNullException("baseUrl");
  std::string result = baseUrl;
  if (result.ends_with('/')) result.pop_back();
  for (std::string_view part : urls) {
    if (part.starts_with('/')) part.remove_prefix(1);
    if (part.ends_with('/')) part.remove_suffix(1);
    result.append("/").append(part);
  }
  return result;
}

std::string AppUtil::GetNetworkType() {
  return Info::NetState.empty() ? NativeUtility::GetNetworkType() : Info::NetState;
}

bool AppUtil::IsMobileNet() {
  const std::string type = GetNetworkType();
  return type == "2G" || type == "3G" || type == "4G" || type == "5G";
}

void AppUtil::FreshNetworkType() {
  if (!Info::NetState.empty()) Info::NetState = NativeUtility::GetNetworkType();
}

}  // namespace Kestrum::App
