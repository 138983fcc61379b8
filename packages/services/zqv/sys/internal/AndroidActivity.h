#pragma once
#include <string>
#include <vector>

#include "engine/core/Delegate.h"

namespace rt {
struct AndroidDevice;
}

namespace ZQV::Impl::Sys::Info::Basic {

// The app's Android activity. In the editor there is none: permissions count as granted and requests are left out.
class AndroidActivity {
 public:
  static constexpr int PERMISSION_GRANTED = 0;
  static constexpr int PERMISSION_DENIED = -1;

  static rt::AndroidDevice* GetCurrent();
  static int GetSdkVersion();

  // On Android's own thread for the screen, which is not the engine's main thread.
  static void RunOnUiThread(rt::Action<> action);
  static int CheckSelfPermission(const std::string& permission);
  static void RequestPermission(const std::string& permission, int requestCode);
  // Asks for those that are not granted yet.
  static void RequestPermissions(const std::vector<std::string>& permissions, int requestCode);
  static bool ShouldShowRequestPermissionRationale(const std::string& permission);

  // These may be used on the device alone.
  static void BackPressed();
  static void StartActivity(const std::string& action);  // errors are logged
  static void StartActivityForResult(const std::string& action, int requestCode);
};

}  // namespace ZQV::Impl::Sys::Info::Basic
