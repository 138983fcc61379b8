#pragma once
#include <optional>
#include <string>

#include "foundation/union/natives/RouteArguments.h"

namespace ZQV {

// A route of the host app that is asked often and changes seldom: an answer counts for some seconds, a failure too.
//
//   LazyProtocol memory("util/getAvailMemory", 5);
//   if (auto [success, data] = memory.GetValue(); success) Show(*data);
class LazyProtocol {
 public:
  struct Value {
    bool success = false;
    std::optional<std::string> data;
  };

  // A negative time-out asks the host every time.
  LazyProtocol(std::string protocol, float refreshTimeout)
      : _protocol(std::move(protocol)), _refreshTimeout(refreshTimeout) {}

  float GetRefreshTimeout() const { return _refreshTimeout; }
  void SetRefreshTimeout(float seconds) { _refreshTimeout = seconds; }
  // The arguments matter only when the host is asked.
  Value GetValue(const ::Kestrum::Zaziv::Natives::RouteArguments& args = {});

 private:
  std::string _protocol;
  float _refreshTimeout;
  Value _last;
  std::optional<double> _lastTime;  // real time: setting the phone's clock makes no answer older or younger
};

}  // namespace ZQV
