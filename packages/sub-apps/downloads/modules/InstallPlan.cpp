/*
 * Works out from data already at hand which parts an installation or update has to fetch, whether
 * it must be refused, and what the record of hashes will say afterwards. Make collects the parts,
 * lets RecordAfter foretell the record they would leave, and has WillHave test each language
 * against it. RecordAfter in turn drops entries that would no longer count, through KeepOffered
 * and Forget. Nothing is kept between calls.
 */
#include "sub-apps/downloads/modules/InstallPlan.h"

#include <algorithm>

#include "sub-apps/server-data/SubAppDataModelHelper.h"
#include "sub-apps/sub-app-system/registry/SubAppManUtil.h"

namespace App::Main {

using ::Kestrum::Nimbo::SubAppSys::SubAppManUtil;

// Whether the next version can be played in that language. The server may have got its other parts first.
static bool WillHave(const std::string& language, const InstallPlan::Situation& now,
                     const InstallPlan::FileHashes& after) {
  const std::string x2 = now.next->GetFileHash(language, true), x4 = now.next->GetFileHash(language, false);
  if (x2.empty() || std::ranges::count(now.next->languages, language) == 0) return true;
  // An entry in the coming record decides alone: a language marked unfinished counts as lacking
  // even where the package holds a copy.
  if (after.contains(language)) return after.at(language) != SubAppManUtil::UNFINISHED_HASH;
  const auto& installed = now.installed->GetStructInfo();
  const auto& package = now.installed->GetEmbededStructInfoFirst();
  return installed && installed->IsPartial() &&
         (package->IsPresetHash(language, x2) || package->IsPresetHash(language, x4));
}

InstallPlan InstallPlan::Make(const Situation& now) {
  InstallPlan plan;
  const int comparison = SubAppDataModelHelper::CheckServerDataVersionResult(now.offer, now.installed);
  // A negative result gives an empty plan without a refusal, so nothing is fetched and nothing is
  // thrown. Zero goes on, as parts of the same version may be missing.
  if (comparison < 0) return plan;
  const bool isNewer = comparison > 0;
  // The list would leave such a part out, and the other one would be installed alone.
  if (isNewer && !(SubAppModel::IsValidResource(now.offer->CodeResource) &&
                   SubAppModel::IsValidResource(now.offer->DefaultResource))) {
    plan.refusal = "代码或基础资源没有校验码或大小，拒绝下载";
    return plan;
  }
  std::vector<std::string> languages = {now.wanted};
  // What can be played in the device's language must not end with an update that was asked for in another.
  if (isNewer && now.own != now.wanted && (now.record.contains(now.own) || now.installed->IsCurrentInPackage(now.own)))
    languages.push_back(now.own);
  for (const std::string& language : languages)
    for (const auto& part : SubAppDataModelHelper::GetDownloadFiles(now.offer, now.installed, language,
                                                                    now.withSegments, comparison))
      if (std::ranges::count(plan.fetch, part) == 0) plan.fetch.push_back(part);
  // Without the next version's structure the languages cannot be checked, and the plan stands as
  // it is.
  if (plan.fetch.empty() || !now.next) return plan;
  const FileHashes after = RecordAfter(now, plan.fetch);
  for (const std::string& language : languages)
    if (!WillHave(language, now, after)) plan.refusal = "服务器没有提供新版本的语言资源：" + language;
  return plan;
}

InstallPlan::FileHashes InstallPlan::RecordAfter(const Situation& now, const Resources& fetched) {
  FileHashes after = now.record;
  if (!now.installed->GetExists()) KeepOffered(after, now.offer);
  for (const auto& part : fetched) after[part->Key] = part->FileHash;
  const Structure& structure = now.next ? now.next : now.installed->GetStructInfo();
  if (!structure) return after;
  for (const std::string& language : structure->languages) {
    // Say the record has "en" as E1, only base content and code were fetched, and both the
    // structure and the offer name E2. E1 then fits neither and is forgotten, so the old language
    // does not pass for the new one.
    if (!after.contains(language)) continue;
    const std::string hash = after.at(language);
    if (!structure->CheckHashMatches(language, hash) && !now.offer->Offers(language, hash))
      Forget(after, now.installed, language);
  }
  return after;
}

void InstallPlan::KeepOffered(FileHashes& record, const rt::Ref<SubAppModel>& offer) {
  // The loop walks a copy, since erasing from the map it runs over would break it. Marks of
  // unfinished parts stay, even without an offer.
  for (const auto& [key, hash] : FileHashes(record))
    if (hash != SubAppManUtil::UNFINISHED_HASH && !(offer && offer->Offers(key, hash))) record.erase(key);
}

void InstallPlan::Forget(FileHashes& record, const SubAppModel::Data& installed, const std::string& key) {
  const auto& package = installed->GetEmbededStructInfoFirst();
  if (package && package->IsEmbeddedResource(key))
    record[key] = SubAppManUtil::UNFINISHED_HASH;
  else
    record.erase(key);
}

}  // namespace App::Main
