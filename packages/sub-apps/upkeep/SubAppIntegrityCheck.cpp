#include "sub-apps/upkeep/SubAppIntegrityCheck.h"

#include <fstream>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Text.h"
#include "engine/crypto/Hash.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/FileReplacement.h"
#include "engine/files/Pack.h"
#include "engine/files/Path.h"
#include "engine/files/ScriptFiles.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Threads.h"
#include "engine/text/Json.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/core3d/CoreToken.h"
#include "foundation/core3d/extensions/CancellationTokenSourceExtensions.h"
#include "foundation/union/DidavUrezi.h"
#include "services/analytics/Analytics.h"
#include "services/zqv/cheat/Cheat.h"
#include "services/zqv/dl/DL.h"
#include "services/zqv/fidi/FiDi.h"
#include "services/zqv/request/Request.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/server-data/SubAppDataHelper.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "sub-apps/sub-app-system/registry/FolderChange.h"
#include "sub-apps/sub-app-system/registry/IntegrityRecord.h"
#include "sub-apps/sub-app-system/registry/PreparedUpdate.h"

namespace App::Main {

using namespace ::Kestrum::Nimbo::SubAppSys;
using ::Kestrum::Nimbo::SubAppSys::IntegiryChecking::SubAppIntegrityChecker;
using ::Kestrum::Zaziv::DidavUrezi;
using ::Kestrum::Zaziv::Core3D::AppCfg3D;
using ::ZQV::Cheat;
using ::ZQV::DL;
using ::ZQV::Sys;
using Reason = SubAppIntegrityCheckException::Reason;

namespace {

constexpr int kRetries = 2;

std::string country;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { country.clear(); });

std::string CombineUrl(const std::string& base, const std::string& rest) { return base + "/" + rest; }
std::string RectifyUrl(const std::string& text) { return rt::EscapeUrl(text); }

std::string GetServerFolder(const SubAppManagementData& data) {
  const std::string& appId = data.GetAppId();
  const std::string kind = AppCfg3D::IsMainApp(appId)          ? "/main/" + AppCfg3D::Default->appType
                           : AppCfg3D::Default->IsStandalone() ? "/standalone/" + appId
                                                               : "/subapp/" + appId;
  return SubAppIntegrityCheckProcess::BaseUrl + (Sys::GetInfo()->IsDebugBuild() ? "debug" : "release") + kind + "/" +
         SubAppDataHelper::GetPlatform() + "/" + data.GetVersionInfo()->GetVersion() + "/" +
         rt::ToLower(SubAppDataHelper::GetFidelityString(false));
}

template <class Detail>
rt::Task<> Finish(rt::Ref<Detail> download, rt::CancelToken token) {
  while (!download->IsDone() && !token.IsCancelled()) co_await rt::NextFrame();
  if (!download->IsDone()) download->Stop();
  token.ThrowIfCancelled();
}

// Takes no lock on the file: the sub-app may run, or be launched, meanwhile.
std::string HashFile(const std::string& path, const rt::CancelToken& token) {
  std::ifstream stream(path, std::ios::binary);
  if (!stream) throw rt::IOException("The file '" + path + "' cannot be read");
  rt::Hash md5(rt::HashKind::Md5);
  std::vector<uint8_t> block(256 * 1024);
  do {
    token.ThrowIfCancelled();
    stream.read(reinterpret_cast<char*>(block.data()), std::streamsize(block.size()));
    md5.Add(std::span(block).first(size_t(stream.gcount())));
  } while (stream);
  if (stream.bad()) throw rt::IOException("The file '" + path + "' cannot be read to its end");
  return rt::ToUpper(rt::ToHex(md5.Finish()));
}

// What tells the app about its files is written by the app alone.
bool IsOwnRecord(const std::string& file) {
  const std::string path = rt::Path::GetFullPath("/" + file), name = rt::Path::GetFileName(path);
  return name == SubAppManUtil::UNSAFE_FILE || name == SubAppManUtil::HASH_FILE ||
         name == SubAppStructInfo::FILE_NAME || path.starts_with(std::string("/") + PreparedUpdate::FOLDER + "/");
}

// The server's list is that of the sub-app's version, and a segment may have come for a newer one.
bool HasSegmentOfItsVersion(SubAppManagementData& data, const std::string& segment) {
  if (!data.CheckIsInstalled(segment, CheckAccuracy::Medium, false)) return false;
  const std::string key = SubAppManUtil::BuildSegmentIdentifier(segment);
  const SubAppManUtil::FileHashes& hashes = data.GetIntegrityFileHashes();
  return !hashes.contains(key) || data.GetStructInfo()->CheckHashMatches(key, hashes.at(key));
}

// Takes a part out of the record of what is installed, so that the next download brings its archive again.
void Distrust(SubAppManagementData& data, const std::string& key) {
  auto distrust = [&](SubAppManUtil::FileHashes& hashes) { hashes[key] = SubAppManUtil::UNFINISHED_HASH; };
  distrust(data.GetIntegrityFileHashes());
  IntegrityRecord::Change(data.GetWritableFolder(), distrust);
}

// For developers to look at. The check does not depend on it.
void KeepCopy(const std::string& text) {
  try {
    const std::string folder = rt::Path::Combine(rt::AppFolders::GetTemporaryCache(), "Temp");
    rt::Directory::Create(folder);
    rt::File::WriteAllText(rt::Path::Combine(folder, "subapp-manifest.json"), text);
  } catch (const rt::Exception& error) {
    rt::LogWarning(error.GetMessage());
  }
}

}  // namespace

