/*
 * Starts the sub-app registry over prepared packages and data folders, then compares what it
 * reports with what is left on disk. Most tests follow one path: write the files of a given state,
 * call Start, fetch a record with GetData and look at the folder. Together they cover sub-apps
 * installed in part, package upgrades, recovery after an interrupted delete or update, folders
 * named by a host, and the limits of deletion. Marks (unsafe.mk), records (integrity.dat) and
 * waiting updates (_next) carry state from one start to the next.
 */
#include "sub-apps/sub-app-system/registry/FolderChange.h"
#include "sub-apps/sub-app-system/tests/SubAppFolders.h"

namespace sub_app_man_test {
using namespace Kestrum::Nimbo::SubAppSys;
using Kestrum::Zaziv::Core3D::AppCfg3D;

class SubAppManTest : public test::SubAppFolders {};

TEST_F(SubAppManTest, ASubAppOfThePackageIsInstalledInPart) {
  Package({{"app-launch", "1.2.0"}, {"subapp/hall", "1.0.0"}});
  Start();
  // The default sub-app answers to this id as well, with the same record.
  EXPECT_EQ(SubAppMan::GetDefaultSubAppData(), SubAppMan::GetData("__dev___", false));
  EXPECT_EQ(SubAppMan::GetDefaultSubAppData()->GetWritableFolder(), Data("app-launch"));
  EXPECT_TRUE(SubAppMan::GetDefaultSubAppData()->GetExists());
  // With false, an id nobody has asked for yet gives null. With true, as below, the record is made
  // and the part from the package is set up.
  EXPECT_TRUE(SubAppMan::GetData("hall", false).IsNull());

  auto hall = SubAppMan::GetData("hall", true);
  ASSERT_TRUE(hall->GetExists());
  EXPECT_TRUE(hall->GetStructInfo()->IsPartial());
  EXPECT_EQ(hall->GetVersionInfo()->ToString(), "1.0.0 (7)");
  // In a partial install the version file is copied to disk, while the catalog stays in the
  // package until somebody needs it.
  EXPECT_TRUE(Exists("subapp/hall/app.version.json"));
  EXPECT_FALSE(Exists("subapp/hall/catalog.json"));
  // The id is compared without regard to case. The default sub-app does not count as embedded,
  // although the package holds its files.
  EXPECT_TRUE(SubAppMan::IsEmbededSubApp("HALL"));
  EXPECT_FALSE(SubAppMan::IsEmbededSubApp("world.main"));

  // The package, then the copy, then the folder that can be written.
  EXPECT_TRUE(ZQV::FiDi::IsStreamingAssetPath(hall->GetExistingFilePath("catalog.json").value()));
  // Asking for the faster path makes the copy under _cached, and from then on the plain lookup
  // prefers it to the package.
  EXPECT_EQ(hall->GetBetterPerfFilePathSync("catalog.json"), Data("subapp/hall/_cached/catalog.json"));
  EXPECT_EQ(hall->GetExistingFilePath("catalog.json"), Data("subapp/hall/_cached/catalog.json"));
  (void)hall->GetBetterPerfFilePathSync("../hall/hotfix.dll.bytes");
  // Joined to the _cached folder, the path above would end in subapp/hall/hall. No such copy may
  // appear.
  EXPECT_FALSE(Exists("subapp/hall/hall"));
  Folder().Write("data/subapp/hall/catalog.json", "newer");
  // A leading slash is accepted, and so is a full path, as the next line shows. Both lead to the
  // file in the writable folder.
  EXPECT_EQ(hall->GetExistingFilePath("/catalog.json"), Data("subapp/hall/catalog.json"));
  EXPECT_EQ(hall->GetExistingFilePath(Data("subapp/hall/catalog.json")), Data("subapp/hall/catalog.json"));
  EXPECT_EQ(loop.Run(hall->ReadAllBytesAsync("catalog.json")).size(), 5u);
  // An unknown id still gives a record that can be asked, but it has no files.
  EXPECT_FALSE(SubAppMan::GetData("yard", true)->FileExists("catalog.json"));
}

TEST_F(SubAppManTest, ANewerPackageReplacesWhatIsOlderOnDisk) {
  Install("subapp/hall", "1.0.0");
  // The segment "later" is in this record and "intro" is not. The package lists "intro" among its
  // embedded segments, so the copy on disk is dropped with the old files. "later" comes from
  // elsewhere, so its files and its line in the record stay, while the "default" line goes.
  Folder().Write("data/subapp/hall/integrity.dat", R"({"default":"A0","default[s$later]":"L0"})");
  Folder().Write("data/subapp/hall/segments/later/a.txt", "a");
  Folder().Write("data/subapp/hall/segments/intro/a.txt", "a");
  Package({{"app-launch", "1.2.0"}, {"subapp/hall", "1.0.1"}});
  Start();
  auto hall = SubAppMan::GetData("hall", true);
  EXPECT_EQ(hall->GetVersionInfo()->GetVersion(), "1.0.1");
  EXPECT_FALSE(Exists("subapp/hall/catalog.json"));
  EXPECT_FALSE(Exists("subapp/hall/segments/intro"));
  EXPECT_TRUE(Exists("subapp/hall/segments/later/a.txt"));
  EXPECT_EQ(Text("subapp/hall/integrity.dat"), R"({"default[s$later]":"L0"})");

  // An older package leaves the disk alone.
  Package({{"app-launch", "1.2.0"}, {"subapp/hall", "1.0.0"}});
  // The disk is at 1.0.1 after the first start and the package now offers 1.0.0. The changed text
  // would be lost if the package were taken.
  Folder().Write("data/subapp/hall/catalog.json", "mine");
  Start();
  EXPECT_EQ(SubAppMan::GetData("hall", true)->GetVersionInfo()->GetVersion(), "1.0.1");
  EXPECT_EQ(Text("subapp/hall/catalog.json"), "mine");
}

TEST_F(SubAppManTest, WhatAnInterruptedDeleteLeftGoesAtTheNextStart) {
  // An empty mark text stands for the present time, filled in below, so both old and fresh marks
  // are covered, as well as one that is no date. staysInPart is true where the package can bring
  // the sub-app back. In the last row the folder is the data root itself, so the cleanup must
  // spare save.json beside it.
  struct {
    const char *id, *folder, *marked;
    bool isFusion, staysInPart;
  } cases[] = {
      {"world.main", "app-launch", "2001-01-01T10:00:00", false, true},
      {"hall", "subapp/hall", "2001-01-01T10:00:00", false, true},
      {"yard", "subapp/yard", "junk", false, false},
      {"yard", "host/yard", "", true, false},
      {"world.main", "", "2001-01-01T10:00:00", true, false},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(std::string(c.id) + " in " + c.folder);
    EmptyDisk();
    Package({{"app-launch", "0.1.0"}, {"subapp/hall", "0.1.0"}});
    Install(c.folder);
    Folder().Write("data/save.json", "save");
    Folder().Write(std::string("data/") + c.folder + "/unsafe.mk",
                   *c.marked ? c.marked : rt::DateTime::Now().ToText("s"));
    // This is the picture of a delete that was cut off: the mark is set and the version file is
    // gone, but the other files are still there.
    rt::File::Delete(Data(c.folder) + "/app.version.json");
    rt::BuildConstants::Get().isDozari = c.isFusion;
    Start();
    // Set after Start, which clears the registry, and before GetData, which makes the record and
    // cleans its folder.
    if (c.isFusion && *c.folder) SubAppMan::RelationSubPaths[c.id] = Data(c.folder);
    auto data = SubAppMan::GetData(c.id, true);
    EXPECT_EQ(data->GetExists(), c.staysInPart);
    EXPECT_FALSE(rt::File::Exists(Data(c.folder) + "/catalog.json"));
    EXPECT_FALSE(rt::File::Exists(Data(c.folder) + "/unsafe.mk"));
    EXPECT_EQ(Text("save.json"), "save");
  }
}

TEST_F(SubAppManTest, SegmentsLeftBrokenGoAtTheNextStart) {
  Install("subapp/yard");
  for (const char* name : {"whole", "half"})
    Folder().Write(std::string("data/subapp/yard/segments/") + name + "/a", "a");
  // The mark lies inside one segment, so that segment alone is removed, together with its entries
  // for both "default" and "en". The rest of the sub-app keeps its files and hashes.
  Folder().Write("data/subapp/yard/segments/half/unsafe.mk", "2001-01-01T10:00:00");
  Folder().Write("data/subapp/yard/integrity.dat",
                 R"({"default":"A0","default[s$half]":"1","en[s$half]":"1","default[s$whole]":"1"})");
  Start();
  auto yard = SubAppMan::GetData("yard", true);
  EXPECT_FALSE(Exists("subapp/yard/segments/half"));
  EXPECT_TRUE(Exists("subapp/yard/segments/whole/a"));
  EXPECT_EQ(Text("subapp/yard/integrity.dat"), R"({"default":"A0","default[s$whole]":"1"})");
}

TEST_F(SubAppManTest, ASegmentThatIsDeletedDuringAChangeOfItsSubAppStaysForgotten) {
  Install("subapp/yard");
  Folder().Write("data/subapp/yard/segments/one/a", "a");
  Folder().Write("data/subapp/yard/integrity.dat", R"({"default":"A0","default[s$one]":"1","default[s$two]":"1"})");
  Start();
  auto yard = SubAppMan::GetData("yard", true);
  {
    // The segment is deleted while a change of the whole folder is under way. When the change
    // finishes, it must not write back the entry it knew before.
    FolderChange change(Data("subapp/yard"));
    yard->DeleteSegment("one");
    change.Finish();
  }
  // Reading the record again checks both the file and the memory. The entry for "two" stays
  // although that segment has no files here, so the reading does not prune.
  yard->ReloadFileHashes();
  EXPECT_EQ(Text("subapp/yard/integrity.dat"), R"({"default":"A0","default[s$two]":"1"})");
  EXPECT_FALSE(yard->GetIntegrityFileHashes().contains("default[s$one]"));
}

// The process may end before the update is ready, in the quick pass, or just behind it.
TEST_F(SubAppManTest, AnInterruptedUpdateIsFinishedOrForgotten) {
  for (const char* state : {"arriving", "ready", "half moved"}) {
    SCOPED_TRACE(state);
    EmptyDisk();
    Install("subapp/yard");
    Folder().Write("data/subapp/yard/_next/begun", "");
    Folder().Write("data/subapp/yard/_next/files/res/new.txt", "new");
    // The first letter of the state decides: "arriving" is not ready, while "ready" and "half
    // moved" both are. Renaming a state can therefore change the case it builds.
    const bool isReady = *state != 'a', isHalfMoved = *state == 'h';
    // In the half-moved state the catalog has already left _next for its final place, so
    // res/new.txt is all that still waits.
    if (!isHalfMoved) Folder().Write("data/subapp/yard/_next/files/catalog.json", "new");
    // The presence of this file makes the update ready. Its values are merged into the record:
    // "A1" replaces the hash of "default", and "-" removes "en", so {"default":"A0","en":"E0"}
    // becomes {"default":"A1"}.
    if (isReady) Folder().Write("data/subapp/yard/_next/changes.json", R"({"default":"A1","en":"-"})");
    if (isHalfMoved) {
      Folder().Write("data/subapp/yard/catalog.json", "new");
      // A move that was cut off leaves "!" in place of the hash and a fresh mark. Finishing the
      // update replaces the one and removes the other.
      Folder().Write("data/subapp/yard/integrity.dat", R"({"default":"!","en":"E0"})");
      Folder().Write("data/subapp/yard/unsafe.mk", rt::DateTime::Now().ToText("s"));
    }
    Start();
    EXPECT_TRUE(SubAppMan::GetData("yard", true)->GetExists());
    // An update that never became ready is thrown away, and the old catalog and record stay as
    // they were.
    EXPECT_EQ(Text("subapp/yard/catalog.json"), isReady ? "new" : "1.0.0");
    EXPECT_EQ(Exists("subapp/yard/res/new.txt"), isReady);
    EXPECT_EQ(Text("subapp/yard/integrity.dat"), isReady ? R"({"default":"A1"})" : R"({"default":"A0","en":"E0"})");
    EXPECT_FALSE(Exists("subapp/yard/_next") || Exists("subapp/yard/unsafe.mk"));
  }
}

TEST_F(SubAppManTest, AnUpdateThatCannotTakeItsPlaceNowDoesSoAtTheNextStart) {
  Install("subapp/yard");
  Folder().Write("data/subapp/yard/integrity.dat", R"({"default":"!","en":"E0"})");
  Folder().Write("data/subapp/yard/unsafe.mk", rt::DateTime::Now().ToText("s"));
  Folder().Write("data/subapp/yard/_next/files/catalog.json", "new");
  Folder().Write("data/subapp/yard/_next/changes.json", R"({"default":"A1"})");
  const std::string inTheWay = Data("subapp/yard/catalog.json");
  rt::File::Delete(inTheWay);
  // A folder with the name of the catalog keeps the new file from taking its place. The first
  // start must then report the sub-app as absent and keep _next for a later try.
  rt::Directory::Create(inTheWay);
  Start();
  EXPECT_FALSE(SubAppMan::GetData("yard", true)->GetExists());
  rt::Directory::Delete(inTheWay);
  Start();
  EXPECT_TRUE(SubAppMan::GetData("yard", true)->GetExists());
  EXPECT_EQ(Text("subapp/yard/catalog.json"), "new");
  // The changes name "default" alone, so the entry for "en" is carried over.
  EXPECT_EQ(Text("subapp/yard/integrity.dat"), R"({"default":"A1","en":"E0"})");
}

// Too many files may be open at one start. What was downloaded is there at the next.
TEST_F(SubAppManTest, WhatCannotBeReadNowIsKept) {
  // The package is older than the 2.0.0 on disk. If an unreadable file were taken for a missing
  // one, the sub-app would fall back to 1.0.0, which the version check below would show.
  Package({{"app-launch", "1.0.0"}, {"subapp/hall", "1.0.0"}});
  for (const auto& [folder, id] : {std::pair{"subapp/hall", "hall"}, {"app-launch", "world.main"}})
    for (const char* file : {"app.struct.json", "app.version.json", "integrity.dat"}) {
      SCOPED_TRACE(std::string(folder) + "/" + file);
      EmptyDisk();
      Install(folder, "2.0.0");
      Folder().Write(std::string("data/") + folder + "/segments/song/a.txt", "a");
      const std::string record = Text(std::string(folder) + "/integrity.dat");
      for (bool isHeld : {true, false}) {
        // In the first round the file is held open exclusively and the sub-app does not exist for
        // the registry. The holder is released at the end of that round, so the second start can
        // read everything again.
        rt::Ref<rt::FileStream> holder;
        if (isHeld)
          holder = rt::New<rt::FileStream>(Data(folder) + "/" + file, rt::FileMode::Open, rt::FileAccess::Read,
                                           rt::FileSharing::Exclusive);
        Start();
        EXPECT_EQ(SubAppMan::GetData(id, true)->GetExists(), !isHeld);
      }
      EXPECT_EQ(SubAppMan::GetData(id, true)->GetVersionInfo()->GetVersion(), "2.0.0");
      EXPECT_TRUE(Exists(std::string(folder) + "/segments/song/a.txt"));
      EXPECT_EQ(Text(std::string(folder) + "/integrity.dat"), record);
    }
}

// Whatever the id, only the folder of that sub-app changes.
TEST_F(SubAppManTest, NoIdLeadsOutOfItsFolder) {
  // Ids that are empty, climb upwards, end in a separator or name a folder inside another sub-app,
  // along with two that merely have no folder. The same list serves as segment names below.
  const char* ids[] = {"",  ".",     "..",       "../hall", "hall/..",       "hall/../..", "../../data",
                       "/", "hall/", "hall\\..", "a/b",     "hall/segments", "unknown",    " "};
  for (bool isFusion : {false, true}) {
    rt::BuildConstants::Get().isDozari = isFusion;
    for (const char* id : ids) {
      SCOPED_TRACE(std::string("'") + id + (isFusion ? "' in fusion mode" : "'"));
      EmptyDisk();
      // The empty name puts a sub-app into the data root as well, so an id that resolves to the
      // root would have files to destroy.
      for (const char* folder : {"", "app-launch", "subapp/hall"}) Install(folder, "5.0.0");
      for (const char* folder : {"", "app-launch/", "subapp/hall/"})
        Folder().Write(std::string("data/") + folder + "segments/one/a.txt", "a");
      Folder().Write("data/save.json", "save");
      Start();
      // Taken after Start, so that whatever the start itself writes is not counted as damage.
      auto before = rt::Directory::GetFiles(Data(""), "*", rt::Directory::Search::AllBelow);
      for (int way = 0; way < 4; ++way) {
        try {
          if (way == 0) SubAppMan::Delete(id);
          if (way == 1) loop.Run(SubAppMan::DeleteAsync(id));
          if (way == 2) SubAppMan::CreatePartialSubApp(id);
          if (way == 3) SubAppMan::GetData(id, true)->DeleteAllSegments();
        } catch (const rt::ArgumentException& error) {
          // An id may be refused or have no effect. If it is refused, the exception must name
          // appId, and an exception of another type fails the test.
          EXPECT_EQ(error.GetParamName(), "appId");
        }
      }
      for (const char* segment : ids) SubAppMan::GetDefaultSubAppData()->DeleteSegment(segment);
      EXPECT_EQ(rt::Directory::GetFiles(Data(""), "*", rt::Directory::Search::AllBelow), before);
    }
  }
}

TEST_F(SubAppManTest, InFusionModeTheHostNamesTheFolders) {
  rt::BuildConstants::Get().isDozari = true;
  Package({{"subapp/pier", "1.0.0"}, {"subapp/yard", "1.0.0"}});
  Install("host/main");
  Install("host/hall");
  // The steps of Start are written out here because the host's folders have to be set between the
  // clearing and Initialize.
  SubAppMan::ClearEverything();
  SubAppMan::SetSubAppFileLoadingService(rt::New<test::PlainFileService>());
  SubAppMan::CustomDataFolder = Data("host/main");
  SubAppMan::RelationSubPaths["hall"] = Data("host/hall");
  SubAppMan::RelationSubPaths["pier"] = Data("host/pier");
  loop.Run(SubAppMan::Initialize());
  EXPECT_TRUE(SubAppMan::GetDefaultSubAppData()->GetExists());
  EXPECT_EQ(SubAppMan::GetWritableFolder("hall"), Data("host/hall"));
  // An id without an entry gets the folder of the main sub-app. OwnsFolder tells this apart from a
  // folder of its own, which matters before anything is written or deleted there.
  EXPECT_EQ(SubAppMan::GetWritableFolder("yard"), Data("host/main"));
  EXPECT_TRUE(SubAppMan::OwnsFolder("hall"));
  EXPECT_FALSE(SubAppMan::OwnsFolder("yard"));
  EXPECT_TRUE(SubAppMan::GetData("hall", true)->GetExists());
  EXPECT_TRUE(SubAppMan::GetData("pier", true)->GetStructInfo()->IsPartial());
  // Without a folder of its own nothing of it comes to where another one lies.
  SubAppMan::GetData("yard", true);
  // The package has a part for yard. Had it been unpacked into the shared folder, the struct file
  // of the main sub-app would be overwritten.
  EXPECT_EQ(Text("host/main/app.struct.json"), SubApp("", "1.0.0")[0].second);

  SubAppMan::DeleteAll();
  EXPECT_FALSE(SubAppMan::GetDefaultSubAppData()->GetExists());
  EXPECT_FALSE(Exists("host/hall"));
}

TEST_F(SubAppManTest, DeletingTheAppsOwnSubAppLeavesTheOtherData) {
  rt::BuildConstants::Get().isDozari = true;
  // The sub-app lies directly in the data root, among files that belong to others. Deleting it has
  // to go by known names instead of removing the folder.
  Install("");
  Folder().Write("data/save.json", "save");
  Folder().Write("data/subapp/server.dat", "server");
  Folder().Write("data/AssetBundles", "");
  Folder().Write("data/pictures.bundle", "");
  Start();
  ASSERT_TRUE(SubAppMan::GetDefaultSubAppData()->GetExists());
  SubAppMan::DeleteAll();
  EXPECT_FALSE(SubAppMan::GetDefaultSubAppData()->GetExists());
  EXPECT_FALSE(Exists("catalog.json"));
  // AssetBundles and the .bundle file are cleared too, although no sub-app built here contains
  // them. save.json and the file under subapp stay.
  EXPECT_FALSE(Exists("res") || Exists("AssetBundles") || Exists("pictures.bundle"));
  EXPECT_EQ(Text("save.json") + Text("subapp/server.dat"), "saveserver");
}

TEST_F(SubAppManTest, TheHostsFoldersAreNeverDeletedWhole) {
  rt::BuildConstants::Get().isDozari = true;
  for (bool isMarked : {false, true}) {
    SCOPED_TRACE(isMarked);
    // Two sub-apps lie inside the folders of others: hall below host/res, where the main sub-app
    // has its own resources, and pier below yard. Deleting the outer one must leave the inner one
    // whole.
    for (const char* folder : {"host", "host/res/hall", "yard", "yard/pier"}) Install(folder);
    Folder().Write("data/host/photo", "");
    // With a mark in the host's folder the cleanup at the start deletes as well, and it has to
    // keep to the same limits.
    if (isMarked) Folder().Write("data/host/unsafe.mk", "junk");
    SubAppMan::ClearEverything();
    SubAppMan::CustomDataFolder = Data("host");
    SubAppMan::RelationSubPaths = {
        {"hall", Data("host/res/hall")}, {"yard", Data("yard")}, {"pier", Data("yard/pier")}};
    loop.Run(SubAppMan::Initialize());
    for (const char* id : {"world.main", "yard"}) loop.Run(SubAppMan::DeleteAsync(id));
    EXPECT_FALSE(Exists("host/catalog.json") || Exists("yard/catalog.json"));
    for (const char* file : {"host/photo", "host/res/hall/catalog.json", "yard/pier/catalog.json"})
      EXPECT_TRUE(Exists(file)) << file;
  }
}

TEST_F(SubAppManTest, AVersionThatIsNoneCountsAsTheEmptyOne) {
  // The suffix makes this no valid version, so it ranks below the 1.2.0 of the package. Read as
  // 1.3.0, it would have kept the disk copy.
  Install("app-launch", "1.3.0-rc1");
  Start();
  EXPECT_EQ(SubAppMan::GetDefaultSubAppData()->GetVersionInfo()->GetVersion(), "1.2.0");
}

TEST_F(SubAppManTest, DeletedSubAppsOfThePackageAreThereInPart) {
  Package({{"app-launch", "1.2.0"}, {"subapp/hall", "1.0.0"}});
  Install("subapp/hall", "2.0.0");
  Install("subapp/yard");
  Start();
  for (const char* id : {"hall", "yard"}) ASSERT_TRUE(SubAppMan::GetData(id, true)->GetExists());
  loop.Run(SubAppMan::DeleteAllAsync());
  EXPECT_TRUE(SubAppMan::GetDefaultSubAppData()->GetExists());
  // The downloaded 2.0.0 is gone and the part from the package stands in its place. yard has no
  // such part, so its record remains but reports that it does not exist.
  EXPECT_EQ(SubAppMan::GetData("hall", false)->GetVersionInfo()->GetVersion(), "1.0.0");
  EXPECT_FALSE(SubAppMan::GetData("yard", false)->GetExists());
  EXPECT_FALSE(Exists("subapp/yard"));
}

TEST_F(SubAppManTest, ARecordWhoseFirstReadingFailsIsNotKept) {
  Install("subapp/yard");
  // A factory that returns null makes the reading of a sub-app fail. Start fails too, and the
  // failed record for yard must not be found afterwards.
  checkers.push_back([]() -> rt::Ref<ISubAppInstallUpdateChecker> { return nullptr; });
  EXPECT_THROW(Start(), rt::NullReferenceException);
  EXPECT_THROW(SubAppMan::GetData("yard", true), rt::NullReferenceException);
  EXPECT_TRUE(SubAppMan::GetData("yard", false).IsNull());
}

TEST_F(SubAppManTest, TheMarkOfAFolderAgesUnlessWorkGoesOn) {
  Start();
  auto mark = [](const std::string& text) { Folder().Write("data/x/unsafe.mk", text); };
  auto ago = [](int seconds) { return (rt::DateTime::Now() - rt::TimeSpan::FromSeconds(seconds)).ToText("s"); };
  struct {
    // A mark 30 seconds old is fresh, even with a line break behind it. One of 120 seconds is
    // stale, and so is text that is no time.
    std::string text;
    bool isFresh;
  } cases[] = {{ago(30) + "\n", true}, {ago(120), false}, {"junk", false}, {"", false}};
  for (auto& c : cases) {
    SCOPED_TRACE(c.text);
    mark(c.text);
    // With false the age is ignored and the presence of the mark is enough. This must be asked
    // first, because the next call, with true, also deletes a stale mark.
    EXPECT_TRUE(SubAppManUtil::HasUnsafeMark(Data("x"), false));
    EXPECT_EQ(SubAppManUtil::HasUnsafeMark(Data("x"), true), c.isFresh);
    EXPECT_EQ(Exists("x/unsafe.mk"), c.isFresh);
  }
  {
    // While a change is open, even a mark 600 seconds old counts as live. The trailing slash here
    // and its absence below mean the same folder.
    FolderChange change(Data("x/"));
    mark(ago(600));
    EXPECT_TRUE(SubAppManUtil::HasUnsafeMark(Data("x"), true));
    SubAppManUtil::SaveIntegrityHashData({{"default", "1"}}, Data("x"));
    // Hashes saved during a change do not reach the disk at once.
    EXPECT_FALSE(Exists("x/integrity.dat"));
  }
  EXPECT_FALSE(SubAppManUtil::HasUnsafeMark(Data("x"), true));
}

}  // namespace sub_app_man_test
