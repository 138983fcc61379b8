#pragma once
#include <string>
#include <utility>
#include <vector>

#include "engine/core/Box.h"
#include "engine/core/OrderedMap.h"

namespace Kestrum::Zaziv::Natives {

// What a route is called with. Named values are a flat record: synchronous calls send each as text, queued ones as it
// is. Any other described value is written as its own JSON.
//
//   RoutingProtocol::Invoke("util/showToast", {{"toastStr", "hi"}, {"isForce", true}});
class RouteArguments {
 public:
  using Record = rt::OrderedMap<std::string, rt::Box>;

  RouteArguments() = default;
  RouteArguments(std::initializer_list<std::pair<std::string, rt::Box>> values) : _record(values), _isRecord(true) {}
  explicit RouteArguments(Record values) : _record(std::move(values)), _isRecord(true) {}
  template <class T>
    requires(!std::is_same_v<std::decay_t<T>, RouteArguments> && std::is_constructible_v<rt::Box, T>)
  explicit RouteArguments(T&& value) : _value(std::forward<T>(value)) {}

  bool IsEmpty() const { return !_isRecord && _value.IsEmpty(); }
  // Returns the arguments as a record, or null when they are another kind of value.
  const Record* GetRecord() const { return _isRecord ? &_record : nullptr; }
  // Each value of the record as text; an absent one is "".
  rt::OrderedMap<std::string, std::string> ToTexts() const;
  // Both throw for a value that has no JSON form.
  std::string ToJson() const;
  std::string ToTextJson() const;

 private:
  Record _record;
  rt::Box _value;
  bool _isRecord = false;
};

}  // namespace Kestrum::Zaziv::Natives