rt::Task<SubAppIntegrityManifest> SubAppIntegrityManifest::GetManifest(std::vector<uint8_t> bytes,
                                                                       rt::Ref<::ZQV::ILogger> logger) {
  // The shortest manifest is "{}".
  if (bytes.size() < 2) throw rt::ArgumentNullException("bytes");
  if (rt::IsGZip(bytes)) {
    logger->Info("found gziped data, decompressing");
    bytes = co_await rt::RunOnWorker([packed = std::move(bytes)] { return rt::GUnzip(packed, size_t{64} << 20); });
  }
  logger->Info("begin to read manifest");
  const std::string text = rt::DecodeText(bytes);
  KeepCopy(text);
  using Values = rt::OrderedMap<std::string, rt::Box>;
  SubAppIntegrityManifest manifest;
  const rt::Box groups = rt::ToBox(rt::JsonDocument::Parse(text)->GetRoot());
  for (const auto& [group, files] : groups.Get<Values>()) {
    Files& listed = manifest.bundles[group];
    for (const auto& [file, md5] : files.Get<Values>()) {
      if (!rt::Path::StaysInside(file)) throw rt::InvalidDataException("the manifest names a file outside: " + file);
      listed[file] = md5.Get<std::string>();
    }
  }
  co_return manifest;
}

SubAppIntegrityCheckProcess::SubAppIntegrityCheckProcess(std::string appId) : _appId(std::move(appId)) {
  _tokenSrc = ::Kestrum::Zaziv::Core3D::CoreToken::Create();
  _token = _tokenSrc->GetToken();
  Run().Forget();
}

void SubAppIntegrityCheckProcess::Stop() { ::Kestrum::Zaziv::Core3D::SafeDispose(std::exchange(_tokenSrc, nullptr)); }

rt::Task<> SubAppIntegrityCheckProcess::Run() {
  const rt::Task<> check = Check();
  co_await check.End();
  _exception = check.GetError();
  const bool isStopped = _exception && _token.IsCancelled();
  if (isStopped) {
    _logger->Info("修复进程被手动中断");
    _exception = std::make_exception_ptr(rt::OperationCanceledException(_token));
  } else if (_exception && !rt::IsError<SubAppIntegrityCheckException>(_exception)) {
    _exception = std::make_exception_ptr(SubAppIntegrityCheckException(Reason::Uncaught, _exception));
  }
  if (auto source = std::exchange(_tokenSrc, nullptr)) source->Dispose();
  _isDone = true;
  // Nothing is recorded once the app has ended.
  if (::Kestrum::Zaziv::Core3D::CoreObject::Ins) OnDone();
  if (_exception && !isStopped) std::rethrow_exception(_exception);
}

