#pragma once
#include "engine/core/Enum.h"
#include "sub-apps/sub-app-system/launching/SubApp.h"

namespace App::Main {

// Shows the host's welcome overlay while the child is on the home page: the first scene of the sub-app that the app was
// started with.
class AutoWelcome {
 public:
  using SubApp = ::Kestrum::Nimbo::SubAppSys::SubApp;
  enum class EnterMode : int32_t { Normal = 0, Skip = 1, Disabled = 2 };
  RT_NESTED_ENUM(EnterMode, Normal, Skip, Disabled)

  // Every scene switch and every starting sub-app asks from now on.
  static void Install();
  // Which scene is the home page.
  static void Init(const rt::Ref<SubApp>& subApp);
  // Disabled: the host still hears of the home page, but the overlay neither comes nor goes.
  static void SetEnterMode(EnterMode mode) { _enterMode = mode; }
  static void TryEnter(const std::string& targetScene);
  // Without a scene it is the last one.
  static void TryLeave(const std::string& targetScene = {});
  static void ClearEverything();

 private:
  static bool CheckDisabled();

  static inline EnterMode _enterMode = EnterMode::Normal;
  static inline std::string _defaultResKey;
  static inline std::string _defaultSubAppId;
  static inline std::string _leaveResKey;
};

}  // namespace App::Main
