#include "services/zqv/save/Save.h"

#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <filesystem>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/crypto/Cipher.h"
#include "engine/device/AndroidDevice.h"
#include "engine/device/Application.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/MemoryStream.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Time.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/ksjson/KSJsonObject.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/natives/RouteAsync.h"
#include "foundation/union/natives/RoutingProtocol.h"
#include "services/analytics/Analytics.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/save/internal/AESEncryptionProvider.h"
#include "services/zqv/save/internal/FileBasedRegionProvider.h"
#include "services/zqv/save/tests/KilledSaves.h"
#include "services/zqv/sys/Sys.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

// Stands in front of the system's call, so that a test hears what is flushed to the disk.
static std::function<void(const std::string& name)> onFlush;
extern "C" int fsync(int file) {
  if (onFlush) onFlush(std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file)).filename());
  return static_cast<int>(syscall(SYS_fsync, file));
}

namespace save_test {

struct Player {
  RT_RECORD(Player)
  std::string name;
  std::vector<int> stars;
  uint64_t seed = 0;
  bool operator==(const Player&) const = default;
};

RT_CLASS(Player, RT_FIELD(name), RT_FIELD(stars), RT_FIELD(seed));

using namespace ZQV;
using Impl::Save::AESEncryptionProvider;
using ::Kestrum::Nimbo::Product::Analytics;
using ::Kestrum::Zaziv::DidavUrezi;
using ::Kestrum::Zaziv::Core3D::CoreObject;
using ::Kestrum::Zaziv::Natives::RouteAsync;
using ::Kestrum::Zaziv::Natives::RoutingProtocol;
using Policy = Save::SavingPolicy;
using RegionRef = rt::Ref<Save::IRegion>;

constexpr const char* kKeyText = "kestrum-save-test-key-0123456789";

// The service as the launcher starts it.
class SaveTest : public testing::Test {
 protected:
  SaveTest() {
    rt::AndroidDevice::Get().metaData = {{"SaveDefaultKey", rt::ToBase64(kKeyText)},
                                         {"SaveSaltMultiplier", int(2654435761u)}};
    rt::HostApp::Set(host);
    DidavUrezi::SetAppConfig(rt::New<::Kestrum::Zaziv::AppConfig>());
    CoreObject::Initialize();
    Impl::ModuleSteps::AddStarts();
    log.Clear();
  }
  ~SaveTest() override {
    Impl::ModuleSteps::Find("Save")->GetCleanUp()();
    rt::SceneManager::Reset();
    rt::HostApp::Set(nullptr);
    rt::AndroidDevice::Get() = {};
  }

  static rt::Ref<Save::IRegionProvider> Provider() { return Save::GetProvider(); }
  static RegionRef Progress() { return Save::GetRegions()->Get("hall", "progress"); }
  // What a new process finds when the last one ended without a word.
  static void Restart() { Save::ClearEverything(); }
  std::string Path(const std::string& relative) { return app / ("data/" + relative); }
  bool Exists(const std::string& relative) { return rt::File::Exists(Path(relative)); }
  void SaveLevel(int level) {
    Progress()->SetValue("level", level);
    Provider()->Save();
  }
  bool HasReported() { return log.Contains("[LoadRegion] 无法加载: progress，子包id：hall"); }