rt::Task<> SubAppIntegrityCheckProcess::Check() {
  _logger->Info("integrity check begins");
  _startTime = rt::DateTime::Now();
  if (Sys::GetInfo()->GetNetworkInfo() == Sys::NetworkInfoValue::Disconnected) {
    _logger->Error("no network");
    throw SubAppIntegrityCheckException(Reason::NoNetwork);
  }
  const Data data = SubAppMan::GetData(_appId, true);
  if (!data->GetExists()) throw SubAppIntegrityCheckException(Reason::SubAppDontExist);
  const SubAppIntegrityManifest manifest = co_await DownloadManifest(data);
  for (const auto& [group, files] : manifest.bundles) _totalFileCount += int32_t(files.size());
  for (const auto& [group, files] : manifest.bundles) co_await CheckBundle(data, group, files);
  _progress = 1;
  _logger->Info(rt::Format("修复完毕，最终修复的文件数量：{0}", _numFileRepaired));
}

rt::Task<SubAppIntegrityManifest> SubAppIntegrityCheckProcess::DownloadManifest(Data data) {
  _baseUrl = GetServerFolder(*data);
  const std::string url = CombineUrl(_baseUrl, "manifest.json");
  for (int tries = kRetries; tries >= 0; --tries) {
    _logger->Info(rt::Format("downloading manifest from {0}, tries remaining: {1}", url, tries));
    const auto download = DL::GetUrlDetail(url);
    co_await Finish(download, _token);
    if (const std::exception_ptr error = download->GetException()) {
      _logger->Info("manifest download failed: " + rt::ToText(error));
      continue;
    }
    _logger->Info("manifest download success");
    co_return co_await SubAppIntegrityManifest::GetManifest(
        ::ZQV::DownloadDetailExtensions::ResultBytes(download).value_or(DL::Bytes()), _logger);
  }
  throw SubAppIntegrityCheckException(Reason::DownloadFailed);
}

rt::Task<> SubAppIntegrityCheckProcess::CheckBundle(Data data, std::string group,
                                                    SubAppIntegrityManifest::Files files) {
  _token.ThrowIfCancelled();
  if (files.empty()) co_return;
  // Beside the segments there are the base, the code and the languages, which the record knows by their hashes.
  const bool isBasePart = group == "default" || group == "code" || data->GetIntegrityFileHashes().contains(group);
  if (!isBasePart && !HasSegmentOfItsVersion(*data, group)) {
    _curIndex += int32_t(files.size());
    _progress = float(_curIndex) / float(_totalFileCount);
    co_return;
  }
  _logger->Info("开始检测bundle: " + group);
  for (const auto& [file, expected] : files) {
    _token.ThrowIfCancelled();
    _progress = float(_curIndex++) / float(_totalFileCount);
    if (IsOwnRecord(file)) continue;
    const auto path = data->GetExistingFilePath(file);
    if (path && ::ZQV::FiDi::IsStreamingAssetPath(*path)) continue;
    if (path) {
      const std::string found = co_await GetFileHash(*path);
      if (rt::EqualsIgnoringCase(found, expected)) continue;
      _logger->Info("file: " + file + "的md5不匹配，需要修复!本地md5:" + found + "，服务端md5:" + expected);
    } else {
      _logger->Info("file: " + file + "不存在，需要修复");
    }
    // This server names the sums of its own files. Code comes only in archives that the business server vouches for.
    if (rt::ScriptFiles::IsCode(rt::Path::GetFullPath("/" + file)))
      Distrust(*data, isBasePart ? "code" : SubAppManUtil::BuildSegmentIdentifier(group));
    else
      co_await RepairFile(data, file, path.value_or(rt::Path::CombineInside(data->GetWritableFolder(), file)),
                          expected);
  }
}

