/*
 * Builds a small app in a temporary folder, made of a zipped package, a data folder and a cache
 * folder, and binds the process-wide services to it. The constructor sets the roots and globals
 * and writes a default package. A test then adds files with Install or Folder().Write and calls
 * Start, so that the registry finds them as it would on launch. Because the services and roots are
 * process-wide, the destructor resets the globals and empties the folders for the next test.
 */
#pragma once
#include <gtest/gtest.h>

#include "engine/core/Log.h"
#include "engine/device/Application.h"
#include "engine/files/AppFolders.h"
#include "engine/files/File.h"
#include "engine/files/FileStream.h"
#include "engine/files/Path.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/core3d/CoreToken.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/fidi/FiDi.h"
#include "services/zqv/log/default/LoggerFactory.h"
#include "services/zqv/sys/internal/BasicInfo.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestLoop.h"
#include "tests/support/Zip.h"

namespace test {

// Copies files out of the package as the app's own service does.
class PlainFileService : public rt::Object, public Kestrum::Nimbo::SubAppSys::ISubAppFileLoadingService {
  RT_LOCAL_OBJECT(PlainFileService)
  rt::Ref<rt::Stream> OpenRead(const Data& data, const std::string& path, bool) override {
    // The lookup below must come after this step: a file found in the package has been copied to
    // the cache folder by then, and the second search can return that copy. A path that is found
    // nowhere makes value() throw.
    MakeSureFileReady(data, path);
    return rt::File::OpenRead(data->GetExistingFilePath(path).value());
  }
  rt::Task<rt::Ref<rt::Stream>> OpenReadAsync(Data data, std::string path, bool force, rt::CancelToken) override {
    co_return OpenRead(data, path, force);
  }
  void MakeSureFileReady(const Data& data, const std::string& path) override {
    std::optional<std::string> found = data->GetExistingFilePath(path);
    // A missing file and a file that already lies on disk both leave nothing to copy.
    if (!found || !ZQV::FiDi::IsStreamingAssetPath(*found)) return;
    std::string copy = rt::Path::Combine(data->GetCacheFolder(), path);
    // The path may have folders of its own, as res/en_catalog.json does, and they must be there
    // before the write.
    rt::Directory::Create(rt::Path::GetDirectoryName(copy));
    rt::File::WriteAllBytes(copy, ZQV::FiDi::ReadAllBytes(*found));
  }
  rt::Task<> MakeSureFileReadyAsync(Data data, std::string path, rt::CancelToken) override {
    // The copy is made in full before the task ends, and the cancel token is not looked at.
    MakeSureFileReady(data, path);
    co_return;
  }
};

class Device : public ZQV::Impl::Sys::Info::Basic::BasicInfo {
  RT_LOCAL_OBJECT(Device, BasicInfo)
  std::string GetLanguage() override { return language; }
  std::string GetChannel() override { return channel; }
  std::string language = "en", channel;
};

// An app with sub-apps in its package and on disk. It runs the sub-app "world.main", outside fusion mode unless a test
// says otherwise.
class SubAppFolders : public testing::Test {
 protected:
  using SubAppMan = Kestrum::Nimbo::SubAppSys::SubAppMan;
  using SubAppManUtil = Kestrum::Nimbo::SubAppSys::SubAppManUtil;
  using Files = std::vector<std::pair<std::string, std::string>>;

