#pragma once
#include <string>

namespace Kestrum::Zaziv {

struct BuildVersion {
  // "yyyy-MM-dd HH:mm:ss", of the day this library was built.
  static const std::string BUILD_TIME;
};

}  // namespace Kestrum::Zaziv
