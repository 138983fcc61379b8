/*
 * Checks, reads and writes dotted versions. Parse and direct construction both end in the checking
 * constructor, and -1 marks a missing part throughout, which makes the defaulted comparison rank
 * it below 0.
 */
#include "engine/text/Version.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"

namespace rt {

Version::Version(int major, int minor, int build, int revision)
    : _major(major), _minor(minor), _build(build), _revision(revision) {
  // A revision needs a build before it, as the text could not show the gap.
  if (major < 0 || minor < 0 || build < -1 || revision < -1 || (build < 0 && revision >= 0))
    throw ArgumentOutOfRangeException("version", "A version has no negative parts.");
}

Version Version::Parse(std::string_view text) {
  std::vector<std::string> parts = Split(text, ".");
  int numbers[4] = {0, 0, -1, -1};
  if (parts.size() < 2 || parts.size() > 4)
    throw FormatException("\"" + std::string(text.substr(0, 100)) + "\" is not a version of two to four numbers");
  for (size_t i = 0; i < parts.size(); ++i) {
    numbers[i] = rt::Parse<int>(parts[i]);
    // Has to be caught here: the constructor would take the -1 in "1.2.-1" for a missing part.
    if (numbers[i] < 0)
      throw FormatException("the version \"" + std::string(text.substr(0, 100)) + "\" has a negative part");
  }
  return Version(numbers[0], numbers[1], numbers[2], numbers[3]);
}

std::optional<Version> Version::TryParse(std::string_view text) {
  try {
    return Parse(text);
  } catch (const Exception&) {
    return std::nullopt;
  }
}

std::string Version::ToText(std::string_view) const {
  std::string text = std::to_string(_major) + "." + std::to_string(_minor);
  // Missing parts are left out, so 1.2 and 1.2.0 stay distinct and read back as they were.
  if (_build >= 0) text += "." + std::to_string(_build);
  if (_revision >= 0) text += "." + std::to_string(_revision);
  return text;
}

RT_CLASS(Version, RT_FIELD(_major).Hidden(), RT_FIELD(_minor).Hidden(), RT_FIELD(_build).Hidden(),
         RT_FIELD(_revision).Hidden());

}  // namespace rt
