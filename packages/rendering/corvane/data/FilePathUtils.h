#pragma once
#include <string>
#include <string_view>

namespace Corvane::Data::FilePathUtils {

// Tells whether the folder `child` is `parent` or lies below it. An empty path is no folder.
bool IsBaseOf(std::string_view child, std::string_view parent);
// Returns the first of "name.ext", "name 0.ext", "name 1.ext"... that no file in the folder has.
std::string GetFileName(const std::string& folder, std::string_view name, std::string_view extension);

}  // namespace Corvane::Data::FilePathUtils
