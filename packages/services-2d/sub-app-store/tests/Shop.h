#pragma once
#include <filesystem>
#include <fstream>
#include <map>

#include "engine/core/text/Text.h"
#include "engine/crypto/Hash.h"
#include "engine/files/File.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "services-2d/app-data/AppConfig.h"
#include "services-2d/app-data/BuildInModulesCtrl.h"
#include "services-2d/app-data/CacheModulesCtrl.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/app-data/VersionCache.h"
#include "services-2d/download/default/Bootstrapper.h"
#include "services-2d/event-listener/CustomEventListener.h"
#include "services-2d/request/Bootstrapper.h"
#include "services-2d/sub-app-store/BundleSubAppManager.h"
#include "services-2d/sub-app-store/data/BundleSubAppData.h"
#include "services-2d/sub-app-store/downloaders/BundleSubAppDownloader.h"
#include "services-2d/sub-app-store/downloaders/BundleSubAppDownloaderNative.h"
#include "stand-ins/HostDownloader.h"
#include "stand-ins/LocalServer.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"
#include "tests/support/Zip.h"

namespace store_test {
using namespace Kestrum::App;
using Files = SubAppManageUtil;
using Texts = std::vector<std::string>;
using Content = std::map<std::string, std::string>;  // files by their names
using Downloader = rt::Ref<SubAppDownloadRun>;

enum class Kind { Bundle, Single, Native };

struct Archive {
  std::string key;
  Content files;
  Texts paths;  // on the server
  std::string md5;
};

// A server that offers the sub-app "garden", a host app that passes requests on to it, and the 2D layer over them.
class Shop : public testing::Test {
 protected:
  static constexpr const char* kList = "/MatrixPackage/GetMatrixSubPackageData";
  static inline const std::string kPackage = "app/base.apk/assets/E2dApp/";
  static inline const std::string kGarden = "data/E2dApp/garden/";

  Shop() {
    rt::HostApp::Set(host);
    host->Answer("base/getBaseUrl", "\"" + server.GetUrl() + "\"");
    host->AnswerWith("base/getRequest", &Relay);
    Util::Bootstrapper::AddBootstrapper("Request", rt::New<Kestrum::Net::Bootstrapper>());
    Util::Bootstrapper::AddBootstrapper("DL", rt::New<Kestrum::DownLoad::Default::Bootstrapper>());
    app.Write(kPackage + "Main/app.version.json", R"({"VersionCode":"5.0.0"})");
    Launch();
  }
  ~Shop() override { rt::HostApp::Set(nullptr); }

  static std::optional<std::string> Relay(const std::string& arguments) {
    auto read = [&](const char* name) { return rt::ScriptedHost::ReadArgument(arguments, name); };
    auto request = rt::WebRequest::Get(read("url"))->Send();
    request->SleepUntilDone();
    const rt::OrderedMap<std::string, std::string> answer{{"action", read("callbackName")},
                                                          {"params", request->GetText()}};
    Kestrum::Modules::EventListener::CustomEventListener::DispatchEvent(read("callbackType"), read("callbackName"),
                                                                        Kestrum::Brio::KSJson::Serialize(answer));
    return "";
  }

  // Starts the 2D layer as a new process would, but merges nothing.
  void Launch() {
    using namespace Kestrum::Zaziv;
    PackageReader::PackageAssetsLoader::ClearEverything();
    rt::File::Delete(app / "data/_pkr.cache");
    DidavUrezi::SetAppConfig(rt::New<Kestrum::Zaziv::AppConfig>());
    PackageReader::PackageAssetsLoader::Initialize();
    Kestrum::App::AppConfig::ReSet();
    Files::CheckInit();
    Cache::VersionCache::ClearEverything();
    BuildInModulesCtrl::ClearEverything();
    loop.Run(BuildInModulesCtrl::Initialize());
    store = rt::New<BundleSubAppManager>();
  }