  test::TempAppFolders app;
  rt::LogCapture log;
  rt::TestLoop loop;
  rt::Ref<rt::ScriptedHost> host = rt::New<rt::ScriptedHost>();
  std::string file = Path("appdata/hall/progress.zqvd");
};

TEST_F(SaveTest, ValuesComeBackAsTheyWere) {
  const std::vector<uint8_t> bytes = {0, 255, 7};
  const Player player = {"小明 \"M\"", {1, 2}};
  RegionRef region = Progress();
  EXPECT_EQ(region->GetValue<int>("int"), 0);
  EXPECT_EQ(region->GetValue<std::optional<std::string>>("text"), std::nullopt);
  region->SetValue("int", -5);
  region->SetValue("long", int64_t(1) << 40);
  region->SetValue("float", 0.1f);
  region->SetValue("bool", true);
  region->SetValue("text", "");
  region->SetValue("bytes", bytes);
  region->SetValue("none", {});
  region->SetValue("list", std::vector<std::vector<int>>{{1, 2}, {}});
  region->SetValue("map", rt::OrderedMap<std::string, float>{{"b", 1.5f}, {"a", 2.f}});
  region->SetValue("player", player);
  for (bool isSaved : {false, true}) {
    if (isSaved) {
      Provider()->Save();
      Restart();
      region = Progress();
    }
    EXPECT_EQ(region->GetValue<int>("int"), -5);
    EXPECT_EQ(region->GetValue<std::string>("int"), "-5");
    EXPECT_EQ(region->GetValue<int64_t>("long"), int64_t(1) << 40);
    EXPECT_EQ(region->GetValue<float>("float"), 0.1f);
    EXPECT_TRUE(region->GetValue<bool>("bool"));
    EXPECT_EQ(region->GetValue<std::optional<std::string>>("text"), "");
    EXPECT_EQ(region->GetValue<std::vector<uint8_t>>("bytes"), bytes);
    EXPECT_TRUE(region->Has("none"));
    EXPECT_EQ(region->GetValue<int>("none"), 0);
    EXPECT_EQ(region->GetValue<std::vector<std::vector<int>>>("list"), (std::vector<std::vector<int>>{{1, 2}, {}}));
    EXPECT_EQ(region->TDictValue<float>("map"), (rt::OrderedMap<std::string, float>{{"b", 1.5f}, {"a", 2.f}}));
    EXPECT_EQ(region->TDictValue<int>("list"), std::nullopt);
    EXPECT_EQ(region->TListValue<int>("map"), std::nullopt);
    EXPECT_EQ((*region->TDictValue("map", rt::TypeOf<int>()))["b"], rt::Box(2));
    EXPECT_EQ(region->GetValue<Player>("player"), player);
    EXPECT_EQ(region->GetKeys()[9], "player");
  }
  EXPECT_ANY_THROW(region->GetValue<int>("map"));
  EXPECT_THROW(region->SetValue(" ", 1), rt::ArgumentNullException);
  region->Delete("int");
  Save::GetRegions()->Get("hall", "empty")->Delete("int");
  Provider()->Save();
  EXPECT_FALSE(Exists("appdata/hall/empty.zqvd"));
  Restart();
  EXPECT_FALSE(Progress()->Has("int"));
}

TEST_F(SaveTest, AnEncryptedRegionSurvivesARestartAndTheLossOfItsFile) {
  auto encryption = Save::GetEncryptionProvider();
  RegionRef region = Provider()->GetEncrpytedRegion("hall", "progress", encryption);
  region->SetValue("secret", "open sesame");
  SaveLevel(1);
  Restart();
  EXPECT_TRUE(Progress()->GetEncrypt());
  EXPECT_EQ(Progress()->GetValue<std::string>("secret"), "open sesame");
  SaveLevel(2);
  std::string content = rt::File::ReadAllText(file);
  EXPECT_TRUE(content.starts_with("zqvd"));
  EXPECT_EQ(content.find("sesame"), std::string::npos);

  for (const char* damage : {"", "no save at all", content.c_str()}) {
    SaveLevel(2);
    SaveLevel(3);
    if (*damage)
      rt::File::WriteAllText(file, damage);
    else
      rt::File::Delete(file);
    Restart();
    EXPECT_TRUE(Save::GetRegions()->Has("hall", "progress"));
    EXPECT_EQ(Progress()->GetValue<std::string>("secret"), "open sesame");
    EXPECT_EQ(Progress()->GetValue<int>("level"), 2);
  }
}

// Wherever a file breaks off, the version before is there, and stays there.
TEST_F(SaveTest, DamagedFilesNeverReplaceTheirBackup) {
  Progress()->SetValue("list", std::vector<Player>{{"a", {1}}, {"b", {2, 3}}});
  SaveLevel(1);
  SaveLevel(2);
  const std::string good = rt::File::ReadAllText(file), backup = rt::File::ReadAllText(file + ".bak");
  for (size_t length = 0; length < good.size(); ++length) {
    rt::File::WriteAllText(file, good.substr(0, length));
    Restart();
    ASSERT_EQ(Progress()->GetValue<int>("level"), 1) << good.substr(0, length);
    ASSERT_TRUE(HasReported());
    log.Clear();
  }
  SaveLevel(3);
  EXPECT_EQ(rt::File::ReadAllText(file + ".bak"), backup);
  EXPECT_EQ(rt::File::ReadAllText(file + ".damaged"), good.substr(0, good.size() - 1));
  Restart();
  EXPECT_EQ(Progress()->GetValue<int>("level"), 3);
  EXPECT_FALSE(HasReported());

  rt::File::WriteAllText(file, "12 monkeys");
  rt::File::WriteAllText(file + ".bak", "");
  Restart();
  host->ClearCalls();
  EXPECT_TRUE(Progress()->GetKeys().empty());
  EXPECT_TRUE(HasReported());
  loop.Step();
  RouteAsync::Destory();
  EXPECT_EQ(host->GetCalls("analysis/zephraRecordEvent").back(), R"({"var1":"NIMBO_SAVE","var2":"存档损坏"})");
}

TEST_F(SaveTest, AFileThatCannotBeReadForAMomentKeepsItsValues) {
  for (const char* key : {"stars", "gone"}) Progress()->SetValue(key, 120);
  SaveLevel(1);
  SaveLevel(2);
  Restart();
  auto inTheWay = rt::New<rt::FileStream>(file, rt::FileMode::Open, rt::FileAccess::Read, rt::FileSharing::Exclusive);
  RegionRef region = Progress();
  EXPECT_EQ(region->GetValue<int>("level"), 1) << "the backup's";
  region->SetValue("hats", 3);
  region->Delete("gone");
  Provider()->Save();
  inTheWay = nullptr;
  EXPECT_EQ(Progress(), region);
  EXPECT_EQ(region->GetValue<int>("level"), 2);
  Provider()->Save();
  Restart();
  EXPECT_EQ(Progress()->GetKeys(), (std::vector<std::string>{"stars", "level", "hats"}));

  Restart();
  inTheWay = rt::New<rt::FileStream>(file, rt::FileMode::Open, rt::FileAccess::Read, rt::FileSharing::Exclusive);
  region = Progress();
  EXPECT_FALSE(region->Has("hats")) << "the backup's";
  region->Delete("hats");
  inTheWay = nullptr;
  Provider()->Save();
  Restart();
  EXPECT_EQ(Progress()->GetKeys(), (std::vector<std::string>{"stars", "level"}));
  EXPECT_FALSE(Exists("appdata/hall/progress.zqvd.damaged") || HasReported());
}

TEST_F(SaveTest, AProcessKilledWhileSavingLosesNoMoreThanTheChange) {
  test::KilledSaves saves(20260);
  for (int i = 0; i < 25; ++i) ASSERT_EQ(saves.KillOne(), "") << "kill " << i;
}

TEST_F(SaveTest, PoliciesDecideWhenChangesAreWritten) {
  auto savedLevel = [&] {
    std::string text = rt::File::Exists(file) ? rt::File::ReadAllText(file) : "";
    return text.empty() ? 0 : text[text.find("level") + 7] - '0';
  };
  RegionRef region = Progress();
  loop.Pass(0.1);
  region->SetValue("level", 1);
  rt::Time::SetTimeScale(0);  // as a game does while it shows a menu
  loop.Pass(9);
  EXPECT_EQ(savedLevel(), 0);
  loop.Pass(1.1);
  EXPECT_EQ(savedLevel(), 1);
  const rt::Action<bool> note = [&](bool) { region->SetValue("level", 2); };
  rt::Application::onPause.Add(note);
  rt::Application::SetPaused(true);
  rt::Application::onPause.Remove(note);
  EXPECT_EQ(savedLevel(), 2);
  region->SetValue("level", 3);
  rt::Application::SetPaused(false);
  EXPECT_EQ(savedLevel(), 2);
  rt::SceneManager::SetActiveScene(rt::SceneManager::CreateScene("other"));
  EXPECT_EQ(savedLevel(), 3);

  Provider()->SetSavingPolicy(Policy::Manual);
  region->SetValue("level", 4);
  rt::Application::SetPaused(true);
  loop.Pass(11);
  EXPECT_EQ(savedLevel(), 3);
  Provider()->Save();
  EXPECT_EQ(savedLevel(), 4);

  Provider()->SetSavingPolicy(Policy::Immediate);
  region->SetValue("level", 5);
  EXPECT_EQ(savedLevel(), 5);

  // The reset writes what is left.
  Provider()->SetSavingPolicy(Policy::Cached);
  region->SetValue("level", 6);
  Impl::ModuleSteps::Find("Save")->GetCleanUp()();
  EXPECT_EQ(savedLevel(), 6);
  EXPECT_NE(Progress(), region);
}

TEST_F(SaveTest, RegionsOpenOnceAndCloseWhenDisposed) {
  RegionRef region = Progress();
  EXPECT_EQ(Progress(), region);
  EXPECT_NE(Save::GetRegions()->Get("progress"), region);
  EXPECT_EQ(Provider()->GetEncrpytedRegion("hall", "progress", Save::GetEncryptionProvider()), region);
  EXPECT_FALSE(region->GetEncrypt());

  region->SetValue("level", 1);
  region->Dispose();
  RegionRef next = Progress();
  EXPECT_NE(next, region);
  EXPECT_EQ(next->GetValue<int>("level"), 1);
  next->SetValue("level", 2);
  region->Dispose();
  EXPECT_EQ(Progress(), next);

  // A disposed region whose file cannot be written is not lost.
  Provider()->Save();
  rt::Directory::Create(file + ".tmp/x");
  next->SetValue("level", 3);
  next->Dispose();
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 2u);  // the write, and what is in its way
  rt::Directory::Delete(file + ".tmp");
  Provider()->Save();
  Restart();
  EXPECT_EQ(Progress()->GetValue<int>("level"), 3);
}

