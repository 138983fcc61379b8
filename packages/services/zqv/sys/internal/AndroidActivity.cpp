/*
 * Wraps the Android device so that callers need not check for the editor themselves. GetCurrent is
 * the single place that decides whether there is a device, and the other methods build on it.
 * Permission calls fall back to "granted" without one, while the calls that start activities or
 * press back go through Require, which throws.
 */
#include "services/zqv/sys/internal/AndroidActivity.h"

#include "engine/core/Log.h"
#include "engine/device/AndroidDevice.h"
#include "engine/device/Application.h"
#include "engine/tasks/Threads.h"

namespace ZQV::Impl::Sys::Info::Basic {

namespace {
// From this version on users grant permissions one by one.
constexpr int kAsksForPermissions = 23;
// Below version 23 there is nothing to ask for, so 22 gives false and 23 gives true. True also
// means that GetCurrent is not null, which the callers rely on.
bool AsksForPermissions() {
  return AndroidActivity::GetCurrent() && AndroidActivity::GetSdkVersion() >= kAsksForPermissions;
}
rt::AndroidDevice& Require() {
  if (auto current = AndroidActivity::GetCurrent()) return *current;
  throw rt::NullReferenceException();
}
}  // namespace

rt::AndroidDevice* AndroidActivity::GetCurrent() {
  return rt::Application::Get().isEditor ? nullptr : &rt::AndroidDevice::Get();
}
int AndroidActivity::GetSdkVersion() { return GetCurrent() ? GetCurrent()->sdkVersion : 0; }

// In the editor the action is dropped, not run in place.
void AndroidActivity::RunOnUiThread(rt::Action<> action) {
  if (GetCurrent()) rt::RunOnWorker([action] { action(); }).Forget();
}

int AndroidActivity::CheckSelfPermission(const std::string& permission) {
  if (!AsksForPermissions()) return PERMISSION_GRANTED;
  return GetCurrent()->HasPermission(permission) ? PERMISSION_GRANTED : PERMISSION_DENIED;
}

void AndroidActivity::RequestPermission(const std::string& permission, int requestCode) {
  RequestPermissions({permission}, requestCode);
}

void AndroidActivity::RequestPermissions(const std::vector<std::string>& permissions, int requestCode) {
  std::vector<std::string> missing;
  for (const std::string& permission : permissions) {
    // Without a device every permission counts as granted, so the list stays empty and GetCurrent
    // is not used below. If one of two permissions is granted, only the other is requested.
    if (CheckSelfPermission(permission) != PERMISSION_GRANTED) missing.push_back(permission);
  }
  if (!missing.empty()) GetCurrent()->RequestPermissions(missing, requestCode);
}

bool AndroidActivity::ShouldShowRequestPermissionRationale(const std::string& permission) {
  return AsksForPermissions() && GetCurrent()->ShouldExplainPermission(permission);
}

void AndroidActivity::BackPressed() { Require().PressBack(); }
void AndroidActivity::StartActivity(const std::string& action) {
  rt::Guarded([&] { Require().StartActivity(action); });
}
void AndroidActivity::StartActivityForResult(const std::string& action, int requestCode) {
  Require().StartActivity(action, requestCode);
}

}  // namespace ZQV::Impl::Sys::Info::Basic
