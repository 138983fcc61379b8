#pragma once
#include "foundation/ksjson/KSJsonObject.h"

namespace Kestrum::Zaziv::Core3D {

// Which 3D app runs. A main app has an id like "eworld.main", which makes it of the type "world"; every other id is
// that of a sub-app.
//
//   if (AppCfg3D::IsDefaultApp(appId)) ...   AppCfg3D::Default->GetAppId()
class AppCfg3D : public rt::Object {
  RT_OBJECT(AppCfg3D)
  static constexpr const char* MAIN = "main";
  static constexpr const char* FILE_NAME = "app.cfg.json";

  static inline rt::Ref<AppCfg3D> Default;            // replaced with every load request
  static inline std::string RawAppId;                 // as the host sent it
  static inline std::optional<std::string> MapAppId;  // the launch parameters name another app to run

  std::string appCode;  // MAIN, or a sub-app's id
  std::string appType;  // of a main app
  std::vector<std::string> languages;
  rt::Ref<Brio::KSJsonObject> Params;  // the host's launch parameters
  int LogLevel = -1;                   // none

  // Make the configuration and install it as Default.
  static void InitWithAppId(const std::string& appId);
  static void InitWithLines(const std::vector<std::string>& lines);
  void OnParseParams();

  // Worked out once.
  const std::string& GetAppId();
  const std::string& GetFullAppId() { return GetAppId(); }
  const std::string& GetLegacyAppId() { return GetAppId(); }
  bool IsMain();
  bool IsUE() const { return appType == "ue"; }
  bool IsRedirected() { return GetAppId() != RawAppId; }
  bool IsStandalone() const;
  std::string ToString() const override;

  static bool Is3D();
  static bool IsDozari();
  static bool IsScience();
  static bool IsMatrix();
  static bool IsWorld();
  static bool IsDefaultApp(const std::string& appId) { return appId == Default->GetAppId(); }
  static bool IsMainApp(const std::string& appId);

 private:
  std::string MakeAppId() const { return appCode == MAIN ? appType + ".main" : appCode; }
  std::string m_AppId;
};

}  // namespace Kestrum::Zaziv::Core3D
