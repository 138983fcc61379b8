#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace rt {

// Named planes that transparent things are drawn in, whatever their distance. "Default" is always there, with id 0.
class SortingLayers {
 public:
  // From the back to the front; "Default" goes first where it isn't among them.
  static void SetNames(std::vector<std::string> names);
  static const std::vector<std::string>& GetNames();
  // 0 for an unknown name.
  static int GetId(std::string_view name);
  // Its place from the back.
  static int GetOrder(int id);
};

}  // namespace rt
