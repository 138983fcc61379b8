/*
 * Hands out lasting numbers for paths, in order of first request, and later turns a number that
 * starts a message line back into its path.
 */
#include "engine/graphics/ShaderFiles.h"

#include <charconv>

namespace rt {

// It only grows: shaders keep the numbers in their code.
static std::vector<std::string> paths;

ShaderFiles& ShaderFiles::Get() {
  static ShaderFiles files;
  return files;
}

int ShaderFiles::GetNumber(const std::string& path) {
  auto found = std::ranges::find(paths, path);
  // A new path goes to the end, so earlier numbers stay valid.
  if (found == paths.end()) found = paths.insert(found, path);
  return static_cast<int>(found - paths.begin()) + 1;
}

std::string ShaderFiles::NameFiles(std::string_view messages) {
  std::string named;
  while (!messages.empty()) {
    // Takes one line with its break, or all the rest when no break follows.
    std::string_view line = messages.substr(0, std::min(messages.find('\n'), messages.size() - 1) + 1);
    messages.remove_prefix(line.size());
    size_t number = 0;
    size_t digits = std::from_chars(line.data(), line.data() + line.size(), number).ptr - line.data();
    // With three paths known, "3:12: error" becomes the third path and ":12: error".
    if (number >= 1 && number <= paths.size() && line.substr(digits).starts_with(':')) {
      named += paths[number - 1];
      line.remove_prefix(digits);
    }
    named += line;
  }
  return named;
}

}  // namespace rt
