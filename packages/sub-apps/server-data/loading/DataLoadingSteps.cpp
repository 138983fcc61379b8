/*
 * Loads the server's data about the sub-apps in three steps. The first asks for the list, the
 * second adds each sub-app's segments and makes the model, and the third exchanges the main
 * sub-app for the version that fits the installed one. Each step hands its result on through
 * GetSuccessStateObject, and the next one's Run expects exactly that type. Answers of the business
 * server go through Ask, which drops unusable entries; segment documents come from file servers
 * and are checked by hash. The second step keeps its progress in fields, so that a repeated Run
 * can go on.
 */
#include "sub-apps/server-data/loading/DataLoadingSteps.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/crypto/Hash.h"
#include "engine/net/Url.h"
#include "engine/tasks/Threads.h"
#include "engine/text/Version.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/ksjson/KSJson.h"
#include "services/zqv/dl/DL.h"
#include "services/zqv/request/Request.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/server-data/BundleSubAppResponseData.h"
#include "sub-apps/server-data/SubAppDataHelper.h"
#include "sub-apps/server-data/SubAppDataService.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace App::Main {

using ::Kestrum::Brio::KSJson;
using ::Kestrum::Brio::KSJsonObject;
using ::Kestrum::Nimbo::SubAppSys::SubAppMan;
using ::Kestrum::Zaziv::Core3D::AppCfg3D;

