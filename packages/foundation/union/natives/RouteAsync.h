#pragma once
#include "foundation/union/natives/RouteArguments.h"

namespace Kestrum::Zaziv::Natives {

// Sends routes whose answer nobody waits for, in order, on a thread of its own. From any thread. Arguments are written
// down at once, so that later changes to them are not sent.
class RouteAsync {
 public:
  static void Send(const std::string& url, const RouteArguments& args = {});
  // With a flat record's values as texts.
  static void SendDict(const std::string& url, const RouteArguments& args);
  // Names and values in turn. Pairs with an empty value are left out.
  static void SendPairs(const std::string& url, const std::vector<std::string>& keyValuePairs);
  // Ends the thread after what is queued; the next route starts another.
  static void Destory();
  static void ClearEverything();
};

}  // namespace Kestrum::Zaziv::Natives