TEST_F(SaveTest, ExtremesComeBackAndCostNoOtherValue) {
  auto comesBack = [&]<class T>(const T& value) {
    Progress()->SetValue("other", R"(\" 9223372036854775808)");
    Progress()->TValue<T>().Set("value", value);
    EXPECT_EQ(Progress()->TValue<T>().Get("value"), value);
    Provider()->Save();
    Restart();
    EXPECT_EQ(Progress()->TValue<T>().Get("value"), value);
    EXPECT_EQ(Progress()->GetStringValue().Get("other"), R"(\" 9223372036854775808)");
    EXPECT_FALSE(HasReported());
  };
  const uint64_t large = uint64_t(1) << 63;
  comesBack(large);
  comesBack(INT64_MIN);
  comesBack(std::vector<uint64_t>{1, UINT64_MAX, large, 2});
  comesBack(std::vector<double>{1e300, -1e-300, 1e22});
  comesBack(Player{"", {}, large});
  comesBack(std::vector<rt::Bytes>{{1, 255}, {}});
  comesBack(rt::OrderedMap<std::string, rt::Bytes>{{"a", {0, 7}}});
  comesBack(std::optional<rt::Bytes>({3, 4}));

  const auto loop = rt::New<::Kestrum::Brio::KSJsonDictionary>();
  loop->insert("self", rt::New<::Kestrum::Brio::KSJsonObject>(loop));
  Progress()->SetValue("loop", loop);
  SaveLevel(2);
  loop->clear();
  Restart();
  EXPECT_EQ(Progress()->GetValue<int>("level"), 2) << "what cannot be written is left out";
}

