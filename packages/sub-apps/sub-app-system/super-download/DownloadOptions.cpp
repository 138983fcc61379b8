#include "sub-apps/sub-app-system/super-download/DownloadOptions.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/core/OrderedMap.h"
#include "foundation/ksjson/KSJson.h"
#include "services/zqv/sys/Sys.h"

namespace Kestrum::Nimbo::SubAppSys::SuperDownload {

DownloadOptions::DownloadOptions(std::string appId, bool onlySegments, SubAppDownloadMode downloadMode,
                                 bool includeAllSegments, SegmentNames segments, Text tag, Text overrideLang,
                                 SubAppSys::SegmentsDownloadPolicy segDownPolicy)
    : DownloadMode(downloadMode),
      Tag(std::move(tag)),
      _appId(std::move(appId)),
      _onlySegments(onlySegments),
      _includeAllSegments(includeAllSegments),
      _segments(std::move(segments)),
      _overrideLang(std::move(overrideLang)),
      _segmentsDownloadPolicy(includeAllSegments ? SubAppSys::SegmentsDownloadPolicy::All : segDownPolicy) {
  if (_appId.empty()) throw rt::ArgumentNullException("appId");
  if (onlySegments && (!_segments || _segments->empty()))
    throw rt::InvalidOperationException("当onlySegments==true时，segments应当非空数组！");
  if (onlySegments && includeAllSegments)
    throw rt::InvalidOperationException(
        "includeAllSegments参数是下载子包时使用的, 当它的值为true时，onlySegments只能为false");
  if (_segments) std::ranges::sort(*_segments);
}

rt::Ref<DownloadOptions> DownloadOptions::ForSegments(const std::string& appId, std::vector<std::string> segments,
                                                      SubAppDownloadMode downloadMode, Text tag) {
  return rt::New<DownloadOptions>(appId, true, downloadMode, false, std::move(segments), std::move(tag), std::nullopt,
                                  SubAppSys::SegmentsDownloadPolicy::None);
}
rt::Ref<DownloadOptions> DownloadOptions::ForSubApp(const std::string& appId, bool includeAllSegments,
                                                    SubAppDownloadMode downloadMode, Text tag, Text overrideLang,
                                                    SubAppSys::SegmentsDownloadPolicy segDownPolicy) {
  return rt::New<DownloadOptions>(appId, false, downloadMode, includeAllSegments, std::nullopt, std::move(tag),
                                  std::move(overrideLang), segDownPolicy);
}
rt::Ref<DownloadOptions> DownloadOptions::ForBoth(const std::string& appId, std::vector<std::string> segments,
                                                  SubAppDownloadMode downloadMode,
                                                  SubAppSys::SegmentsDownloadPolicy segDownPolicy, Text tag) {
  return rt::New<DownloadOptions>(appId, false, downloadMode, false, std::move(segments), std::move(tag), std::nullopt,
                                  segDownPolicy);
}

bool DownloadOptions::AsksForSame(const DownloadOptions& other) const {
  return _appId == other._appId && _onlySegments == other._onlySegments &&
         _includeAllSegments == other._includeAllSegments && _segments == other._segments &&
         _overrideLang == other._overrideLang && _segmentsDownloadPolicy == other._segmentsDownloadPolicy;
}

bool DownloadOptions::ContentMatches(const rt::Ref<DownloadOptions>& other) const {
  const DownloadOptions* a = this;
  const DownloadOptions* b = other.Get();
  do {
    if (!a || !b || !a->AsksForSame(*b)) return false;
    a = a->CorrelateOptions.Get();
    b = b->CorrelateOptions.Get();
  } while (a != b);
  return true;
}

bool DownloadOptions::Matches(const rt::Ref<DownloadOptions>& other) const {
  if (this == other.Get()) return true;
  return other && DownloadMode == other->DownloadMode && Tag == other->Tag &&
         DownloadStrategy == other->DownloadStrategy && ContentMatches(other);
}

std::string DownloadOptions::ToString() const {
  rt::Ref<ZQV::Sys::IInfo> info = ZQV::Sys::GetInfo();
  if (!info || !info->IsDebugBuild()) return Object::ToString();
  auto text = [](const Text& value) { return value ? rt::Box(*value) : rt::Box(); };
  return Brio::KSJson::Serialize(rt::OrderedMap<std::string, rt::Box>{
      {"AppId", _appId},
      {"OnlySegments", _onlySegments},
      {"DownloadMode", rt::EnumName(DownloadMode)},
      {"IncludeAllSegments", _includeAllSegments},
      {"Segments", _segments ? Brio::KSJson::Serialize(*_segments) : std::string("null")},
      {"Tag", text(Tag)},
      {"OverrideLang", text(_overrideLang)},
      {"SegmentsDownloadPolicy", int32_t(_segmentsDownloadPolicy)}});
}

RT_CLASS(DownloadOptions);
RT_CLASS(DownloadOptions::AnalyticsDataModel, RT_FIELD(groupName));

}  // namespace Kestrum::Nimbo::SubAppSys::SuperDownload