namespace {

// Holds for the requests made by Ask. The downloads of segment documents are not given it.
constexpr float kTimeout = 15;

// Needs an installed main sub-app with version info; the second step tests for both before it
// calls this.
const std::string& GetMainVersion() { return SubAppMan::GetDefaultSubAppData()->GetVersionInfo()->GetVersion(); }

// The server knows main versions in steps of ten builds: 3.12.50 for 3.12.57.
std::string GetCoarseMainVersion() {
  rt::Version version = rt::Version::Parse(GetMainVersion());
  // The integer division cuts off the last digit: 57 / 10 * 10 is 50, and 3.12.7 becomes 3.12.0. A
  // negative build is taken as 0.
  return rt::Version(version.GetMajor(), version.GetMinor(), std::max(version.GetBuild(), 0) / 10 * 10).ToText();
}

// Made anew for each request. The third step adds two entries to its own copy.
ZQV::Request::StringMap MakeQuery() {
  return {{"PackageCode", SubAppDataHelper::GetAppId()},
          {"DimensionID", "2"},
          {"ZuRezara3RVerCode", GetCoarseMainVersion()},
          {"ResourceTypeCode", SubAppDataHelper::GetFidelityString(true)},
          {"Lang", ZQV::Sys::GetInfo()->GetLanguage()}};
}

// An entry with a version that cannot be compared would make every check of its sub-app throw.
bool IsUsable(const SubPackageData& data, ZQV::ILogger& logger) {
  if (!data.packageIdent.empty() && data.ToSubAppModel()->HasSoundVersions()) return true;
  logger.Error("忽略无效的子包数据：" + data.packageIdent + " " + data.subPackageFileInfo.subPackageVerCode);
  return false;
}
// These drop what is of no use from an answer, and tell whether anything is left.
bool KeepUsable(BundleSubAppResponseData& answer, ZQV::ILogger& logger) {
  // One bad entry costs only itself; the answer fails when none is left.
  std::erase_if(answer.subPackageData, [&](const SubPackageData& data) { return !IsUsable(data, logger); });
  return !answer.subPackageData.empty();
}
bool KeepUsable(VersionedBundleSubAppResponseData& answer, ZQV::ILogger& logger) {
  return IsUsable(answer.packageData, logger);
}

// The answer's data as T. None when it is something else or empty, which is logged.
template <class T>
rt::Task<rt::Ref<T>> Ask(std::string api, ZQV::Request::StringMap query, rt::Ref<ZQV::ILogger> logger,
                         rt::CancelToken token) {
  auto response = co_await ZQV::Request::KSServerGetAsync(rt::CombineUrl(SubAppDataHelper::GetServerUrl(), {api}),
                                                          token, query, {}, kTimeout);
  // Failures leave in two ways. An error of the request is thrown, while an answer of the wrong
  // shape or without usable entries is logged and returned as null.
  if (auto error = response->GetException()) std::rethrow_exception(error);
  rt::Ref<KSJsonObject> answer = response->GetResult();
  rt::Ref<T> data = answer && answer->IsDictionary() ? answer->To<rt::Ref<T>>() : nullptr;
  if (data && !KeepUsable(*data, *logger)) data = nullptr;
  if (!data)
    logger->Exception(std::make_exception_ptr(
        rt::InvalidCastException("无法将服务器的数据转为" + std::string(rt::TypeOf<T>().GetName()))));
  co_return data;
}

// In the order of `servers`, and without those that are not among them.
std::vector<FileUrl> Reorder(const std::vector<FileUrl>& urls, const std::vector<FileUrl>& servers,
                             const FileDomains& domains) {
  // With the servers 3, 1, 2, addresses for 1, 2, 3 and no domain for 2, the result is 3, 1. If
  // several addresses have the same cloudID, the first one counts.
  std::vector<FileUrl> result;
  for (const FileUrl& server : servers) {
    if (!domains.contains(server.cloudID)) continue;
    auto found =
        std::find_if(urls.begin(), urls.end(), [&](const FileUrl& url) { return url.cloudID == server.cloudID; });
    if (found != urls.end()) result.push_back(*found);
  }
  return result;
}

// The list names the hashes of the segments' archives, so it counts only with the hash that the business server gives.
std::vector<SegmentFileData> ReadSegments(const ZQV::DL::Bytes& bytes, const std::string& text,
                                          const SubPackageFileData& info, const FileDomains& domains) {
  using ZQV::DL;
  // The hash is taken of the raw bytes and checked before the text is parsed, so nothing from a
  // damaged document gets any further. Letter case does not count.
  if (!rt::EqualsIgnoringCase(rt::ToHex(rt::Hash::Of(rt::HashKind::Md5, bytes)), info.ancillaryFileMd5Value))
    throw DL::DownloadErrorException(DL::ErrorType::ChecksumMismatch, "片段数据文件的校验码不一致");
  auto document = KSJson::Deserialize<BundleSegmentFilesResponseDataV2>(text);
  // An empty list is accepted only if the business server announced no files. Otherwise it is an
  // error, which lets FetchSegments try the next server.
  if (document.subPackageAncillaryFileData.empty() && info.ancillaryFileCount > 0)
    throw DL::DownloadErrorException(DL::ErrorType::DataEmpty, "片段数据文件没有任何片段");
  // The document's addresses are brought into the order of the servers in info, and those on
  // unknown servers are dropped.
  for (SegmentFileData& segment : document.subPackageAncillaryFileData)
    segment.fileUrlData = Reorder(segment.fileUrlData, info.ancillaryFileData, domains);
  return std::move(document.subPackageAncillaryFileData);
}

// Kept addresses may lead to a server that has moved.
bool LiesOn(const FileDomains& domains, const Resources& segments) {
  // Every address has to begin with one of the current domains. A single one that does not makes
  // the whole kept list useless, and the document is fetched again.
  auto isKnown = [&](const std::string& url) {
    return std::ranges::any_of(domains, [&](const auto& domain) { return url.starts_with(domain.second); });
  };
  return std::ranges::all_of(segments,
                             [&](const auto& part) { return std::ranges::all_of(part->DownloadUrls, isKnown); });
}

}  // namespace

// Asks for the list of all sub-apps. Makes a BundleSubAppResponseData.
class DataLoadingStep1GetDataList : public rt::Object, public IDataLoadingStep {
  RT_OBJECT(DataLoadingStep1GetDataList)
  rt::Task<bool> Run(rt::Ref<rt::Object>, rt::Ref<ZQV::ILogger> logger, rt::CancelToken token) override {
    // An unusable answer leaves _data null, and Run returns false. A failed request throws out of
    // Run instead.
    _data =
        co_await Ask<BundleSubAppResponseData>("MatrixPackage/GetMatrixSubPackageDataList", MakeQuery(), logger, token);
    co_return !_data.IsNull();
  }
  rt::Ref<rt::Object> GetSuccessStateObject() override { return _data; }

 private:
  rt::Ref<BundleSubAppResponseData> _data;
};

// Adds the segments of every sub-app, which are listed in documents of their own. Those that have not changed come from
// the data of the last time. Makes a BundleSubAppDataModel.
class DataLoadingStep2V2GetSegmentData : public rt::Object, public IDataLoadingStep {
  RT_OBJECT(DataLoadingStep2V2GetSegmentData)
  explicit DataLoadingStep2V2GetSegmentData(rt::Ref<BundleSubAppDataModel> localCache)
      : _localCache(std::move(localCache)) {}

