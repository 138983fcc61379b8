#include "engine/assets/AssetBundle.h"
#include "engine/assets/BundleFile.h"
#include "engine/assets/TextAsset.h"
#include "engine/core/Exception.h"
#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "engine/files/AppFolders.h"
#include "engine/files/File.h"
#include "engine/files/FileAddress.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "foundation/union/package-reader/PathHelper.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestLoop.h"
#include "tests/support/Zip.h"

namespace Kestrum::Zaziv::PackageReader {
namespace {

using Strings = std::vector<std::string>;

TEST(PathHelper, NormalizesRelativePaths) {
  for (auto [path, expected] : std::initializer_list<std::pair<const char*, const char*>>{{"a\\b/./c", "/a/b/c"},
                                                                                          {"a/b/../c", "/a/c"},
                                                                                          {"\"a/b\"", "/a/b"},
                                                                                          {"/a//b/", "/a/b/"},
                                                                                          {"...", "/..."},
                                                                                          {".a/..b", "/.a/..b"},
                                                                                          {"歌/é", "/歌/é"},
                                                                                          {"a/..", "/"}}) {
    std::string result = PathHelper::NormalizeRelativePath(path, false);
    EXPECT_EQ(result, std::string(expected) == "/a/b/" ? "/a/b/" : expected) << path;
  }
  EXPECT_EQ(PathHelper::NormalizeRelativePath("a/b", true), "/a/b/");
  EXPECT_THROW(PathHelper::NormalizeRelativePath("../a", false), rt::IOException);
  EXPECT_THROW(PathHelper::NormalizeRelativePath("a/*.json", false), rt::IOException);
  EXPECT_THROW(PathHelper::NormalizeRelativePath("a\nb", false), rt::IOException);
  EXPECT_THROW(PathHelper::NormalizeRelativePath("", false), rt::ArgumentException);
  EXPECT_EQ(PathHelper::GetDirectoryName("/a/b/"), "/a/");
  EXPECT_EQ(PathHelper::FixTrailingDirectorySeparators("a//"), "a/");
  EXPECT_EQ(PathHelper::ToWebRequestUrl("/a#b"), "file:///a%23b");
}

// Two archives, as an app that was installed in parts.
class Package : public testing::Test {
 protected:
  Package() {
    Write("base.apk", {{"assets/brio.cfg", "x=1"},
                       {"assets/automation.json", "{}"},
                       {"assets/subapp/hall/app.struct.json", "{}"},
                       {"assets/subapp/hall/music/a.ogg", "la"},
                       {"assets/subapp/list.json", "[]\r\n"},
                       {"classes.dex", "code"}});
    Write("split_en.apk", {{"assets/app-launch/version.json", "7"}});
    rt::AppFolders::Set(folder / "app/base.apk", folder / "data", folder / "cache");
    auto config = rt::New<AppConfig>();
    config->versionName = "1.0";
    config->lastPackTime = 5;
    DidavUrezi::SetAppConfig(config);
    PackageAssetsLoader::Initialize();
  }
  void Write(const std::string& name, std::initializer_list<std::pair<std::string, std::string>> files) {
    folder.Write("app/" + name, test::Zip(files));
  }
  // How a later start finds things.
  void Restart() {
    PackageAssetsLoader::ClearEverything();
    PackageAssetsLoader::Initialize();
  }
  test::TempFolder folder;
  rt::LogCapture log;
};

TEST_F(Package, OpensBundlesWhereTheyLie) {
  rt::TestLoop loop;
  rt::Bytes hall = rt::PackBundle("hall", {{"rules.txt", "rt.TextAsset", {'B', 'e', ' ', 'k', 'i', 'n', 'd'}}});
  Write("split_hall.apk", {{"assets/subapp/hall/hall.bundle", std::string(hall.begin(), hall.end())}});
  rt::File::Delete(folder / "data/_pkr.cache");
  Restart();
  for (bool async : {false, true}) {
    auto bundle = async ? PackageAssetsLoader::LoadAssetBundleAsync("subapp/hall/hall.bundle", 0)->GetAssetBundle()
                        : PackageAssetsLoader::LoadAssetBundle("subapp/hall/hall.bundle", 0);
    ASSERT_TRUE(bundle);
    EXPECT_EQ(bundle->LoadAsset<rt::TextAsset>("rules.txt")->GetText(), "Be kind");
    bundle->Unload(true);
  }
  EXPECT_FALSE(PackageAssetsLoader::LoadAssetBundle("subapp/hall/hall.bundle", 1));
  EXPECT_THROW(PackageAssetsLoader::LoadAssetBundle("subapp/none.bundle", 0), rt::FileNotFoundException);
}

TEST_F(Package, ReadsAndListsFilesOfAllArchives) {
  for (int start = 0; start < 2; ++start) {
    EXPECT_TRUE(PackageAssetsLoader::FileExists("SubApp/LIST.json"));
    EXPECT_FALSE(PackageAssetsLoader::FileExists("classes.dex"));
    EXPECT_EQ(PackageAssetsLoader::ReadAllLines("subapp/list.json"), Strings{"[]"});
    EXPECT_EQ(PackageAssetsLoader::ReadAllText("app-launch/version.json"), "7");
    int version = 0;
    PackageAssetsLoader::OpenText("app-launch/version.json") >> version;
    EXPECT_EQ(version, 7);
    EXPECT_TRUE(PackageAssetsLoader::DirectoryExists("subapp/hall"));
    EXPECT_FALSE(PackageAssetsLoader::DirectoryExists("SubApp/hall"));
    EXPECT_FALSE(PackageAssetsLoader::DirectoryExists("subapp/list.json"));
    EXPECT_EQ(PackageAssetsLoader::GetFiles("subapp", "*.json"), Strings{"subapp/list.json"});
    EXPECT_EQ(PackageAssetsLoader::GetFiles("subapp/", "*.json", PackageAssetsLoader::Search::AllBelow),
              (Strings{"subapp/hall/app.struct.json", "subapp/list.json"}));
    EXPECT_EQ(PackageAssetsLoader::GetFiles("/"), (Strings{"automation.json", "brio.cfg"}));
    EXPECT_EQ(PackageAssetsLoader::GetDirectories("subapp", "", PackageAssetsLoader::Search::AllBelow),
              (Strings{"subapp/hall/", "subapp/hall/music/"}));
    ReadInfo info = PackageAssetsLoader::GetInfoOrThrow("subapp/hall/music/a.ogg");
    EXPECT_EQ(info.size, 2);
    EXPECT_EQ(rt::FileAddress(info.readPath).ReadAllBytes().size(), 2u);
    EXPECT_THROW(PackageAssetsLoader::GetFiles("nothing"), rt::DirectoryNotFoundException);
    EXPECT_THROW(PackageAssetsLoader::OpenRead("subapp/no.json"), rt::FileNotFoundException);
    Restart();
  }
}

TEST_F(Package, TheIndexIsBuiltAgainOnlyWhenTheInstallationChanged) {
  auto builds = [&](auto change) {
    log.Clear();
    change();
    Restart();
    return log.Contains("[PKR] Save cache to: ");
  };
  EXPECT_FALSE(builds([] {}));
  EXPECT_TRUE(builds([] { DidavUrezi::GetAppConfig()->versionName = "1.1"; }));
  EXPECT_TRUE(builds([] { DidavUrezi::GetAppConfig()->lastPackTime = 6; }));
  EXPECT_FALSE(builds([] {}));
  EXPECT_TRUE(builds([&] { rt::File::WriteAllText(folder / "data/_pkr.cache", "{\"version\":"); }));
  // It names archives that are there, and only those of the package.
  const std::string index = folder / "data/_pkr.cache", own = folder / "data/own.apk";
  rt::File::Copy(folder / "app/base.apk", own);
  for (const std::string archive : {"gone.apk", "../data/own.apk"})
    EXPECT_TRUE(builds([&] {
      rt::File::WriteAllText(index, rt::Replace(rt::File::ReadAllText(index), "base.apk", archive));
    })) << archive;
  EXPECT_TRUE(builds([] { DidavUrezi::GetAppConfig()->versionName = ""; }));
  // A cache that cannot be written does not stop the start.
  rt::File::Delete(folder / "data/_pkr.cache");
  EXPECT_FALSE(builds([&] { folder.Write("data/_pkr.cache/in the way", ""); }));
  Write("split_twice.apk", {{"assets/SUBAPP/x", ""}, {"assets/subapp/LIST.json", ""}});
  EXPECT_THROW(Restart(), rt::InvalidOperationException);
}

}  // namespace
}  // namespace Kestrum::Zaziv::PackageReader
