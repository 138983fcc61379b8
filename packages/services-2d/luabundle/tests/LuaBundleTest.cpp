#include <gtest/gtest.h>

#include "engine/core/Exception.h"
#include "engine/files/File.h"
#include "engine/files/MemoryStream.h"
#include "services-2d/luabundle/LuaBinUtil.h"
#include "services-2d/luabundle/LuaScriptPathManager.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempFolder.h"

namespace Tovu::LuaBundle {
namespace {

using ::Kestrum::Framework::Base::Security::Cryptography::CryptographCache;

// Reads as a compressed file of the package does.
class ForwardStream : public rt::MemoryStream {
  RT_LOCAL_OBJECT(ForwardStream, rt::Stream)
  using MemoryStream::MemoryStream;
  bool CanSeek() const override { return false; }
  void SetPosition(int64_t position) override { Stream::SetPosition(position); }
};

class DiskFiles : public rt::Object, public IFileOperations {
  RT_LOCAL_OBJECT(DiskFiles, IFileOperations)
  bool IsStreamingAssetPath(const std::string&) override { return false; }
  rt::Bytes ReadAllBytes(const std::string& path, bool) override { return rt::File::ReadAllBytes(path); }
  std::string ReadAllText(const std::string& path, bool) override { return rt::File::ReadAllText(path); }
  bool FileExists(const std::string& path, bool) override { return rt::File::Exists(path); }
  rt::Ref<rt::Stream> OpenRead(const std::string& path, bool isPacked) override {
    if (isPacked) return rt::New<ForwardStream>(rt::File::ReadAllBytes(path));
    return rt::File::OpenRead(path);
  }
  std::vector<std::string> GetFiles(const std::string& path, bool, const std::string& pattern,
                                    rt::Directory::Search search) override {
    return rt::Directory::GetFiles(path, pattern, search);
  }
  bool DirectoryExists(const std::string& path, bool) override { return rt::Directory::Exists(path); }
};

std::string Number(int32_t value) { return {reinterpret_cast<const char*>(&value), sizeof value}; }

// A bundle of one entry, which does not lie right behind the index.
std::string Bundle(const std::string& entry) { return Number(1) + Number(11) + "gap" + Number(entry.size()) + entry; }

std::string Enciphered(ESecurity level, const char* script) {
  const rt::Bytes cipher = CryptographCache::GetEncryptor(level)->Encrypt(script);
  return {cipher.begin(), cipher.end()};
}

std::string Map(const std::string& version, const std::string& more = "", const std::string& names = R"("a/b.lua")") {
  return R"({"m_version":")" + version + R"(",)" + more + R"("m_luaPaths":[)" + names + "]}";
}

struct Scripts : testing::Test {
  Scripts() { LuaBinUtil::SetFileOps(rt::New<DiskFiles>()); }
  using Files = std::vector<std::pair<std::string, std::string>>;