  // After a failure it goes on with the sub-app that failed.
  rt::Task<bool> Run(rt::Ref<rt::Object> lastStepStateObject, rt::Ref<ZQV::ILogger> logger,
                     rt::CancelToken token) override {
    // Anything but the first step's answer, null included, throws here.
    auto response = rt::Cast<BundleSubAppResponseData>(lastStepStateObject);
    if (!response) throw rt::NotSupportedException("lastStepStateObject");
    const FileDomains domains = MapFileDomains(response->fileDomainList);
    // The index is a field, and fetched segments are stored in the response itself. A repeated Run
    // must therefore get the same response object, or the sub-apps before the index would lack
    // their segments.
    for (; _currentIndex < response->subPackageData.size(); ++_currentIndex) {
      SubPackageData& data = response->subPackageData[_currentIndex];
      // Without a hash there is no segment document to ask for.
      if (data.subPackageFileInfo.ancillaryFileMd5Value.empty()) continue;
      // Both must hold: the document's hash is the same, and the kept addresses lie on servers
      // that are still named.
      if (auto cached = FindUnchanged(data); cached && LiesOn(domains, cached->SegmentResources)) {
        // Set aside, because these are finished resources, which do not fit into the response.
        // They are put into the model after it has been made.
        _unchanged.push_back(cached);
        continue;
      }
      logger->Info("开始获取子包：" + data.name + "的片段资源");
      Segments segments = co_await FetchSegments(data.subPackageFileInfo, domains, logger, token);
      // A cancelled run stops before it stores the segments and before the index moves on, so the
      // same sub-app would be fetched again.
      token.ThrowIfCancelled();
      data.subPackageAncillaryFileData = std::move(segments);
    }

    // Made after the loop, when the response holds the fetched segments of all sub-apps.
    auto model = response->ToDataModel();
    const auto& main = SubAppMan::GetDefaultSubAppData();
    // The exact installed version, not the one in steps of ten. "0.0.0" stands for no installed
    // main sub-app.
    model->MainVersion = main && main->GetVersionInfo() ? GetMainVersion() : "0.0.0";
    // Looked up by Id in the new model; a sub-app that is not found there is skipped.
    for (const auto& cached : _unchanged)
      if (auto subApp = model->Find(cached->Id)) subApp->SegmentResources = cached->SegmentResources;
    // Set at the very end, so a run that fails earlier leaves no half-filled model behind.
    _model = model;
    co_return true;
  }
  rt::Ref<rt::Object> GetSuccessStateObject() override { return _model; }

 private:
  using Segments = std::vector<SegmentFileData>;

  // A kept sub-app without segments does not count as unchanged, even with an equal hash, so its
  // document is fetched.
  rt::Ref<SubAppModel> FindUnchanged(const SubPackageData& data) const {
    auto cached = _localCache ? _localCache->Find(data.packageIdent) : nullptr;
    if (!cached || cached->SegmentResources.empty()) return nullptr;
    bool isSame = rt::EqualsIgnoringCase(cached->SegmentResMD5, data.subPackageFileInfo.ancillaryFileMd5Value);
    return isSame ? cached : nullptr;
  }

  // Tries the servers in the order given until one document passes ReadSegments. A failed
  // download, a wrong hash or unreadable text leads to the next server. If the first gives a
  // damaged file and the second a good one, the caller gets the second and never learns of the
  // error.
  static rt::Task<Segments> FetchSegments(SubPackageFileData info, FileDomains domains, rt::Ref<ZQV::ILogger> logger,
                                          rt::CancelToken token) {
    std::exception_ptr error;
    for (const FileUrl& server : info.ancillaryFileData) {
      auto domain = domains.find(server.cloudID);
      // No address can be formed without a domain. If that is so for every server, error stays
      // empty and the exception at the end is thrown.
      if (domain == domains.end()) continue;
      std::string url = domain->second + server.fileUrl;
      logger->Info("正在请求片段数据文件：" + url);
      // The token is not passed to the download. It reaches the reading below, and Run checks it
      // again afterwards.
      auto file = co_await ZQV::DL::GetUrlAsync(url);
      error = file->GetException();
      if (error) continue;
      ZQV::DL::Bytes bytes = ZQV::DownloadDetailExtensions::ResultBytes(file).value_or(ZQV::DL::Bytes());
      std::string text = ZQV::DownloadDetailExtensions::ResultString(file).value_or("");
      // Hashing and parsing run on a worker thread. The lambda captures copies, so it does not
      // depend on this coroutine's variables.
      rt::Task<Segments> reading = rt::RunOnWorker([=] { return ReadSegments(bytes, text, info, domains); }, token);
      co_await reading.End();
      // The status is asked so that a fault becomes a reason to try the next server. A cancelled
      // reading is not a fault and tries no other.
      if (reading.GetStatus() != rt::TaskStatus::Faulted) co_return reading.GetResult();
      error = reading.GetError();
    }
    // The error of the last server that was tried; earlier ones have been overwritten.
    if (error) std::rethrow_exception(error);
    throw rt::InvalidCastException("无法将服务器的数据转为BundleSubAppResponseData");
  }

