// Installs and updates under one rule: success means playable and of one version. After a failure the game is of one
// version or not installed, one more request completes it, and a further one fetches nothing.
#include <unistd.h>

#include "engine/text/Json.h"
#include "sub-apps/downloads/SubAppSuperDownloadException.h"
#include "sub-apps/downloads/modules/DownloadModulePool.h"
#include "sub-apps/downloads/tests/ContentServer.h"
#include "sub-apps/server-data/BundleSubAppResponseData.h"
#include "sub-apps/upkeep/MainSubAppCtrl.h"

namespace upkeep_test {
using namespace App::Main;
using Kestrum::Brio::KSJson;
using Kestrum::Nimbo::SubAppSys::SubAppStructInfo;
using rt::New;

// An install flushes its record at every step. On a disk, waiting for that takes half of these tests' time.
const bool kIsInMemory = access("/dev/shm", W_OK) == 0 && setenv("TMPDIR", "/dev/shm", 0) == 0;

// The order counts: comparisons with >= Packaged take in PackagedMain too, so a new start without
// packaged files belongs before Packaged.
enum class Begin { Missing, Installed, Packaged, PackagedMain };
// The order counts here as well. Request asks for "zh" from Chinese onwards, and ExpectComplete
// looks for the segment from GameTwice to AllSegments.
enum class Ask { Game, GameTwice, SegmentAndGame, Segment, AllSegments, Chinese, ChineseUpdate, SelfUpdate };
// Those up to Deleted strike before and after each archive in turn. The others last until the first request has ended.
enum class Trouble {
  // The test compares with Deleted to choose its number of rounds, so a trouble that strikes at a
  // moment must stand before None.
  Cancelled,
  Deleted,
  None,
  Queried,
  DeviceInChinese,
  NoStructureAddress,
  StructureIsAPage,
  Structure503,
  StructureIsStale,
  NoLanguageHash,
  NoCodeHash,
  BadVersionOnServer,
  BadVersionInArchive,
  DiskNearlyFull,
  FileInTheWay,
  SegmentReplacesCode,
  CodeWithoutHash,
  KeyLeadsOutside,
  SegmentsAlike,
  ArchiveLeftBehind
};
// OldStays wants a failed request and the earlier version still installed, though a cancelled one
// may also succeed. Any leaves success open, but the rule of one version is still checked.
enum class Outcome { Succeeds, Fails, OldStays, Any };

struct Scenario {
  const char* name;
  Begin begin;
  Ask ask;
  Trouble trouble;
  Outcome outcome;
  bool keepsBase = false;  // the new version has the base content and the segment of the old one
};
// GoogleTest finds this by argument-dependent lookup and prints the name in place of the bytes of
// the struct.
void PrintTo(const Scenario& scenario, std::ostream* out) { *out << scenario.name; }

const std::string kOld = "1.0.0", kNew = "2.0.0", kSegment = "default[s$intro]", kWords = "en[s$intro]";

// Each part is one archive on the server. Structure lists a hash for each, and a packaged start
// holds the files of them all.
const std::vector<std::string> kParts = {"code", "default", "en", "zh", kSegment, kWords};

// Prepare builds the starting state and then turns the trouble on, Run makes the request, and Calm
// turns the trouble off for the tries that follow. PartFiles is the one source for the server's
// archives, the package and the expected texts, so the Expect methods can compare the disk with
// it.
class InstallScenario : public test::ContentServer, public testing::WithParamInterface<Scenario> {
 protected:
  // Clears the static state of the controller while the base fixture still exists.
  ~InstallScenario() override { MainSubAppCtrl::ClearEverything(); }

