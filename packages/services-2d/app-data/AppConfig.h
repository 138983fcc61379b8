#pragma once
#include "engine/core/OrderedMap.h"
#include "foundation/ksjson/KSJsonObject.h"
#include "services-2d/configuration/ConfigurationBase.h"

namespace Kestrum::App {

// The 2D layer's configuration files in the application package. Each is read on first use; a missing one is empty.
//
//   bool hotFix = AppConfig::GetApp()->GetBoolean("luaHotFix", true);
class AppConfig {
 public:
  RT_RECORD(AppConfig)
  using Configuration = rt::Ref<::Kestrum::Modules::Configurations::IConfiguration>;

  class AppJsonData : public rt::Object {
    RT_OBJECT(AppJsonData)
    rt::OrderedMap<std::string, std::string> BUILD_IN_MODULE;
    bool DEBUG_MODULE = false;
    bool ENABLED_DS_EVENT = false;
    bool IS_RECOMMEND_APP = false;
  };

  static constexpr const char* ConfigFolder = "E2dApp/Config/";

  // Returns the properties, of which the platform's go before the general ones. A malformed line throws.
  static Configuration GetConfig();
  // Returns their subset "application".
  static Configuration GetApp();
  // Returns the switches of "application.json", all off when it cannot be read.
  static rt::Ref<AppJsonData> GetJsonData();

  // Reads the properties anew, and keeps nothing.
  static Configuration LoadConfig();
  // Reads the properties anew, in place of those that are kept.
  static Configuration ReSet();
  // Reads a file of the configuration folder, always from the package.
  static std::string ReadAllText(const std::string& fileName, bool isStreamingAssets = true);
  // Returns null for an empty file. What is no JSON throws with `savemode`; without, it is logged and gives null.
  static rt::Ref<Brio::KSJsonObject> JsonDecode(const std::string& fileName,
                                                const rt::Ref<Brio::KSJsonOptions>& options = nullptr,
                                                bool savemode = false);
};

}  // namespace Kestrum::App
