#pragma once
#include <span>
#include <string>
#include <string_view>

#include "engine/core/Box.h"

namespace rt {

// Composite formats, the same in every language of the device: "{0}", "{1,8}", "{1,-8}", "{0:D4}", "{0:F2}",
// "{0:0.###}",
// "{0:yyyy-MM-dd}", "{{". What may follow the colon is told in Number.h and DateTime.h; values without formats ignore
// it. A format that names a missing argument or is malformed throws a FormatException.
std::string Format(std::string_view format, std::span<const Box> args);
template <class... A>
  requires(sizeof...(A) > 0 && !(std::is_same_v<std::decay_t<A>, std::span<const Box>> || ...))
std::string Format(std::string_view format, const A&... args) {
  const Box boxes[] = {Box(args)...};
  return Format(format, std::span<const Box>(boxes));
}

// One value of any kind by what would follow the colon.
std::string ToText(const Box& value, std::string_view format);

}  // namespace rt