  // Gives the names and texts of one part at a version. Troubles alter only the new version, and
  // only while isTroubled is set, so the old files stay as they were.
  Files PartFiles(const std::string& part, std::string version) const {
    // Base and segment get the old texts under the new version too. Their archives and hashes are
    // then equal in 1.0.0 and 2.0.0, and only the other parts differ.
    if (row.keepsBase && (part == "default" || part == kSegment)) version = kOld;
    if (part == kWords) return {{"res/segments/en_intro/words", "the same in all versions"}};
    std::vector<std::string> names = {"res/" + part + "_catalog.json", "res/" + part + ".bundle"};
    if (part == "code") names = FilesOf(part);
    if (part == "default") names = {"catalog.json", "a.bundle", "b.bundle"};
    if (part == kSegment) names = {"segments/intro/song.txt", "intro.dll.bytes"};
    Files result;
    for (const std::string& name : names) result.push_back({name, Content(name, version)});
    if (version != kNew) return result;
    // 3 << 20 is 3,145,728 bytes, more than the single megabyte that Prepare leaves free for this
    // trouble.
    if (part == "default" && Is(Trouble::DiskNearlyFull)) result.push_back({"film", std::string(3 << 20, 'f')});
    // Replaces the text of the second entry by position, so this depends on the order in which
    // FilesOf names the code files.
    if (part == "code" && Is(Trouble::BadVersionInArchive)) result[1].second = Content("app.version.json", "2.0-rc1");
    return result;
  }
  // Structure and Offer pack the same part separately and their hashes have to agree, so equal
  // files must give equal bytes.
  static std::string Pack(const Files& content) { return test::Zip(content, false); }
  std::string Structure(const std::string& version, const std::vector<std::string>& packagedSegments = {}) const {
    auto info = New<SubAppStructInfo>();
    info->resourceType = "normal";
    info->languages = {"en", "zh"};
    info->langSegmentKeys = {"intro"};
    info->langSegmentValues = {1 << 3};
    info->embededSegments = packagedSegments;
    // Writes two entries for each of the six parts, twelve in all. "en" gives "x2_en" and "x4_en"
    // with the same hash, while "code" takes no prefix and is simply listed twice.
    for (const std::string& part : kParts)
      for (std::string fidelity : {"x2_", "x4_"}) {
        info->presetFileHashKeys.push_back(part == "code" ? part : fidelity + part);
        info->presetFileHashValues.push_back(Md5(Pack(PartFiles(part, version))));
      }
    return rt::ToJson(info);
  }

