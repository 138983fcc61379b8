#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>

#include <csignal>

#include "engine/core/Describe.h"
#include "engine/crypto/Cipher.h"
#include "engine/device/AndroidDevice.h"
#include "engine/device/Preferences.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/lua/LuaEnvironment.h"
#include "engine/math/Vector.h"
#include "engine/text/Version.h"
#include "services-2d/prefs/BinaryFilePreferences.h"
#include "services-2d/prefs/EngineStorePreferences.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"

namespace Kestrum::Prefs {
namespace {

using Strings = std::vector<std::string>;

enum class Mood : uint8_t { Calm, Glad };
RT_ENUM(Mood, Calm, Glad)

class Pet : public rt::Object {
 public:
  std::string name;
  RT_TEMPLATE_OBJECT(Pet, RT_FIELD(name))
};

template <class Factory>
rt::Ref<IFactory> Plain() {
  auto factory = rt::New<Factory>();
  factory->SetEncryptor(nullptr);
  return factory;
}

struct Stores : testing::Test {
  rt::Ref<Preferences> Reload(const std::string& name = "a/b") {
    Preferences::RemoveCacheAll();
    return Preferences::GetPreferences(name);
  }
  test::TempAppFolders app;
  rt::LogCapture log;
  const std::string file = app / "data/SaveData/a/b.dat";
};

TEST_F(Stores, ScriptsMayLeaveDefaultsOut) {
  const auto lua = rt::New<rt::LuaEnvironment>();
  const auto read = lua->DoString(R"(
    local saves = Kestrum.Prefs.Preferences.GetPreferences('a/b')
    saves:SetInt('level', 3)
    return saves:GetInt('level') + saves:GetInt('lives', 5) + saves:GetLong('coins') + saves:GetFloat('speed')
      + saves:GetDouble('time'), saves:GetBool('isNew'), saves:GetString('name'))");
  EXPECT_EQ(read.at(0).ToString() + read.at(1).ToString(), "8False");
  EXPECT_TRUE(read.at(2).IsEmpty());
}

TEST_F(Stores, EveryKindOfStoreGivesItsTypedValuesBack) {
  const rt::DateTime time(638501234567891234, rt::DateTimeKind::Utc);
  const Strings texts = {"a|b", "", "100%7C", "\x1f歌"};
  auto pet = rt::New<Pet>();
  pet->name = "Rex";
  for (const rt::Ref<IFactory>& factory :
       {rt::Ref<IFactory>(), Plain<BinaryFilePreferencesFactory>(), Plain<EngineStorePreferencesFactory>(),
        rt::Ref<IFactory>(rt::New<EngineStorePreferencesFactory>()),
        rt::Ref<IFactory>(rt::New<BinaryFilePreferencesFactory>(nullptr, rt::New<LowLevelEncryptor>()))}) {
    Preferences::Register(factory);
    rt::Preferences::Open(app / "engine.prefs");
    auto prefs = Reload();
    prefs->SetLong("x,y", INT64_MIN);
    prefs->SetBool("bool", true);
    prefs->SetString("long", std::string(20000, 'x'));
    prefs->SetArray("floats", std::vector{0.1f, -3e38f, 1e-45f, INFINITY});
    prefs->SetDouble("nan", NAN);
    prefs->SetArray("texts", texts);
    prefs->SetArray("holes", {1, nullptr, 3});
    prefs->SetObject("time", time);
    prefs->SetObject("mood", Mood::Glad);
    prefs->SetObject("version", rt::Version(1, 2));
    prefs->SetObject("place", rt::Vector2{1, 2.5f});
    prefs->SetObject("pet", pet);
    EXPECT_TRUE(Preferences::SaveAll());
    prefs->SetInt("unsaved", 1);

    rt::Preferences::Open(app / "engine.prefs");
    prefs = Reload();
    EXPECT_EQ(prefs->GetLong("x,y"), INT64_MIN);
    EXPECT_TRUE(prefs->GetBool("bool"));
    EXPECT_EQ(prefs->GetString("long")->size(), 20000u);
    EXPECT_EQ(prefs->GetArray<float>("floats"), (std::vector{0.1f, -3e38f, 1e-45f, INFINITY}));
    EXPECT_TRUE(std::isnan(prefs->GetDouble("nan")));
    EXPECT_EQ(prefs->GetArray<std::string>("texts"), texts);
    EXPECT_EQ(prefs->GetArray<int>("holes"), (std::vector{1, 0, 3}));
    EXPECT_EQ(prefs->GetObject<rt::DateTime>("time"), time);
    EXPECT_EQ(prefs->GetObject<Mood>("mood"), Mood::Glad);
    EXPECT_EQ(prefs->GetObject<rt::Version>("version"), rt::Version(1, 2));
    EXPECT_EQ(prefs->GetObject<rt::Vector2>("place"), (rt::Vector2{1, 2.5f}));
    EXPECT_EQ(prefs->GetObject<rt::Ref<Pet>>("pet")->name, "Rex");
    EXPECT_EQ(prefs->GetInt("unsaved", 7), 7);
    EXPECT_THROW(prefs->GetInt("x,y"), rt::NotSupportedException);

    Preferences::DeleteAll();
    EXPECT_FALSE(Reload()->ContainsKey("x,y"));
    EXPECT_FALSE(rt::File::Exists(file));
  }
  EXPECT_EQ(log.Lines(), Strings());
}

TEST_F(Stores, KeepTheirStoredForms) {
  auto prefs = Reload();
  prefs->SetArray("k", Strings{"a", "%7C"});
  prefs->SetInt("gone", 1);
  prefs->SetObject("gone", nullptr);
  prefs->Save();
  EXPECT_EQ(rt::ToHex(rt::DecryptAes(rt::File::ReadAllBytes(file), "Jd7nBx4cHf9gTk1w", "Pq3vLk8sWz2mRt6y")),
            "01000000016b05" + rt::ToHex("a|%7C"));
  EXPECT_EQ(Reload()->GetArray<std::string>("k"), (Strings{"a", "%7C"}));
  prefs->RemoveAll();
  prefs->Save();
  EXPECT_FALSE(rt::File::Exists(file));

  Preferences::Register(Plain<EngineStorePreferencesFactory>());
  Reload("")->SetFloat("a", 1.5f);
  Preferences::GetGlobalPreferences()->SetObject("b", nullptr);
  EXPECT_EQ(rt::Preferences::GetString("_GLOBAL_.a"), "1.5");
  EXPECT_EQ(rt::Preferences::GetString("_GLOBAL_._KEYS_"), "a,b");
  EXPECT_TRUE(Reload("")->ContainsKey("b"));
}

TEST_F(Stores, ADamagedFileGivesWhatItCanAndOutlivesTheNextSave) {
  Preferences::Register(Plain<BinaryFilePreferencesFactory>());
  for (auto [hex, value] : {std::pair("0100", 0),
                            {"ffffffff", 0},
                            {"01000000ffffffff07", 0},
                            {"01000000ffffffffffff", 0},
                            {"02000000016b0135016c", 5},
                            {"02000000016b0135016b0136", 5},
                            {"01000000016b0135016c0136", 5}}) {
    const rt::Bytes damaged = rt::FromHex(hex);
    Preferences::DeleteDir("a");
    app.Write("data/SaveData/a/b.dat", std::string(damaged.begin(), damaged.end()));
    log.Clear();
    auto prefs = Reload();
    EXPECT_EQ(prefs->GetInt("k"), value) << hex;
    EXPECT_TRUE(log.Contains("[WARN] BinaryFilePreferences - Load failed,"));
    prefs->Save();
    EXPECT_EQ(rt::File::ReadAllBytes(file + ".damaged"), damaged);
  }
}

TEST_F(Stores, AFileThatCannotBeReadForAMomentKeepsItsValues) {
  auto prefs = Reload();
  for (const char* key : {"stars", "volume", "gone"}) prefs->SetInt(key, 120);
  prefs->Save();
  auto inTheWay = rt::New<rt::FileStream>(file, rt::FileMode::Open, rt::FileAccess::Read, rt::FileSharing::Exclusive);
  prefs = Reload();
  EXPECT_EQ(prefs->GetInt("stars"), 0);
  prefs->SetInt("volume", 3);
  prefs->Remove("gone");
  EXPECT_FALSE(prefs->Save());
  inTheWay = nullptr;
  EXPECT_TRUE(prefs->Save());
  prefs = Reload();
  EXPECT_EQ(prefs->GetInt("stars"), 120);
  EXPECT_EQ(prefs->GetInt("volume"), 3);
  EXPECT_FALSE(prefs->ContainsKey("gone"));
  EXPECT_FALSE(rt::File::Exists(file + ".damaged"));
}

TEST_F(Stores, NamesStayInsideTheRoot) {
  const std::string outside = app.Write("data/keep/x.dat", "x");
  EXPECT_THROW(Preferences::GetPreferences("../keep/x"), rt::IOException);
  EXPECT_THROW(Preferences::DeleteDir("../keep"), rt::IOException);
  EXPECT_THROW(Preferences::DeleteDir(app / "data/keep"), rt::IOException);
  EXPECT_TRUE(rt::File::Exists(outside));
  EXPECT_NO_THROW(Preferences::GetPreferences("a../..b"));
}

TEST_F(Stores, ASaveThatTheDiskRefusesSaysSoAndKeepsTheOldValues) {
  auto prefs = Reload();
  prefs->SetString("k", "old");
  prefs->Save();
  prefs->SetString("k", std::string(5000, 'x'));
  rlimit limit;
  getrlimit(RLIMIT_FSIZE, &limit);
  const rlimit small{1000, limit.rlim_max};
  std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &small);
  const bool isSaved = Preferences::SaveAll();
  setrlimit(RLIMIT_FSIZE, &limit);
  EXPECT_FALSE(isSaved);
  EXPECT_EQ(log.Lines().size(), 1u);
  EXPECT_EQ(Reload()->GetString("k"), "old");
}

TEST_F(Stores, KilledWhileSavingItIsTheOldOrTheNewStore) {
  auto save = [prefs = Reload()](int round) {
    for (const char* key : {"first", "last"}) prefs->SetString(key, std::string(200'000, 'a' + round % 26));
    prefs->Save();
  };
  save(0);
  for (int delay = 1; delay <= 12; ++delay) {
    const pid_t child = fork();
    ASSERT_GE(child, 0);
    if (child == 0) {
      for (int round = 1;; ++round) save(round);
    }
    usleep(delay * 3000);
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    auto prefs = Reload();
    ASSERT_EQ(prefs->GetString("first", "").size(), 200'000u);
    ASSERT_TRUE(prefs->GetString("first") == prefs->GetString("last"));
  }
}

TEST(PreferenceSerializer, AsksEncodersByPriorityAndNamesWhatNobodyTakes) {
  class Shouting : public PrimitiveTypeEncoder {
    RT_LOCAL_OBJECT(Shouting, PrimitiveTypeEncoder)
    std::string Encode(const rt::Box& value) override { return value.Get<std::string>() + "!"; }
  };
  auto serializer = rt::New<DefaultSerializer>();
  auto shouting = rt::New<Shouting>();
  shouting->SetPriority(2000);
  serializer->AddTypeEncoder(shouting);
  serializer->AddTypeEncoder(shouting);
  EXPECT_EQ(serializer->Serialize("a") + serializer->Serialize(5), "a!5");
  serializer->RemoveTypeEncoder(shouting);
  EXPECT_EQ(serializer->Serialize("a"), "a");

  EXPECT_TRUE(serializer->Deserialize("", rt::TypeOf<rt::Version>()).IsEmpty());
  EXPECT_THROW(serializer->Deserialize("5", rt::TypeOf<rt::Version>()), rt::NotSupportedException);
  EXPECT_THROW(serializer->Serialize(Strings{"a"}), rt::NotSupportedException);
  EXPECT_THROW(serializer->Serialize(nullptr), rt::NotSupportedException);
  try {
    serializer->Deserialize("xyz", rt::TypeOf<int>());
    ADD_FAILURE();
  } catch (const rt::NotSupportedException& error) {
    EXPECT_EQ(error.GetMessage(), R"(This value "xyz" cannot be converted to the type "Int32")");
  }
}

TEST(PreferenceEncryptor, GivesThePublishedVectorsAndChecksItsKeys) {
  // The first blocks of the CBC examples in NIST SP 800-38A.
  const rt::Bytes iv = rt::FromHex("000102030405060708090a0b0c0d0e0f");
  for (auto [key, cipher] :
       {std::pair("2b7e151628aed2a6abf7158809cf4f3c", "7649abac8119b246cee98e9b12e9197d"),
        {"603deb1015ca71be2b73aef0857d77811f352c073b6108d72d9810a30914dff4", "f58c4c04d6e5f1ba779eabfb5f7bfbd6"}}) {
    auto encryptor = rt::New<DefaultEncryptor>(rt::FromHex(key), iv);
    EXPECT_TRUE(rt::ToHex(encryptor->Encode(rt::FromHex("6bc1bee22e409f96e93d7e117393172a"))).starts_with(cipher));
  }
  EXPECT_THROW(rt::New<DefaultEncryptor>(rt::Bytes(20), iv), rt::ArgumentException);
  EXPECT_THROW(rt::New<DefaultEncryptor>(iv, rt::Bytes(8)), rt::ArgumentException);

  const rt::Bytes empty = rt::New<DefaultEncryptor>()->Encode("");
  DefaultEncryptor::DEFAULT_KEY = "another key here";
  EXPECT_THROW(rt::New<DefaultEncryptor>()->Decode(empty), rt::CryptographicException);

  // The app's manifest goes first.
  constexpr std::string_view kKey = "a key of the app", kVector = "and its vector !";
  rt::AndroidDevice::Get().metaData = {{"PreferencesKey", rt::ToBase64(kKey)},
                                       {"PreferencesVector", rt::ToBase64(kVector)}};
  EXPECT_EQ(rt::New<DefaultEncryptor>()->Encode("text"), rt::EncryptAes("text", kKey, kVector));
}

TEST_F(Stores, WhatWasKeptBeforeTheAppHadAKeyIsStillRead) {
  constexpr std::string_view kKey = "a key of the app", kVector = "and its vector !";
  // One in 256 files looks right to the new key, too, until it is read.
  const auto looksRight = [&](const rt::Bytes& kept) {
    try {
      return rt::DecryptAes(kept, kKey, kVector), true;
    } catch (const rt::CryptographicException&) {
      return false;
    }
  };
  int best = 1000;
  rt::Bytes kept;
  do {
    kept = rt::New<DefaultEncryptor>()->Encode(std::string("\1\0\0\0\4best\4", 10) + std::to_string(++best));
  } while (!looksRight(kept));
  rt::Directory::Create(rt::Path::GetDirectoryName(file));
  rt::File::WriteAllBytes(file, kept);
  rt::AndroidDevice::Get().metaData = {{"PreferencesKey", rt::ToBase64(kKey)},
                                       {"PreferencesVector", rt::ToBase64(kVector)}};
  Preferences::Register(rt::New<BinaryFilePreferencesFactory>());
  EXPECT_EQ(Reload()->GetInt("best"), best);
}

}  // namespace
}  // namespace Kestrum::Prefs
