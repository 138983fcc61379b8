/*
 * Checks how the file loading service reads files that lie inside the package, both at once and in
 * the background. The fixture packages "hall", hands the service to SubAppMan and then fetches the
 * record that the tests pass along. Most checks compare text: a stream, or the copy under _cached,
 * must hold what was packaged. Blocked folders, absent files and a file that is no bundle show how
 * a load falls back or reports its error.
 */
#include "engine/assets/AssetBundle.h"
#include "engine/assets/Assets.h"
#include "engine/assets/BundleFile.h"
#include "engine/files/Directory.h"
#include "engine/net/WebRequest.h"
#include "sub-apps/sub-app-system/tests/SubAppFolders.h"
#include "sub-apps/upkeep/file-loading/AppMainSubAppFileLoadingService.h"

namespace upkeep_test {
using rt::New;
using rt::Ref;
using Service = App::Main::AppMainSubAppFileLoadingService;

// "hall" lies in the package and is installed in part.
class FileLoadingTest : public test::SubAppFolders {
 protected:
  // The member initializer has built the service before this body runs, so it can be handed over
  // here.
  FileLoadingTest() {
    Package({{"app-launch", "1.2.0"}, {"subapp/hall", "1.0.0"}});
    Start();
    SubAppMan::SetSubAppFileLoadingService(service);
    hall = SubAppMan::GetData("hall", true);
  }
  // The loader is set through a static function and would outlast the test. This body runs before
  // the base class is torn down.
  ~FileLoadingTest() override { rt::Assets::SetBundleLoader(nullptr); }
  static std::string Read(const Ref<rt::Stream>& stream) {
    auto bytes = stream->ReadToEnd();
    return {bytes.begin(), bytes.end()};
  }
  Ref<Service> service = New<Service>();
  SubAppMan::Data hall;
  const std::string copy = "subapp/hall/_cached/catalog.json";
};

TEST_F(FileLoadingTest, CopiesPackagedFilesOnce) {
  // Without this the file might already be a plain one, and the test would say nothing about
  // copying.
  ASSERT_TRUE(hall->GetExistingFilePath("catalog.json")->starts_with("jar:"));
  // With true as the last argument the file is read without leaving a copy, as the next check
  // shows.
  EXPECT_EQ(Read(service->OpenRead(hall, "catalog.json", true)), "1.0.0");
  EXPECT_FALSE(Exists(copy));
  // Two at a time, and an empty copy that a full disk has left.
  Folder().Write("data/" + copy, "");
  // Neither loop has run when the blocking read below asks for the same file, so that read has to
  // succeed while two loads are pending.
  auto first = service->OpenReadAsync(hall, "catalog.json", false, {});
  auto second = service->OpenReadAsync(hall, "catalog.json", false, {});
  EXPECT_EQ(Read(service->OpenRead(hall, "catalog.json", false)), "1.0.0");
  EXPECT_EQ(Read(loop.Run(first)) + Read(loop.Run(second)), "1.0.01.0.0");
  EXPECT_EQ(Text(copy), "1.0.0");
  // Three loads of one file leave one file, so no temporary one stays beside the copy.
  EXPECT_EQ(rt::Directory::GetFiles(Data("subapp/hall/_cached")).size(), 1u);

  // The text differs from the packaged one, which proves that a copy with content is used as it
  // stands.
  Folder().Write("data/" + copy, "mine");
  EXPECT_EQ(Read(service->OpenRead(hall, "catalog.json", false)), "mine");
  EXPECT_THROW(service->OpenRead(hall, "none", false), rt::FileNotFoundException);
  loop.Run(service->MakeSureFileReadyAsync(hall, "hotfix.dll.bytes", {}));
  EXPECT_EQ(Text("subapp/hall/_cached/hotfix.dll.bytes"), "code");
}

TEST_F(FileLoadingTest, APathMayBeginWithASlash) {
  EXPECT_EQ(hall->ReadAllBytes("/hotfix.dll.bytes").size(), 4u);
  EXPECT_EQ(hall->GetBetterPerfFilePathSync("/catalog.json"), Data(copy));
}

TEST_F(FileLoadingTest, ReadsFromThePackageWhereNothingCanBeCopied) {
  // A plain file bears the name of the cache folder, so the folder cannot be created and every
  // copy fails.
  Folder().Write("data/subapp/hall/_cached", "in the way");
  EXPECT_EQ(Read(service->OpenRead(hall, "catalog.json", false)), "1.0.0");
  service->MakeSureFileReady(hall, "catalog.json");
  EXPECT_TRUE(hall->GetExistingFilePath("catalog.json")->starts_with("jar:"));
}

TEST_F(FileLoadingTest, OpensBundles) {
  rt::Bytes bundle = rt::PackBundle("hall", {{"song.txt", "rt.TextAsset", rt::Bytes{'l', 'a'}}});
  std::string path = Folder().Write("data/subapp/hall/a.bundle", std::string(bundle.begin(), bundle.end()));
  auto request = service->LoadBundleAsync("hall", path, 0);
  // A second call for a path still being loaded shares the first request.
  EXPECT_TRUE(service->LoadBundleAsync("hall", path, 0) == request);
  int calls = 0;
  request->AddCompleted([&](const auto&) { ++calls; });
  // The loop has not run yet, so asking for the bundle has to finish the load. The background work
  // ends later and must not call the callback again.
  Ref<rt::AssetBundle> opened = request->GetAssetBundle();
  ASSERT_TRUE(opened);
  EXPECT_TRUE(opened->Contains("song.txt"));
  EXPECT_TRUE(loop.RunUntil([] { return rt::OutsideWork::GetCount() == 0; }));
  EXPECT_EQ(calls, 1);
  opened->Unload(true);
  request = service->LoadBundleAsync("hall", path, 0);
  loop.Run(request->GetTask());
  ASSERT_TRUE(request->GetAssetBundle());
  request->GetAssetBundle()->Unload(true);

  auto missing = service->LoadBundleAsync("hall", Data("subapp/hall/none.bundle"), 0);
  // Failure shows in the request, which is done without a turn of the loop; nothing is thrown.
  EXPECT_TRUE(missing->IsDone() && !missing->GetAssetBundle());
  rt::WithError<rt::BundleLoadException>(missing->GetError(),
                                         [](auto& e) { EXPECT_EQ(e.GetKind(), rt::BundleFailure::FileNotFound); });

  // From the package by way of a copy; this file is no bundle.
  std::string packaged = hall->GetExistingFilePath("catalog.json").value();
  auto broken = service->LoadBundleAsync("hall", packaged, 0);
  broken->WaitForCompletion();
  EXPECT_TRUE(broken->IsDone() && broken->GetError());
  EXPECT_TRUE(Exists(copy));
}

}  // namespace upkeep_test
