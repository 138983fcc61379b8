#include "host/stage/GameShelf.h"

#include <algorithm>
#include <set>

#include "engine/core/text/Text.h"
#include "engine/crypto/Hash.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/MemoryStream.h"
#include "engine/files/Path.h"
#include "engine/files/ZipWriter.h"
#include "engine/net/WebRequest.h"
#include "engine/tasks/Threads.h"
#include "engine/text/Json.h"
#include "engine/unpacking/ArchiveUnpacker.h"
#include "foundation/ksjson/KSJson.h"
#include "games-2d/sub-app-layer/products/ProductUtil.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services/zqv/request/KSServerDataRequest.h"
#include "sub-apps/sub-app-system/registry/SubAppManUtil.h"

namespace host {

using Kestrum::App::SubAppManageUtil;
using Kestrum::Nimbo::Product::KSServerDataRequest;

namespace {

constexpr const char* kStructure = "app.struct.json";
constexpr int kCloud = 1;  // our one server

std::vector<uint8_t> Zip(const rt::GameFiles& files) {
  auto stream = rt::New<rt::MemoryStream>();
  rt::ZipWriter zip(stream);
  for (const auto& file : files) zip.Add(file.name, file.bytes);
  zip.Finish();
  return stream->TakeBytes();
}

std::string Md5(rt::ByteView bytes) { return rt::ToHex(rt::Hash::Of(rt::HashKind::Md5, bytes)); }

template <class T>
std::string AnswerWith(const T& data) {
  return R"({"status":1,"message":"","data":)" + Kestrum::Brio::KSJson::Serialize(data) + "}";
}

using Values = rt::OrderedMap<std::string, rt::Box>;

// Passes a game's request on to the server that it names.
rt::Task<std::string> Relay(std::string arguments, bool isPost) {
  auto read = [&](const char* name) { return rt::ScriptedHost::ReadArgument(arguments, name); };
  auto readValues = [&](const char* name) {
    rt::OrderedMap<std::string, std::string> texts;
    const std::string json = read(name);
    if (!json.empty())
      for (const auto& [key, value] : rt::FromJson<Values>(json)) texts[key] = value.ToString();
    return texts;
  };
  const std::string url = read("url"), body = read("post_params");
  const auto request =
      isPost ? rt::WebRequest::Post(url, std::vector<uint8_t>(body.begin(), body.end()), "application/json")
             : rt::WebRequest::Get(KSServerDataRequest::StitchQueryString(url, readValues("get_params")));
  for (const auto& [name, value] : readValues("headers")) request->SetHeader(name, value);
  co_await request->Send();
  if (request->GetResult() == rt::WebResult::Success) co_return request->GetText();
  co_return rt::ToJson(Values{{"status", 0}, {"message", request->GetError()}});
}

// The 2D layer names the message that is to bring the answer.
bool IsFrom2D(const std::string& request) { return !rt::ScriptedHost::ReadArgument(request, "callbackType").empty(); }

rt::Task<> Answer(std::string request, bool isPost, std::string list) {
  auto read = [&](const char* name) { return rt::ScriptedHost::ReadArgument(request, name); };
  const bool isForMaker = read("url").find("." + KSServerDataRequest::MainstayDomain + "/") != std::string::npos;
  const std::string answer = isForMaker ? list : co_await Relay(request, isPost);
  if (IsFrom2D(request))
    rt::ScriptedHost::SendMessage(read("callbackType"), read("callbackName"), answer);
  else
    rt::ScriptedHost::Send("NativePluginEventHandler", "SERVER_DATA_EXCHANGE_CALLBACK",
                           "{\"" + read("callback_key") + "\":" + answer + "}");
}

}  // namespace

GameShelf::GameShelf(std::string built, std::string phone, std::string language, rt::ScriptedHost& host,
                     rt::LocalServer& server)
    : _built(std::move(built)), _phone(std::move(phone)), _language(std::move(language)), _server(server) {
  _offers->fileDomainList = {{kCloud, server.GetUrl("/")}};
  _list2D.subPackageData.emplace();
  host.Answer("base/getBaseUrl", KSServerDataRequest::GetMainstayBaseUrl("packages", 0, false));
  for (const bool isPost : {false, true}) {
    host.AnswerWith(isPost ? "base/postRequest" : "base/getRequest", [this, isPost](const std::string& request) {
      // Whatever the maker's servers are asked, they answer with the list of all games. 2D games have one of their own.
      const std::string list = IsFrom2D(request) ? AnswerWith(_list2D) : AnswerWith(_offers);
      rt::PostToMainThread([=] { Answer(request, isPost, list).Forget(); });
      return std::optional<std::string>("");
    });
  }
}

std::string GameShelf::GetFolder(const std::string& id) const {
  return rt::Path::Combine(_phone, id);
}

bool GameShelf::IsGame2D(const std::string& built, const std::string& id) {
  return rt::File::Exists(rt::Path::Combine(built, id, SubAppManageUtil::FILE_NAME_CATALOG));
}

std::string GameShelf::GetLanguage(const std::string& id) const {
  using Kestrum::Modules::SubAppSys::Utils::ProductUtil;
  return IsGame2D(id) && !ProductUtil::IsAudioExist(GetFolder(id), _language) ? "en" : _language;
}

rt::GameFiles GameShelf::ReadPacked(const std::string& id) const {
  rt::GameFiles files = rt::ReadFiles(rt::Path::Combine(_built, id));
  for (rt::GameFile& file : files) file.name = rt::Replace(file.name, "video/any/", "res/video/" + _language + "/");
  return files;
}
rt::GameFiles GameShelf::ReadContent(const std::string& id) const {
  rt::GameFiles files = ReadPacked(id);
  auto add = [&](const char* name, const std::string& text) { files.push_back({name, {text.begin(), text.end()}}); };
  if (IsGame2D(id)) {
    add("app.version.json", std::string("{\"VersionCode\":\"") + kVersion + "\"}");
    return files;
  }
  add(kStructure, "{\"appId\":\"" + id + "\",\"resourceType\":\"normal\"}");
  add("app.version.json", std::string("{\"version\":\"") + kVersion + "\",\"revision\":\"1\"}");
  add("app.settings.json", "{\"entries\":[{\"label\":\"" + id + "\",\"resKey\":\"scenes/" + id + ".scene\"}]}");
  return files;
}
rt::GameFiles GameShelf::ReadCode(const std::string& id) const {
  if (IsGame2D(id)) return {};
  return {{"hotfix.dll.bytes", rt::File::ReadAllBytes(rt::Path::Combine(_built, id + ".dll.bytes"))}};
}

rt::GameFiles GameShelf::ReadAll(const std::string& id) const {
  rt::GameFiles files = ReadContent(id);
  std::ranges::move(ReadCode(id), std::back_inserter(files));
  return files;
}

void GameShelf::Install(const std::string& id) const {
  const rt::GameFiles content = ReadContent(id), code = ReadCode(id);
  rt::WriteFiles(content, GetFolder(id));
  rt::WriteFiles(code, GetFolder(id));
  if (IsGame2D(id)) return;
  // A game counts as incomplete without it.
  using Kestrum::Nimbo::SubAppSys::SubAppManUtil;
  const SubAppManUtil::FileHashes record{{"default", Md5(Zip(content))}, {"code", Md5(Zip(code))}};
  rt::File::WriteAllText(rt::Path::Combine(GetFolder(id), SubAppManUtil::HASH_FILE), rt::ToJson(record));
}

void GameShelf::RemoveIfOutdated(const std::string& id) const {
  const std::string folder = GetFolder(id);
  auto isThere = [&](const rt::GameFile& file) {
    const std::string path = rt::Path::Combine(folder, file.name);
    return rt::File::Exists(path) && rt::File::ReadAllBytes(path) == file.bytes;
  };
  if (!rt::Directory::Exists(folder)) return;
  if (!std::ranges::all_of(ReadPacked(id), isThere) || !std::ranges::all_of(ReadCode(id), isThere))
    rt::Directory::Delete(folder);
}

GameShelf::Offered GameShelf::Serve(const std::string& name, std::vector<uint8_t> bytes) {
  _server.Answer("/" + name, {.body = std::string(bytes.begin(), bytes.end())});
  return {Md5(bytes), int64_t(bytes.size()), {{kCloud, name}}};
}

void GameShelf::Offer(const std::string& id, double seconds) {
  rt::GameFiles content = ReadContent(id);
  if (IsGame2D(id)) {
    _offers2D[id] = Serve(id + ".zip", Zip(content));
    return List2D(id);
  }
  auto& info = List(id).subPackageFileInfo;
  Offered archive = Serve(id + ".content.zip", Zip(content));
  if (seconds > 0)
    _server.Misbehave("/" + id + ".content.zip", {.bytesPerSecond = int64_t(double(archive.size) / seconds)});
  info.fileMD5 = archive.hash, info.fileSize = archive.size, info.fileUrlData = archive.urls;
  archive = Serve(id + ".code.zip", Zip(ReadCode(id)));
  info.codeFileMD5 = archive.hash, info.codeFileSize = archive.size, info.codeFileUrlData = archive.urls;
  info.configFileData =
      Serve(id + ".struct.json", std::ranges::find(content, kStructure, &rt::GameFile::name)->bytes).urls;
}

App::Main::SubPackageData& GameShelf::List(const std::string& id) {
  auto& games = _offers->subPackageData;
  const auto known = std::ranges::find(games, id, &App::Main::SubPackageData::packageIdent);
  if (known != games.end()) return *known;
  App::Main::SubPackageData game;
  game.subPackageID = game.packageIdent = game.name = id;
  game.subPackageFileInfo.subPackageVerCode = kVersion;
  return games.emplace_back(std::move(game));
}

// The 2D layer wants an archive for each part and language. Ours holds them all.
void GameShelf::List2D(const std::string& id) {
  using namespace Kestrum::App;
  const Offered& archive = _offers2D.at(id);
  const FileUrls urls{{{_server.GetUrl("/" + archive.urls[0].fileUrl)}}};
  SubPackageFileData main{
      .subPackageVerCode = kVersion, .fileMD5 = archive.hash, .fileSize = archive.size, .fileUrlData = urls};
  main.codeFileUrlData.emplace();
  SubPackageData game{.packageIdent = id, .name = id, .subPackageFileInfo = main};
  game.subPackageLangFileData.emplace();
  for (const std::string& language : std::set<std::string>{"en", _language})
    game.subPackageLangFileData->push_back({language, archive.hash, archive.size, urls});
  game.subPackageAncillaryFileData.emplace();
  _list2D.subPackageData->push_back(game);
}

rt::Task<> GameShelf::Fetch(std::string id) const {
  if (rt::Directory::Exists(GetFolder(id))) return rt::Task<>::Completed();
  const Offered& offer = _offers2D.at(id);
  return Fetch(_server.GetUrl("/" + offer.urls[0].fileUrl), offer.hash, GetFolder(id));
}

rt::Task<> GameShelf::Fetch(std::string url, std::string hash, std::string folder) {
  const auto request = rt::WebRequest::Get(url);
  co_await request->Send();
  if (request->GetResult() != rt::WebResult::Success) throw rt::IOException(url + ": " + request->GetError());
  if (Md5(request->GetBytes()) != hash)
    throw rt::InvalidDataException(url + " is damaged");
  const std::string archive = folder + ".zip", unpacked = folder + ".new";
  rt::File::WriteAllBytes(archive, request->GetBytes());
  rt::Directory::Delete(unpacked);
  co_await rt::New<rt::ArchiveUnpacker>(rt::Archive::Open(archive), unpacked)->Run({});
  rt::Directory::Move(unpacked, folder);
  rt::File::Delete(archive);
}

}  // namespace host
