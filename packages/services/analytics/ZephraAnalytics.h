#pragma once
#include <optional>

#include "engine/core/Disposable.h"
#include "foundation/union/natives/RouteArguments.h"

namespace Kestrum::Nimbo::Product {

// The maker's first event service: events of up to three values, timed ones, and the screens that are seen. Silent
// while Analytics::DisableAnalyticsV1 is set.
class ZephraAnalytics : public rt::Object, public rt::IDisposable {
  RT_OBJECT(ZephraAnalytics)
 public:
  using Text = std::optional<std::string>;

  ZephraAnalytics();
  // Stops listening to the app's pauses.
  void Dispose() override;

  void Event(const std::string& var1, const Text& var2 = {}, const Text& var3 = {}, const Text& str4 = {});
  void StartTrackMapAnd(const std::string& var1, const std::string& json, const std::string& var2 = "");
  void StartTrackMapIOS(const std::string& /*var1*/, const std::string& /*appKey*/, const std::string& /*value*/ = "") {
  }
  void StartEvent(const std::string& var1, const std::string& var2 = "", const std::string& var3 = "");
  void EndEvent(const std::string& var1, const std::string& var2 = "", const std::string& var3 = "");

  void ActivateView(const std::string& screenName, const std::string& spriteName = "");
  void ActivateViewMainSubApp(const std::string& screenName, const std::string& spriteName = "") {
    ActivateView(screenName, spriteName);
  }
  // The last screen that was sent without a sprite's name. It happens whenever the app is paused.
  void SubmitActivateViewAgain();
  void OnAppPause(bool pause);

 private:
  std::string m_LastScreenName;
};

}  // namespace Kestrum::Nimbo::Product