TEST_F(SaveTest, ANewVersionIsOnTheDiskBeforeTheOldOneGivesWay) {
  SaveLevel(1);
  std::string flushes;
  onFlush = [&](const std::string& name) { flushes += name + " with " + rt::File::ReadAllText(file) + "; "; };
  SaveLevel(2);
  onFlush = nullptr;
  EXPECT_EQ(flushes, R"(progress.zqvd.tmp with {"level":1}; hall with {"level":2}; )");
}

TEST_F(SaveTest, ViewsReadAndWriteValuesOfOneType) {
  RegionRef region = Provider()->GetRegion("hall", "progress");
  EXPECT_EQ(region->GetIntValue().Get("none"), 0);
  EXPECT_EQ(region->GetBytesValue().Get("none"), std::nullopt);
  region->GetBytesValue().Set("bytes", rt::Bytes{1, 2, 3});
  EXPECT_EQ(region->GetStringValue().Get("bytes"), "AQID");
  region->TListValue<int>().Set("list", std::vector{1, 2});
  EXPECT_EQ(region->TListValue(rt::TypeOf<std::string>()).Get("list"), (std::vector<rt::Box>{"1", "2"}));
  EXPECT_EQ(region->TDictValue<int>().Get("list"), std::nullopt);
  region->TValue(rt::TypeOf<int>()).Set("number", 5);
  EXPECT_EQ(region->GetDoubleValue().Get("number"), 5);
  EXPECT_THROW(region->GetObjectValue(), rt::NotSupportedException);
}

