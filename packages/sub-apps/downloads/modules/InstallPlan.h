#pragma once
#include "sub-apps/server-data/BundleSubAppDataModel.h"
#include "sub-apps/sub-app-system/registry/SubAppManagementData.h"

namespace App::Main {

// What an installation or update of a sub-app fetches. It is worked out before the first archive is asked for, from what
// is known by then, without disk or network:
//
//   const InstallPlan plan = InstallPlan::Make(situation);
//   if (plan.refusal.empty()) fetch plan.fetch; the record then is InstallPlan::RecordAfter(situation, plan.fetch)
struct InstallPlan {
  using FileHashes = ::Kestrum::Nimbo::SubAppSys::SubAppManagementData::FileHashes;
  using Structure = rt::Ref<::Kestrum::Nimbo::SubAppSys::SubAppStructInfo>;

  struct Situation {
    rt::Ref<SubAppModel> offer;
    SubAppModel::Data installed;
    FileHashes record;   // of the installed parts
    Structure next;      // the offered version's, where the server has one
    std::string wanted;  // the language that was asked for,
    std::string own;     // and that of the device
    bool withSegments = false;
  };

  Resources fetch;
  std::string refusal;  // why it must not begin, or empty

  static InstallPlan Make(const Situation& now);
  // What the record says when these have come. Parts of another version are not in it.
  static FileHashes RecordAfter(const Situation& now, const Resources& fetched);

  // Of a sub-app that never became whole, only that which the server still offers counts.
  static void KeepOffered(FileHashes& record, const rt::Ref<SubAppModel>& offer);
  // Takes a part out of a record. One that lies in the package too is marked instead, or that would count for it.
  static void Forget(FileHashes& record, const SubAppModel::Data& installed, const std::string& key);
};

}  // namespace App::Main