  // The services keep the roots for the life of the process, so all tests share theirs.
  static const TempFolder& Folder() {
    // Created at the first call and kept until the process ends, which is why the fixture deletes
    // the three folders inside it and not the folder itself.
    static TempFolder folder;
    return folder;
  }
  SubAppFolders() {
    rt::AppFolders::Set(Folder() / "app/base.apk", Folder() / "data", Folder() / "cache");
    Kestrum::Zaziv::Core3D::CoreToken::Initialize();
    // Tests ask for this sub-app as "world.main", without the leading "e".
    Kestrum::Zaziv::Core3D::AppCfg3D::InitWithAppId("eworld.main");
    Kestrum::Zaziv::DidavUrezi::SetAppConfig(rt::New<Kestrum::Zaziv::AppConfig>());
    // This flag is the switch for fusion mode. Tests that need the mode set it to true before they
    // start the services.
    rt::BuildConstants::Get().isDozari = false;
    device = rt::New<Device>();
    ZQV::Bootstrapper::Add("Log",
                           [] { ZQV::Log::TrySetLoggerFactory(rt::New<ZQV::Impl::Log::Default::LoggerFactory>()); });
    // The lambda holds a reference to the same object as the fixture, so a change a test makes to
    // device shows in the service.
    ZQV::Bootstrapper::Add("Sys", [device = device] { ZQV::Sys::SetInstance(rt::Ref<ZQV::Sys::IInfo>(device)); });
    // A test that needs other contents calls Package again, which replaces the whole archive.
    Package({{"app-launch", "1.2.0"}});
  }
  ~SubAppFolders() override {
    // Work outside the loop may still use the folders, so it has to end before the globals are
    // reset and the files go.
    EXPECT_TRUE(loop.RunUntil([] { return rt::OutsideWork::GetCount() == 0; }));
    rt::BuildConstants::Get() = {};
    Kestrum::Zaziv::DidavUrezi::SetAppConfig(nullptr);
    Kestrum::Zaziv::Core3D::AppCfg3D::Default = nullptr;
    for (const char* name : {"app", "data", "cache"}) rt::Directory::Delete(Folder() / name);
  }

  // Puts the services into the state after a fresh start of the app.
  void Start() {
    // Clearing comes first, since the file service and the checker factories are registered anew
    // for the start that follows. Tests fill checkers before they call this.
    SubAppMan::ClearEverything();
    SubAppMan::SetSubAppFileLoadingService(rt::New<PlainFileService>());
    for (auto& factory : checkers) SubAppMan::AddCheckerFactoryMethod(factory);
    loop.Run(SubAppMan::Initialize());
  }

  // The files that make a sub-app.
  static Files SubApp(const std::string& folder, const std::string& version, const std::string& type = "normal") {
    // The catalog holds the version as its text, so a test can tell which install a file came
    // from. The revision is 7 throughout, which gives "1.0.0 (7)" in full. The struct file must
    // stay first, because a test reads element 0.
    return {{folder + "/app.struct.json",
             "{\"resourceType\":\"" + type + "\",\"languages\":[\"en\",\"zh\"],\"embededSegments\":[\"intro\"]}"},
            {folder + "/app.version.json", "{\"version\":\"" + version + "\",\"revision\":\"7\"}"},
            {folder + "/app.settings.json", "{}"},
            {folder + "/catalog.json", version},
            {folder + "/hotfix.dll.bytes", "code"},
            {folder + "/res/en_catalog.json", "{}"}};
  }
  static void Package(const std::vector<std::pair<std::string, std::string>>& subApps) {
    Files all;
    for (auto& [folder, version] : subApps) std::ranges::copy(SubApp(folder, version), std::back_inserter(all));
    PackageFiles(all);
  }
  static void PackageFiles(const Files& files) {
    using Kestrum::Zaziv::PackageReader::PackageAssetsLoader;
    // The loader forgets the old archive before the file is overwritten, and its cache file goes
    // before it starts again. Otherwise entries of the former package could be served for the new
    // one.
    PackageAssetsLoader::ClearEverything();
    Folder().Write("app/base.apk", test::Zip(files, true, "assets/"));
    rt::File::Delete(Folder() / "data/_pkr.cache");
    PackageAssetsLoader::Initialize();
    ZQV::FiDi::Initialize();
  }
  // On disk, complete with the record of its parts.
  static void Install(const std::string& folder, const std::string& version = "1.0.0") {
    for (auto& [path, text] : SubApp(folder, version)) Folder().Write("data/" + path, text);
    // Maps a language key to the hash of its part. Later tests compare with A0 and E0 to see
    // whether the record was kept, merged or replaced.
    Folder().Write("data/" + folder + "/integrity.dat", R"({"default":"A0","en":"E0"})");
  }
  // Leaves an empty data folder in place. The package and the cache folder are not touched.
  static void EmptyDisk() {
    rt::Directory::Delete(Folder() / "data");
    rt::Directory::Create(Folder() / "data");
  }
  static std::string Data(const std::string& path) { return Folder() / ("data/" + path); }
  static bool Exists(const std::string& path) { return bool(ZQV::FiDi::Exists(Data(path))); }
  static std::string Text(const std::string& path) { return rt::File::ReadAllText(Data(path)); }

  rt::TestLoop loop;
  rt::LogCapture log;
  rt::Ref<Device> device;
  std::vector<SubAppMan::CheckerFactory> checkers;
};

}  // namespace test
