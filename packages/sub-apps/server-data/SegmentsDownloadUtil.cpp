/*
 * Collects segment names from a sub-app's launch options, choosing the option lists by the bits of
 * the policy.
 */
#include "sub-apps/server-data/SegmentsDownloadUtil.h"

#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace App::Main {

using namespace ::Kestrum::Nimbo::SubAppSys;

namespace {

// Adds nothing when the option is missing, null, a dictionary or not a list. Items that are null,
// not text or empty are skipped one by one.
void AppendNames(std::vector<std::string>& names, const SubAppManUtil::LaunchOptions& options, const char* key) {
  auto option = options->find(key);
  if (option == options->end() || !option->second || option->second->IsDictionary()) return;
  auto list = option->second->AsList();
  if (!list) return;
  for (const auto& item : *list)
    if (auto name = item ? item->AsString() : std::nullopt; name && !name->empty()) names.push_back(*name);
}

}  // namespace

std::vector<std::string> SegmentsDownloadUtil::GetPolicySegmentsComplex(const std::string& id,
                                                                        SegmentsDownloadPolicy policy,
                                                                        bool checkInstall) {
  std::vector<std::string> names;
  // Leaves before any sub-app data is looked up.
  if (policy == SegmentsDownloadPolicy::None) return names;
  auto data = SubAppMan::GetData(id, true);
  if (checkInstall && !data->CheckIsInstalled(CheckAccuracy::Low, SegmentsDownloadPolicy::None)) return names;
  auto options = SubAppManUtil::ReadLaunchOptions(data);
  if (!options) return names;
  // The policy is a set of bits, so one value can ask for both lists. Minimal names come first,
  // and a name in both lists is returned twice.
  auto includes = [&](SegmentsDownloadPolicy part) { return (int(policy) & int(part)) != 0; };
  if (includes(SegmentsDownloadPolicy::Minimal)) AppendNames(names, options, OPTION_KEY_MINIMAL);
  if (includes(SegmentsDownloadPolicy::Optional)) AppendNames(names, options, OPTION_KEY_OPTIONAL);
  return names;
}

}  // namespace App::Main
