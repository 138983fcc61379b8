#pragma once
#include <string>
#include <vector>

#include "engine/core/Box.h"

namespace Kestrum::Zaziv::Natives {

// The host app's class, called by name.
class NativeReflect {
 public:
  // Hands a route text to the host and gives its reply.
  static std::string OpenProtocol(const std::string& protocol);
  // Errors are logged and passed on.
  static rt::Box CallStatic(const std::string& method, const std::vector<rt::Box>& args = {});
  template <class T>
  static T CallStatic(const std::string& method, const std::vector<rt::Box>& args = {}) {
    return CallStatic(method, args).Get<T>();
  }
};

}  // namespace Kestrum::Zaziv::Natives
