#include "sub-apps/sub-app-system/registry/SubAppVersionInfo.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/core/text/Number.h"
#include "engine/text/Version.h"

namespace Kestrum::Nimbo::SubAppSys {

SubAppVersionInfo::SubAppVersionInfo(std::string version, std::string revision, std::string branch)
    : version(version.empty() ? "0.0.0" : std::move(version)),
      revision(revision.empty() ? "0" : std::move(revision)),
      branch(std::move(branch)) {}

bool SubAppVersionInfo::GreaterThan(const rt::Ref<SubAppVersionInfo>& other, bool compareRevisions) const {
  if (!other) return true;
  if (version == other->version && !compareRevisions) return false;
  auto mine = rt::Version::TryParse(version), others = rt::Version::TryParse(other->version);
  if (!mine || !others) throw rt::FormatException("版本号错误! a: " + version + ", b:" + other->version);
  if (*mine != *others) return *mine > *others;
  auto number = [](const std::string& text) { return rt::TryParse<int64_t>(text).value_or(0); };
  return compareRevisions && number(revision) > number(other->revision);
}

std::string SubAppVersionInfo::ToString() const {
  return version + " (" + revision + ")" + (branch.empty() ? "" : "@" + branch);
}

RT_CLASS(SubAppVersionInfo, RT_FIELD(version), RT_FIELD(revision), RT_FIELD(branch));
RT_CLASS(SubAppVersion, RT_FIELD(Major), RT_FIELD(Minor), RT_FIELD(Build), RT_FIELD(Revision));

}  // namespace Kestrum::Nimbo::SubAppSys
