/*
 * Keeps three globals that are filled on demand: the merged properties, their "application" subset
 * and the decoded JSON switches. GetConfig and GetApp fill the first two together through ReSet;
 * GetJsonData fills the third by itself, and ReSet leaves it as it is. Both kinds of file are read
 * through ReadAllText, which turns a missing file into empty text, so the parsers need no case for
 * it.
 */
#include "services-2d/app-data/AppConfig.h"

#include "engine/core/StateReset.h"
#include "engine/lua/LuaExport.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "services-2d/configuration/Configurations.h"

namespace Kestrum::App {

RT_CLASS(AppConfig, RT_METHOD(GetConfig), RT_METHOD(GetApp), RT_METHOD(GetJsonData), RT_METHOD(ReSet));
RT_CLASS(AppConfig::AppJsonData, RT_FIELD(BUILD_IN_MODULE), RT_FIELD(DEBUG_MODULE), RT_FIELD(ENABLED_DS_EVENT),
         RT_FIELD(IS_RECOMMEND_APP));

}  // namespace Kestrum::App
RT_LUA_ONLY(Kestrum::App::AppConfig, "JsonData");
RT_LUA(Kestrum::App::AppConfig::AppJsonData);

namespace Kestrum::App {

using Brio::KSJson;
using Modules::Configurations::CompositeConfiguration;
using Modules::Configurations::PropertiesConfiguration;
using Zaziv::PackageReader::PackageAssetsLoader;

namespace {

AppConfig::Configuration _config;
AppConfig::Configuration _App;
rt::Ref<AppConfig::AppJsonData> _jsonData;

const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  _config = _App = nullptr;
  _jsonData = nullptr;
});

}  // namespace

AppConfig::Configuration AppConfig::GetConfig() { return _config ? _config : ReSet(); }

AppConfig::Configuration AppConfig::GetApp() {
  if (!_App) ReSet();
  return _App;
}

rt::Ref<AppConfig::AppJsonData> AppConfig::GetJsonData() {
  if (_jsonData) return _jsonData;
  auto json = JsonDecode("application.json");
  // JSON other than a dictionary, or none at all, leads to the defaults, which are kept too, so
  // the file is not tried again.
  if (json && json->IsDictionary()) _jsonData = json->To<rt::Ref<AppJsonData>>();
  if (!_jsonData) _jsonData = rt::New<AppJsonData>();
  return _jsonData;
}

AppConfig::Configuration AppConfig::LoadConfig() {
  auto config = rt::New<CompositeConfiguration>();
  // The order matters: a key in both files is answered from the one added last, the Android one.
  for (const char* name : {"application.properties.txt", "application.android.properties.txt"})
    config->AddConfiguration(rt::New<PropertiesConfiguration>(ReadAllText(name)));
  return config;
}

AppConfig::Configuration AppConfig::ReSet() {
  // When a malformed line throws here, both kept configurations stay as they were.
  _config = LoadConfig();
  _App = _config->Subset("application");
  return _config;
}

std::string AppConfig::ReadAllText(const std::string& fileName, bool) {
  const std::string path = ConfigFolder + fileName;
  return PackageAssetsLoader::FileExists(path) ? PackageAssetsLoader::ReadAllText(path) : "";
}

rt::Ref<Brio::KSJsonObject> AppConfig::JsonDecode(const std::string& fileName,
                                                  const rt::Ref<Brio::KSJsonOptions>& options, bool savemode) {
  const std::string text = ReadAllText(fileName);
  return savemode ? KSJson::Deserialize(text, options) : KSJson::DeserializeSafeMode(text, options);
}

}  // namespace Kestrum::App
