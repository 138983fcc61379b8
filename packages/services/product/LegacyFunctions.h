#pragma once
#include "engine/core/Exception.h"
#include "engine/device/Application.h"
#include "foundation/union/natives/NativeReflect.h"
#include "services/product/OpenProtocol.h"

namespace Kestrum::Nimbo::Product {

// For games written against the host app's earlier interface. Most are one route of the host now; what the host no
// longer offers does nothing, or gives a fixed answer.
class LegacyFunctions {
 public:
  static void OpenSettings();
  static bool IsAppInstalled(const std::string& appkey);
  static void ShowAdView(int layout);
  static void HideAdView();
  static void AddKestrumWebView();
  static void ShowToast(const std::string& text);
  // The app's language, or the device's where the host names none: "en", "zht".
  static std::string GetLanguage();
  static std::string GetSystemLang();
  static void ShowVerify(int kind, const std::string& place = "0");
  static void ShowClosingAdvertisement();
  static void ShowRest();
  static void ShowParentCenter();
  static bool CheckDownloadMarket();
  static void RequestAdList(int adPlace);
  static int GetAppAge();
  static std::string GetStringForKey(const std::string& key) { return OpenProtocol::GetStringForKey(key); }

  // Returns the storage's total size as the host writes it: "64 GB".
  static std::string GetSDTotalSize();
  // -1 where they are not known.
  static int64_t GetSDAvailableSizeByte();
  static int GetSDCardAvailableSizeInMB();
  static int GetSDTotalSizeInMB();

  // The host's class, called by name.
  static std::string OpenProtocol(const std::string& args);
  static void CallStatic(const std::string& method, const std::vector<rt::Box>& args = {}) {
    if (!IsEditor()) Zaziv::Natives::NativeReflect::CallStatic(method, args);
  }
  template <class T>
  static T CallStatic(const std::string& method, const std::vector<rt::Box>& args = {}) {
    return IsEditor() ? T() : Zaziv::Natives::NativeReflect::CallStatic<T>(method, args);
  }

  static void DLApk(const std::string&, const std::string&, int, bool) {}
  static void PlayVideoMovie(const std::string&) {}
  static void PlayBoxVideo(const std::string&) {}
  static void OpenLocalBox() {}
  static void HuaWeiSignIn() {}
  static void HuaWeiSignOut() {}
  static void ShowOlderAgeNative() {}
  static void LaunchKestrumUpdate() {}
  static void RequestParentCenterAd() {}
  static void HandleLocalData(int) {}
  static void JoinQQGroup() {}
  static void GiveMePraise(const std::string&) {}

  static std::string GetApkDlProgress(const std::string&, const std::string&) { return ""; }
  static std::string GetAdvertisementData(int) { return ""; }
  static std::string GetShowTime(const std::string&) { return ""; }
  static std::string GetDeviceModel() { return ""; }
  static std::string ShowUpdateBabyInfoDialog() { return ""; }
  static std::string GetAndroidID() { return ""; }
  static std::string GetAge4Umeng() { return ""; }
  static bool ShowInsertScreenNative() { return true; }
  static bool ExistsApk(const std::string&) { return false; }
  static bool IsUpdate() { return false; }

  static void WriteShowTime(const std::string& key, const std::string& updateTime, int showNum);
  static float GetScreenSizeOfDevice();

  static void SetKeyChain(const std::string&, const std::string&) { throw rt::NotSupportedException(); }
  static std::string GetKeyChain(const std::string&) { throw rt::NotSupportedException(); }
  static void DeleteKeyChain(const std::string&) { throw rt::NotSupportedException(); }
  static bool IsOpenLocalBox() { throw rt::NotSupportedException(); }

 private:
  // There is no host app there: questions get fixed answers.
  static bool IsEditor() { return rt::Application::Get().isEditor; }
};

}  // namespace Kestrum::Nimbo::Product
