#pragma once
#include <compare>
#include <string>

#include "engine/core/Object.h"

namespace Kestrum::Nimbo::SubAppSys {

// What a sub-app's version file says. The empty version is "0.0.0 (0)".
class SubAppVersionInfo : public rt::Object {
  RT_OBJECT(SubAppVersionInfo)
  static constexpr const char* FILE_NAME = "app.version.json";
  SubAppVersionInfo() = default;
  SubAppVersionInfo(std::string version, std::string revision, std::string branch = {});

  const std::string& GetVersion() const { return version; }
  const std::string& GetRevision() const { return revision; }
  const std::string& GetBranch() const { return branch; }
  bool IsEmpty() const { return version.empty() || version == "0.0.0"; }

  // Whether this one is newer; anything is newer than none. Versions of two to four parts compare as rt::Version does;
  // others throw a FormatException, unless both are the same text.
  bool GreaterThan(const rt::Ref<SubAppVersionInfo>& other, bool compareRevisions) const;
  // "1.2.30 (77)@release"
  std::string ToString() const override;

 private:
  std::string version = "0.0.0";
  std::string revision = "0";
  std::string branch;
};

// A version as numbers.
struct SubAppVersion {
  RT_RECORD(SubAppVersion)
  int32_t Major = 0;
  int32_t Minor = 0;
  int32_t Build = 0;
  int64_t Revision = 0;
  auto operator<=>(const SubAppVersion&) const = default;
};

}  // namespace Kestrum::Nimbo::SubAppSys
