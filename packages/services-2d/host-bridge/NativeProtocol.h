#pragma once
#include "foundation/ksjson/KSJsonObject.h"

namespace Kestrum::Modules::Native {

// The host's answers that are asked for once.
struct AppConfigData {
  static inline std::optional<std::string> isDebug;
  static inline std::optional<std::string> isInternationalApp;
  static inline std::optional<std::string> appConfig;
};

// The host's routes, one function each. Where a route fails the answer is false, 0, empty or none unless another is
// said.
class NativeProtocol {
 public:
  RT_RECORD(NativeProtocol)
  // These give the host's reply as it is, or none without a host app.
  static std::optional<std::string> OpenProtocol(const std::string& url);
  static std::optional<std::string> SendMessage(const std::string& key, const std::string& value);
  // Throws for what scripts may not send. The host app cannot know who asks. Its downloader and unpacker reach every
  // file, the compiled code of games too, and the answer to a request comes as the message that the request names: that
  // must not be the host's order to load a game.
  static void CheckMessageOfScript(const std::string& key, const std::string& value);

  // These show and remove the banner.
  static void AddAd();
  static void RemoveAd();
  static void ShowNativeAd() { ShowNativeAd(false); }
  static void ShowNativeAd(bool isLoading);
  // Only asks whether an interstitial is loaded; the text is not sent.
  static void ShowNativeParams(const std::string& params);
  static bool IsInterstitialLoad(const std::optional<std::string>& packageName = {});
  // Shows the parental gate.
  static void ShowVerify(const std::string& json);
  static void ShowToast(const std::string& text);
  // Further calls send nothing until the entrance has been hidden.
  static void ShowDemoPackageEntrance(int position);
  static void HideDemoPackageEntrance();

  // Returns -1 when the host does not tell.
  static int64_t GetSDCardAvailableSizeMB();
  // Returns the notch's size on a screen that is 600 high, where the host counts with 1080.
  static float getNotchSize();
  static bool GetIsSupportBundle();
  static bool IsLowPerformanceDevice();
  static std::string GetBaseUrl(int type);
  // These two keep the first answer. The configuration is a JSON text.
  static bool GetDebug();
  static std::optional<std::string> GetAppConfig();
  // These two come from the configuration that the app read when it started.
  static bool IsInternationalApp();
  static std::string GetLanguage();
  static bool IsKSPackage() { return true; }
  static bool IsCompatibilityMode() { return true; }

  static void SetSharedPreferences(const std::string& key, const std::string& value);
  // An empty value counts as missing.
  static std::string GetSharedPreferences(const std::string& key, const std::string& defaultValue);
  // Returns the volumes as a JSON text.
  static std::optional<std::string> GameSoundingSetting();
  static void SetGameSoundSetting(float bgVolume, float soundEffectVolume);
  // Gives the child coins, or spends them when the number is below 1.
  static void changeCroakleCoin(int num, const std::string& des);
  static rt::Ref<Brio::KSJsonObject> getCroakleRewardCoin();

  static void SetCrashTag(const std::string& key, const std::string& value);
  static void SetGameState(const std::string& state, const std::string& customInfo);
  // These send the number of an enumeration's value.
  template <class T>
  static void EmbedGameStatus(T value) {
    SendEmbedStatus(static_cast<int>(value));
  }
  template <class T>
  static std::optional<std::string> GameStatus(T value) {
    return SendMessage("gameStatus", std::to_string(static_cast<int>(value)));
  }

  static inline bool isShowDemoPackageEntrance = false;

 private:
  static void SendEmbedStatus(int value);
};

}  // namespace Kestrum::Modules::Native
