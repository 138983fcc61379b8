#pragma once
#include <optional>

#include "engine/core/Enum.h"
#include "foundation/union/natives/RouteArguments.h"

namespace Kestrum::Zaziv::Natives {

struct RoutingResult {
  RT_RECORD(RoutingResult)
  int status = 0;  // 1 success, 404 no such route, else failure
  std::string message;
  std::optional<std::string> data;
};

enum class RoutingCode { Failed = 0, Success = 1, SuccessRawData = 2 };
RT_ENUM(RoutingCode, Failed, Success, SuccessRawData)

// Asks the host app for a service and waits for the answer: "kestrum://module/action?JSON", the scheme may be left out.
// For the main thread; no error reaches the caller. Routes that the host does not know are asked for once.
class RoutingProtocol {
 public:
  static RoutingCode TryInvoke(std::string url, const RouteArguments& args, std::optional<std::string>& data);
  struct Answer {
    bool success = false;
    std::optional<std::string> data;
  };
  static Answer Invoke(const std::string& url, const RouteArguments& args = {});
  static bool Route(const std::string& url, std::optional<std::string>& data, const RouteArguments& args = {});
  // Calls the route and puts its answer into `value`. Returns true only when the answer reads as "true" or "false".
  static bool Route(const std::string& url, bool& value, const RouteArguments& args = {});

  // Calls of this route ("module/action") are not logged from now on.
  static void DisableLog(const std::string& route);
  static void Clear();

  static std::optional<std::string> GetAppConfig();
  static std::optional<std::string> GetSoundSetting();
  static void ClearEverything();
};

}  // namespace Kestrum::Zaziv::Natives