  void Add(const std::string& id, const std::string& map, const Files& files) {
    folder.Write(id + "/LuaScripts/AssetsMap.bytes", map);
    for (const auto& [name, content] : files) folder.Write(id + "/LuaScripts/" + name, content);
    manager->AddLuaPath(folder / id, id);
  }
  std::string Read(const std::string& name = "a/b.lua") {
    const std::optional<rt::Bytes> script = manager->GetLuaBytes(name);
    return script ? std::string(script->begin(), script->end()) : "none";
  }
  // Gives the script of a folder of its own, or the name of the error.
  std::string Try(const std::string& map, const Files& files, const std::string& name = "a/b.lua") {
    manager->Clear();
    rt::Directory::Delete(folder / "app");
    try {
      Add("app", map, files);
      return Read(name);
    } catch (const rt::Exception& error) {
      return std::string(error.GetTypeName());
    }
  }
  test::TempFolder folder;
  rt::LogCapture log;
  rt::Ref<LuaScriptPathManager> manager = LuaScriptPathManager::GetInstance();
};

TEST_F(Scripts, EveryGenerationIsReadAndDeciphered) {
  const std::string xxtea = Enciphered(ESecurity::XXtea, "go()"), packed = R"("m_isLuaBin":true,)";
  const std::string lowLevel = Enciphered(ESecurity::LowLevel, "go()"), plain = std::string(1, '\0') + "go()";
  const std::pair<std::string, Files> folders[] = {
      {R"({"m_version":"9.9","IsCacheLua":true,"LuaPaths":["a/b.lua.bytes"]})", {{"Lua.bin", Bundle("go()")}}},
      {Map("1.0.0", packed + R"("m_worldLevel":2,)"), {{"Lua.bin", Bundle(xxtea)}}},
      {Map("1.0.0", packed + R"("m_worldLevel":2,)"), {{"Lua.bin", Bundle("go()")}}},
      {Map("1.0.0", packed + R"("m_worldLevel":1,)"), {{"Lua.bin", Bundle("go()")}}},
      {Map("1.0", R"("m_worldLevel":1,)"), {{"Lua.bin", Number(0)}, {"a/b.lua", lowLevel}}},
      {Map("1.0.1", packed), {{"Lua.bin", Bundle("\2" + xxtea)}}},
      {Map("1.0.1"), {{"Lua.bin", Number(0)}, {"a/b.lua", plain}}},
      {Map("1.0.2"), {{"Lua.bin", Bundle("\1" + lowLevel)}}},
      {Map("1.0.3"), {{"Lua.bundle", Bundle("go()")}}},
      {Map("1.1", R"("m_luaLoadType":2,)"), {{"Lua.bundle", Bundle(plain)}}},
      {Map("1.0.3", R"("m_luaLoadType":3,)"), {{"a/b.lua", "\2" + xxtea}}}};
  for (const auto& [map, files] : folders) EXPECT_EQ(Try(map, files), "go()") << map;
}

TEST_F(Scripts, DamageGivesAClearError) {
  const std::string separate = R"("m_luaLoadType":3,)";
  EXPECT_EQ(Try("{", {}), "FormatException");
  EXPECT_EQ(Try(Map("one"), {}), "FormatException");
  EXPECT_EQ(Try(Map("1.0.1"), {{"a/b.lua", "go()"}}), "FileNotFoundException");
  EXPECT_EQ(Try(Map("1.0.3"), {{"Lua.bin", Bundle("go()")}}), "FileNotFoundException");
  EXPECT_EQ(Try(Map("1.0.3", R"("m_luaLoadType":0,)"), {}), "ArgumentOutOfRangeException");
  EXPECT_EQ(Try(Map("1.0.3", separate, R"("x","x")"), {}), "ArgumentException");
  EXPECT_EQ(Try(Map("1.0.3", separate, R"("../x")"), {{"../x", "go()"}}, "../x"), "IOException");
  EXPECT_EQ(Try(Map("1.0.3", separate), {{"c.lua", "go()"}}, "c.lua"), "none");
  EXPECT_EQ(Try(Map("1.0.0"), {{"Lua.bin", Number(0)}}), "none");
  EXPECT_TRUE(log.Contains("Lua文件缺失：" + folder / "app/LuaScripts/a/b.lua"));

  const std::pair<std::string, std::string> bundles[] = {
      {"", "InvalidDataException"},
      {Number(-1), "InvalidDataException"},
      {Number(INT32_MAX) + Number(4), "InvalidDataException"},
      {Number(1) + Number(-4), "InvalidDataException"},
      {Number(0), "IndexOutOfRangeException"},
      {Bundle(""), "InvalidDataException"},
      {Number(1) + Number(8) + Number(INT32_MAX) + "go", "EndOfStreamException"},
      {Number(1) + Number(8) + Number(-1), "EndOfStreamException"},
      {Bundle("\2damaged."), "none"},
      {Bundle("\1damaged."), "CryptographicException"},
      {Bundle("\2"), ""}};
  for (const auto& [bundle, outcome] : bundles) {
    for (const char* reader : {R"("m_luaLoadType":1,)", R"("m_luaLoadType":2,)"})
      EXPECT_EQ(Try(Map("1.0.3", reader), {{"Lua.bundle", bundle}}), outcome) << rt::ToHex(bundle);
  }
}

TEST_F(Scripts, TheFirstFolderThatListsANameAnswersAndFreedPlacesAreTaken) {
  const std::string map = Map("1.0.3", R"("m_luaLoadType":3,)");
  Add("empty", map, {});
  Add("second", map, {{"a/b.lua", "second"}});
  EXPECT_EQ(Read(), "none");
  manager->RemoveLuaPath("empty");
  manager->AddLuaPath(folder / "missing", "missing");
  manager->AddLuaPath(folder / "empty", "second");
  EXPECT_TRUE(log.Contains("添加重复的SubAppId: second"));
  EXPECT_EQ(Read(), "second");
  Add("third", map, {{"a/b.lua", "third"}});
  EXPECT_EQ(Read(), "third");

  const std::string bare = folder.Write("bare/x/y.lua", "bare");
  manager->AddLuaPath(folder / "bare", "bare", false, "");
  EXPECT_EQ(Read("x/y.lua") + Read(bare), "nonebare");
}

TEST_F(Scripts, TheOldReaderOpensItsFileForEveryEntryAndDisposedOnesServeNothing) {
  const std::string path = folder.Write("Lua.bin", Bundle("old"));
  auto bin = rt::New<LuaBin>();
  bin->ReadBinaryData(folder.GetPath(), "", false, true);
  auto stream = rt::New<LuaBinStream>(path, false);
  rt::File::ReplaceAllText(path, Bundle("new"));
  EXPECT_EQ(bin->GetSecurityScriptByIndex(0).SecurityType, ESecurity('n'));
  EXPECT_THROW(bin->GetScriptByIndex(1), rt::ArgumentOutOfRangeException);
  EXPECT_EQ(stream->GetScriptByIndex(0).front(), 'o');
  stream->Dispose();
  EXPECT_THROW(stream->GetScriptByIndex(0), rt::IndexOutOfRangeException);
  EXPECT_EQ(LuaBinUtil::GetFileName("1.0.2") + LuaBinUtil::GetFileName("1.1"), "Lua.binLua.bundle");
}

TEST_F(Scripts, AStreamedBundleIsServedFromAFileThatCannotSeek) {
  auto reader = rt::New<LuaBinStream>(folder.Write("Lua.bundle", Bundle("go")), true);
  EXPECT_EQ(reader->GetScriptByIndex(0), (rt::Bytes{'g', 'o'}));
}

TEST_F(Scripts, WhatThePackerWritesIsReadBack) {
  folder.Write("source/a/b.lua", "go()");
  folder.Write("source/empty.lua", "");
  folder.Write("source/notes.txt", "no script");
  for (std::string cipher : {"", "--xxtea qazj", "--low-level"}) {
    const std::string folders = folder / "source " + folder / "app/LuaScripts";
    ASSERT_EQ(std::system((GetBuiltProgram("kestrum-pack") + " --scripts " + cipher + " " + folders).c_str()), 0);
    manager->Clear();
    manager->AddLuaPath(folder / "app", "app");
    EXPECT_EQ(Read() + "," + Read("empty.lua") + "," + Read("notes.txt"), "go(),,none") << cipher;
    EXPECT_EQ(rt::File::ReadAllText(folder / "app/LuaScripts/Lua.bundle").find("go()") != std::string::npos,
              cipher.empty());
  }
}

}  // namespace
}  // namespace Tovu::LuaBundle
