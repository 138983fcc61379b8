#pragma once
#include <optional>
#include <span>

#include "sub-apps/sub-app-system/launching/SubAppLaunchArgs.h"

namespace Kestrum::Nimbo::UEToolkit {

// The questionnaire that testers fill in at the end.
struct Config {
  RT_RECORD(Config)
  std::string title;
  std::vector<std::string> questions;

  // Gives none for a blank text and for one that is no JSON, and empty fields for JSON of another shape. Faults are
  // logged.
  static std::optional<Config> LoadFromJson(std::string_view json);
};

// The mode of builds in which testers play: games count what happens (see Statistics), and a questionnaire follows.
class UE {
 public:
  static constexpr const char* SUBAPP_ID = "s997.module-user-experience";

  static bool GetEnabled();
  // Returns none outside the mode, and a questionnaire that tells of the failure when none was given to Startup.
  static std::optional<Config> GetConfig();
  // Keeps the questionnaire and shows the overlay. Only the first call counts.
  static void Startup(std::optional<Config> config);
  // Counts a finished play.
  static void DoEnd();
  // Counts a finished play and starts the review game at its last entry, without waiting for it.
  static void GoToReviewScene();
};

class UEUtil {
 public:
  // Returns the key of the first entry that is no scene of this mode.
  static std::optional<std::string> GetNormalSceneResKey(std::span<const SubAppSys::SubAppEntryData> entries);
};

}  // namespace Kestrum::Nimbo::UEToolkit
