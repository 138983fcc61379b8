#pragma once
#include <compare>
#include <optional>
#include <string>

#include "engine/core/Type.h"

namespace rt {

// A dotted version of two to four whole numbers. A missing part ranks below any present one: 1.2 < 1.2.0.
class Version {
 public:
  RT_RECORD(Version)
  Version() = default;  // 0.0
  Version(int major, int minor, int build = -1, int revision = -1);
  // FormatException for anything else, OverflowException for parts beyond an int.
  static Version Parse(std::string_view text);
  static std::optional<Version> TryParse(std::string_view text);

  int GetMajor() const { return _major; }
  int GetMinor() const { return _minor; }
  int GetBuild() const { return _build; }        // -1 when missing
  int GetRevision() const { return _revision; }  // -1 when missing
  std::string ToText(std::string_view format = {}) const;
  auto operator<=>(const Version&) const = default;

 private:
  int _major = 0, _minor = 0, _build = -1, _revision = -1;
};

}  // namespace rt
