/*
 * Builds a plain text report of the device and the running app, one "name: value" line at a time
 * under section headings. GetDetail reads the engine's shared device, application and screen
 * objects plus the clock and physics at the moment of the call, and keeps nothing between calls.
 * GetBytesReadable turns a byte count into a short text; the report uses it for the memory line.
 */
#include "foundation/union-sampler/SystemInfo.h"

#include "engine/core/text/Format.h"
#include "engine/device/Application.h"
#include "engine/device/Device.h"
#include "engine/device/Screen.h"
#include "engine/physics/Physics.h"
#include "engine/tasks/Time.h"

namespace Kestrum::Zaziv::Sampler {

std::string SystemInfo::GetDetail() {
  const rt::Device& device = rt::Device::Get();
  const rt::Application& app = rt::Application::Get();
  const rt::Screen& screen = rt::Screen::Get();
  std::string text;
  // Appends one line and its line break. Without arguments the text is added as it stands and not
  // run through Format, so headings need no escaping.
  auto line = [&text]<class... A>(std::string_view format, const A&... args) {
    if constexpr (sizeof...(A) > 0)
      text += rt::Format(format, args...);
    else
      text += format;
    text += '\n';
  };
  line("==========System==========");
  line("Operating System: {0}", device.operatingSystem);
  line("Device Name: {0}", device.name);
  line("Device Type: {0}", device.type);
  line("Device Model: {0}", device.model);
  line("CPU Type: {0}", device.processorType);
  line("CPU Count: {0}", device.processorCount);
  // The shift turns megabytes into bytes. Widening to 64 bits comes first, since 2048 << 20 is
  // already 2^31 and too much for an int. 4096 gives "4 GB".
  line("System Memory: {0}", GetBytesReadable(int64_t(device.systemMemory) << 20));
  // The level is scaled from a fraction: 0.5 shows as 50%.
  line("Battery Level: {0}%", device.batteryLevel * 100);
  // Divided as a float to keep the decimals: 2400 shows as 2.4, where an int division would give
  // 2.
  line("Processor Frequency: {0}GHz", float(device.processorFrequency) / 1000);

  line("==========Network==========");
  // A kind of connection not named here shows as "...".
  const char* reachability = device.reachability == rt::NetworkReachability::None      ? "N/A"
                             : device.reachability == rt::NetworkReachability::Carrier ? "Data"
                             : device.reachability == rt::NetworkReachability::Local   ? "WiFi"
                                                                                       : "...";
  line("Reachability: {0}", reachability);

  line("==========Engine==========");
  line("Version: {0}", app.engineVersion);
  line("Debug: {0}", app.isDebugBuild);
  line("System Language: {0}", device.systemLanguage);
  line("Platform: {0}", app.platform);
  line("Incremental GC: {0}", app.hasIncrementalCollector);
  line("Application Version: {0}", app.version);

  line("==========Display==========");
  line("Resolution: {0}x{1}", screen.width, screen.height);
  line("DPI: {0}", screen.dpi);
  line("Orientation: {0}", screen.orientation);
  line("RefreshRate: {0:F1}", screen.GetRefreshRate());

  line("==========Graphics==========");
  line("Device Name: {0}", device.graphicsName);
  line("Device Vendor: {0}", device.graphicsVendor);
  line("Device Version: {0}", device.graphicsVersion);
  line("Max Tex Size: {0}", device.maxTextureSize);
  line("NPOT Support: {0}", device.hasFreeTextureSizes);
  line("Render Textures: Yes ({0}", device.renderTargetCount);
  line("3D Textures: {0}", device.has3DTextures);
  line("Compute Shaders: {0}", device.hasComputeShaders);
  line("Shadows: {0}", device.hasShadows);
  line("Sparse Textures: {0}", device.hasSparseTextures);

  line("==========Features==========");
  line("Location: {0}", device.hasLocation);
  line("Accelerometer: {0}", device.hasAccelerometer);
  line("Gyroscope: {0}", device.hasGyroscope);
  line("Vibration: {0}", device.hasVibration);

  line("==========Runtime==========");
  line("Play Time: {0}", float(rt::Time::GetUnscaledTime()));
  line("Level Play Time: {0}", float(rt::Time::GetTimeSinceSceneLoad()));
  line("Time Scale: {0}", rt::Time::GetTimeScale());
  line("Quality Level: {0} ({1})", app.GetQualityName(), app.qualityLevel);
  rt::Vector3 gravity = rt::Physics::GetGravity();
  line("Gravity: ({0:F2}, {1:F2}, {2:F2})", gravity.x, gravity.y, gravity.z);
  return text;
}

std::string SystemInfo::GetBytesReadable(int64_t bytes) {
  // Negative counts end here too, so the shifts below see only values from 1024 up.
  if (bytes < 1024) return rt::Format("{0} B", bytes);
  // Each unit's value keeps ten more bits, for the decimals.
  static constexpr const char* kUnits[] = {"KB", "MB", "GB", "TB", "PB", "EB"};
  // Moves up a unit while the count reaches the next one: 1536 >> 20 is 0, so it stays at KB. The
  // check on unit comes first, as it ends the loop at EB before a shift by 70, which a 64-bit
  // value does not allow.
  int unit = 0;
  while (unit < 5 && bytes >> (10 * (unit + 2))) ++unit;
  // Shifts by one unit less than the chosen one and divides the rest by 1024: 1536 gives 1.5 KB.
  // At most three decimals are shown, without trailing zeros, so 1048575 gives "1023.999 KB".
  return rt::Format("{0:0.###} {1}", double(bytes >> (10 * unit)) / 1024, kUnits[unit]);
}

}  // namespace Kestrum::Zaziv::Sampler
