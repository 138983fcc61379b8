#pragma once
#include "engine/scene/SceneObject.h"

namespace Kestrum::Framework::Utilities {

// Sends the 2D games' events to the host app's two statistics: an outside one, which knows the child's age, and the
// maker's own. Main thread only.
//
//   DataStatisticsUtilities::SendDataStatistics("D_100", "module opened", moduleId, "");
class DataStatisticsUtilities {
 public:
  RT_RECORD(DataStatisticsUtilities)
  static constexpr int MAX_EXPERICE_TIP_COUNT = 20;
  static inline rt::Ref<rt::Transform> ExpericeTip;  // what holds the lines on the screen, once there are some
  static inline bool ENABLED_DS_UMENG = true;        // SendEventWithAge sends
  static inline bool ENABLED_EI_EXPERIENCE = false;  // each event is shown on the screen, and written to the log
  static inline bool ENABLE_ADB_LOG = false;         // each event is written to the log

  // Sends to both. Nothing is sent when str2 is empty and str3 is not.
  static void SendDataStatistics(const std::string& id, const std::string& eventName, const std::string& str2,
                                 const std::string& str3);
  // `explain` is only shown to developers.
  static void SendEventWithAge(const std::string& name, const std::string& desc, const std::string& explain);
  // Sends the texts up to the first empty one.
  static void RecordEvent(const std::string& str1, const std::string& str2, const std::string& str3);
  // Sends nothing unless both texts are given. The value goes along as JSON.
  static void StartTrackMap(const std::string& str1, const std::string& str2, const rt::Box& keyValueObject);

  // Returns the child's age, or -1 when the host does not tell.
  static int GetAge4Umeng();

  // Shows an event to developers, as the switches say.
  static void ShowExpericeTip(const std::string& name, const std::string& desc);
  static void WriteToLocal(const std::string& text);
};

}  // namespace Kestrum::Framework::Utilities
