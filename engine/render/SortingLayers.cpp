#include "engine/render/SortingLayers.h"

#include "engine/core/StateReset.h"

namespace rt {
namespace {

constexpr const char* kDefault = "Default";
std::vector<std::string> names{kDefault};
// An id counts the other layers from 1: it does not depend on where "Default" lies.
int defaultOrder = 0;

}  // namespace

void SortingLayers::SetNames(std::vector<std::string> given) {
  if (std::find(given.begin(), given.end(), kDefault) == given.end()) given.insert(given.begin(), kDefault);
  names = std::move(given);
  defaultOrder = static_cast<int>(std::find(names.begin(), names.end(), kDefault) - names.begin());
}
const std::vector<std::string>& SortingLayers::GetNames() { return names; }

int SortingLayers::GetId(std::string_view name) {
  auto found = std::find(names.begin(), names.end(), name);
  int order = static_cast<int>(found - names.begin());
  if (found == names.end() || order == defaultOrder) return 0;
  return order < defaultOrder ? order + 1 : order;
}
int SortingLayers::GetOrder(int id) {
  if (id <= 0) return defaultOrder;
  return id <= defaultOrder ? id - 1 : id;
}

static const StateReset reset([] { SortingLayers::SetNames({}); });

}  // namespace rt
