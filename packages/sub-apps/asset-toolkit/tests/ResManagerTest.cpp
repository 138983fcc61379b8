/*
 * Tests the registry of catalogs and the Res facade that works on top of it. The first group adds,
 * lists and removes the hall's main and language catalogs through CatalogKit, and checks each step
 * by whether rt::Assets can find an asset. The second group goes through Res, where managers load
 * assets and scenes, and a release policy decides which of them outlive a scene switch.
 */
#include "sub-apps/asset-toolkit/CatalogLoaderInfo.h"
#include "sub-apps/asset-toolkit/tests/Hall.h"

namespace asset_toolkit_test {

using Lines = std::vector<std::string>;
using Policy = Res::ReleasePolicy;

class CatalogKitTest : public HallTest {};

TEST_F(CatalogKitTest, CatalogsOfLanguagesJoinTheMainOne) {
  auto main = loop.Run(CatalogKit::LoadCatalogAsync(mainCatalog, "hall"));
  EXPECT_FALSE(rt::Assets::Find("en_hello.txt", "hall"));
  auto english = loop.Run(CatalogKit::LoadSubCatalogAsync(englishCatalog, "hall", "en"));
  EXPECT_TRUE(rt::Assets::Find("en_hello.txt", "hall"));
  // The main catalog stands first and the languages follow.
  EXPECT_EQ(CatalogKit::GetCatalogDic().at("hall"), (CatalogKit::Maps{main, english}));
  // Loading a language a second time gives back the catalog that is already there.
  EXPECT_EQ(loop.Run(CatalogKit::LoadSubCatalogAsync(englishCatalog, "hall", "en")), english);

  auto names = [](auto locations) {
    Lines result;
    for (auto& location : locations) result.push_back(location->GetName());
    return result;
  };
  // Without a language the bundles of all the hall's catalogs are listed, with one only its own.
  // An unknown sub-app gives an empty list.
  EXPECT_EQ(names(CatalogKit::GetAssetBundleLocations("hall")), (Lines{"hall.bundle", "scenes.bundle", "en.bundle"}));
  EXPECT_EQ(names(CatalogKit::GetAssetBundleLocations("hall", "en")), Lines{"en.bundle"});
  EXPECT_EQ(names(CatalogKit::GetAssetBundleLocations("town")), Lines{});

  // An empty language is refused, but one that was never loaded, such as "zh", counts as removed.
  // Neither call may touch the English catalog.
  EXPECT_FALSE(CatalogKit::RemoveSubCatalog("hall", ""));
  EXPECT_TRUE(CatalogKit::RemoveSubCatalog("hall", "zh"));
  EXPECT_TRUE(rt::Assets::Find("en_hello.txt", "hall"));
  EXPECT_TRUE(CatalogKit::RemoveSubCatalog("hall", "en"));
  EXPECT_FALSE(rt::Assets::Find("en_hello.txt", "hall"));
  EXPECT_TRUE(rt::Assets::Find("song.txt", "hall"));
  EXPECT_TRUE(CatalogKit::RemoveCatalog("hall"));
  // The second removal finds nothing left and says so with false.
  EXPECT_FALSE(CatalogKit::RemoveCatalog("hall"));
  EXPECT_TRUE(rt::Assets::GetCatalogs().empty());
}

TEST_F(CatalogKitTest, RefusedCatalogsAreReported) {
  // An empty path fails quietly: the reports below speak only of the broken file and the
  // duplicate.
  EXPECT_FALSE(loop.Run(CatalogKit::LoadCatalogAsync("", "hall")));
  std::string broken = Write("broken.json", "{");
  EXPECT_FALSE(loop.Run(CatalogKit::LoadCatalogAsync(broken, "hall")));
  EXPECT_TRUE(CatalogKit::GetCatalogDic().empty());
  LoadMainCatalog();
  // A sub-app can have one main catalog, so a second is refused even though it is another file.
  EXPECT_FALSE(loop.Run(CatalogKit::LoadCatalogAsync(englishCatalog, "hall")));
  EXPECT_EQ(TakeReports(), (Lines{"catalog " + broken + ": catalog加载失败 (InvalidDataException)",
                                  "catalog " + englishCatalog + ": 添加重复的AppId:hall"}));
  EXPECT_TRUE(log.Contains("添加重复的AppId:hall: " + englishCatalog));

  // Cancelling gives null here, not an exception, and nothing of the catalog is registered.
  EXPECT_FALSE(loop.Run(CatalogKit::LoadSubCatalogAsync(englishCatalog, "hall", "en", rt::CancelToken::Cancelled())));
  EXPECT_FALSE(rt::Assets::Find("en_hello.txt", "hall"));
  // "main" is not accepted as a sub-app by any of these calls, and they throw instead of
  // reporting.
  EXPECT_THROW(loop.Run(CatalogKit::LoadCatalogAsync(mainCatalog, "main")), rt::ArgumentException);
  EXPECT_THROW(loop.Run(CatalogKit::LoadSubCatalogAsync(mainCatalog, "main", "en")), rt::ArgumentException);
  EXPECT_THROW(CatalogKit::RemoveCatalog("main"), rt::ArgumentException);
}

class ResManagerTest : public HallTest {
 protected:
  // Runs the task to its end, so an error inside it reaches the test as an exception from Add
  // itself.
  Ref<Res::IResIndexer> Add(CatalogLoaderInfo info) { return loop.Run(Res::AddIndexerAsync(info)); }
};

TEST_F(ResManagerTest, TheFacadeAddsCatalogs) {
  EXPECT_FALSE(Add({"hall", mainCatalog})->GetUseBinary());
  // With a language the catalog joins the hall's main one. Without it, a second catalog for the
  // hall throws, as shown below.
  auto english = Add({"hall", englishCatalog, "en"});
  EXPECT_TRUE(english->GetUseBinary());
  EXPECT_THROW(Add({"hall", mainCatalog}), rt::InvalidOperationException);
  // An id alone is refused, and so is adding without waiting, even with complete information.
  EXPECT_THROW(loop.Run(Res::AddIndexerAsync("hall")), rt::ArgumentException);
  EXPECT_THROW(Res::AddIndexer(CatalogLoaderInfo{"hall", mainCatalog}), rt::NotSupportedException);
  // The indexer passed in is the English one, yet "song.txt" of the main catalog goes as well.
  // RemoveSubCatalog, in contrast, leaves the main catalog in place.
  Res::RemoveIndexer(english);
  EXPECT_FALSE(rt::Assets::Find("song.txt", "hall"));
}

TEST_F(ResManagerTest, PoliciesDecideWhatASceneSwitchLeaves) {
  Add({"hall", mainCatalog});
  EXPECT_FALSE(Res::GetOrNewManager("App", "hall").IsNull());
  auto manager = Res::GetOrNewManager("App", "hall");
  EXPECT_TRUE(manager->HasAsset<TextAsset>("song.txt"));
  EXPECT_TRUE(loop.Run(manager->HasAssetAsync<TextAsset>("song.txt")));
  EXPECT_TRUE(manager->HasStaticAsset("film.mp4"));
  loop.Run(manager->LoadSceneAsync("day.scene"));
  auto song = loop.Run(manager->LoadAsync<TextAsset>("song.txt"));
  auto kept = manager->Load<TextAsset>("song-two.txt", Policy::Manual);
  // Switching scenes releases what was loaded under the default policy, here song, and spares what
  // was loaded as Manual.
  auto night = manager->LoadScene("night.scene");
  EXPECT_FALSE(song->IsLoaded());
  EXPECT_TRUE(kept->IsLoaded());

  song = manager->Load<TextAsset>("song.txt");
  // Releases only assets of the given policy, so the song loaded again under the default one
  // stays.
  manager->UnloadAll(Policy::Manual);
  EXPECT_TRUE(song->IsLoaded());
  EXPECT_FALSE(kept->IsLoaded());
  manager->Unload(song);
  EXPECT_FALSE(song->IsLoaded());
  // A value outside the enumeration is rejected and not taken for the default.
  EXPECT_THROW(manager->Load<TextAsset>("song.txt", Policy(5)), rt::NotSupportedException);
  EXPECT_TRUE(rt::Cast<Res::IRes>(night)->IsLoaded());

  song = manager->Load<TextAsset>("song.txt", Policy::Manual);
  // Disposing of a manager releases its Manual assets too, which a scene switch would have left.
  Res::DisposeManager(manager);
  EXPECT_TRUE(manager->GetDisposed());
  EXPECT_FALSE(song->IsLoaded());
  EXPECT_THROW(Res::GetOrNewManager("App", ""), rt::ArgumentException);
}

}  // namespace asset_toolkit_test