  // Puts the bytes on the server and returns the record that describes them. The 1 is the number
  // under which Offer lists the server's address, and the name is the path below it.
  SegmentFileData Serve(const std::string& key, const std::string& name, const std::string& bytes) {
    files.Answer("/" + name, {.body = bytes});
    return {key, Md5(bytes), int64_t(bytes.size()), {{1, name}}};
  }
  // Serves the segment archives and then the list of them as a file of its own. The returned
  // record describes that list, not a segment, and its key goes unused.
  SegmentFileData ServeSegments(const std::string& version) {
    Files content = PartFiles(kSegment, version);
    // The leading "./" makes a path that differs as text but names the code file at the root of
    // the sub-app. The segment must not overwrite it.
    if (Is(Trouble::SegmentReplacesCode)) content.push_back({"./hotfix.dll.bytes", "evil"});
    BundleSegmentFilesResponseDataV2 list;
    auto& segments = list.subPackageAncillaryFileData = {
        Serve(kSegment, "intro.zip", Pack(content)), Serve(kWords, "words.zip", Pack(PartFiles(kWords, version)))};
    if (Is(Trouble::CodeWithoutHash)) segments[0].fileMD5 = "";
    // The twin has the same files under another key and goes in at the front. This has to come
    // after the line that changes segments[0], which would otherwise hit the twin.
    if (Is(Trouble::SegmentsAlike))
      segments.insert(segments.begin(), Serve("default[s$twin]", "twin.zip", Pack(content)));
    // Both the key and the name inside the archive climb out of the folder. ExpectOneVersion looks
    // for a "pool" beside the sub-apps.
    if (Is(Trouble::KeyLeadsOutside)) segments.push_back(Serve("a$/../../../pool", "pool.zip", Pack({{"../a", ""}})));
    return Serve("", "segments.json", KSJson::Serialize(list));
  }
  // Fills both server replies for one version. It first builds a sound offer, and the troubles
  // then spoil single fields or replace the answer for the structure file, so each scenario
  // differs from a good offer in one respect.
  void Offer(const std::string& version) {
    auto serve = [&](const std::string& part) { return Serve(part, part + ".zip", Pack(PartFiles(part, version))); };
    SubPackageData game{.subPackageID = "g", .packageIdent = id};
    SubPackageFileData& info = game.subPackageFileInfo;
    info.subPackageVerCode = Is(Trouble::BadVersionOnServer) ? "2.0.0-rc1" : version;
    SegmentFileData base = serve("default"), code = serve("code"), list = ServeSegments(version);
    info.fileMD5 = base.fileMD5, info.fileSize = base.fileSize, info.fileUrlData = base.fileUrlData;
    info.codeFileMD5 = code.fileMD5, info.codeFileSize = code.fileSize, info.codeFileUrlData = code.fileUrlData;
    info.ancillaryFileMd5Value = list.fileMD5, info.ancillaryFileData = list.fileUrlData;
    info.configFileData = Serve("", "struct.json", Structure(version)).fileUrlData;
    // Languages travel in a list of their own type, so the record from Serve is taken apart and
    // its key becomes the language code.
    for (SegmentFileData language : {serve("en"), serve("zh")})
      game.subPackageLangFileData.push_back(
          {language.ancillaryCode, language.fileMD5, language.fileSize, language.fileUrlData});

    if (Is(Trouble::NoStructureAddress)) info.configFileData.clear();
    if (Is(Trouble::StructureIsAPage)) files.Answer("/struct.json", {.body = "<html>Please log in</html>"});
    if (Is(Trouble::Structure503)) files.Answer("/struct.json", {.status = 503});
    // The structure has the old hashes while the archives are new, so the two contradict each
    // other.
    if (Is(Trouble::StructureIsStale)) files.Answer("/struct.json", {.body = Structure(kOld)});
    // The first entry is "en", the language that Prepare gives the device.
    if (Is(Trouble::NoLanguageHash)) game.subPackageLangFileData[0].fileMD5 = "";
    if (Is(Trouble::NoCodeHash)) info.codeFileMD5 = "";
    auto answer = New<BundleSubAppResponseData>();
    answer->fileDomainList = {{1, files.GetUrl("/")}};
    answer->subPackageData = {game, {.subPackageID = "o", .packageIdent = "other"}};
    replies["GetMatrixSubPackageDataList"] = KSJson::Serialize(answer);
    // The first reply is already text, so this changes the second alone. It names the old version
    // with the archives just offered.
    game.subPackageFileInfo.subPackageVerCode = kOld;
    replies["GetMatrixSubPackageVerData"] = R"({"packageData":)" + KSJson::Serialize(game) + "}";
  }