  // May be null, and then no sub-app counts as unchanged.
  const rt::Ref<BundleSubAppDataModel> _localCache;
  size_t _currentIndex = 0;
  std::vector<rt::Ref<SubAppModel>> _unchanged;
  rt::Ref<BundleSubAppDataModel> _model;
};

// Replaces the main sub-app's newest version by the one that belongs to the installed version.
class DataLoadingStep3GetVerData : public rt::Object, public IDataLoadingStep {
  RT_OBJECT(DataLoadingStep3GetVerData)
  rt::Task<bool> Run(rt::Ref<rt::Object> lastStepStateObject, rt::Ref<ZQV::ILogger> logger,
                     rt::CancelToken token) override {
    _model = rt::Cast<BundleSubAppDataModel>(lastStepStateObject);
    if (!_model) throw rt::NotSupportedException("lastStepStateObject");
    auto newest = _model->Find(SubAppDataHelper::GetServerSubAppId(AppCfg3D::Default->GetAppId()));
    // A list without the main sub-app is no failure; there is just nothing to replace.
    if (!newest) co_return true;
    // Kept before the exchange below. That exchange puts another object into the list and leaves
    // this one as it is, so LatestData goes on showing the newest version.
    SubAppDataService::LatestData = newest;
    logger->Info("默认子包最新的版本号:" + newest->VersionCode);
    const std::string wanted = GetCoarseMainVersion();
    // With 3.12.57 installed and 3.12.50 as the newest, the list already holds the right data, and
    // the second request is saved.
    if (wanted == newest->VersionCode) co_return true;

    logger->Info("开始获取默认子包目标版本号数据:" + wanted);
    // The common query, narrowed to one sub-app by its Guid and to one version.
    ZQV::Request::StringMap query = MakeQuery();
    query["SubPackageID"] = newest->Guid;
    query["PackageVerCode"] = wanted;
    auto answer = co_await Ask<VersionedBundleSubAppResponseData>("MatrixPackage/GetMatrixSubPackageVerData", query,
                                                                  logger, token);
    if (!answer) co_return false;
    auto versioned = answer->ToDataModel();
    // The loop variable must be a reference, since the assignment replaces the element in the
    // model's list. The first entry with the newest one's Guid is exchanged.
    for (auto& subApp : _model->SubApps) {
      if (subApp->Guid != newest->Guid) continue;
      subApp = versioned;
      break;
    }
    logger->Info("默认子包的数据版本数据被覆写为：" + versioned->VersionCode);
    co_return true;
  }
  rt::Ref<rt::Object> GetSuccessStateObject() override { return _model; }

 private:
  rt::Ref<BundleSubAppDataModel> _model;
};

// The order is fixed by the types that the steps pass on: the second casts to the first one's
// answer, the third to the second one's model. Each call makes new steps, because they hold the
// progress and results of one loading. The cache goes to the second step alone and may be null.
std::vector<rt::Ref<IDataLoadingStep>> MakeDataLoadingSteps(rt::Ref<BundleSubAppDataModel> localCache) {
  return {rt::New<DataLoadingStep1GetDataList>(), rt::New<DataLoadingStep2V2GetSegmentData>(std::move(localCache)),
          rt::New<DataLoadingStep3GetVerData>()};
}

RT_CLASS(IDataLoadingStep);
RT_CLASS(DataLoadingStep1GetDataList, RT_BASES(IDataLoadingStep));
RT_CLASS(DataLoadingStep2V2GetSegmentData, RT_BASES(IDataLoadingStep));
RT_CLASS(DataLoadingStep3GetVerData, RT_BASES(IDataLoadingStep));

}  // namespace App::Main
