#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/core/Enum.h"
#include "sub-apps/sub-app-system/registry/ISubAppInstallUpdateChecker.h"

namespace Kestrum::Nimbo::SubAppSys {

// Manual requests go before automatic ones and may push one that is running back into the queue.
enum class SubAppDownloadMode : int32_t { Automatic = 0, Manual = 1 };
RT_ENUM(SubAppDownloadMode, Automatic, Manual)

// When the queue is full: wait in it, or start now and push others back.
enum class SuperDownloadStrategy : int32_t { WaitFirst = 0, DownloadFirst = 1 };
RT_ENUM(SuperDownloadStrategy, WaitFirst, DownloadFirst)

}  // namespace Kestrum::Nimbo::SubAppSys

namespace Kestrum::Nimbo::SubAppSys::SuperDownload {

// Games still name it. The queue itself goes by the mode and the strategy.
enum class QueuePolicy : int32_t { WaitInLine = 0, JumpInLine = 1, ForceStartDownload = 2 };
RT_ENUM(QueuePolicy, WaitInLine, JumpInLine, ForceStartDownload)

// What to download of one sub-app.
//
//   auto options = DownloadOptions::ForSubApp("hall", false, SubAppDownloadMode::Manual);
//   SubAppSuperDownloadMan::GetCurrent()->AddDownload(options, false);
class DownloadOptions : public rt::Object {
  RT_OBJECT(DownloadOptions)
  using Text = std::optional<std::string>;
  using SegmentNames = std::optional<std::vector<std::string>>;

  struct AnalyticsDataModel {
    RT_RECORD(AnalyticsDataModel)
    std::string groupName;
  };

  // onlySegments leaves the sub-app's main part out and needs names; includeAllSegments needs none.
  DownloadOptions(std::string appId, bool onlySegments, SubAppDownloadMode downloadMode, bool includeAllSegments,
                  SegmentNames segments, Text tag, Text overrideLang, SegmentsDownloadPolicy segDownPolicy);
  static rt::Ref<DownloadOptions> ForSegments(const std::string& appId, std::vector<std::string> segments,
                                              SubAppDownloadMode downloadMode, Text tag = {});
  static rt::Ref<DownloadOptions> ForSubApp(const std::string& appId, bool includeAllSegments,
                                            SubAppDownloadMode downloadMode, Text tag = {}, Text overrideLang = {},
                                            SegmentsDownloadPolicy segDownPolicy = SegmentsDownloadPolicy::None);
  static rt::Ref<DownloadOptions> ForBoth(const std::string& appId, std::vector<std::string> segments,
                                          SubAppDownloadMode downloadMode, SegmentsDownloadPolicy segDownPolicy,
                                          Text tag = {});

  const std::string& GetAppId() const { return _appId; }
  bool GetOnlySegments() const { return _onlySegments; }
  bool GetIncludeAllSegments() const { return _includeAllSegments; }
  const SegmentNames& GetSegments() const { return _segments; }  // in ascending order
  const Text& GetOverrideLang() const { return _overrideLang; }  // else the device's
  SegmentsDownloadPolicy GetSegmentsDownloadPolicy() const { return _segmentsDownloadPolicy; }

  SubAppDownloadMode DownloadMode;
  Text Tag;  // compared with the queue's PriorityTag
  SuperDownloadStrategy DownloadStrategy = SuperDownloadStrategy::WaitFirst;
  rt::Ref<DownloadOptions> CorrelateOptions;  // goes along, by the same downloader
  AnalyticsDataModel AnalyticsData;

  // They ask for the same content, and so do the requests that go along with them.
  bool ContentMatches(const rt::Ref<DownloadOptions>& other) const;
  // Returns whether the other options ask for the same content, with the same mode, tag and strategy.
  bool Matches(const rt::Ref<DownloadOptions>& other) const;

  // JSON in debug builds, else the type's name.
  std::string ToString() const override;

 private:
  bool AsksForSame(const DownloadOptions& other) const;

  const std::string _appId;
  const bool _onlySegments;
  const bool _includeAllSegments;
  SegmentNames _segments;
  const Text _overrideLang;
  const SegmentsDownloadPolicy _segmentsDownloadPolicy;
};

}  // namespace Kestrum::Nimbo::SubAppSys::SuperDownload
