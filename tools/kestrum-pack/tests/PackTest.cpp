/*
 * Runs the built kestrum-pack on content written into a temporary folder, then loads the result
 * through the engine or compares the messages. The fixture hands the program's output and exit
 * code to the tests; loaded catalogs are state of the whole process, which its destructor clears.
 * Good content must load with the right types and dependencies and give the same bytes again, and
 * bad content must be refused with its mistakes named.
 */
#include <gtest/gtest.h>

#include <cstdio>
#include <filesystem>

#include "engine/assets/AssetBundle.h"
#include "engine/assets/AssetBundleManifest.h"
#include "engine/assets/Assets.h"
#include "engine/assets/TextAsset.h"
#include "engine/core/text/Text.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/graphics/Image.h"
#include "engine/graphics/Material.h"
#include "engine/scene/SceneManager.h"
#include "tests/support/Games.h"
#include "tests/support/TempFolder.h"

namespace {

using namespace rt;

// Runs the program as a build does.
class PackTest : public testing::Test {
 protected:
  ~PackTest() override {
    Assets::TearDown();
    SceneManager::Reset();
  }
  int Pack(const std::string& arguments) {
    // Errors go into the same pipe, so the output holds the messages that tests print or compare.
    FILE* pipe = popen((GetBuiltProgram("kestrum-pack") + " " + arguments + " 2>&1").c_str(), "r");
    output.clear();
    // An int, because EOF lies outside the values of a byte; as a char, byte 255 could end the
    // reading early.
    for (int c; (c = fgetc(pipe)) != EOF;) output += char(c);
    return WEXITSTATUS(pclose(pipe));
  }
  int PackContent(const std::string& to = "packed") {
    return Pack("--app hall --type .song=Hall.Song '" + folder / "content" + "' '" + folder / to + "'");
  }
  void Write(const std::string& name, const std::string& text) { folder.Write("content/" + name, text); }
  void LoadCatalog(const std::string& name) {
    auto handle = Assets::LoadCatalogAsync(folder / name);
    handle->WaitForCompletion();
    ASSERT_EQ(handle->GetStatus(), AssetStatus::Succeeded);
  }
  template <class T>
  Ref<T> Load(const std::string& address) {
    auto handle = Assets::LoadAsync<T>(Assets::Find<T>(address, "hall"));
    handle->WaitForCompletion();
    return handle->template GetResult<T>();
  }