TEST_F(SaveTest, ARegionThatWasReadAheadStillTakesItsKey) {
  auto key = rt::New<AESEncryptionProvider>(rt::Bytes(32, 1));
  for (int coins : {0, 1, 2}) {
    // Before it has a file, not at all, and when its file needs the key.
    if (coins != 1) loop.Run(Provider()->WarmRegionAsync("hall", "purse"));
    RegionRef purse = Provider()->GetEncrpytedRegion("hall", "purse", key);
    EXPECT_EQ(purse->GetValue<int>("coins"), coins);
    EXPECT_TRUE(purse->GetEncrypt()) << coins;
    purse->SetValue("coins", coins + 1);
    Provider()->Save();
    Restart();
  }
  EXPECT_FALSE(Exists("appdata/hall/purse.zqvd.damaged"));
}

TEST_F(SaveTest, NamesCannotLeaveTheFolder) {
  auto provider = Provider();
  for (const char* name : {"..", "../x", "a/b", "a\\b", "/x", "."}) {
    EXPECT_THROW(provider->Get(name), rt::ArgumentException) << name;
    EXPECT_THROW(provider->Get(name, "progress"), rt::ArgumentException) << name;
    EXPECT_THROW(provider->DeleteRegion("hall", name), rt::ArgumentException) << name;
    EXPECT_THROW(loop.Run(provider->WarmRegionAsync(name)), rt::ArgumentException) << name;
  }
  EXPECT_THROW(provider->Get("", "progress"), rt::ArgumentNullException);
  EXPECT_THROW(provider->Get("hall", " "), rt::ArgumentNullException);
  provider->Get(".nimbo", ".nimbo");
}

TEST_F(SaveTest, WarmRegionsAreReadAhead) {
  SaveLevel(4);
  Restart();
  loop.Run(Provider()->WarmRegionAsync("hall", "progress"));
  rt::File::Delete(file);
  EXPECT_EQ(Progress()->GetValue<int>("level"), 4);

  // Whoever asks meanwhile gets the same region.
  SaveLevel(5);
  for (int i = 0; i < 20; ++i) {
    Restart();
    rt::Task<> first = Provider()->WarmRegionAsync("hall", "progress");
    rt::Task<> second = Provider()->WarmRegionAsync("hall", "progress");
    RegionRef region = Progress();
    EXPECT_EQ(region->GetValue<int>("level"), 5);
    loop.Run(first);
    loop.Run(second);
    EXPECT_EQ(Progress(), region);
  }
  Restart();
  Provider()->WarmRegionAsync("hall", "progress").Forget();
}

TEST_F(SaveTest, FilesAreFoundListedAndDeleted) {
  // Where apps' regions once were.
  app.Write("data/appdata/progress.zqvd", R"({"level":7})");
  EXPECT_FALSE(Save::GetRegions()->Has("hall", "progress"));
  EXPECT_EQ(Progress()->GetValue<int>("level"), 7);
  SaveLevel(8);
  SaveLevel(9);
  // The old one is not taken for this app's once it has files of its own.
  rt::File::Delete(file);
  Restart();
  EXPECT_EQ(Progress()->GetValue<int>("level"), 8);
  SaveLevel(9);
  EXPECT_EQ(Save::GetRegions()->GetRegionNames(), (std::vector<std::string>{"progress", "progress", "progress.zqvd"}));

  Provider()->DeleteRegion("hall", "progress");
  EXPECT_TRUE(Save::GetRegions()->GetRegionNames().empty());
  EXPECT_TRUE(Save::GetRegions()->Has("hall", "progress"));
  SaveLevel(10);
  EXPECT_TRUE(Exists("appdata/hall/progress.zqvd"));
  Provider()->DeleteAll();
  Restart();
  EXPECT_FALSE(Save::GetRegions()->Has("hall", "progress"));
}

