#pragma once
#include "sub-apps/downloads/modules/SubAppFilesDownloadModuleCommon.h"

namespace App::Main {

// Fetches segments by name.
class SubAppSegmentsDownloader : public SubAppFilesDownloadModuleCommon {
  RT_OBJECT(SubAppSegmentsDownloader)
  SubAppSegmentsDownloader(std::string appId, std::vector<std::string> segmentNames, std::string lang);

  const std::vector<std::string> Segments;

  std::string GetName() const override { return "Segments"; }
  float GetTotalProgressShare() const override { return 0.3f; }

 protected:
  rt::Task<bool> CheckNoServerData(rt::CancelToken token) override;
  rt::Task<Resources> GetDownloadFiles(rt::CancelToken token) override;
  bool IsDelivered() const override;

 private:
  bool _precedesSubApp = false;  // the sub-app itself was not there when the list of files was made
};

// The same from the resource server, where every published version lies.
class SubAppResServerSegmentsDownloader : public SubAppSegmentsDownloader {
  RT_OBJECT(SubAppResServerSegmentsDownloader)
  SubAppResServerSegmentsDownloader(std::string appId, std::vector<std::string> segmentNames, std::string lang);

 protected:
  rt::Task<bool> CheckNoServerData(rt::CancelToken token) override;
  rt::Task<Resources> GetDownloadFiles(rt::CancelToken token) override;
  // Nothing there tells the sizes.
  int64_t GetListedSize(const KeyResourceModel&) const override { return 0; }
  // Its hashes come from the server that has the archives.
  bool IsVouchedFor(const KeyFilePair&) const override { return false; }
};

// Fetches the segments that the sub-app's launch options name for a policy.
class SubAppExtraSegmentsDownloader : public SubAppFilesDownloadModuleCommon {
  RT_OBJECT(SubAppExtraSegmentsDownloader)
  using Policy = ::Kestrum::Nimbo::SubAppSys::SegmentsDownloadPolicy;
  SubAppExtraSegmentsDownloader(std::string appId, Policy policy, std::string lang)
      : SubAppFilesDownloadModuleCommon(std::move(appId), std::move(lang)), SegmentsDownloadPolicy(policy) {}

  const Policy SegmentsDownloadPolicy;

  std::string GetName() const override { return "ExtraSegments"; }
  float GetTotalProgressShare() const override { return 0.2f; }

 protected:
  rt::Task<bool> CheckNoServerData(rt::CancelToken token) override;
  rt::Task<Resources> GetDownloadFiles(rt::CancelToken token) override;
  bool IsDelivered() const override;

 private:
  const std::vector<std::string>& GetSegments();

  std::optional<std::vector<std::string>> _segments;
};

}  // namespace App::Main
