/*
 * Plays the server for download tests and drives the real queue against it. Every file's text
 * follows from its name and version alone, so a test can work out again what must lie on disk.
 * Publish lays out archives, structure files and the list of sub-apps, StartApp renews the
 * services, Add queues a download, and Finish runs the loop until it ends. The replies and the
 * files on the server are shared state that a test may change while a download runs.
 */
#pragma once
#include "engine/core/text/Text.h"
#include "engine/crypto/Hash.h"
#include "foundation/union/natives/RouteAsync.h"
#include "sub-apps/downloads/ModularSuperDownloaderFactory.h"
#include "sub-apps/downloads/queue/BasicDownloadableMiddleware.h"
#include "sub-apps/downloads/queue/SubAppSuperDownloadProvider.h"
#include "sub-apps/server-data/AppMainSubAppInstallUpdateChecker.h"
#include "sub-apps/server-data/BundleSubAppDataServiceV2.h"
#include "sub-apps/server-data/tests/ServerDataFixture.h"

namespace test {

// An app whose sub-apps lie on a loopback server, and the queue that fetches them. Every file of a sub-app tells its
// version.
class ContentServer : public ServerDataFixture {
 protected:
  using DownloadOptions = Kestrum::Nimbo::SubAppSys::SuperDownload::DownloadOptions;
  using DownloadMan = Kestrum::Nimbo::SubAppSys::SuperDownload::SubAppSuperDownloadMan;
  using Mode = Kestrum::Nimbo::SubAppSys::SubAppDownloadMode;
  using Policy = Kestrum::Nimbo::SubAppSys::SegmentsDownloadPolicy;
  using Entry = rt::Ref<Kestrum::Nimbo::SubAppSys::SuperDownload::IDownloadEntry>;

  ContentServer() {
    checkers = {[] {
      return rt::Ref<Kestrum::Nimbo::SubAppSys::ISubAppInstallUpdateChecker>(
          rt::New<App::Main::AppMainSubAppInstallUpdateChecker>());
    }};
    // With one slot a second entry has to wait or take the place of the first, which makes the
    // order of downloads predictable.
    queue->SetConcurrentDownloadNumber(1);
    queue->AddDownloadableMiddleware(rt::New<App::Main::BasicDownloadableMiddleware>());
    DownloadMan::SetCurrent(queue);
    DownloadMan::SetFactory(rt::New<App::Main::ModularSuperDownloaderFactory>());
  }
  // The members are destroyed after this body, so work that still goes on elsewhere has to end
  // first. The last pass gives the loop a moment for what that work has left to do.
  ~ContentServer() override {
    queue->CancelAll();
    EXPECT_TRUE(loop.RunUntil([] { return rt::OutsideWork::GetCount() == 0; }));
    loop.Pass(0.1);
  }

  // Puts the services into the state after a fresh start of the app.
  void StartApp() {
    // The data service is reached through static members and outlives a single start, so its old
    // state has to go before the new instance is set.
    App::Main::SubAppDataService::ClearEverything();
    Start();
    App::Main::SubAppDataService::SetInstance(rt::New<App::Main::BundleSubAppDataServiceV2>());
  }

  // The default archive holds 61 files: the catalog and 60 bundles spread over seven folders, so
  // number 45 is bundles/3/45, as 45 % 7 is 3. Any name other than code and en gets this list.
  static std::vector<std::string> FilesOf(const std::string& archive) {
    if (archive == "code") return {"app.settings.json", "app.version.json", "hotfix.dll.bytes"};
    if (archive == "en") return {"res/en_catalog.json"};
    std::vector<std::string> files = {"catalog.json"};
    for (int i = 0; i < 60; ++i) files.push_back("bundles/" + std::to_string(i % 7) + "/" + std::to_string(i));
    return files;
  }
  static std::string Content(const std::string& file, const std::string& version) {
    if (file == "app.version.json") return "{\"version\":\"" + version + "\",\"revision\":\"1\"}";
    std::string line = file + " " + version + "\n", text;
    size_t lines = file.starts_with("bundles/") ? 400 : 1;
    for (size_t i = 0; i < lines; ++i) text += line;
    return text;
  }
  // The first item is a folder entry without content, so unpacking has to cope with one in each
  // archive.
  static std::string Zip(const std::string& archive, const std::string& version) {
    Files content = {{"bundles/", ""}};
    for (const std::string& file : FilesOf(archive)) content.emplace_back(file, Content(file, version));
    return test::Zip(content, false);
  }
  static std::string Md5(const std::string& bytes) { return rt::ToHex(rt::Hash::Of(rt::HashKind::Md5, bytes)); }

