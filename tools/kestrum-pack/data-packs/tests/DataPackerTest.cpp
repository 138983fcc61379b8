/*
 * Runs the built kestrum-data-packs on small folders of content and checks both what it writes and
 * what it refuses. The one test makes three runs over the same temporary folder, and the later
 * ones build on the files of the earlier. After the first, the packed templates are loaded with
 * the library set up, to see that entities get their records back from the archive of their group.
 * The other two runs must fail, and their messages are compared whole.
 */
#include <gtest/gtest.h>

#include "engine/assets/AssetBundle.h"
#include "engine/core/text/Text.h"
#include "engine/files/File.h"
#include "tests/support/Games.h"
#include "tests/support/TempFolder.h"
#include "world/simworld/entity/EntityProvider.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/swmp/Library.h"
#include "world/simworld/swmp/LibrarySettings.h"

namespace {

using namespace Kestrum::Nimbo::SimWorld;

constexpr const char* kBear =
    "object Bear\n"
    "  Kestrum.Nimbo.SimWorld.SWEntity\n"
    "    _entityId: \"bear\"\n"
    "    entityConf:\n"
    "      category: \"animals\"\n"
    "      initState: \"Sleeping\"\n";

// Finds the archives where the program puts them.
class PackedSettings : public SWMP::EmptyLibrarySettings {
  RT_LOCAL_OBJECT(PackedSettings, SWMP::EmptyLibrarySettings)
  explicit PackedSettings(std::string folder) : folder(std::move(folder)) {}
  // The group is what stands before the first "#": "en#en_bear.template/0" gives "en".
  std::string GetGroupId(std::string_view key) override { return std::string(key.substr(0, key.find('#'))); }
  std::string GetGroupFileName(std::string_view group, bool, std::string_view) override {
    return folder + (group == "en" ? "/res#lang_en/en__com/simworld/lib.swmpa" : "/_com/simworld/lib.swmpa");
  }
  std::string folder;
};

TEST(DataPackerTest, EntitiesFindTheirRecordsInThePackOfTheirGroup) {
  test::TempFolder folder;
  folder.Write("content/templates/bear.template", kBear);
  folder.Write("content/res#lang_en/en_bear.template", rt::Replace(kBear, "Sleeping", "Reading"));
  // A component of the game's own is not known here, and would be lost.
  const std::string own = std::string(kBear) + "  Hotfix_hall.Fur\n";
  // The added line makes CanPack give up on the whole text, so this file must arrive unchanged.
  folder.Write("content/templates/own.template", own);
  // An asset of such a class stays where it is, and the records are moved all the same.
  folder.Write("content/figures/bear.asset", "Hotfix_hall.Figure Bear\n");
  folder.Write("content/templates/dressed.template",
               std::string(kBear) + "  MeshFilter\n    mesh: @\"figures/bear.asset\"\n");
  // A list of records stays with its asset, and finds its templates.
  folder.Write("content/world/entities.asset",
               "Kestrum.Nimbo.SimWorld.SimpleEntityProvider Entities\n"
               "  _entities:\n"
               "    - {entityId: bear entityPrefab: @\"templates/bear.template\"}\n"
               "    - {entityId: own entityPrefab: @\"templates/own.template\"}\n");
  // But not when a record among them is of the game's own class.
  const std::string matters =
      "Kestrum.Nimbo.SimWorld.Matters.SimpleMatterProvider Matters\n"
      "  _matters: [{matterId: milk _sections: [!Hotfix_hall.Taste {isSweet: true}]}]\n";
  folder.Write("content/world/matters.asset", matters);
  // The options come before the folders and may hold a redirection too, since a shell runs the
  // line. Zero means that the program succeeded.
  auto run = [&](const std::string& options = "") {
    const std::string folders = " '" + folder / "content" + "' '" + folder / "packed" + "'";
    return std::system((GetBuiltProgram("kestrum-data-packs") + options + folders).c_str());
  };
  ASSERT_EQ(run(), 0);
  EXPECT_EQ(rt::File::ReadAllText(folder / "packed/templates/own.template"), own);
  EXPECT_EQ(rt::File::ReadAllText(folder / "packed/world/matters.asset"), matters);
  // The class of the mesh is unknown, so the packer resolves its address to an empty object and
  // writes the same address back. Only the records of the entity may be gone.
  const std::string dressed = rt::File::ReadAllText(folder / "packed/templates/dressed.template");
  EXPECT_EQ(dressed.find("Sleeping"), dressed.npos);
  EXPECT_NE(dressed.find("mesh: @\"figures/bear.asset\""), dressed.npos);
  const std::string entities = rt::File::ReadAllText(folder / "packed/world/entities.asset");
  EXPECT_EQ(entities.find("entityId"), entities.npos);
  EXPECT_EQ(rt::File::ReadAllText(folder / "packed/swmp-manifest.json"), "{\"groups\":[\"_Default\",\"en\"]}");

  // Must come before the templates are loaded: they hold keys in place of their records now, and
  // the library finds the archives through these settings.
  SWMP::LibrarySettings::SetSettings(rt::New<PackedSettings>(folder / "packed"));
  using Libraries = Stowbin::SceneObjectFormatting::StowbinDataLibraryMan;
  Libraries::RegisterLibrary(SWMP::Library::NAME, rt::New<SWMP::Library>());
  for (auto [part, name, state] :
       {std::tuple{"", "templates/bear.template", "Sleeping"}, {"res#lang_en", "en_bear.template", "Reading"}}) {
    const std::string root = folder / (std::string("packed/") + part);
    // The state is gone from the text, so the right value further down must have come from the
    // archive.
    EXPECT_EQ(rt::File::ReadAllText(root + "/" + name).find(state), std::string::npos);
    auto bundle = rt::AssetBundle::Load(root);
    auto bear = bundle->LoadAsset<rt::SceneObject>(name);
    ASSERT_TRUE(bear);
    auto entity = bear->GetComponent<SWEntity>();
    EXPECT_EQ(entity->GetEntityId(), "bear");
    ASSERT_TRUE(entity->entityConf);
    EXPECT_EQ(entity->entityConf->initState, state);
    EXPECT_EQ(entity->entityConf->category, "animals");
    // The list of entities lies in the common content only, and must lead to the template loaded
    // above. The part is a const char*, so it is compared as a string_view, by its text and not by
    // its address.
    if (part == std::string_view())
      EXPECT_EQ(bundle->LoadAsset<SimpleEntityProvider>("world/entities.asset")->GetInfo("bear", "")->entityPrefab,
                bear);
    bundle->Unload(true);
  }
  // The registration is static and would outlive this test.
  Libraries::UnRegisterLibrary(SWMP::Library::NAME);

  // All mistakes are told, at the files that were copied.
  const std::string wrong = rt::Replace(rt::Replace(kBear, "category", "kategory"), "initState", "state") +
                            "      _sections:\n        - !Kestrum.Nimbo.SimWorld.FlyConf\n";
  // The bear lies in the folder "game" as well, so its messages must name that one; own.template
  // does not, and keeps "content".
  for (const char* file :
       {"content/templates/bear.template", "content/templates/own.template", "game/templates/bear.template"})
    folder.Write(file, wrong);
  EXPECT_NE(run(" --from '" + folder / "game" + "' 2>'" + folder / "errors" + "'"), 0);
  const std::string errors = rt::Replace(rt::File::ReadAllText(folder / "errors"), folder.GetPath(), "");
  std::string expected;
  for (const char* file : {"/game/templates/bear", "/content/templates/own"})
    for (const char* field : {"5: Kestrum.Nimbo.SimWorld.EntityConf has no \"kategory\"",
                              "6: Kestrum.Nimbo.SimWorld.EntityConf has no \"state\"",
                              "8: there is no class Kestrum.Nimbo.SimWorld.FlyConf"})
      expected += std::string(file) + ".template:" + field + "\n";
  EXPECT_EQ(errors, expected);

  // So is a toy that could not come back from a save.
  for (const char* file : {"content/templates/bear.template", "content/templates/own.template"}) folder.Write(file, kBear);
  // The id "baer" is in no list. The check takes place because entities.asset does list others,
  // "bear" and "own".
  const std::string unlisted = rt::Replace(kBear, "\"bear\"", "\"baer\"");
  const std::string saved = "      persistenceConf: {mode: Normal}\n";
  folder.Write("content/templates/dressed.template", unlisted + saved);
  // But not what is never saved, nor what stands in its room.
  folder.Write("content/templates/cloud.template", unlisted);
  // The same saved entity as in dressed.template, but the presence of "_sceneEntityBits" exempts
  // it.
  folder.Write("content/templates/shelf.template", unlisted + saved + "    _sceneEntityBits: 1\n");
  EXPECT_NE(run(" 2>'" + folder / "errors" + "'"), 0);
  EXPECT_EQ(rt::Replace(rt::File::ReadAllText(folder / "errors"), folder.GetPath(), ""),
            "/content/templates/dressed.template:3: no list of entities has the id \"baer\" of Bear\n");
}

}  // namespace