class FullDisk : public rt::Object, public Save::IEncryptionProvider {
 public:
  RT_LOCAL_OBJECT(FullDisk, rt::Object, Save::IEncryptionProvider)
  bool IsEncrypted(const rt::Ref<rt::Stream>&) override { return false; }
  void Encrypt(const rt::Ref<rt::Stream>& stream, const std::string&) override {
    stream->Write(rt::ByteView("half"));
    throw rt::IOException("Disk full. Path 'x'");
  }
  std::string Decrypt(const rt::Ref<rt::Stream>&) override { return ""; }
};

TEST_F(SaveTest, AFullDiskCostsNoSaves) {
  SaveLevel(1);
  EXPECT_FALSE(rt::File::Exists(file + ".bakk"));
  host->Answer("util/getSDAvailableSizeByte", "0");
  SaveLevel(2);
  SaveLevel(3);
  rt::File::Delete(file);
  rt::File::Delete(file + ".bak");
  Restart();
  EXPECT_EQ(Progress()->GetValue<int>("level"), 1);

  // No room for the new version: the file stays, and the change waits.
  SaveLevel(4);
  log.Clear();
  Progress()->SetEncrypt(true);
  Progress()->SetCustomEncryptionProvider(rt::New<FullDisk>());
  SaveLevel(5);
  EXPECT_TRUE(log.Lines(rt::LogType::Exception).empty());
  EXPECT_TRUE(log.Contains("Disk full"));
  EXPECT_EQ(rt::File::ReadAllText(file), R"({"level":4})");
  Progress()->SetEncrypt(false);
  Provider()->Save();
  EXPECT_EQ(rt::File::ReadAllText(file), R"({"level":5})");
}

class ChildrenTest : public SaveTest {
 protected:
  ChildrenTest() { DidavUrezi::SupportBabyID = true; }
  void Switch(const std::string& child) { Provider()->SwitchBabyID(child); }
  int Level() { return Progress()->GetValue<int>("level"); }
};

TEST_F(ChildrenTest, EveryChildHasItsOwnSaves) {
  for (const char* child : {"data/anna", "data/ben"}) app.Write(child, "left there by a 2D game's script");
  Switch("anna");
  SaveLevel(1);
  Progress()->SetValue("level", 2);  // not saved yet
  // A new child begins with what is open.
  Switch("ben");
  EXPECT_EQ(Level(), 2);
  SaveLevel(3);
  Switch("anna");
  EXPECT_EQ(Level(), 2);
  Save::GetRegions()->Get("hall", "painting")->SetValue("colour", "red");
  Switch("ben");
  EXPECT_EQ(Level(), 3);
  EXPECT_FALSE(Save::GetRegions()->Get("hall", "painting")->Has("colour"));
  Switch("../ben");
  EXPECT_EQ(DidavUrezi::GetBabyID(), "");
  EXPECT_EQ(Level(), 0);
  Restart();
  DidavUrezi::SetBabyID("anna");
  EXPECT_EQ(Level(), 2);

  DidavUrezi::SupportBabyID = false;
  Switch("ben");
  EXPECT_EQ(DidavUrezi::GetBabyID(), "anna");
  EXPECT_TRUE(log.Contains("不支持切换babyID"));
}

TEST_F(ChildrenTest, WhatCouldNotBeWrittenOutlivesASwitch) {
  const std::string obstacle = Path("anna/appdata/hall/progress.zqvd.tmp");
  Switch("ben");
  SaveLevel(7);
  Switch("anna");
  SaveLevel(1);
  rt::Directory::Create(obstacle);
  SaveLevel(2);
  Switch("ben");
  EXPECT_EQ(Level(), 7);
  Switch("anna");
  EXPECT_EQ(Level(), 2);
  Switch("ben");
  rt::Directory::Delete(obstacle);
  Provider()->Save();
  Restart();
  EXPECT_EQ(Level(), 7);
  Switch("anna");
  EXPECT_EQ(Level(), 2);
}