  // Starts from an empty disk in each round. The trouble stays off while the old version is
  // packaged or installed, and goes on before the offer that the request will meet.
  void Prepare() {
    isTroubled = false;
    phone->language = "en";
    EmptyDisk();
    // The main sub-app is itself packaged in app-launch, from the parts at 1.0.0 below, so the
    // usual 1.2.0 must not be there too.
    Files packaged = isMain ? Files() : SubApp("app-launch", "1.2.0");
    if (row.begin >= Begin::Packaged) {
      packaged.push_back({folder + "/app.struct.json", Structure(kOld, {"intro"})});
      for (const std::string& part : kParts)
        for (const auto& [name, text] : PartFiles(part, kOld)) packaged.push_back({folder + "/" + name, text});
    }
    PackageFiles(packaged);
    if (row.begin == Begin::Installed) {
      // Updates begin with 1.0.0 installed. A segment request begins with 2.0.0, so that the
      // segment fits its game, and Chinese begins with 1.0.0 because that is its wanted version.
      Offer(wanted == kNew && row.ask != Ask::Segment ? kOld : wanted);
      Restart();
      ASSERT_TRUE(Finish(Add(id)));
    }
    isTroubled = true;
    Offer(wanted);
    Restart();
    // No archive has this file, so an update of the main sub-app has to leave it alone.
    if (isMain) Folder().Write("data/app-launch/segments/mine/a", "a");
    if (Is(Trouble::DeviceInChinese)) phone->language = "zh";
    if (Is(Trouble::DiskNearlyFull)) phone->freeMegabytes = 1;
    // Makes a folder where the base archive has a file of that name, so unpacking cannot write it.
    if (Is(Trouble::FileInTheWay)) Folder().Write("data/" + folder + "/b.bundle/a", "");
  }
  // Removes the obstacle while Is still answers for the trouble; after isTroubled is cleared the
  // first condition would be false. The new offer then replaces the spoiled answers.
  void Calm() {
    if (Is(Trouble::FileInTheWay)) rt::Directory::Delete(Data(folder + "/b.bundle"));
    phone->freeMegabytes = 1000;
    isTroubled = false;
    Offer(wanted);
  }
  // Stands for a new start of the app: static state goes, the disk stays. The data service asks
  // for the server's replies here, so a changed offer has to be in place before the call.
  void Restart() {
    MainSubAppCtrl::ClearEverything();
    SubAppDataService::ClearEverything();
    Start();
    loop.Run(MainSubAppCtrl::Initialize());
    SubAppDataService::SetInstance(New<BundleSubAppDataServiceV2>());
    ASSERT_TRUE(loop.Run(SubAppDataService::Current->RequestAsync(), 20000));
    SubAppDataService::Current->Terminate();
  }

  // Returns the entries in the order of asking. Run strikes at the first and judges success by the
  // last, so for GameTwice cancelling the plain request must not harm the one for all segments.
  std::vector<Entry> Request() {
    auto game = [&](bool all = false, DownloadOptions::Text language = {}) {
      return queue->AddDownload(DownloadOptions::ForSubApp(id, all, Mode::Manual, {}, language), false);
    };
    auto segment = [&] { return queue->AddDownload(DownloadOptions::ForSegments(id, {"intro"}, Mode::Manual), false); };
    if (row.ask == Ask::GameTwice) return {game(), game(true)};
    if (row.ask == Ask::SegmentAndGame) return {segment(), game()};
    if (row.ask == Ask::Segment) return {segment()};
    return {row.ask >= Ask::Chinese ? game(false, "zh") : game(row.ask == Ask::AllSegments)};
  }
  // Tells whether the last of the requests has succeeded. The moments count the comings and goings of the mark.
  bool Run(int moment = 0) {
    // The update of the main sub-app takes effect at the next start, so success can be read from
    // the version only after Restart.
    if (isMain) {
      loop.Run(MainSubAppCtrl::CheckUpdateFromServer(false), 20000);
      Restart();
      return Record()->GetVersionInfo()->GetVersion() == kNew;
    }
    std::vector<Entry> entries = Request();
    bool wasMarked = false;
    // Runs on each turn of the loop and does more than ask. With moment 3, the mark's coming,
    // going and coming again count 3 down to 0, and then the trouble strikes. The default 0 goes
    // to -1 at the first change and never strikes.
    auto isOver = [&] {
      bool isMarked = Exists(folder + "/unsafe.mk");
      if (std::exchange(wasMarked, isMarked) != isMarked && --moment == 0) Strike(entries.front());
      // Files of two versions may lie side by side while the mark is there, so the rule is checked
      // only without it.
      if (Is(Trouble::Queried) && !isMarked) ExpectOneVersion("in every frame");
      // An empty queue is not enough: background work and the mark can outlast the entry, and the
      // checks that follow read the disk.
      return queue->GetEntries().empty() && rt::OutsideWork::GetCount() == 0 &&
             !DownloadModulePool::GetIns()->IsInUnsafeMode(id);
    };
    EXPECT_TRUE(loop.RunUntil(isOver, 3000));
    loop.Pass(0.1);
    if (row.ask == Ask::SegmentAndGame) EXPECT_FALSE(entries.front()->GetException());
    error = entries.back()->GetException();
    return entries.back()->IsDone() && !error;
  }
  void Strike(const Entry& entry) {
    // With quick workers the frame that takes the last mark away ends the download too.
    if (!DownloadModulePool::GetIns()->IsInUnsafeMode(id)) return;
    if (Is(Trouble::Cancelled)) entry->CancelDownload();
    // Threads that unpack into a folder can make its deletion fail.
    if (Is(Trouble::Deleted)) rt::Guarded([&] { SubAppMan::Delete(id); });
  }