  test::TempFolder folder;
  std::string output;
};

std::string MakePng() {
  auto bytes = EncodePng({2, 2, std::vector<Color32>(4)});
  return {bytes.begin(), bytes.end()};
}

TEST_F(PackTest, WhatItMakesCanBeLoaded) {
  Write("rules.txt", "Be kind.");
  Write("night.scene", "object Moon\n");
  Write("looks/glow.asset",
        "Material Glow\n  shader: \"Hall/Glow\"\n  textures:\n    _MainTex: @\"pictures/lamp.png\"\n");
  Write("pictures/lamp.png", MakePng());
  Write("shaders/glow.shader",
        "shader \"Hall/Glow\"\npass \"Draw\"\nvertex:\nvoid main() {}\nfragment:\nvoid main() {}\n");
  Write("songs/moon.song", "la");
  // Has a remark, a comma and doubled quotes inside a quoted cell, both kinds of line end and a
  // short row. The bytes expected below follow from it.
  Write("_table/Fruit.csv", "# sweet\nKEY,NAME,PRICE\n1,\"pear, \"\"big\"\"\",2\r\n2,fig\n");
  Write("video/film.mp4", "film");
  Write("res#lang_en/en_rules.txt", "Be kind!");
  Write("res#lang_en/en_glow.asset", "Material Glow\n  shader: \"Hall/Glow\"\n");
  ASSERT_EQ(PackContent(), 0) << output;

  LoadCatalog("packed/catalog.json");
  const Ref<Catalog>& catalog = Assets::GetCatalogs()[0];
  EXPECT_EQ(catalog->GetLocatorId(), "main");
  EXPECT_EQ(catalog->GetLanguages(), std::vector<std::string>{"en"});
  EXPECT_TRUE(catalog->IsBinary());
  EXPECT_EQ(Load<TextAsset>("rules.txt")->GetText(), "Be kind.");
  EXPECT_TRUE(Load<Material>("looks/glow.asset")->GetShader());
  EXPECT_TRUE(Load<Material>("looks/glow.asset")->GetMainTexture());
  EXPECT_TRUE(Assets::Find<Scene>("night.scene", "hall"));
  EXPECT_EQ(Assets::Find("songs/moon.song", "hall")->GetResourceTypes(), std::vector<std::string>{"Hall.Song"});
  EXPECT_EQ(File::ReadAllText(folder / "packed" + Assets::Find("video/film.mp4", "hall")->GetInternalId()), "film");
  // Two rows and three columns as four bytes each, then the cells behind their two-byte lengths.
  // The name of the pear has 11 bytes, octal 13, and the missing price is two zeros. That makes 8
  // + 3 + 13 + 3 + 3 + 5 + 2 = 37, given explicitly because a plain literal would end at its first
  // zero byte.
  EXPECT_EQ(Load<TextAsset>("_table/fruit.bytes")->GetText(),
            std::string("\2\0\0\0\3\0\0\0\1\0001\13\0pear, \"big\"\1\0002\1\0002\3\0fig\0\0", 37));
  EXPECT_FALSE(Assets::Find("en_rules.txt", "hall"));

  LoadCatalog("packed/res#lang_en/en_catalog.json");
  EXPECT_EQ(Assets::GetCatalogs()[1]->GetLocatorId(), "en");
  EXPECT_EQ(Load<TextAsset>("en_rules.txt")->GetText(), "Be kind!");
  EXPECT_TRUE(Load<Material>("en_glow.asset")->GetShader()) << "from the content for all languages";
}

TEST_F(PackTest, TheManifestListsDependenciesInOrder) {
  Write("a/first.asset", "Material A\n  textures: {_MainTex: @\"b/second.png\"}\n");
  Write("b/second.png", MakePng());
  Write("b/second.asset", "Material A\n  textures: {_MainTex: @\"c/third.png\"}\n");
  Write("c/third.png", MakePng());
  ASSERT_EQ(PackContent(), 0) << output;
  auto bundle = AssetBundle::Load(folder / "packed/AssetBundles");
  auto manifest = bundle->LoadAsset<AssetBundleManifest>("AssetBundleManifest");
  ASSERT_EQ(manifest->bundles.size(), 3u);
  EXPECT_EQ(manifest->bundles[0].name, "a.bundle");
  // The material in a needs just a picture from b, but bundles depend on each other as wholes, and
  // second.asset in b needs c. So a needs both, and c comes first because b needs it.
  EXPECT_EQ(manifest->GetAllDependencies("a.bundle"), (std::vector<std::string>{"c.bundle", "b.bundle"}));
  EXPECT_TRUE(manifest->GetAllDependencies("c.bundle").empty());
  bundle->Unload(true);

  // The same content gives the same bytes.
  ASSERT_EQ(PackContent("again"), 0);
  for (const std::string& file : Directory::GetFiles(folder / "packed")) {
    EXPECT_EQ(File::ReadAllBytes(file), File::ReadAllBytes(folder / "again/" + Path::GetFileName(file))) << file;
  }
}

TEST_F(PackTest, TheBuildRunsIt) {
  // The test program lies one folder below the build folder, so this finds the sample that the
  // build packed, whatever the working directory.
  auto build = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
  auto handle = Assets::LoadCatalogAsync(build / "test-games/sample/catalog.json");
  handle->WaitForCompletion();
  EXPECT_EQ(Assets::Find("a song.song", "hall")->GetResourceTypes(), std::vector<std::string>{"Hall.Song"});
}

TEST_F(PackTest, RefusesMistakesThatNeedNoGameToBeSeen) {
  const std::string scene =
      "object Star\n"
      "  SpriteRendrer\n"
      "  Text\n"
      "    fontsize: 3\n"
      "    alignment: Centre\n"
      "  Hall.Lamp &lamp\n"
      "    anything: &cuont\n"
      "    known: &lamp\n";
  Write("a.scene", scene);
  Write("_table/localization.csv", "KEY,EN\n1,Hello\n");
  // These are the columns of the localization table, with ZHT before EN. The voice table wants EN
  // first, so the order alone gets it refused.
  Write("_table/voice.csv", "KEY,ZH,ZHT,EN,JA,FR,RU,KO,AR,PT,ES,VI,ID,TH,DE,HI,IT,MS,PL,TR\nhello\n");
  // The later folder was copied over the earlier.
  folder.Write("part/a.scene", "");
  // Lies in the earlier folder only, so its message names "part"; a.scene lies in both and gets
  // the later, "game".
  folder.Write("part/_table/localization.csv", "");
  folder.Write("game/a.scene", "");
  const std::string at = folder.GetPath();
  EXPECT_EQ(Pack(fmt::format("--app hall --from {0}/part --from {0}/game {0}/content {0}/packed", at)), 1);
  EXPECT_EQ(
      Replace(output, at, ""),
      "/part/_table/localization.csv:1: the columns must be "
      "KEY,ZH,ZHT,EN,JA,FR,RU,KO,AR,PT,ES,VI,ID,TH,DE,HI,IT,MS,PL,TR; cells may stay empty\n"
      "/content/_table/voice.csv:1: the columns must be "
      "KEY,ZH,EN,ZHT,JA,FR,RU,KO,AR,PT,ES,VI,ID,TH,DE,HI,IT,MS,PL,TR; cells may stay empty\n"
      "/game/a.scene:2: there is no class SpriteRendrer\n"
      "/game/a.scene:4: rt.Text has no \"fontsize\"\n"
      "/game/a.scene:5: \"Centre\" is no TextAnchor: UpperLeft, UpperCenter, UpperRight, MiddleLeft, MiddleCenter, "
      "MiddleRight, LowerLeft, LowerCenter, LowerRight\n"
      "/game/a.scene:7: there is no &cuont\n");
}

TEST_F(PackTest, TellsWhatIsWrongAndWhere) {
  Write("lamp.png", "no picture");
  Write("night.scene", "object Moon\n  MeshRenderer\n    materials: [@\"none.asset\"]\n");
  Write("empty.asset", "\n");
  Write("bad.shader", "shade\n");
  Write("main.asset", "Material A\n  textures: {_MainTex: @\"en_lamp.png\"}\n");
  Write("res#lang_en/en_lamp.png", MakePng());
  Write("_table/twice.csv", "KEY\n1\n\"2\n\"\n1\n");
  EXPECT_EQ(PackContent(), 1);
  // These must come from a single run: one bad file does not keep the others from being checked.
  for (const char* part : {"content/_table/twice.csv:5: the key \"1\" is there twice", "content/lamp.png",
                           "content/night.scene:3: there is no asset \"none.asset\"",
                           "content/empty.asset: this is no asset", "content/bad.shader", "content/main.asset:2: "}) {
    EXPECT_NE(output.find(part), std::string::npos) << part << "\n" << output;
  }
  // A failed run must leave no folder behind that could pass for a finished one.
  EXPECT_FALSE(Directory::Exists(folder / "packed"));
  EXPECT_EQ(Pack("--app hall /none /tmp/none"), 1);
  EXPECT_NE(output.find("/none"), std::string::npos);
  // Too few arguments give 2, unlike wrong content or a folder that is not there, which give 1.
  EXPECT_EQ(Pack("--app hall"), 2);
}

}  // namespace
