#pragma once
#include <cstdint>
#include <optional>
#include <string>

#include "engine/core/Enum.h"

namespace rt {

// The numbers are stored and exchanged with scripts.
enum class SystemLanguage {
  Afrikaans,
  Arabic,
  Basque,
  Belarusian,
  Bulgarian,
  Catalan,
  Chinese,
  Czech,
  Danish,
  Dutch,
  English,
  Estonian,
  Faroese,
  Finnish,
  French,
  German,
  Greek,
  Hebrew,
  Hungarian,
  Icelandic,
  Indonesian,
  Italian,
  Japanese,
  Korean,
  Latvian,
  Lithuanian,
  Norwegian,
  Polish,
  Portuguese,
  Romanian,
  Russian,
  SerboCroatian,
  Slovak,
  Slovenian,
  Spanish,
  Swedish,
  Thai,
  Turkish,
  Ukrainian,
  Vietnamese,
  ChineseSimplified,
  ChineseTraditional,
  Unknown
};
RT_ENUM(SystemLanguage, Afrikaans, Arabic, Basque, Belarusian, Bulgarian, Catalan, Chinese, Czech, Danish, Dutch,
        English, Estonian, Faroese, Finnish, French, German, Greek, Hebrew, Hungarian, Icelandic, Indonesian, Italian,
        Japanese, Korean, Latvian, Lithuanian, Norwegian, Polish, Portuguese, Romanian, Russian, SerboCroatian, Slovak,
        Slovenian, Spanish, Swedish, Thai, Turkish, Ukrainian, Vietnamese, ChineseSimplified, ChineseTraditional,
        Unknown)

enum class DeviceType { Unknown, Handheld, Console, Desktop };
RT_ENUM(DeviceType, Unknown, Handheld, Console, Desktop)

enum class NetworkReachability { None = 0, Carrier = 1, Local = 2 };
RT_ENUM(NetworkReachability, None, Carrier, Local)

// Memory of this process, in bytes.
struct MemoryUse {
  int64_t reserved = 0;   // from the system
  int64_t allocated = 0;  // really filled
  int64_t heap = 0;       // in use by the program's objects; the address sanitizer hides it
};

// What is known of the phone. Every fact can be set; `Device::Get() = {}` restores the defaults.
struct Device {
  static Device& Get();

  std::string operatingSystem = "Android OS 13 / API-33 (KESTRUM)";
  std::string name = "Kestrum Phone";
  std::string model = "Kestrum KP-1";
  DeviceType type = DeviceType::Handheld;
  std::string processorType = "ARM64 FP ASIMD AES";
  int processorCount = 8;
  int processorFrequency = 2800;  // MHz
  int systemMemory = 8192;        // MB
  float batteryLevel = 1;         // 0 to 1
  SystemLanguage systemLanguage = SystemLanguage::English;
  NetworkReachability reachability = NetworkReachability::Local;
  std::optional<MemoryUse> memoryUse;  // read it with GetMemoryUse()

  bool hasLocation = true;
  bool hasAccelerometer = true;
  bool hasGyroscope = true;
  bool hasVibration = true;

  std::string graphicsName = "Software renderer";
  std::string graphicsVendor = "Kestrum";
  std::string graphicsVersion = "OpenGL ES 3.2";
  int maxTextureSize = 8192;
  int renderTargetCount = 8;
  bool hasFreeTextureSizes = true;  // other than powers of two
  bool has3DTextures = true;
  bool hasComputeShaders = true;
  bool hasShadows = true;
  bool hasSparseTextures = false;
};

// What the device was told to say, else what is measured now.
MemoryUse GetMemoryUse();

}  // namespace rt
