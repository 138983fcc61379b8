#pragma once
#include "services/zqv/scene/PlainMiddleware.h"

namespace Kestrum::Nimbo::Product {

// Shows an interstitial by itself while scenes are switched, unless one of its rules is against it. A sub-app keeps it
// from some of its scenes with the launch option "insertAdAutoExcludeScenes". The host app sets the
// pace: one comes at each switch for which it has one ready.
class InsertADAutoShow : public rt::Object, public ::ZQV::Scene::ISwitchSceneMiddleware {
  RT_OBJECT(InsertADAutoShow)
  using Session = rt::Ref<::ZQV::Scene::ISwitchSession>;

  class MoreSettings : public rt::Object {
    RT_OBJECT(MoreSettings)
    bool tempDisable = false;
    bool dontShowAtFirstEntry = false;
    bool dontShowWhenSwitchToSubApp = false;
    bool dontShowWhenSwitchBackSubApp = false;  // into a main sub-app
    bool interruptSubAppDownloads = false;      // downloads pause around the advert

    bool GetDisabled() const;
    // Each call starts the time, or the count of switches, anew.
    void DisableForSeconds(float seconds);
    void RemoveDisableForSeconds();
    void DisableForCounts(int32_t count);
    void RemoveDisableForCounts();
    // Counts one switch off.
    void CheckDisableCounts();

   private:
    void OnSecondsOver();
    bool _disableForSecondsFlag = false;
    int32_t _disableForCounts = 0;
  };

  static inline bool Disable = false;
  // There are none before Init().
  static inline rt::Ref<MoreSettings> Settings;

  static void Init();
  static void ClearEverything();
  // These are for older games, and do nothing.
  static void ExcludeScene(const std::string& /*sceneResKey*/) {}
  static void RemoveExcludeScene(const std::string& /*sceneResKey*/) {}

  ::ZQV::Scene::MiddlewareProcessPhase GetProcessPhase() const override {
    return ::ZQV::Scene::MiddlewareProcessPhase::BeforeLoadTarget;
  }
  bool IsAsyncProcess() const override { return true; }
  void Process(const Session&) override { throw rt::NotSupportedException(); }
  rt::Task<> ProcessAsync(Session session, rt::CancelToken token) override;
};

// Turns all adverts off in the sub-apps that the advert controller lists, and gives the main sub-app its own setting
// back when the child returns to it.
class SwitchSceneADControl : public ::ZQV::PlainMiddleware<::ZQV::Scene::MiddlewareProcessPhase::BeforeLoadTarget> {
  RT_OBJECT(SwitchSceneADControl)
  static void Init();
  static void ClearEverything();
  void Process(const Session& session) override;

 private:
  bool _isEnterSubApp = false;
  bool _isMainAppEnableAD = false;
};

}  // namespace Kestrum::Nimbo::Product
