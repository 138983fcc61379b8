#include "app-3d/app-services/AppCheats.h"

#include <cmath>

#include "app-3d/app-services/SystemStat.h"
#include "engine/device/Preferences.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/core3d/helpers/DebugConsoleHelper.h"
#include "foundation/core3d/helpers/InspectorHelpers.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/cheat/Cheat.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/log/default/DebugConsoleLoggerSettings.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/server-data/SubAppResServerDataService.h"

namespace App::Main {

using namespace Kestrum::Zaziv::Core3D;
using Kestrum::Zaziv::DidavUrezi;
using ZQV::Cheat;

namespace {

constexpr const char* kPerfLevel = "PerfLevel";  // in the preferences
constexpr const char* kDefaultLevel = "Default";

void SwitchRemoteInspector(bool on) {
  RemoteInspectorHelper::SetAutoEnabled(on);
  if (on && !RemoteInspectorHelper::IsStarted()) RemoteInspectorHelper::Start();
  Cheat::Hide();
}

void AddLogLevelCheat() {
  using ZQV::LogLevel;
  const std::vector<std::string> names = {"None", "Info", "Warning", "Error", "Exception"};
  std::string present(rt::EnumName(LogLevel(AppCfg3D::Default->LogLevel)));
  if (std::ranges::find(names, present) == names.end()) present = "None";
  auto choose = [](const std::string& name) {
    if (auto level = rt::ParseEnum<LogLevel>(name)) AppCfg3D::Default->LogLevel = int(*level);
  };
  if (auto group = Cheat::GetGroupNIMBO())
    group->AddCheat(Cheat::Entry::ListOptionsField("全局LogLevel", present, names, choose));
}

void AddSwitchPrefLevelCheat() {
  using ZQV::Sys;
  const int32_t stored = rt::Preferences::GetInt(kPerfLevel, -1);
  const std::string present = stored == -1 ? kDefaultLevel : std::string(rt::EnumName(Sys::PerfLevel(stored)));
  auto choose = [](const std::string& name) {
    if (name == kDefaultLevel)
      rt::Preferences::SetInt(kPerfLevel, -1);
    else if (auto level = rt::ParseEnum<Sys::PerfLevel>(name); level && *level != Sys::PerfLevel::None)
      rt::Preferences::SetInt(kPerfLevel, int32_t(*level));
  };
  if (auto group = Cheat::GetGroupNIMBO())
    group->AddCheat(Cheat::Entry::ListOptionsField("切换性能指标（重启生效）", present,
                                                   {kDefaultLevel, "Poor", "Average", "Good"}, choose));
}

}  // namespace

void AppCheats::AddCheats() {
  auto openInspector = [] {
    RuntimeInspectorHelper::OpenInspector();
    Cheat::Hide();
  };
  Cheat::GetGroup(Cheat::GROUP_NIMBO)
      ->AddCheats({
          Cheat::Entry::Button("层级检视器", openInspector),
          Cheat::Entry::BoolField("远程检视器", RemoteInspectorHelper::GetAutoEnabled(), &SwitchRemoteInspector),
          Cheat::Entry::Button("音量管理", &ShowVolumeSettings),
          Cheat::Entry::Button("LogLevel管理", &ZQV::Impl::Log::Default::DebugConsoleLoggerSettings::ShowSettings),
          Cheat::Entry::BoolField("从资源服务器下载片段", SubAppResServerDataService::GetDownloadSegmentFromResServer(),
                                  &SubAppResServerDataService::SetDownloadSegmentFromResServer),
          Cheat::Entry::Button("开关系统监视", &SystemStat::Toggle),
      });
  AddLogLevelCheat();
  AddSwitchPrefLevelCheat();
}

void AppCheats::ApplyChosenPerfLevel() {
  const auto level = ZQV::Sys::PerfLevel(rt::Preferences::GetInt(kPerfLevel, -1));
  if (level != ZQV::Sys::PerfLevel::None) ZQV::Sys::GetPerf()->SetPerfLevel(level);
}

void AppCheats::ShowVolumeSettings() {
  DebugOptions options;
  for (const char* key : {"Master", "Bgm", "Sound", "Voice"})
    options.push_back(DebugOption::OfValue(
        key, "number", [key] { return GetVolume(key); }, [key](float value) { SetVolume(key, value); }));
  DebugConsoleHelper::ShowSubOptions(options, true);
}

float AppCheats::GetVolume(const std::string& key) {
  return key == "Bgm" ? DidavUrezi::BgmVolume : DidavUrezi::SoundVolume;
}

void AppCheats::SetVolume(const std::string& key, float value) {
  const float volume = std::min(std::abs(value), 1.0f);
  const bool isMaster = key == "Master";
  if (isMaster || key == "Bgm") DidavUrezi::BgmVolume = volume;
  if (isMaster || key == "Sound" || key == "Voice") DidavUrezi::SoundVolume = volume;
}

}  // namespace App::Main