  // Puts the files on the server. A damaged archive has the hash that the server lists, and breaks in its last file.
  Archive Serve(const std::string& key, const Content& files, bool isDamaged = false) {
    std::vector<std::pair<std::string, std::string>> all(files.begin(), files.end());
    if (isDamaged) all.emplace_back("last", "sound");
    const std::string body = rt::Replace(test::Zip(all, !isDamaged), "sound", "wrong");
    const std::string md5 = rt::ToHex(rt::Hash::Of(rt::HashKind::Md5, body), true);
    const std::string path = "/" + md5 + "/files.zip";
    server.Answer(path, {.body = body});
    return served[md5] = {key, files, {path}, md5};
  }
  // The main archive, the code, English and French of a version. Each has a file that only fits on a disk with room.
  std::vector<Archive> ServeVersion(const std::string& n) {
    const std::string big = n + std::string(5'100, '.');
    return {Serve("base", {{"catalog_ab.json", n}, {"entries.json", n}, {"main.bundle", big}, {"only-" + n, n}}),
            Serve("code", {{"lua/a", n}, {"lua/b", big}}), Serve("en", {{"res/a", n}, {"res/b", big}}),
            Serve("fr", {{"res#lang_fr/a", n}, {"res#lang_fr/b", big}})};
  }
  bool Answer(const std::string& data, int requestType = 0) {
    server.Answer(requestType == 1 ? "/PackageData/GetProductPackageDataList" : kList,
                  {.body = R"({"status":1,"message":"","data":)" + data + "}"});
    return loop.Run(BundleSubAppData::RequestAsync("", "X2", "", requestType));
  }
  // Lists the archives as the garden's, and has the 2D layer ask for the list.
  void Offer(const std::string& version, const std::vector<Archive>& archives, const std::string& more = "") {
    std::string main, code = R"("codeFileUrlData":[])";
    Texts languages;
    for (const Archive& archive : archives) {
      Texts urls;
      for (auto& path : archive.paths) urls.push_back(R"({"fileUrl":")" + server.GetUrl(path) + "\"}");
      const std::string file =
          fmt::format(R"("{0}MD5":"{1}","{0}Size":100,"{0}UrlData":[{2}])", archive.key == "code" ? "codeFile" : "file",
                      archive.md5, rt::Join(",", urls));
      if (archive.key == "base")
        main = file;
      else if (archive.key == "code")
        code = file;
      else
        languages.push_back(fmt::format(R"({{"lang":"{}",{}}})", archive.key, file));
    }
    ASSERT_TRUE(Answer(fmt::format(R"({{"subPackageData":[{{"packageIdent":"garden","subPackageAncillaryFileData":[],
        "subPackageFileInfo":{{"subPackageVerCode":"{}",{}{},{}}},"subPackageLangFileData":[{}]}}]}})",
                                   version, more, main, code, rt::Join(",", languages))));
  }
  // Writes a folder as if the archives had been installed in it.
  void Install(const std::string& folder, const std::string& version, const std::vector<Archive>& archives) {
    Texts hashes;
    for (const Archive& archive : archives) {
      for (auto& [name, text] : archive.files) app.Write(folder + name, text);
      hashes.push_back(fmt::format(R"({{"Key":"{}","FileHash":"{}"}})", archive.key, archive.md5));
    }
    app.Write(folder + "app.version.json",
              fmt::format(R"({{"VersionCode":"{}","KeyHashs":[{}]}})", version, rt::Join(",", hashes)));
    Cache::VersionCache::ClearEverything();
  }

  Downloader Start(Kind kind, std::string folder = "") {
    if (folder.empty()) folder = store->GetSubAppResourceRoot("garden");
    Downloader downloader = rt::New<BundleSubAppDownloader>("garden", folder);
    if (kind == Kind::Single) downloader = rt::New<BundleSubAppDownloaderSingle>("garden", folder);
    if (kind == Kind::Native) downloader = rt::New<BundleSubAppDownloaderAndroid>("garden", folder);
    reports.clear();
    progress.clear();
    downloader->SetTimeStep(100);
    downloader->SetCallbacks([this](float share) { progress.push_back(share); },
                             [this](bool isGood) { reports.push_back(isGood); });
    run = downloader->StartDownload();
    return downloader;
  }
  // Runs one frame, and lets a poll's time pass before it unless the work of other threads is still to be heard of.
  void Step() {
    loop.StepWithWorkers();
    if (rt::OutsideWork::GetCount() == 0) loop.Step(0.1);
  }
  // Runs the download to its end, and gives "" or its error.
  std::string Finish(const Downloader& downloader) {
    for (int i = 0; i < 3000 && !run.IsCompleted(); ++i) Step();
    EXPECT_TRUE(run.IsCompleted());
    EXPECT_EQ(reports, std::vector<bool>{!downloader->GetException()});
    return downloader->GetException() ? rt::MessageOf(downloader->GetException()) : "";
  }
  // Gives the files below a folder, which other threads may be changing or keep to themselves.
  Content Read(const std::string& folder) {
    namespace fs = std::filesystem;
    const std::string root = app / folder;
    for (;;) {
      try {
        Content content;
        if (!fs::exists(root)) return content;
        for (const auto& entry : fs::recursive_directory_iterator(root)) {
          if (!entry.is_regular_file()) continue;
          std::ifstream file(entry.path(), std::ios::binary);
          content[entry.path().string().substr(root.size())].assign(std::istreambuf_iterator<char>(file), {});
        }
        return content;
      } catch (const fs::filesystem_error&) {
      }
    }
  }

  rt::LogCapture log;
  test::TempAppFolders app;
  rt::LocalServer server;
  rt::TestLoop loop;
  rt::Ref<rt::ScriptedHost> host = rt::New<rt::ScriptedHost>();
  rt::Ref<rt::HostDownloader> hostDownloader = rt::HostDownloader::Install(*host);
  rt::Ref<BundleSubAppManager> store;
  std::map<std::string, Archive> served;  // by their hashes
  rt::Task<> run;
  std::vector<bool> reports;
  std::vector<float> progress;
};

}  // namespace store_test
