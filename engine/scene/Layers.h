#pragma once
#include <string>
#include <string_view>

namespace rt {

// The names of the 32 layers: 0 is "Default", 5 is "UI", the others are free.
class Layers {
 public:
  // -1 for an unknown name; "" for a layer without one.
  static int GetNumber(std::string_view name);
  static const std::string& GetName(int layer);
  static void SetName(int layer, const std::string& name);
};

}  // namespace rt
