/*
 * Download modules that fetch a chosen set of segments of a sub-app. The names come from the
 * caller or from a policy looked up for the sub-app, the model turns them into a list of archives,
 * and the management data tells whether they are installed. The resource server variant replaces
 * the model with one it loads, then takes the same path as the plain one.
 */
#include "sub-apps/downloads/modules/SubAppSegmentsDownloader.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "sub-apps/server-data/SegmentsDownloadUtil.h"
#include "sub-apps/server-data/SubAppResServerDataService.h"

namespace App::Main {

using ::Kestrum::Nimbo::SubAppSys::CheckAccuracy;

static bool OffersAll(const SubAppModel& model, const std::vector<std::string>& segments) {
  // A single name without resources makes this false; an empty list of names makes it true.
  return std::ranges::none_of(segments, [&](const auto& name) { return model.GetSegmentResource(name).empty(); });
}

static bool AreInstalled(const ISubAppDownloadModule::Data& data, const std::vector<std::string>& segments) {
  return std::ranges::all_of(data->CheckIsInstalled(segments, CheckAccuracy::Medium, false), std::identity());
}

SubAppSegmentsDownloader::SubAppSegmentsDownloader(std::string appId, std::vector<std::string> segmentNames,
                                                   std::string lang)
    : SubAppFilesDownloadModuleCommon(std::move(appId), std::move(lang)), Segments(std::move(segmentNames)) {
  if (Segments.empty()) throw rt::ArgumentNullException("segmentNames");
}

rt::Task<bool> SubAppSegmentsDownloader::CheckNoServerData(rt::CancelToken) {
  auto model = FindModel();
  co_return !model || !OffersAll(*model, Segments);
}
rt::Task<Resources> SubAppSegmentsDownloader::GetDownloadFiles(rt::CancelToken token) {
  if (!_subAppModel) co_return Resources();
  // IsDelivered falls back on this while the sub-app is absent: segments fetched ahead of it count
  // as delivered, but a sub-app that was there at this point and is gone later gives false.
  _precedesSubApp = !_managementData->GetExists();
  co_return co_await _subAppModel->GetSegmentFilesSafe(Segments, _managementData, _lang, token);
}
bool SubAppSegmentsDownloader::IsDelivered() const {
  // Segments that come first are recorded, and wait for their sub-app.
  return _managementData->GetExists() ? AreInstalled(_managementData, Segments) : _precedesSubApp;
}

SubAppResServerSegmentsDownloader::SubAppResServerSegmentsDownloader(std::string appId,
                                                                     std::vector<std::string> segmentNames,
                                                                     std::string lang)
    : SubAppSegmentsDownloader(std::move(appId), std::move(segmentNames), std::move(lang)) {
  // Drops a model the base classes may have set, so that GetDownloadFiles works with the one it
  // loads.
  _subAppModel = nullptr;
}
// Nothing is loaded yet at this point; a missing model shows up in GetDownloadFiles, which throws.
rt::Task<bool> SubAppResServerSegmentsDownloader::CheckNoServerData(rt::CancelToken) { co_return false; }
rt::Task<Resources> SubAppResServerSegmentsDownloader::GetDownloadFiles(rt::CancelToken token) {
  // Has to be set before the base method runs, which answers a null model with an empty list.
  _subAppModel = co_await SubAppResServerDataService::LoadDataAsync(_subAppId, token);
  if (!_subAppModel) throw rt::NullReferenceException("无法获取子包资源服务器数据");
  co_return co_await SubAppSegmentsDownloader::GetDownloadFiles(token);
}

const std::vector<std::string>& SubAppExtraSegmentsDownloader::GetSegments() {
  const auto& model = FindModel();
  // The first answer is kept for the object's life. A model without the tag gives an empty list
  // and the policy is not asked; with the tag, or with no model at all, the policy decides.
  if (!_segments && model && !model->HasTag(SegmentsDownloadUtil::TAG_SPECIAL_SEGMENTS)) _segments.emplace();
  if (!_segments) _segments = SegmentsDownloadUtil::GetPolicySegmentsComplex(_subAppId, SegmentsDownloadPolicy, true);
  return *_segments;
}
rt::Task<bool> SubAppExtraSegmentsDownloader::CheckNoServerData(rt::CancelToken) {
  auto model = FindModel();
  // A sub-app without extra segments passes here, since an empty list lacks nothing.
  co_return !model || !OffersAll(*model, GetSegments());
}
rt::Task<Resources> SubAppExtraSegmentsDownloader::GetDownloadFiles(rt::CancelToken token) {
  if (!_subAppModel || GetSegments().empty()) co_return Resources();
  co_return co_await _subAppModel->GetSegmentFilesSafe(GetSegments(), _managementData, _lang, token);
}
bool SubAppExtraSegmentsDownloader::IsDelivered() const {
  // The main part answers for the rest: it may have come from the store, or in another language.
  return !_segments || AreInstalled(_managementData, *_segments);
}

RT_CLASS(SubAppSegmentsDownloader, RT_BASES(SubAppFilesDownloadModuleCommon));
RT_CLASS(SubAppResServerSegmentsDownloader, RT_BASES(SubAppSegmentsDownloader));
RT_CLASS(SubAppExtraSegmentsDownloader, RT_BASES(SubAppFilesDownloadModuleCommon));

}  // namespace App::Main
