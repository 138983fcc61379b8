#pragma once
#include "engine/core/Delegate.h"
#include "engine/core/Enum.h"

namespace ZQV {

// Facts about the device and the app, how much the device can do, and small services of the system.
//
//   if (Sys::GetPerf()->GetOverall() == Sys::PerfLevel::Poor) ...
//   std::string language = Sys::GetInfo()->GetLanguage();
class Sys {
 public:
  enum class PerfLevel : int32_t { None = -1, Poor = 0, Average = 1, Good = 2 };
  RT_NESTED_ENUM(PerfLevel, None, Poor, Average, Good)
  enum class NetworkInfoValue : int32_t { Disconnected = 0, Cellular = 1, Local = 2 };
  RT_NESTED_ENUM(NetworkInfoValue, Disconnected, Cellular, Local)

  class IChannelInfo : public rt::Interface {
   public:
    RT_INTERFACE(IChannelInfo)
    virtual bool IsMainlandChannel() = 0;
    virtual bool IsMainlandChannelOversea() = 0;
    virtual bool IsForeignChannel() = 0;
    virtual bool IsPureMainlandChannel() = 0;
  };

  class IInfo : public rt::Interface {
   public:
    RT_INTERFACE(IInfo)
    virtual std::string GetLanguage() = 0;
    virtual std::string GetRegion() = 0;
    // Returns the language of the previous run.
    virtual std::string GetLastLanguage() = 0;
    virtual std::string GetChannel() = 0;
    virtual rt::Ref<IChannelInfo> GetChannelInfo() = 0;
    virtual bool IsDebugBuild() = 0;
    virtual std::string GetBundleId() = 0;
    virtual bool IsHarmonyOS() = 0;
    virtual bool IsAndroidPlatform() = 0;
    virtual bool IsIOSPlatform() = 0;
    virtual bool IsEditor() = 0;
    virtual bool HasFreeDiskSpace() = 0;
    // These return disk space in MB of a million bytes.
    virtual int32_t GetFreeDiskSpace() = 0;
    virtual int32_t GetTotalDiskSpace() = 0;
    virtual bool IsPortrait() = 0;
    virtual bool GetSupport64Bit() = 0;
    virtual bool IsPureEdition() = 0;
    virtual bool IsReleaseDebug() = 0;
    virtual bool IsPreviewMode() = 0;
    virtual NetworkInfoValue GetNetworkInfo() = 0;
    virtual int32_t GetFreeMemoryMB() = 0;

    // Lines of the debug console's page about the system. Without a category they come under "Other".
    virtual void AddDebugInfo(const std::string& name, const std::string& data, const std::string& category) = 0;
    virtual void AddDebugInfo(const std::string& name, rt::Delegate<std::string()> getter,
                              const std::string& category) = 0;
    virtual void InsertDebugInfo(const std::string& name, const std::string& data, int32_t index,
                                 const std::string& category) = 0;
    virtual void InsertDebugInfo(const std::string& name, rt::Delegate<std::string()> dataGetter, int32_t index,
                                 const std::string& category) = 0;
    virtual void RemoveDebugInfo(const std::string& category) = 0;
    virtual void RemoveDebugInfo(const std::string& category, const std::string& name) = 0;
  };

  class IPerf : public rt::Interface {
   public:
    RT_INTERFACE(IPerf)
    virtual PerfLevel GetComputing() = 0;
    virtual PerfLevel GetGraphics() = 0;
    virtual PerfLevel GetIO() = 0;
    virtual PerfLevel GetMemory() = 0;
    virtual PerfLevel GetOverall() = 0;
    virtual void Evaluate() = 0;
    virtual void SetPerfLevel(PerfLevel level) = 0;
  };

  class IMisc : public rt::Interface {
   public:
    RT_INTERFACE(IMisc)
    virtual void ShowToast(const std::string& toast) = 0;
  };

  // These return the parts of the system service, or null when the service cannot start.
  static rt::Ref<IInfo> GetInfo();
  static rt::Ref<IPerf> GetPerf();
  static rt::Ref<IMisc> GetMisc();
  static void ShowToast(const std::string& toast);

  static void SetInstance(rt::Ref<IPerf> perf);
  static void SetInstance(rt::Ref<IInfo> info);
  static void SetInstance(rt::Ref<IMisc> misc);
  static void TrySetPerf(rt::Ref<IPerf> perf);
  static void TrySetInfo(rt::Ref<IInfo> info);
  static void TrySetMisc(rt::Ref<IMisc> misc);
  static bool CheckInit();
  static void ClearEverything();
};

}  // namespace ZQV