  // Finds each file through the record, so it compares whichever copy the game would get, packaged
  // or on disk. A file that cannot be found counts as wrong.
  bool Holds(const std::vector<std::string>& parts, const std::string& version) const {
    for (const std::string& part : parts)
      for (const auto& [name, text] : PartFiles(part, version)) {
        auto path = Record()->GetExistingFilePath(name);
        if (!path || ZQV::FiDi::ReadAllText(*path) != text) return false;
      }
    return true;
  }
  // Looks at the game as a device in each language would, and skips a language in which it is not
  // installed. Having no installed version is allowed; a mixture is not.
  void ExpectOneVersion(const char* when) {
    const std::string own = phone->language;
    for (std::string language : {"en", "zh"}) {
      phone->language = language;
      if (!Record()->CheckIsInstalled(true, Policy::None)) continue;
      // The code decides which version to expect of the rest. Code that is neither old nor new
      // leads to kNew and then fails the next check.
      const std::string& version = Holds({"code"}, kOld) ? kOld : kNew;
      EXPECT_TRUE(Holds({"default", "code", language}, version)) << when << " in " << language;
      // The recorded structure has to belong to the same version as the files, or later hash
      // comparisons would go by the wrong one.
      EXPECT_EQ(Record()->GetStructInfo()->GetFileHash("code"), Md5(Pack(PartFiles("code", version)))) << when;
    }
    // A launch by the host asks no more than this.
    if (Record()->GetExists() && !Record()->IsUnfinished())
      EXPECT_TRUE(Holds({"default", "code"}, kOld) || Holds({"default", "code"}, kNew)) << when;
    // Puts the device's language back, since this also runs in the middle of downloads.
    phone->language = own;
    EXPECT_FALSE(Exists("pool") || Exists("subapp/pool")) << when;
  }
  void ExpectComplete(const char* when) {
    EXPECT_TRUE(IsPlayable(id)) << when;
    EXPECT_TRUE(Holds({"default", "code", row.ask == Ask::Chinese ? "zh" : phone->language}, wanted)) << when;
    // All four requests in this range include the segment; for GameTwice it comes with the second.
    if (row.ask >= Ask::GameTwice && row.ask <= Ask::AllSegments)
      EXPECT_TRUE(Record()->CheckPlayable("intro", true, true) && Holds({kSegment}, wanted)) << when;
    // The device stays in English here, so the check above covers "en" and this one the added
    // language.
    if (row.ask == Ask::ChineseUpdate) EXPECT_TRUE(Holds({"zh"}, wanted)) << when;
    if (isMain) EXPECT_TRUE(Exists("app-launch/segments/mine/a")) << when;
  }

  // Ties the trouble of the scenario to the current phase, so one flag calms the server, the
  // archives and the device.
  bool Is(Trouble trouble) const { return isTroubled && row.trouble == trouble; }
  SubAppMan::Data Record() const { return SubAppMan::GetData(id, true); }

