#pragma once
#include <string>
#include <vector>

#include "engine/core/Exception.h"

namespace rt {

// Joins the parts of an address with "/". One "/" at the end of the base, and one at each end of a part, is dropped.
inline std::string CombineUrl(std::string baseUrl, const std::vector<std::string>& parts) {
  if (baseUrl.empty()) throw ArgumentNullException("baseUrl");
  if (baseUrl.ends_with('/')) baseUrl.pop_back();
  for (std::string_view part : parts) {
    if (part.starts_with('/')) part.remove_prefix(1);
    if (part.ends_with('/')) part.remove_suffix(1);
    baseUrl.append("/").append(part);
  }
  return baseUrl;
}

}  // namespace rt