rt::Task<std::string> SubAppIntegrityCheckProcess::GetFileHash(std::string path) {
  _logger->Info("reading file hash: " + path);
  return rt::RunOnWorker([path, token = _token] { return HashFile(path, token); });
}

rt::Task<> SubAppIntegrityCheckProcess::RepairFile(Data data, std::string file, std::string target, std::string md5) {
  _token.ThrowIfCancelled();
  _logger->Info("start repair file: " + target);
  const std::string temporary = target + ".repair", url = CombineUrl(_baseUrl, RectifyUrl(file));
  const auto options = rt::New<DL::ComplexDownloadOptions>("md5", md5, false, 3);
  options->MayBeSlow = true;
  rt::File::Delete(temporary);
  for (int retries = kRetries;; --retries) {
    _logger->Info(rt::Format("start download url: {0} for file: {1}, retryTimes remaining: {2}", url, target, retries));
    const auto download = DL::DownloadFile(url, temporary, options);
    co_await Finish(download, _token);
    const std::exception_ptr error = download->GetException();
    if (!error) break;
    if (retries == 0) throw SubAppIntegrityCheckException(Reason::DownloadFailed, error);
    _logger->Error(::ZQV::LoggedError{error});
  }
  // An update may have come in between: a file of the older version must not get into it.
  if (FolderChange::IsGoingOn(data->GetWritableFolder()) || !data->GetExists() || GetServerFolder(*data) != _baseUrl) {
    rt::File::Delete(temporary);
    throw rt::InvalidOperationException("the sub-app has changed during its check: " + _appId);
  }
  rt::FileReplacement::MoveIntoPlace(temporary, target);
  _logger->Info("file repaired: " + target);
  ++_numFileRepaired;
}

void SubAppIntegrityCheckProcess::OnDone() const {
  rt::OrderedMap<std::string, rt::Box> record = {
      {"eventType", _exception ? "ERROR" : "SUCCESS"},
      {"projectCode", AppCfg3D::Default->appType},
      {"duration", int32_t((rt::DateTime::Now() - _startTime).GetTotalSeconds())},
      {"region", GetCountry()}};
  if (_exception)
    record["errorType"] = GetErrorInfo();
  else
    record["numRepaired"] = _numFileRepaired;
  ::Kestrum::Nimbo::Product::Analytics::GetQastel()->Record("NIMBO_ITGCHK", record);
}

std::string SubAppIntegrityCheckProcess::GetErrorInfo() const {
  return rt::IsError<SubAppIntegrityCheckException>(_exception) ? rt::MessageOf(_exception)
                                                                : rt::TypeNameOf(_exception);
}

std::string SubAppIntegrityCheckProcess::GetCountry() {
  if (country.empty() && DidavUrezi::GetAppConfig()) country = DidavUrezi::GetAppConfig()->country;
  if (!country.empty()) return country;
  std::optional<std::string> answer;
  if (::ZQV::Request::Route("kestrum://base/getCountry", answer)) return country = answer.value_or("");
  rt::LogError("Failed to get country from base/getCountry, using N/A instead");
  return country = "N/A";
}

SubAppIntegrityCheckProvider::SubAppIntegrityCheckProvider() {
  if (!DidavUrezi::CheatEnabled) return;
  auto check = [] {
    if (SubAppSystem::IsCurrentValid()) SubAppIntegrityChecker::Check(SubAppSystem::GetCurrentSubApp()->GetAppId());
  };
  if (auto group = Cheat::GetGroup(Cheat::GROUP_NIMBO))
    group->AddCheat(Cheat::Entry::Button("检查当前子包完整性", check));
}

RT_CLASS(SubAppIntegrityCheckProcess, RT_BASES(Kestrum::Nimbo::SubAppSys::IntegiryChecking::ICheckProcess));
RT_CLASS(SubAppIntegrityCheckProvider, RT_BASES(Kestrum::Nimbo::SubAppSys::IntegiryChecking::ICheckProvider));

}  // namespace App::Main