TEST_F(ChildrenTest, AChildWhoseFolderCannotBeListedIsNotSwitchedTo) {
  Switch("ben");
  SaveLevel(7);
  Switch("anna");
  SaveLevel(1);
  rlimit usual;
  getrlimit(RLIMIT_NOFILE, &usual);
  const rlimit none{0, usual.rlim_max};
  setrlimit(RLIMIT_NOFILE, &none);
  EXPECT_THROW(Switch("ben"), rt::IOException);
  setrlimit(RLIMIT_NOFILE, &usual);
  SaveLevel(2);
  Switch("ben");
  EXPECT_EQ(Level(), 7);
  Switch("anna");
  EXPECT_EQ(Level(), 2);
}

TEST_F(ChildrenTest, TheFirstChildTakesOverWhatWasSavedBefore) {
  app.Write("data/appdata/hall/progress.zqvd", R"({"level":5})");
  app.Write("data/appdata/settings.zqvd", R"({"sound":1})");
  app.Write("data/anna/appdata/settings.zqvd", R"({"sound":2})");
  // The app was killed when only a part of it had arrived.
  app.Write("data/ben/appdata.taken/hall/progress.zqvd", R"({"level":6})");
  app.Write("data/ben/appdata/hall/painting.zqvd", R"({"level":7})");

  DidavUrezi::SetBabyID("anna");
  EXPECT_EQ(Level(), 5);
  EXPECT_EQ(Save::GetRegions()->Get("settings")->GetValue<int>("sound"), 2);
  for (const char* child : {"", "cara"}) {  // a game that knows no children, and the next child
    Restart();
    DidavUrezi::SetBabyID(child);
    EXPECT_EQ(Level(), *child ? 0 : 5);
  }
  Restart();
  DidavUrezi::SetBabyID("ben");
  EXPECT_EQ(Level(), 6);
  EXPECT_TRUE(Exists("ben/appdata/hall/painting.zqvd"));
  EXPECT_FALSE(rt::Directory::Exists(Path("ben/appdata.taken")));
}

std::string Decrypt(AESEncryptionProvider& provider, const rt::Bytes& file) {
  return provider.Decrypt(rt::New<rt::MemoryStream>(file));
}
rt::Bytes Encrypt(AESEncryptionProvider& provider, const std::string& text) {
  auto stream = rt::New<rt::MemoryStream>();
  provider.Encrypt(stream, text);
  return stream->TakeBytes();
}

TEST_F(SaveTest, EncryptedFilesKeepTheirLayout) {
  // Made by other means, with the vector 00 01 … 0f.
  auto file = [](const char* ciphertext) {
    rt::Bytes bytes = rt::FromHex("7a717664" + std::string(88, '7') + "0f0e0d0c0b0a09080706050403020100" +
                                  std::string(16, '7') + ciphertext);
    return bytes;
  };
  auto plain = rt::New<AESEncryptionProvider>();
  auto salted = rt::New<AESEncryptionProvider>(rt::Bytes(), "child-7");
  auto custom = rt::New<AESEncryptionProvider>(rt::Bytes(32, 1));
  EXPECT_EQ(Decrypt(*plain, file("e7959a65051e2d648bd0c31604b615b8")), R"({"level":3})");
  EXPECT_EQ(Decrypt(*salted, file("12b40eef7522cbe9910457dd60cd6b34")), "salted");

  rt::Bytes empty = Encrypt(*custom, "");
  EXPECT_EQ(empty.size(), 88u);
  EXPECT_EQ(empty[41], 0);
  EXPECT_NE(Encrypt(*custom, ""), empty);
  EXPECT_EQ(Decrypt(*custom, empty), "");
  EXPECT_THROW(Decrypt(*custom, file("e7959a65051e2d648bd0c31604b615b8")), rt::CryptographicException);
  EXPECT_TRUE(plain->IsEncrypted(rt::New<rt::MemoryStream>(empty)));
  empty.resize(71);
  EXPECT_FALSE(plain->IsEncrypted(rt::New<rt::MemoryStream>(empty)));
  EXPECT_FALSE(plain->IsEncrypted(rt::New<rt::MemoryStream>(rt::Bytes(100, '{'))));

  rt::AndroidDevice::Get().metaData.reset();
  auto without = rt::New<AESEncryptionProvider>();
  EXPECT_THROW(Encrypt(*without, "x"), rt::InvalidOperationException);
  EXPECT_THROW(rt::New<AESEncryptionProvider>(rt::Bytes(32, 1), "salt"), rt::InvalidOperationException);
}

}  // namespace save_test
