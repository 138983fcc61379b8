#include "app-3d/hotfix-core/BugFreeTracker.h"

#include "engine/core/Exception.h"
#include "foundation/union/crash-report/CrashReportHelper.h"

namespace Hotfix::Core {

using Kestrum::Zaziv::CrashReport::CrashReportHelper;

void BugFreeTracker::Track(int slot, const std::string& major, const std::string& minor, const std::string& detail) {
  if (slot < 0 || slot >= int(std::size(SLOT_NAMES))) throw rt::IndexOutOfRangeException("slot");
  std::string value = major;
  for (const std::string& part : {minor, detail}) {
    if (!part.empty()) value += "-" + part;
  }
  CrashReportHelper::SetCrashTag(SLOT_NAMES[slot], value);
}
void BugFreeTracker::ClearInfo() {
  for (const char* name : SLOT_NAMES) CrashReportHelper::SetCrashTag(name, "NO_SET");
}

}  // namespace Hotfix::Core
