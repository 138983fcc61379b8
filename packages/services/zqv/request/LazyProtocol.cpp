/*
 * Hands out the kept answer while it is young enough, and otherwise asks the host app and keeps
 * the outcome.
 */
#include "services/zqv/request/LazyProtocol.h"

#include "engine/tasks/Time.h"
#include "services/zqv/request/Request.h"

namespace ZQV {

LazyProtocol::Value LazyProtocol::GetValue(const ::Kestrum::Zaziv::Natives::RouteArguments& args) {
  double now = rt::Time::GetRealTime();
  // An age equal to the time-out still counts as fresh.
  if (_lastTime && now - *_lastTime <= _refreshTimeout) return _last;
  Value value;
  value.success = Request::Route(_protocol, value.data, args);
  _lastTime = now;
  return _last = value;
}

}  // namespace ZQV
