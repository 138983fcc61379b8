#pragma once
#include "foundation/ksjson/KSJsonObject.h"
#include "services-2d/request/Request.h"
#include "services-2d/sub-app-store/data/BundleSubAppDataModel.h"

namespace Kestrum::App {

// How one list of the package-data server is asked for, and how its answer is read.
class IBundleServerInfo : public rt::Object {
  RT_LOCAL_OBJECT(IBundleServerInfo)
  using Parameters = rt::OrderedMap<std::string, rt::Box>;
  static constexpr const char* DefaultResourceType = "X2";
  static constexpr const char* AlternativeResourceType = "X4";
  // A setting: where the server is when the host does not tell.
  static inline std::string DefaultBaseUrl = "https://packages.kestrum.example";

  virtual std::string GetServerUrl() const = 0;
  // An empty name or version stands for that of the running game.
  virtual Parameters GetParameters(const std::string& packageName, const std::string& resourceTypeCode,
                                   const std::string& version) const = 0;
  // Returns null for an answer that cannot be used.
  virtual rt::Ref<BundleSubAppDataModel> UnpackServerData(const Net::Request::JsonResponse& response) const = 0;

  // Returns the host's address of that type, or an empty one.
  static std::string GetBaseUrl(int type);
  // Returns the running game's version, else the main module's, else an empty one.
  static std::string GetFallbackVersion();
};

// The matrix list.
class BundleServerInfo : public IBundleServerInfo {
  RT_LOCAL_OBJECT(BundleServerInfo, IBundleServerInfo)
  static std::string GetFallbackPackageName();
  std::string GetServerUrl() const override;
  Parameters GetParameters(const std::string& packageName, const std::string& resourceTypeCode,
                           const std::string& version) const override;
  rt::Ref<BundleSubAppDataModel> UnpackServerData(const Net::Request::JsonResponse& response) const override;
};

namespace General {

// The product list.
class GeneralBundleServerInfo : public IBundleServerInfo {
  RT_LOCAL_OBJECT(GeneralBundleServerInfo, IBundleServerInfo)
  // Makes 1020300 of "1.2.3": two digits for each of four parts. Throws for a part that is no number, or too large.
  static int64_t ConvertVersionToNumber(const std::string& version);
  std::string GetServerUrl() const override;
  Parameters GetParameters(const std::string& packageName, const std::string& resourceTypeCode,
                           const std::string& version) const override;
  rt::Ref<BundleSubAppDataModel> UnpackServerData(const Net::Request::JsonResponse& response) const override;
};

}  // namespace General
}  // namespace Kestrum::App