  // Members are initialized in this order, and those below are computed from row and isMain, so
  // row has to stay first.
  const Scenario row = GetParam();
  const bool isMain = row.begin == Begin::PackagedMain;
  const std::string id = isMain ? "world.main" : "hall", folder = isMain ? "app-launch" : "subapp/hall";
  // Chinese adds a language to the installed 1.0.0 without updating it. The other requests aim at
  // 2.0.0.
  const std::string wanted = row.ask == Ask::Chinese ? kOld : kNew;
  bool isTroubled = false;
  std::exception_ptr error;
};

TEST_P(InstallScenario, EndsWithOneVersion) {
  queue->SetConcurrentDownloadNumber(2);
  // Each archive brings two moments, one when the mark comes and one when it goes. A language
  // alone gives 2; base, code and language give 3 * 2 = 6. Other troubles need one round.
  const int moments = row.trouble > Trouble::Deleted ? 1 : row.ask == Ask::Chinese ? 2 : 6;
  for (int moment = 1; moment <= moments; ++moment) {
    SCOPED_TRACE(moment);
    // An ASSERT inside a helper leaves only that helper, so the macro is needed to stop the test
    // itself.
    ASSERT_NO_FATAL_FAILURE(Prepare());
    const bool succeeded = Run(moment);
    // A cancel may come too late.
    const bool mayGoEitherWay =
        row.outcome == Outcome::Any || (Is(Trouble::Cancelled) && row.outcome == Outcome::OldStays);
    if (!mayGoEitherWay) EXPECT_EQ(succeeded, row.outcome == Outcome::Succeeds) << rt::MessageOf(error);
    if (succeeded) ExpectComplete("after success");
    ExpectOneVersion("at once");
    // The package still holds a whole version, so these scenarios have something installed
    // whatever became of the update.
    if (row.begin >= Begin::Packaged) EXPECT_TRUE(Record()->CheckIsInstalled(true, Policy::None));
    if (Is(Trouble::DiskNearlyFull) || Is(Trouble::FileInTheWay)) {
      EXPECT_EQ(NameDownloadError(error), "StorageIOError");
      EXPECT_FALSE(Exists(folder + "/unsafe.mk")) << "the next try would wait for it";
    }
    // The name carries another hash than the current archives, so no download would take it up.
    // The last check wants it gone from the folder all the same.
    if (Is(Trouble::ArchiveLeftBehind))
      Folder().Write("cache/dl_temp/" + Md5(id).substr(0, 8) + "-" + Md5("older") + ".zip.head", "as after a kill");

    // Calm goes first because Restart fetches the offer, which has to be the sound one by then.
    Calm();
    ASSERT_NO_FATAL_FAILURE(Restart());
    ExpectOneVersion("after a restart");
    // What stays is what Prepare installed, which is 2.0.0 for a segment request and 1.0.0
    // otherwise.
    if (row.outcome == Outcome::OldStays) {
      EXPECT_TRUE(Record()->CheckIsInstalled(true, Policy::None));
      EXPECT_TRUE(Holds({"default", "code", "en"}, row.ask == Ask::Segment ? kNew : kOld));
    }
    // Starts the count afresh, so that the zero below speaks of the last request alone.
    files.ForgetRequests();
    if (!succeeded) {
      EXPECT_TRUE(Run()) << rt::MessageOf(error);
      ExpectComplete("after one more request");
      ExpectOneVersion("after one more request");
      files.ForgetRequests();
    }
    // Everything is in place by now, so asking again must succeed without fetching a file.
    EXPECT_TRUE(Run()) << rt::MessageOf(error);
    EXPECT_EQ(files.GetRequests().size(), 0u);
    std::string temporary = Folder() / "cache/dl_temp";
    EXPECT_EQ(rt::Directory::GetFiles(temporary), std::vector<std::string>());
  }
}

using enum Begin;
using enum Ask;
using enum Trouble;
using enum Outcome;
// The same trouble ends in Fails when nothing was there before and in OldStays when a version was,
// as with NoStructureAddress. The last value, where given, is keepsBase.
const Scenario kScenarios[] = {
    {"Install", Missing, Game, None, Succeeds},
    {"InstallQueriedInEveryFrame", Missing, Game, Queried, Succeeds},
    {"InstallWithoutStructure", Missing, Game, NoStructureAddress, Fails},
    {"InstallWithoutLanguageHash", Missing, Game, NoLanguageHash, Fails},
    {"InstallThatCannotWrite", Missing, Game, FileInTheWay, Fails},
    {"InstallThatLeftAnArchive", Missing, Game, ArchiveLeftBehind, Succeeds},
    {"InstallWithAKeyThatLeadsOutside", Missing, AllSegments, KeyLeadsOutside, Succeeds},
    {"InstallWithTwoSegmentsAlike", Missing, AllSegments, SegmentsAlike, Succeeds},
    {"SegmentBeforeItsGame", Missing, SegmentAndGame, None, Succeeds},
    {"Twice", Missing, GameTwice, None, Succeeds},
    {"TwiceAndTheFirstCancelled", Missing, GameTwice, Cancelled, Succeeds},
    {"Update", Installed, Game, None, Succeeds},
    {"UpdateOfTheCode", Installed, Game, None, Succeeds, true},
    {"UpdateQueriedInEveryFrame", Installed, Game, Queried, Succeeds},
    {"UpdateCancelled", Installed, Game, Cancelled, Any},
    {"UpdateDeleted", Installed, Game, Deleted, Any},
    {"UpdateInAnotherLanguage", Installed, Game, DeviceInChinese, Succeeds},
    {"UpdateThatAddsALanguage", Installed, ChineseUpdate, None, Succeeds},
    {"UpdateWithAPageAsStructure", Installed, Game, StructureIsAPage, OldStays},
    {"UpdateWithAStaleStructure", Installed, Game, StructureIsStale, OldStays},
    {"UpdateWithoutStructure", Installed, Game, NoStructureAddress, OldStays},
    {"UpdateWithoutLanguageHash", Installed, Game, NoLanguageHash, OldStays},
    {"UpdateWithoutCodeHash", Installed, Game, NoCodeHash, OldStays},
    {"UpdateWithABadVersion", Installed, Game, BadVersionOnServer, OldStays},
    {"UpdateWithoutRoom", Installed, Game, DiskNearlyFull, OldStays},
    {"LanguageCancelled", Installed, Chinese, Cancelled, OldStays},
    {"LanguageWithoutStructure", Installed, Chinese, Structure503, OldStays},
    {"SegmentThatReplacesTheCode", Installed, Segment, SegmentReplacesCode, OldStays},
    {"SegmentWithUncheckedCode", Installed, Segment, CodeWithoutHash, OldStays},
    {"PackagedUpdate", Packaged, Game, None, Succeeds},
    {"PackagedUpdateOfTheCode", Packaged, Game, None, Succeeds, true},
    {"PackagedUpdateThatAddsALanguage", Packaged, ChineseUpdate, None, Succeeds},
    {"PackagedUpdateQueriedInEveryFrame", Packaged, Game, Queried, Succeeds},
    {"PackagedUpdateCancelled", Packaged, Game, Cancelled, Any},
    {"PackagedUpdateDeleted", Packaged, Game, Deleted, Any},
    {"PackagedUpdateOfASegment", Packaged, AllSegments, None, Succeeds},
    {"PackagedUpdateThatKeepsTheSegment", Packaged, SegmentAndGame, None, Succeeds, true},
    {"Main", PackagedMain, SelfUpdate, None, Succeeds},
    {"MainCodeAlone", PackagedMain, SelfUpdate, None, Succeeds, true},
    {"MainWithABadVersionOnTheServer", PackagedMain, SelfUpdate, BadVersionOnServer, OldStays},
    {"MainWithABadVersionInItsArchive", PackagedMain, SelfUpdate, BadVersionInArchive, OldStays},
};
// The names become part of the test names, so they have to be unique and made of letters, digits
// or underscores.
INSTANTIATE_TEST_SUITE_P(All, InstallScenario, testing::ValuesIn(kScenarios),
                         [](const auto& each) { return each.param.name; });

}  // namespace upkeep_test