  // Puts the sub-apps on the server, all of that version.
  void Publish(const std::vector<std::string>& appIds, const std::string& version) {
    for (const std::string& appId : appIds) {
      for (const char* archive : {"default", "code", "en"})
        files.Answer("/" + appId + "/" + archive + ".zip", {.body = Zip(archive, version)});
      std::string hashes;
      // The order has to match the keys below one by one: code, then default and en twice each, as
      // their x2 and x4 keys share one hash. Each item starts with a comma, and substr(1) drops
      // the first.
      for (const char* archive : {"code", "default", "default", "en", "en"})
        hashes += ",\"" + Md5(Zip(archive, version)) + "\"";
      files.Answer("/" + appId + "/app.struct.json",
                   {.body = "{\"appId\":\"" + appId + R"(","resourceType":"normal","languages":["en"],)" +
                            R"("presetFileHashKeys":["code","x2_default","x4_default","x2_en","x4_en")" + moreKeys +
                            "]," + "\"presetFileHashValues\":[" + hashes.substr(1) + moreHashes + "]}"});
    }
    AnswerList(appIds, version, files.GetUrl("/"));
  }
  // Changes only what the list says and leaves the files on the server alone, so a test can
  // announce a version whose archives aren't there. Each call replaces the whole list: a sub-app
  // that is left out is no longer offered.
  void AnswerList(const std::vector<std::string>& appIds, const std::string& version, const std::string& server) {
    std::string list;
    for (const std::string& appId : appIds) {
      // An empty prefix gives fileMD5, fileSize and fileUrlData, and the prefix code gives
      // codeFileMD5 and so on. The address is relative: with the domain of the same cloudID in
      // front, hall/default.zip becomes the path that Publish has answered.
      auto archive = [&](const std::string& prefix, const std::string& name) {
        std::string zip = Zip(name, version);
        std::string key = prefix.empty() ? "file" : prefix + "File";
        return "\"" + key + "MD5\":\"" + Md5(zip) + "\",\"" + key + "Size\":" + std::to_string(zip.size()) + ",\"" +
               key + "UrlData\":[{\"cloudID\":1,\"fileUrl\":\"" + appId + "/" + name + ".zip\"}]";
      };
      // Each item begins with a comma because it follows the entry of world.main in the reply
      // below. The language part can use the unprefixed keys again, as it sits in an object of its
      // own.
      list += R"(,{"subPackageID":"g_)" + appId + R"(","packageIdent":")" + appId +
              R"(","subPackageFileInfo":{"subPackageVerCode":")" + version + R"(","minGEVerCode":"1.0.0",)" +
              archive("", "default") + "," + archive("code", "code") +
              R"(,"configFileData":[{"cloudID":1,"fileUrl":")" + appId +
              R"(/app.struct.json"}]},"subPackageLangFileData":[{"lang":"en",)" + archive("", "en") + "}]}";
    }
    replies["GetMatrixSubPackageDataList"] =
        R"({"fileDomainList":[{"cloudID":1,"domainPathUrl":")" + server + R"("}],"subPackageData":[)" +
        R"({"subPackageID":"g0","packageIdent":"world.main","subPackageFileInfo":{"subPackageVerCode":"1.2.0"}})" +
        list + "]}";
    replies["GetMatrixSubPackageVerData"] =
        R"({"packageData":{"subPackageID":"g0","packageIdent":"world.main","subPackageFileInfo":{"subPackageVerCode":"1.2.0"}}})";
  }

  // The entry is automatic unless told otherwise, so a manual one added later goes before it. An
  // entry that is there already is not overwritten.
  Entry Add(const std::string& appId, Mode mode = Mode::Automatic) {
    return queue->AddDownload(DownloadOptions::ForSubApp(appId, false, mode), false);
  }
  // False means either that the entry ended with an exception or that it didn't end within the
  // limit, so a test that expects failure can also check IsDone to tell them apart.
  bool Finish(const Entry& entry) {
    return loop.RunUntil([&] { return entry->IsDone(); }, 20000) && !entry->GetException();
  }
  static bool IsPlayable(const std::string& appId) {
    return SubAppMan::GetData(appId, true)->CheckPlayable(true, Policy::None);
  }
  // Returns the first file on disk that is not that of the version, or an empty string when all are right.
  static std::string FindWrongFile(const std::string& appId, const std::string& version) {
    return FindWrongFileIn("subapp/" + appId, version);
  }
  // Looks at the archives in the order default, code, en. A missing file counts as wrong, but a
  // file on disk that belongs to no archive goes unnoticed.
  static std::string FindWrongFileIn(const std::string& folder, const std::string& version) {
    for (const char* archive : {"default", "code", "en"})
      for (const std::string& file : FilesOf(archive)) {
        std::string path = folder + "/" + file;
        if (!Exists(path) || Text(path) != Content(file, version)) return file;
      }
    return "";
  }
  std::vector<std::string> GetRecords() const {
    // Waits for what is on its way.
    Kestrum::Zaziv::Natives::RouteAsync::Destory();
    std::vector<std::string> records;
    // Other events go through the same call, so only those that carry this name are kept.
    for (const std::string& call : host->GetCalls("analysis/qastelRecordEvent"))
      if (call.find("NIMBO_MSADL") != std::string::npos) records.push_back(call);
    return records;
  }

  HttpServer files;
  // These add the keys and hashes of further parts to the structure files. Each item is written as ",\"key\"".
  std::string moreKeys, moreHashes;
  // Declared after the server, so the fixture lets go of the queue before the server is destroyed.
  rt::Ref<App::Main::SubAppSuperDownloadProvider> queue = rt::New<App::Main::SubAppSuperDownloadProvider>();
};

}  // namespace test
