/*
 * Declares how the app learns about its surroundings: a main object that answers from strings it
 * holds or by asking the platform, and a channel object that sorts the distribution channel. The
 * main object creates the channel object and hands the same one to its callers, so an answer
 * remembered there is shared. Free and total disk size go through a small throttle.
 */
#pragma once
#include "services/zqv/sys/Sys.h"

namespace ZQV::Impl::Sys::Info::Basic {

class BasicChannelInfo : public rt::Object, public ::ZQV::Sys::IChannelInfo {
  RT_OBJECT(BasicChannelInfo)
  bool IsMainlandChannel() override;
  bool IsMainlandChannelOversea() override;
  // Asked of the host once.
  bool IsForeignChannel() override;
  bool IsPureMainlandChannel() override { return IsMainlandChannel(); }

 private:
  // Empty until there is an answer, which tells "not asked yet" apart from a remembered false.
  std::optional<bool> IsAndroidInternationalApp;
};

// What the engine, the host app and its configuration know. Language and channel stay as they are at the start.
class BasicInfo : public rt::Object, public ::ZQV::Sys::IInfo {
  RT_OBJECT(BasicInfo)
  BasicInfo();
  std::string GetLanguage() override { return _lang; }
  std::string GetRegion() override;
  std::string GetLastLanguage() override { return _lastLang; }
  std::string GetChannel() override { return _ch; }
  rt::Ref<::ZQV::Sys::IChannelInfo> GetChannelInfo() override { return _chInfo; }
  bool IsDebugBuild() override;
  std::string GetBundleId() override;
  bool IsHarmonyOS() override;
  bool IsAndroidPlatform() override;
  bool IsIOSPlatform() override;
  bool IsEditor() override;
  // Goes through GetFreeDiskSpace, so the two-second limit holds here too.
  bool HasFreeDiskSpace() override { return GetFreeDiskSpace() > 0; }
  int32_t GetFreeDiskSpace() override;
  int32_t GetTotalDiskSpace() override;
  bool IsPortrait() override;
  bool GetSupport64Bit() override;
  bool IsPureEdition() override { return false; }
  bool IsReleaseDebug() override { return false; }
  bool IsPreviewMode() override;
  ::ZQV::Sys::NetworkInfoValue GetNetworkInfo() override;
  int32_t GetFreeMemoryMB() override;

  void AddDebugInfo(const std::string& name, const std::string& data, const std::string& category) override;
  void AddDebugInfo(const std::string& name, rt::Delegate<std::string()> getter, const std::string& category) override;
  void InsertDebugInfo(const std::string& name, const std::string& data, int32_t index,
                       const std::string& category) override;
  void InsertDebugInfo(const std::string& name, rt::Delegate<std::string()> dataGetter, int32_t index,
                       const std::string& category) override;
  void RemoveDebugInfo(const std::string& category) override;
  void RemoveDebugInfo(const std::string& category, const std::string& name) override;

 private:
  // A size that the host is asked for, every two seconds at most.
  class DiskSpace {
   public:
    // Within two seconds of the last check the caller gets _lastValue; otherwise parse turns the
    // host's text into the new one.
    int32_t Get(const char* route, int32_t (*parse)(const std::string& answer));

   private:
    // Empty before the first check, so the first call has no earlier time to wait for.
    std::optional<double> _lastCheck;
    int32_t _lastValue = 0;
  };

  std::string _ch;
  rt::Ref<BasicChannelInfo> _chInfo = rt::New<BasicChannelInfo>();
  std::string _lang;
  std::string _lastLang;
  // Kept apart from _total, so a check of one size doesn't hold up the other.
  DiskSpace _free;
  DiskSpace _total;
};

}  // namespace ZQV::Impl::Sys::Info::Basic
