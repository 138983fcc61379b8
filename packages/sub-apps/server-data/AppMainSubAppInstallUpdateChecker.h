#pragma once
#include "sub-apps/server-data/BundleSubAppDataModel.h"
#include "sub-apps/sub-app-system/registry/ISubAppInstallUpdateChecker.h"

namespace App::Main {

// Adds to a record's own judgement what the server says about the sub-app, and whether its folders really hold files.
class AppMainSubAppInstallUpdateChecker : public rt::Object,
                                          public ::Kestrum::Nimbo::SubAppSys::ISubAppInstallUpdateChecker {
  using CheckAccuracy = ::Kestrum::Nimbo::SubAppSys::CheckAccuracy;
  using Policy = ::Kestrum::Nimbo::SubAppSys::SegmentsDownloadPolicy;

  RT_OBJECT(AppMainSubAppInstallUpdateChecker)
  static constexpr const char* HASH_CODE_UNKNOWN = "?";

  void RefreshInfo(const SubAppModel::Data& data, ::Kestrum::Nimbo::SubAppSys::RefreshFlag flags) override;
  bool IsInstalled(Policy policy, CheckAccuracy accuracy) override;
  // A segment whose folder is missing or empty is deleted, to be downloaded again.
  void IsInstalled(std::span<const std::string> segments, std::span<bool> answers, CheckAccuracy accuracy) override;
  bool NeedsUpdate(Policy policy, CheckAccuracy accuracy) override;
  void NeedsUpdate(std::span<const std::string> segments, std::span<bool> answers, CheckAccuracy accuracy) override;
  // Data that is older than the installed sub-app does not count.
  void UpdateData(rt::Ref<SubAppModel> dataModel);

 private:
  void CheckServerData();
  std::vector<std::string> GetPolicySegments(Policy policy) const;

  rt::WeakRef<::Kestrum::Nimbo::SubAppSys::SubAppManagementData> _data;
  rt::Ref<SubAppModel> _dataModel;
};

}  // namespace App::Main
